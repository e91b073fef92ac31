// How a document looks: what all of its texts, lists and tables rest on.

import type { Node } from 'prosemirror-model'
import {
  NEW_THEME_FONTS,
  type CharacterFormat,
  type ListReference,
  type ParagraphFormat,
  type SectionSettings,
  type StyleDisplay,
} from '../../../main/docx'
import type { ChartTheme } from '../../../main/charts/read'
import { computeListMarkers } from '../../../main/office-graphics/lists'
import type { ShownDocument, StylingAnswer } from '../records/messages'
import { defaultStyle } from '../records/styles'
import { cssText, points } from './css'
import { DEFAULT_TAB_TWIPS } from './lengths'
import { paragraphLook, type ParagraphAttrs, type ParagraphLook } from './paragraph-look'
import { alignCss, CELL_MARGIN } from './table-css'
import { textDeclarations, type TextFormat } from './text-css'

/** How a run's format tells what of it comes from the theme. */
type ThemedFields = Pick<CharacterFormat, 'styleId' | 'rawRPr' | 'themeRFonts' | 'derivedColor'>

type Themed = ThemedFields & Pick<CharacterFormat, 'font' | 'fontAscii' | 'csFont' | 'color' | 'tone'>

export interface DocumentLook {
  paragraph(attrs: ParagraphAttrs): ParagraphLook
  /** The look of a run, with its character style. */
  text(format: TextFormat & ThemedFields): string
  /** With the fonts and the colour that the document's theme has now. */
  themed<Format extends Themed>(format: Format): Format
  /** What the paragraphs in a table of this style have where neither they nor their own styles say anything. */
  table(styleId: string | undefined): string
  /** What the file says of a table that begins where the text does, in twips. */
  readonly tableIndent: number
  /** The text format that a paragraph of this style begins with. */
  styleText(styleId: string | null): TextFormat
  /** The numbers of lists that have nothing to do with those of the body. */
  markers(items: readonly ListReference[]): readonly (string | undefined)[]
  readonly defaultTabTwips: number
  /** The spaces of neighbours are added. */
  readonly addsSpaces: boolean
  /** After a page break the end of its paragraph is an empty line. */
  readonly endsBehindBreaks: boolean
  /** How wide the text of the last section is. */
  readonly textTwips: number
  /** What draws the chart of a part; no part for one that was made here. */
  chartPart(path: string): { xml?: string; theme: ChartTheme }
  /** What was measured; it holds as long as this look. */
  readonly measured: WeakMap<Node, number>
  /** How wide the columns of tables are shown, as long as this look holds. */
  readonly columns: WeakMap<Node, readonly number[]>
}

/** What the writers of these files assume where the file says nothing. */
const FALLBACK = { fontAscii: 'Times New Roman', sizeHalfPoints: 20 }
/** The first compatibility mode in which tables without an indent begin where the text does. Before, the text in them did. */
const TABLES_IN_TEXT = 15
/** The first one in which cells leave no line of a paragraph alone. */
const CELLS_KEEP_LINES = 15

/** A look that others hold while the document's styles change. */
export interface RenewableLook extends DocumentLook {
  /** Everything that was drawn before is to be drawn again. */
  renew(formats: StylingAnswer['formats'] | undefined): void
}

export function renewableLook(document: ShownDocument, lineRatio: (family: string) => number): RenewableLook {
  let look = documentLook(document, lineRatio)
  return {
    paragraph: attrs => look.paragraph(attrs),
    text: format => look.text(format),
    themed: format => look.themed(format),
    table: styleId => look.table(styleId),
    tableIndent: look.tableIndent,
    styleText: styleId => look.styleText(styleId),
    markers: items => look.markers(items),
    defaultTabTwips: look.defaultTabTwips,
    addsSpaces: look.addsSpaces,
    endsBehindBreaks: look.endsBehindBreaks,
    textTwips: look.textTwips,
    chartPart: path => look.chartPart(path),
    get measured() {
      return look.measured
    },
    get columns() {
      return look.columns
    },
    renew: formats => void (look = documentLook(document, lineRatio, formats)),
  }
}

