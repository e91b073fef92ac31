// The program without its pages: the real shell, hosts and projects over a desktop in memory.

import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { setUiLang } from '../../common'
import { docxToText } from '../../main/docx'
import { createDocsHost } from '../../main/hosts/docs'
import { answerDocumentRequests } from '../../main/hosts/shared'
import { createMarkdownHost } from '../../main/hosts/markdown'
import { createPdfHost } from '../../main/hosts/pdf'
import { ProjectStore } from '../../main/projects'
import { answerHomeRequests, type Shell } from '../../main/shell'
import { createSheetsHost } from '../../main/hosts/sheets'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { slidesHostWithoutFonts } from '../../test/fakes/slides-desk'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { startShell } from '../../test/fakes/shell'

export interface Desk {
  readonly folder: string
  readonly runtime: FakeRuntime
  readonly shell: Shell
  readonly projects: ProjectStore
  /** In the user's folder for documents. */
  readonly path: (name: string) => string
  readonly open: (kind: 'docs' | 'markdown' | 'pdf' | 'sheets' | 'slides', path?: string) => Promise<FakePage>
}

/** Every question is answered with the first button, such as "Restore". */
export async function openDesk(folder: string): Promise<Desk> {
  setUiLang('en')
  const runtime = fakeRuntime(folder)
  runtime.dialogs.message = async (_, options) => {
    runtime.shown.message.push(options)
    if (options.leadsAway?.button === 0) await options.leadsAway.run()
    return 0
  }
  answerDocumentRequests(runtime)
  const projects = new ProjectStore(runtime.program.folders.userData)
  const shell = await startShell(
    runtime,
    {
      docs: async own => createDocsHost(own),
      markdown: async own => createMarkdownHost(own),
      pdf: async own => createPdfHost(own, { profileName: () => 'Ana Reis', fonts: FONT_PLACES }),
      // The check has built the workbook helper before.
      sheets: async own => createSheetsHost(own, process.env.WORKBOOK_HELPER),
      slides: async own => slidesHostWithoutFonts(own),
    },
    projects,
  )
  answerHomeRequests(shell)
  return {
    folder,
    runtime,
    shell,
    projects,
    path: name => join(runtime.program.folders.documents, name),
    open: async (kind, path) => (await shell.documents.openTab(kind, path === undefined ? {} : { path })) as FakePage,
  }
}

/** What another program would read in the user's folder, by name. Hidden files are no concern of the user. */
export async function documentsOf({ path }: Desk): Promise<Record<string, string>> {
  const files = readdirSync(path(''), { recursive: true, withFileTypes: true }).filter(file => file.isFile() && !file.name.startsWith('.'))
  const texts = files.map(async file => {
    const place = join(file.parentPath, file.name)
    const bytes = readFileSync(place)
    const size = `${bytes.length} bytes`
    const text = file.name.endsWith('.docx') ? docxToText(bytes).catch(() => size) : file.name.endsWith('.md') ? bytes.toString() : size
    return [relative(path(''), place), (await text).trim()]
  })
  return Object.fromEntries(await Promise.all(texts)) as Record<string, string>
}
