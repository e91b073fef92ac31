// How a document would read after a save with other styles, lists, fonts and colours, for an editor that shows them at once.

import { loadDocxZip } from '../package'
import type { DocDefaults, NumberingDefinition, ParsedDocx, StyleMap, ThemeColors, ThemeFonts } from '../model'
import { THEME_PART_PATH, editedThemeXml, parseTheme } from '../parts/theme'
import { parseStyles } from '../read/formats/styles'
import { parseNumbering } from '../read/numbering'
import { headingStyleIds } from '../read/parse-docx'
import { BLANK_NUMBERING_XML, applyNumberingEdits } from './numbering'
import type { DocxSaveOptions } from './save/options'
import { NEW_STYLES_XML, applyStyleUpserts } from './save/style-upserts'

export type StylingEdits = Pick<DocxSaveOptions, 'styleUpserts' | 'numbering' | 'themeFonts' | 'themeColors'>

export interface Styling {
  styles: StyleMap
  docDefaults?: DocDefaults
  headingStyleIds: Map<number, string>
  numbering: Map<string, NumberingDefinition>
  themeFonts: ThemeFonts | null
  themeColors: ThemeColors | null
}

/** The parts are edited as in a save and read as in a file, so what is shown is what will be there. */
export async function readStyling(document: ParsedDocx, edits: StylingEdits): Promise<Styling> {
  const { styleUpserts = [], numbering, themeFonts, themeColors } = edits
  const zip = await loadDocxZip(document.internal.originalBytes)
  const edit = async (path: string, write: (stored: string | undefined) => string): Promise<void> =>
    zip.set(path, write(await zip.text(path)))
  if (themeFonts || themeColors) await edit(THEME_PART_PATH, stored => editedThemeXml(stored, themeFonts, themeColors))
  if (styleUpserts.length > 0) await edit('word/styles.xml', (stored = NEW_STYLES_XML) => applyStyleUpserts(stored, styleUpserts))
  if (numbering) await edit('word/numbering.xml', (stored = BLANK_NUMBERING_XML) => applyNumberingEdits(stored, numbering))
  const { fonts, colors } = await parseTheme(zip)
  const { styles, docDefaults } = await parseStyles(zip, colors, fonts)
  return {
    styles,
    docDefaults,
    headingStyleIds: headingStyleIds(styles),
    numbering: (await parseNumbering(zip)).defs,
    themeFonts: fonts ?? null,
    themeColors: colors ?? null,
  }
}
