// How a paragraph looks: its own format over its list, over its style, over the defaults of the document.

import type { Node } from 'prosemirror-model'
import type {
  CharacterFormat,
  ListReference,
  ParagraphFormat,
  LineSpacing,
  SectionSettings,
  StyleDisplay,
  TabStop,
} from '../../../main/docx'
import type { ChartTheme } from '../../../main/charts/read'
import { computeListMarkers } from '../../../main/office-graphics/lists'
import type { ShownDocument, StylingAnswer } from '../records/messages'
import { defaultStyle } from '../records/styles'
import { colour, colourOn, cssText, points, type Css } from './css'
import { DEFAULT_TAB_TWIPS } from './lengths'
import { markerCss, numberPlace, type NumberPlace } from './list-number'
import { borderCss, outsideTwips, spaceTwips } from './paragraph-borders'
import { CELL_MARGIN } from './table-css'
import { textDeclarations, type TextFormat } from './text-css'

/** What the editor's paragraphs say of themselves. */
export interface ParagraphAttrs {
  styleId: string | null
  list: { numId: string; ilvl: number } | null
  format: ParagraphFormat
}

/** Lengths are twips. */
export interface ParagraphLook {
  align?: ParagraphFormat['align']
  isRightToLeft: boolean
  before: number
  after: number
  indentLeft: number
  indentRight: number
  firstLine: number
  isContextual: boolean
  /** A multiple of a single line, or the twips that the rule is about. */
  spacing: { line: number; lineRule: 'auto' | 'atLeast' | 'exact' }
  keepNext: boolean
  keepLines: boolean
  pageBreakBefore: boolean
  widowControl: boolean
  /** The spaces are those of a web page. */
  isAutoBefore: boolean
  isAutoAfter: boolean
  /** How the heights of its lines are found, where that is not by the text alone (see document.css). */
  lines?: 'exact' | 'least' | 'grid'
  tabStops: readonly TabStop[]
  /** Of its style. */
  headingLevel?: number
  /** Neighbours whose lines and indents are alike stand in one box. */
  box?: string
  /** The size and the font of a list's number, where its definition has them. */
  markerCss: string
  /** Of a list whose text begins at a stop. */
  number?: NumberPlace
  css: string
}

/** How a run's format tells what of it comes from the theme. */
type ThemedFields = Pick<CharacterFormat, 'styleId' | 'rawRPr' | 'themeRFonts' | 'derivedColor'>

type Themed = ThemedFields & Pick<CharacterFormat, 'font' | 'fontAscii' | 'csFont' | 'color' | 'tone'>

export interface DocumentLook {
  paragraph(attrs: ParagraphAttrs): ParagraphLook
  /** Of a run, with its character style. */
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
  /** How wide the text of the last section is. */
  readonly textTwips: number
  /** What draws the chart of a part; no part for one that was made here. */
  chartPart(path: string): { xml?: string; theme: ChartTheme }
  /** What was measured; it holds as long as this look. */
  readonly measured: WeakMap<Node, number>
  /** How wide the columns of tables are shown, as long as this look holds. */
  readonly columns: WeakMap<Node, readonly number[]>
}

