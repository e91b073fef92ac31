// How a paragraph looks: its own format over its list, over its style, over the defaults of the document.

import type { LineSpacing, ParagraphFormat, StyleDisplay, TabStop } from '../../../main/docx'
import type { ShownDocument } from '../records/messages'
import { colour, colourOn, cssText, points, type Css } from './css'
import { markerCss, numberPlace, type NumberPlace } from './list-number'
import { borderCss, outsideTwips, spaceTwips } from './paragraph-borders'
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
  /** The height of a line without text. */
  emptyLine: number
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
  /** The level of the paragraph's style. */
  headingLevel?: number
  /** Neighbours whose lines and indents are alike stand in one box. */
  box?: string
  /** The size and the font of a list's number, where its definition has them. */
  markerCss: string
  /** The number of a list whose text begins at a stop. */
  number?: NumberPlace
  css: string
}

const AUTO_SPACE = 280
/** The first compatibility mode in which blanks of justified lines shrink. */
const SHRINKING_BLANKS = 15

/** On which the looks of all paragraphs rest. */
interface DocumentFormats {
  document: ShownDocument
  /** The look of text that says nothing of itself. */
  defaults: TextFormat
  displayOf: (styleId: string | null) => StyleDisplay
  lineRatio: (family: string) => number
  /** The ratio of the fonts in which a text is written. */
  ratioOf: (format: TextFormat) => number | undefined
  /** The distance of the lines on which all text stands, as East Asian documents have them. */
  gridTwips: number | undefined
}

export function paragraphLook({ styleId, list, format }: ParagraphAttrs, formats: DocumentFormats): ParagraphLook {
  const { document, defaults, displayOf, lineRatio, ratioOf, gridTwips } = formats
  const { styles, numbering, docDefaults = {}, compatibilityMode } = document
  const style = displayOf(styleId)
  const level = list ? numbering.get(list.numId)?.levels.get(list.ilvl) : undefined
  const styleList = styles.get(styleId ?? '')?.numPr
  const isStyleList = typeof styleList === 'object' && styleList.numId === list?.numId && (styleList.ilvl ?? 0) === list.ilvl
  const ofList = (own: number | undefined, listed: number | undefined): number | undefined =>
    isStyleList ? (own ?? listed) : (listed ?? own)
  const first = level && (level.hanging === undefined ? level.firstLine : -level.hanging)
  const text = { ...defaults, ...style }
  const line = [format, style, docDefaults].find(source => source.lineRule !== undefined || source.lineSpacing !== undefined)
  const isOnGrid = gridTwips !== undefined && format.snapToGrid !== false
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
    emptyLine: emptyLine(lineSpacing(line), (format.emptyRunSizeHalfPoints ?? text.sizeHalfPoints!) * 10 * (ratioOf(text) ?? 1)),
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
  const isUnsaid = (name: 'indentLeft' | 'indentRight'): boolean => format[name] === undefined && style[`${name}Twips`] === undefined
  const css: Css = {
    ...textDeclarations({ ...text, vanish: undefined }, ratioOf),
    '--line': line && line !== docDefaults ? (line.lineSpacing ?? 1) : `var(--table-line, ${line?.lineSpacing ?? 1})`,
    // In a table; elsewhere the space depends on both neighbours.
    '--before': ownSpace(look.isAutoBefore && '--first-before', format.spaceBefore ?? style.spaceBeforeTwips),
    '--after': ownSpace(look.isAutoAfter && '--last-after', format.spaceAfter ?? style.spaceAfterTwips),
    // For runs of complex scripts, which have a size and a weight of their own.
    '--cs-size': style.sizeCsHalfPoints && `${style.sizeCsHalfPoints / 2}pt`,
    '--cs-weight': style.boldCs && 'bold',
    // The size of the document's defaults gives way to that of a table's style, that of a paragraph's does not.
    ...(style.sizeHalfPoints === undefined && { 'font-size': `var(--table-size, ${text.sizeHalfPoints! / 2}pt)` }),
    ...(lines === 'exact' && { 'line-height': points(line?.lineRawTwips ?? 240) }),
    '--least': lines === 'least' && points(line?.lineRawTwips ?? 0),
    '--grid': lines === 'grid' && points(gridTwips!),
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
    [`margin-${start}`]: marginCss(start, look.indentLeft - hanging - outsideTwips(lined, start), !level && isUnsaid('indentLeft')),
    [`margin-${end}`]: marginCss(end, look.indentRight - outsideTwips(lined, end), isUnsaid('indentRight')),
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

/** `isOfTable`: the paragraph leaves it to the style of the table around it, if there is one. */
function marginCss(side: string, twips: number, isOfTable: boolean): string {
  return `calc(${points(twips)} + var(--shift-${side}, 0px)${isOfTable ? ` + var(--table-${side}, 0px)` : ''})`
}

/** The paragraph adds its stops to those of the style, and may clear these. Lines in the place of tabs are not drawn. */
function tabStopsOf(ofStyle: readonly TabStop[] = [], own: readonly TabStop[] = []): TabStop[] {
  const places = new Set(own.map(stop => stop.pos))
  return [...ofStyle.filter(stop => !places.has(stop.pos)), ...own]
    .filter(stop => stop.val !== 'clear' && stop.val !== 'bar')
    .toSorted((a, b) => a.pos - b.pos)
}

function spaceOf(isAuto: boolean | undefined, twips: number | undefined): number {
  return isAuto ? AUTO_SPACE : (twips ?? 0)
}

function lineSpacing({ lineRule, lineRawTwips = 240, lineSpacing: lines = 1 }: LineSpacing = {}): ParagraphLook['spacing'] {
  return lineRule === 'exact' || lineRule === 'atLeast' ? { line: lineRawTwips, lineRule } : { line: lines, lineRule: 'auto' }
}

function emptyLine({ line, lineRule }: ParagraphLook['spacing'], plainTwips: number): number {
  return lineRule === 'exact' ? line : lineRule === 'atLeast' ? Math.max(line, plainTwips) : line * plainTwips
}

/** `auto` is the variable that takes the space of a web page away at the edge of a cell. */
function ownSpace(auto: string | false, twips: number | undefined): string | undefined {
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
