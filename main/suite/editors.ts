// The editors' hosts, and what each gets of other parts of the program.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { SETTINGS_FILE_NAME } from '../files'
import type { FontPlaces, SystemFonts } from '../fonts/system'
import type { LegalService } from '../service'
import type { EditorEntries, EditorShell } from '../shell'

/** Each is loaded when its first document opens. */
export function editorEntries(userData: string, legalService: () => Promise<LegalService>): EditorEntries {
  let fonts: Promise<SystemFonts> | undefined
  const fontPlaces = ({ runtime }: EditorShell): FontPlaces => {
    return { resources: runtime.program.folders.resources, cacheFolder: join(userData, 'font-metrics') }
  }
  const fontsFor = (shell: EditorShell): Promise<SystemFonts> => {
    fonts ??= import('../fonts/system').then(({ installedFonts }) => installedFonts(fontPlaces(shell)))
    return fonts
  }
  return {
    docs: async shell => {
      // Fonts are found while the page loads.
      void fontsFor(shell).then(found => found.prepare())
      const familyVerticalMetrics = async (family: string) => (await fontsFor(shell)).familyVerticalMetrics(family)
      const { lawyerAuthorName, readDocumentDefaultsSetting } = await import('../service')
      return (await import('../hosts/docs')).createDocsHost(shell, {
        familyVerticalMetrics,
        author: () => lawyerAuthorName(userData),
        documentDefaults: () => readDocumentDefaultsSetting(join(userData, SETTINGS_FILE_NAME)),
        defaultTemplate: async () => (await legalService()).templates.defaultTemplatePath(),
      })
    },
    sheets: async shell => {
      // In parts, between which the program goes on: what is loaded at once is worked through at one go.
      await import('../xlsx/contract')
      await import('../xlsx/csv')
      const { lawyerAuthorName } = await import('../service')
      return (await import('../hosts/sheets')).createSheetsHost(shell, undefined, () => lawyerAuthorName(userData))
    },
    slides: async shell => {
      const [{ createSlidesHost }, { FontStore, SlideFonts, fontCdnBaseUrl }, { SystemFonts, fontFolders, installedFontPlaces }] =
        await Promise.all([import('../hosts/slides'), import('../fonts'), import('../fonts/system')])
      const {
        isPackaged,
        folders: { temporary, resources },
      } = shell.runtime.program
      const fonts = { installed: installedFontPlaces(fontPlaces(shell)), folders: fontFolders(homedir()), temporary, resources, userData }
      const ownFonts = new SlideFonts({ ...fonts, installed: new SystemFonts(fonts.installed) })
      return createSlidesHost(shell, { fonts, fontStore: new FontStore(ownFonts, { baseUrl: () => fontCdnBaseUrl(isPackaged) }) })
    },
    markdown: async shell => (await import('../hosts/markdown')).createMarkdownHost(shell),
    pdf: async shell => {
      const profileName = async () => (await import('../service')).profileName(userData)
      return (await import('../hosts/pdf')).createPdfHost(shell, { profileName, fonts: fontPlaces(shell) })
    },
  }
}