const AUTO_SPACE = 280
/** What the writers of these files assume where the file says nothing. */
const FALLBACK = { fontAscii: 'Times New Roman', sizeHalfPoints: 20 }
/** The first compatibility mode in which they do. */
const SHRINKING_BLANKS = 15
/** The first one in which tables without an indent begin where the text does. Before, the text in them did. */
const TABLES_IN_TEXT = 15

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
  const grid = gridOf(page?.docGrid)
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
  const known = new KnownLooks()
  const themed: DocumentLook['themed'] = format => themedFormat(format, formats)
  const styleText = (styleId: string | null): TextFormat => ({ ...defaults, ...displayOf(styleId) })

  const read = ({ styleId, list, format }: ParagraphAttrs): ParagraphLook => {
    const style = displayOf(styleId)
    const level = list ? numbering.get(list.numId)?.levels.get(list.ilvl) : undefined
    const styleList = styles.get(styleId ?? '')?.numPr
    const isStyleList = typeof styleList === 'object' && styleList.numId === list?.numId
    const ofList = (own: number | undefined, listed: number | undefined): number | undefined =>
      isStyleList ? (own ?? listed) : (listed ?? own)
    const first = level && (level.hanging === undefined ? level.firstLine : -level.hanging)
    const text = { ...defaults, ...style }
    const line = [format, style, docDefaults].find(source => source.lineRule !== undefined || source.lineSpacing !== undefined)
    const isOnGrid = grid !== undefined && format.snapToGrid !== false
    const lines: ParagraphLook['lines'] =
      line?.lineRule === 'exact' ? 'exact' : line?.lineRule === 'atLeast' ? 'least' : isOnGrid ? 'grid' : undefined
    const ground = format.shadingDisplay ?? format.shadingFill ?? style.shadingFill
    const isRightToLeft = format.bidi ?? (style.bidi === true && !format.leftToRight)
    const look = {
      align: shownAlign(format, style, isRightToLeft),
      isRightToLeft,
      before: spaceOf(
        format.spaceBeforeAuto ?? style.spaceBeforeAuto,
        format.spaceBefore ?? style.spaceBeforeTwips ?? docDefaults.spaceBeforeTwips,
      ),
      after: spaceOf(
        format.spaceAfterAuto ?? style.spaceAfterAuto,
        format.spaceAfter ?? style.spaceAfterTwips ?? docDefaults.spaceAfterTwips,
      ),
      indentLeft: format.indentLeft ?? ofList(style.indentLeftTwips, level?.indentLeft) ?? 0,
      indentRight: format.indentRight ?? style.indentRightTwips ?? 0,
      firstLine: format.indentFirstLine ?? ofList(style.indentFirstLineTwips, first) ?? 0,
      isAutoBefore: format.spaceBeforeAuto ?? style.spaceBeforeAuto ?? false,
      isAutoAfter: format.spaceAfterAuto ?? style.spaceAfterAuto ?? false,
      isContextual: format.contextualSpacing ?? style.contextualSpacing ?? false,
      spacing: lineSpacing(line),
      keepNext: format.keepNext ?? style.keepNext ?? false,
      keepLines: format.keepLines ?? style.keepLines ?? false,
      pageBreakBefore: format.pageBreakBefore ?? style.pageBreakBefore ?? false,
      widowControl: format.widowControl ?? style.widowControl ?? true,
      ...(lines && { lines }),
      tabStops: tabStopsOf(style.tabStops, format.tabStops),
      headingLevel: styles.get(styleId ?? '')?.headingLevel,
      markerCss: '',
    }
    if (level) look.markerCss = markerCss(level, look)
    const number = level && numberPlace(level, look, text)
    const lined = format.borders === undefined ? style : format
    const borders = borderCss(lined)
    const box = Object.keys(borders).length > 0 ? `${cssText(borders)}${look.indentLeft}/${look.indentRight}` : undefined
    const start = isRightToLeft ? 'right' : 'left'
    const end = isRightToLeft ? 'left' : 'right'
    // Lines stand outside of the text, and begin with its first line.
    const hanging = box || ground ? Math.max(0, -look.firstLine) : 0
    if (hanging > 0) borders[`padding-${start}`] = points(hanging + spaceTwips(lined, start))
    const css: Css = {
      ...textDeclarations({ ...text, vanish: undefined }, ratioOf),
      '--line': line && line !== docDefaults ? (line.lineSpacing ?? 1) : `var(--table-line, ${line?.lineSpacing ?? 1})`,
      // In a table; elsewhere the space depends on both neighbours.
      '--before': ownSpace(look.isContextual, look.isAutoBefore && '--first-before', format.spaceBefore ?? style.spaceBeforeTwips),
      '--after': ownSpace(look.isContextual, look.isAutoAfter && '--last-after', format.spaceAfter ?? style.spaceAfterTwips),
      // For runs of complex scripts, which have a size and a weight of their own.
      '--cs-size': style.sizeCsHalfPoints && `${style.sizeCsHalfPoints / 2}pt`,
      '--cs-weight': style.boldCs && 'bold',
      // The size of the document's defaults gives way to that of a table's style, that of a paragraph's does not.
      ...(style.sizeHalfPoints === undefined && { 'font-size': `var(--table-size, ${text.sizeHalfPoints! / 2}pt)` }),
      ...(lines === 'exact' && { 'line-height': points(line?.lineRawTwips ?? 240) }),
      '--least': lines === 'least' && points(line?.lineRawTwips ?? 0),
      '--grid': lines === 'grid' && points(grid!),
      // An empty paragraph is as high as its mark.
      '--mark-size': format.emptyRunSizeHalfPoints && `${format.emptyRunSizeHalfPoints / 2}pt`,
      '--mark-ratio': format.emptyRunFontFamily && lineRatio(format.emptyRunFontFamily),
      direction: isRightToLeft && 'rtl',
      'text-align': format.frameXAlign === 'center' ? 'center' : textAlign(look.align),
      'text-autospace': (format.autoSpace ?? style.autoSpace) === false && 'no-autospace',
      'text-align-last': look.align === 'distribute' && 'justify',
      '--broken-lines': look.align === 'justify' && !document.keepsBrokenLines && 'justify',
      // Blanks of justified lines may also shrink, by less than a fifth of what they are in most fonts. Per cent are those of the text's size.
      'word-spacing': look.align === 'justify' && compatibilityMode >= SHRINKING_BLANKS && '-4.5%',
      // Blocks of a section with another page than the main one are moved to where their text stands.
      [`margin-${start}`]: `calc(${points(look.indentLeft - hanging - outsideTwips(lined, start))} + var(--shift-${start}, 0px))`,
      [`margin-${end}`]: `calc(${points(look.indentRight - outsideTwips(lined, end))} + var(--shift-${end}, 0px))`,
      'text-indent': look.firstLine !== 0 && points(look.firstLine),
      // What floats beside the text counts from its column.
      '--indent': look.indentLeft !== hanging && points(look.indentLeft - hanging),
      float: format.dropCap ? 'left' : format.frameXAlign !== 'center' && format.frameXAlign,
      'break-before': look.pageBreakBefore && 'column',
      'break-after': look.keepNext && 'avoid',
      'break-inside': look.keepLines && 'avoid',
      // Read by what numbers the lines (see line-numbers.ts).
      '--uncounted': (format.suppressLineNumbers ?? style.suppressLineNumbers) && 1,
      ...(!look.widowControl && { orphans: 1, widows: 1 }),
      'background-color': colour(ground),
      ...(text.color === undefined && ground && { color: colourOn(ground) }),
      ...borders,
    }
    return { ...look, ...(box && { box }), ...(number && { number }), css: cssText(css) + look.markerCss }
  }

  return {
    paragraph: attrs => known.look(attrs, read),
    text(given) {
      const { styleId, ...format } = themed(given)
      return cssText(textDeclarations({ ...(styleId ? characterDisplay(styles.get(styleId)?.display) : {}), ...format }, ratioOf))
    },
    themed,
    table(styleId) {
      const { paraSpacing, paraJc } = styles.get(styleId ?? '')?.tableDisplay ?? {}
      const { beforeTwips, afterTwips, lineSpacing } = paraSpacing ?? {}
      return cssText({
        '--overhang': compatibilityMode >= TABLES_IN_TEXT && 0,
        'text-align': paraJc === 'both' ? 'justify' : paraJc,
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
    textTwips: page ? page.pageWidth - page.marginLeft - page.marginRight - (page.gutter ?? 0) : 0,
    measured: new WeakMap(),
    columns: new WeakMap(),
    chartPart: path => ({
      xml: document.charts?.get(path),
      theme: { colors: document.themeColors ?? {}, majorFont: document.themeFonts?.major, minorFont: document.themeFonts?.minor },
    }),
  }
}

/** Thousands of paragraphs have equal formats, each in a record of its own. */
class KnownLooks {
  readonly #ofRecords = new WeakMap<ParagraphFormat, Map<string, ParagraphLook>>()
  /** By the text of their formats. */
  readonly #alike = new Map<string, Map<string, ParagraphLook>>()

  look(attrs: ParagraphAttrs, read: (attrs: ParagraphAttrs) => ParagraphLook): ParagraphLook {
    const { format, styleId, list } = attrs
    const looks = this.#ofRecords.get(format) ?? this.#looksOf(format)
    const key = `${styleId}/${list?.numId}/${list?.ilvl}`
    const look = looks.get(key) ?? read(attrs)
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

export interface Neighbour {
  look: ParagraphLook
  styleId: string | null
  /** The list that it is an item of. */
  numId?: string
}

/** The space between two neighbours, in twips: the larger one of both, unless the document adds them. */
export function spaceBetween(above: Neighbour | undefined, { look: below, styleId, numId }: Neighbour, isSum = false): number {
  const isClose = (look: ParagraphLook): boolean => above?.styleId === styleId && look.isContextual
  const before = isClose(below) ? 0 : below.before
  if (!above || isClose(above.look)) return before
  const isAuto = above.look.isAutoAfter && below.isAutoBefore
  const isList = numId !== undefined && above.numId === numId
  const after = isList && above.look.isAutoAfter ? 0 : above.look.after
  const own = isList && below.isAutoBefore ? 0 : before
  return isSum && !isAuto ? after + own : Math.max(after, own)
}

/** The distance of the lines on which all text stands, as East Asian documents have them. */
function gridOf(grid: SectionSettings['docGrid']): number | undefined {
  return grid?.type === 'lines' || grid?.type === 'linesAndChars' ? grid.linePitch || undefined : undefined
}

/** The paragraph adds its stops to those of the style, and may clear these. Lines in the place of tabs are not drawn. */
function tabStopsOf(ofStyle: readonly TabStop[] = [], own: readonly TabStop[] = []): TabStop[] {
  const places = new Set(own.map(stop => stop.pos))
  return [...ofStyle.filter(stop => !places.has(stop.pos)), ...own]
    .filter(stop => stop.val !== 'clear' && stop.val !== 'bar')
    .toSorted((a, b) => a.pos - b.pos)
}

/** A character style says nothing of the paragraph. */
function characterDisplay(display: StyleDisplay = {}): TextFormat {
  const { align: _, shadingFill, ...text } = display
  return { ...text, ...(shadingFill && { shading: shadingFill }) }
}

function spaceOf(isAuto: boolean | undefined, twips: number | undefined): number {
  return isAuto ? AUTO_SPACE : (twips ?? 0)
}

function lineSpacing({ lineRule, lineRawTwips = 240, lineSpacing: lines = 1 }: LineSpacing = {}): ParagraphLook['spacing'] {
  return lineRule === 'exact' || lineRule === 'atLeast' ? { line: lineRawTwips, lineRule } : { line: lines, lineRule: 'auto' }
}

/** `auto` is the variable that takes the space of a web page away at the edge of a cell. */
function ownSpace(isContextual: boolean, auto: string | false, twips: number | undefined): string | undefined {
  if (isContextual) return '0pt'
  if (auto) return `var(${auto}, ${points(AUTO_SPACE)})`
  return twips === undefined ? undefined : points(twips)
}

/** In a paragraph from right to left the file's left is the reader's right; a format of its own tells the reader's already. */
function shownAlign(format: ParagraphFormat, style: StyleDisplay, isRightToLeft: boolean): ParagraphFormat['align'] {
  if (!isRightToLeft || (format.bidi && format.align)) return format.align ?? style.align
  return swappedAlign(format.align ?? style.align)
}

export function swappedAlign(align: ParagraphFormat['align']): ParagraphFormat['align'] {
  return align === 'left' ? 'right' : align === 'right' ? 'left' : align
}

function textAlign(align: ParagraphFormat['align']): string | undefined {
  return align === 'distribute' ? 'justify' : align
}
