// How a paragraph looks: its own format over its list, over its style, over the defaults of the document.

import type { LineSpacing, ParagraphFormat, StyleDisplay, TabStop } from '../../../main/docx'
import type { ShownDocument } from '../records/messages'
import { colour, colourOn, cssText, points, type Css } from './css'
import { markerCss, numberPlace, type NumberingLevel, type NumberPlace } from './list-number'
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

export function paragraphLook(attrs: ParagraphAttrs, formats: DocumentFormats): ParagraphLook {
  const sources = sourcesOf(attrs, formats)
  const { level, text } = sources
  const measures = measuresOf(sources, formats)
  const number = level && numberPlace(level, measures, text)
  const marker = level ? markerCss(level, measures) : ''
  const { box, css: edges } = edgesOf(sources, measures)
  const css = {
    ...textDeclarations({ ...text, vanish: undefined }, formats.ratioOf),
    ...heightsCss(sources, measures, formats),
    ...flowCss(sources, measures, formats.document),
    ...edges,
  }
  return { ...measures, markerCss: marker, ...(box && { box }), ...(number && { number }), css: cssText(css) + marker }
}

/** What speaks for a paragraph, from the first that is heard to the last. */
interface Sources {
  format: ParagraphFormat
  level: NumberingLevel | undefined
  /** Its list comes from its style, which then counts more. */
  isStyleList: boolean
  style: StyleDisplay
  headingLevel: number | undefined
  /** The look of its text. */
  text: TextFormat
  /** Whoever says how high its lines are. */
  line: LineSpacing | undefined
  isRightToLeft: boolean
}

function sourcesOf({ styleId, list, format }: ParagraphAttrs, { document, defaults, displayOf }: DocumentFormats): Sources {
  const { styles, numbering, docDefaults = {} } = document
  const style = displayOf(styleId)
  const { numPr: styleList, headingLevel } = styles.get(styleId ?? '') ?? {}
  return {
    format,
    level: list ? numbering.get(list.numId)?.levels.get(list.ilvl) : undefined,
    isStyleList: typeof styleList === 'object' && styleList.numId === list?.numId && (styleList.ilvl ?? 0) === list.ilvl,
    style,
    headingLevel,
    text: { ...defaults, ...style },
    line: [format, style, docDefaults].find(source => source.lineRule !== undefined || source.lineSpacing !== undefined),
    isRightToLeft: format.bidi ?? (style.bidi === true && !format.leftToRight),
  }
}

type Measures = Omit<ParagraphLook, 'box' | 'markerCss' | 'number' | 'css'>

function measuresOf(sources: Sources, { document: { docDefaults = {} }, ratioOf, gridTwips }: DocumentFormats): Measures {
  const { format, level, isStyleList, style, headingLevel, text, line, isRightToLeft } = sources
  const ofList = (own: number | undefined, listed: number | undefined): number | undefined =>
    isStyleList ? (own ?? listed) : (listed ?? own)
  const first = level && (level.hanging === undefined ? level.firstLine : -level.hanging)
  const isOnGrid = gridTwips !== undefined && format.snapToGrid !== false
  const lines = line?.lineRule === 'exact' ? 'exact' : line?.lineRule === 'atLeast' ? 'least' : isOnGrid ? 'grid' : undefined
  const [isAutoBefore, isAutoAfter] = [
    format.spaceBeforeAuto ?? style.spaceBeforeAuto ?? false,
    format.spaceAfterAuto ?? style.spaceAfterAuto ?? false,
  ]
  return {
    align: shownAlign(format, style, isRightToLeft),
    isRightToLeft,
    before: isAutoBefore ? AUTO_SPACE : (format.spaceBefore ?? style.spaceBeforeTwips ?? docDefaults.spaceBeforeTwips ?? 0),
    after: isAutoAfter ? AUTO_SPACE : (format.spaceAfter ?? style.spaceAfterTwips ?? docDefaults.spaceAfterTwips ?? 0),
    indentLeft: format.indentLeft ?? ofList(style.indentLeftTwips, level?.indentLeft) ?? 0,
    indentRight: format.indentRight ?? style.indentRightTwips ?? 0,
    firstLine: format.indentFirstLine ?? ofList(style.indentFirstLineTwips, first) ?? 0,
    isAutoBefore,
    isAutoAfter,
    isContextual: format.contextualSpacing ?? style.contextualSpacing ?? false,
    spacing: lineSpacing(line),
    emptyLine: emptyLine(lineSpacing(line), (format.emptyRunSizeHalfPoints ?? text.sizeHalfPoints!) * 10 * (ratioOf(text) ?? 1)),
    keepNext: format.keepNext ?? style.keepNext ?? false,
    keepLines: format.keepLines ?? style.keepLines ?? false,
    pageBreakBefore: format.pageBreakBefore ?? style.pageBreakBefore ?? false,
    widowControl: format.widowControl ?? style.widowControl ?? true,
    ...(lines && { lines }),
    tabStops: tabStopsOf(style.tabStops, format.tabStops),
    headingLevel,
  }
}