/** `formats` are those runs' that the theme of the file gave another look. */
export function documentLook(
  document: ShownDocument,
  lineRatio: (family: string) => number,
  formats?: StylingAnswer['formats'],
): DocumentLook {
  const { styles, numbering, docDefaults = {}, compatibilityMode } = document
  const page = document.sections.at(-1)?.settings
  const usual = defaultStyle(styles)
  const displayOf = (styleId: string | null): StyleDisplay => (styles.get(styleId ?? '') ?? usual)?.display ?? {}
  const defaults: TextFormat = {
    ...FALLBACK,
    ...docDefaults,
    ...(docDefaults.asciiFont && { fontAscii: docDefaults.asciiFont }),
    ...(docDefaults.eastAsiaFont && { font: docDefaults.eastAsiaFont }),
  }
  // A format often names no font for these letters; they are then those of the document's own.
  const eastAsianRatio = document.isMostlyEastAsian ? lineRatio(docDefaults.eastAsiaFont ?? '宋体') : 0
  const ratioOf = ({ font, fontAscii }: TextFormat): number | undefined => {
    const family = eastAsianRatio > 0 ? (font ?? fontAscii) : fontAscii
    return family === undefined ? undefined : Math.max(lineRatio(family), eastAsianRatio)
  }
  const all = { document, defaults, displayOf, lineRatio, ratioOf, gridTwips: gridOf(page?.docGrid) }
  const known = new KnownLooks(attrs => paragraphLook(attrs, all))
  const themed: DocumentLook['themed'] = format => themedFormat(format, formats)
  const styleText = (styleId: string | null): TextFormat => ({ ...defaults, ...displayOf(styleId) })

  return {
    paragraph: attrs => known.look(attrs),
    text(given) {
      const { styleId, ...format } = themed(given)
      return cssText(textDeclarations({ ...(styleId ? characterDisplay(styles.get(styleId)?.display) : {}), ...format }, ratioOf))
    },
    themed,
    table(styleId) {
      const { paraSpacing, paraJc, paraIndent } = styles.get(styleId ?? '')?.tableDisplay ?? {}
      const { beforeTwips, afterTwips, lineSpacing } = paraSpacing ?? {}
      return cssText({
        '--overhang': compatibilityMode >= TABLES_IN_TEXT && 0,
        '--together': compatibilityMode < CELLS_KEEP_LINES && 1,
        'text-align': alignCss(paraJc),
        '--table-left': points(paraIndent?.leftTwips ?? 0),
        '--table-right': points(paraIndent?.rightTwips ?? 0),
        '--table-before': points(beforeTwips ?? docDefaults.spaceBeforeTwips ?? 0),
        '--table-after': points(afterTwips ?? docDefaults.spaceAfterTwips ?? 0),
        '--table-line': lineSpacing,
      })
    },
    tableIndent: compatibilityMode >= TABLES_IN_TEXT ? 0 : CELL_MARGIN,
    styleText,
    markers: items => computeListMarkers(items, numbering),
    defaultTabTwips: document.defaultTabStopTwips ?? DEFAULT_TAB_TWIPS,
    addsSpaces: document.addsParagraphSpaces === true,
    endsBehindBreaks: document.endsBehindBreaks === true,
    textTwips: page ? page.pageWidth - page.marginLeft - page.marginRight - (page.gutter ?? 0) : 0,
    measured: new WeakMap(),
    columns: new WeakMap(),
    chartPart(path) {
      const xml = document.charts?.get(path)
      const { major, minor } = document.themeFonts ?? (xml === undefined ? NEW_THEME_FONTS : {})
      return { xml, theme: { colors: document.themeColors ?? {}, majorFont: major, minorFont: minor } }
    },
  }
}

/** Thousands of paragraphs have equal formats, each in a record of its own. */
class KnownLooks {
  readonly #ofRecords = new WeakMap<ParagraphFormat, Map<string, ParagraphLook>>()
  /** By the text of their formats. */
  readonly #alike = new Map<string, Map<string, ParagraphLook>>()

  constructor(private readonly read: (attrs: ParagraphAttrs) => ParagraphLook) {}

  look(attrs: ParagraphAttrs): ParagraphLook {
    const { format, styleId, list } = attrs
    const looks = this.#ofRecords.get(format) ?? this.#looksOf(format)
    const key = `${styleId}/${list?.numId}/${list?.ilvl}`
    const look = looks.get(key) ?? this.read(attrs)
    looks.set(key, look)
    return look
  }

  #looksOf(format: ParagraphFormat): Map<string, ParagraphLook> {
    const text = JSON.stringify(format)
    const looks = this.#alike.get(text) ?? new Map<string, ParagraphLook>()
    this.#alike.set(text, looks)
    this.#ofRecords.set(format, looks)
    return looks
  }
}

/** With the fonts and the colour that the theme has now, where they are the theme's. */
function themedFormat<Format extends Themed>(format: Format, formats: StylingAnswer['formats'] | undefined): Format {
  const now = formats?.get(format.rawRPr ?? '')
  if (!now) return format
  const { themeRFonts = {}, derivedColor } = format
  return {
    ...format,
    ...(themeRFonts.font !== undefined && themeRFonts.font === format.font && { font: now.font }),
    ...(themeRFonts.fontAscii !== undefined &&
      themeRFonts.fontAscii === format.fontAscii && { fontAscii: now.fontAscii, csFont: now.csFont }),
    ...(derivedColor !== undefined && derivedColor === format.color && { color: now.color, tone: now.tone }),
  }
}

function gridOf(grid: SectionSettings['docGrid']): number | undefined {
  return grid?.type === 'lines' || grid?.type === 'linesAndChars' ? grid.linePitch || undefined : undefined
}

/** A character style says nothing of the paragraph. */
function characterDisplay(display: StyleDisplay = {}): TextFormat {
  const { align: _, shadingFill, ...text } = display
  return { ...text, ...(shadingFill && { shading: shadingFill }) }
}