/** How high its lines are, and the spaces around it. */
function heightsCss(
  { format, style, text, line }: Sources,
  { lines, isAutoBefore, isAutoAfter }: Measures,
  { document, lineRatio, gridTwips }: DocumentFormats,
): Css {
  return {
    '--line': line && line !== document.docDefaults ? (line.lineSpacing ?? 1) : `var(--table-line, ${line?.lineSpacing ?? 1})`,
    // In a table; elsewhere the space depends on both neighbours.
    '--before': ownSpace(isAutoBefore && '--first-before', format.spaceBefore ?? style.spaceBeforeTwips),
    '--after': ownSpace(isAutoAfter && '--last-after', format.spaceAfter ?? style.spaceAfterTwips),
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
  }
}

/** How its words run through lines and pages. */
function flowCss({ format, style, isRightToLeft }: Sources, look: Measures, { keepsBrokenLines, compatibilityMode }: ShownDocument): Css {
  const isJustified = look.align === 'justify'
  return {
    direction: isRightToLeft && 'rtl',
    'text-align': format.frameXAlign === 'center' ? 'center' : textAlign(look.align),
    'text-autospace': (format.autoSpace ?? style.autoSpace) === false && 'no-autospace',
    'text-align-last': look.align === 'distribute' && 'justify',
    '--broken-lines': isJustified && !keepsBrokenLines && 'justify',
    // Blanks of justified lines may also shrink, by less than a fifth of what they are in most fonts. Per cent are those of the text's size.
    'word-spacing': isJustified && compatibilityMode >= SHRINKING_BLANKS && '-4.5%',
    float: format.dropCap ? 'left' : format.frameXAlign !== 'center' && format.frameXAlign,
    'break-before': look.pageBreakBefore && 'column',
    'break-after': look.keepNext && 'avoid',
    'break-inside': look.keepLines && 'avoid',
    // Read by what numbers the lines (see line-numbers.ts).
    '--uncounted': (format.suppressLineNumbers ?? style.suppressLineNumbers) && 1,
    ...(!look.widowControl && { orphans: 1, widows: 1 }),
  }
}

/** Indents, ground and lines. These stand outside of the text, and begin with its first line. */
function edgesOf(
  { format, level, style, text, isRightToLeft }: Sources,
  { indentLeft, indentRight, firstLine }: Measures,
): { box: string | undefined; css: Css } {
  const lined = format.borders === undefined ? style : format
  const borders = borderCss(lined)
  const box = Object.keys(borders).length > 0 ? `${cssText(borders)}${indentLeft}/${indentRight}` : undefined
  const ground = format.shadingDisplay ?? format.shadingFill ?? style.shadingFill
  const hanging = box || ground ? Math.max(0, -firstLine) : 0
  const [start, end] = isRightToLeft ? (['right', 'left'] as const) : (['left', 'right'] as const)
  const isUnsaid = (name: 'indentLeft' | 'indentRight'): boolean => format[name] === undefined && style[`${name}Twips`] === undefined
  const css: Css = {
    // Blocks of a section with another page than the main one are moved to where their text stands.
    [`margin-${start}`]: marginCss(start, indentLeft - hanging - outsideTwips(lined, start), !level && isUnsaid('indentLeft')),
    [`margin-${end}`]: marginCss(end, indentRight - outsideTwips(lined, end), isUnsaid('indentRight')),
    'text-indent': firstLine !== 0 && points(firstLine),
    // What floats beside the text counts from its column.
    '--indent': indentLeft !== hanging && points(indentLeft - hanging),
    'background-color': colour(ground),
    ...(text.color === undefined && ground && { color: colourOn(ground) }),
    ...borders,
    ...(hanging > 0 && { [`padding-${start}`]: points(hanging + spaceTwips(lined, start)) }),
  }
  return { box, css }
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
