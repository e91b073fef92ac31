// The page of a section: its `w:sectPr` as a record of settings, and settings put into a `w:sectPr`. Lengths are twips.

import {
  childTexts,
  editChild,
  element,
  elementsOf,
  openTag,
  rawAttr,
  readAttr,
  setAttrs,
  startTagOf,
  wholeAttr,
} from '../../office-graphics/markup'
import { isOnAttr, rawBool } from '../markup/on-off'
import { valued } from '../markup/valued-elements'
import { present, type PageBorderProps, type PageLine, type PageSide, type SectionSettings } from '../model'

/**
 * The schema fixes the sequence of a section's children, so every edit below hands this list to
 * `editChild` together with the child's name.
 */
const SECT_PR_ORDER = [
  'w:headerReference',
  'w:footerReference',
  'w:footnotePr',
  'w:endnotePr',
  'w:type',
  'w:pgSz',
  'w:pgMar',
  'w:paperSrc',
  'w:pgBorders',
  'w:lnNumType',
  'w:pgNumType',
  'w:cols',
  'w:formProt',
  'w:vAlign',
  'w:noEndnote',
  'w:titlePg',
  'w:textDirection',
  'w:bidi',
  'w:rtlGutter',
  'w:docGrid',
  'w:printerSettings',
  'w:sectPrChange',
]

/** US Letter with margins of one inch. */
const DEFAULT_SECTION = { pageWidth: 12240, pageHeight: 15840, margin: 1440 }
/**
 * Half an inch. It stands in on reading when the header, the footer or the columns state no
 * distance.
 */
const DEFAULT_DISTANCE = 720

/** What writers take when the caller names no distance: 1.25 cm, and a little more than half of that between columns. */
const NEW_DISTANCE = 708
const NEW_COLUMN_SPACE = 425

const GRID_TYPES = ['lines', 'linesAndChars', 'snapToChars'] as const

/** Empty text gives the defaults. */
export function sectionSettingsFromXml(sectPr: string): SectionSettings {
  const children = childrenOf(sectPr)
  const size = children.get('w:pgSz')
  const margins = children.get('w:pgMar')
  const columns = children.get('w:cols')
  const borders = children.get('w:pgBorders')
  // Only a missing margin becomes 1440; a stored 0 stays 0.
  const margin = (name: string): number => wholeAttr(margins, name) ?? DEFAULT_SECTION.margin
  // Widths of zero or less are dropped, and the record carries the rest only when at least two
  // remain, as one width describes no split.
  const widths = columnWidths(columns).filter(width => width > 0)
  // The operators differ on purpose: `||` turns a gutter of 0 or a switched-off flag into an
  // absent field, while `??` keeps a stored 0 for the header, footer and column distances.
  return present<SectionSettings>({
    pageWidth: wholeAttr(size, 'w:w') ?? DEFAULT_SECTION.pageWidth,
    pageHeight: wholeAttr(size, 'w:h') ?? DEFAULT_SECTION.pageHeight,
    orientation: rawAttr(size, 'w:orient') === 'landscape' ? 'landscape' : 'portrait',
    marginTop: margin('w:top'),
    marginRight: margin('w:right'),
    marginBottom: margin('w:bottom'),
    marginLeft: margin('w:left'),
    gutter: wholeAttr(margins, 'w:gutter') || undefined,
    headerDist: wholeAttr(margins, 'w:header') ?? DEFAULT_DISTANCE,
    footerDist: wholeAttr(margins, 'w:footer') ?? DEFAULT_DISTANCE,
    vAlign: (['center', 'both', 'bottom'] as const).find(value => value === rawAttr(children.get('w:vAlign'), 'w:val')),
    pageBorder: hasVisiblePageBorder(borders),
    pageBorderProps: pageBorderPropsOf(borders),
    lineNumbers: lineNumbersOf(children.get('w:lnNumType')),
    columns: wholeAttr(columns, 'w:num') ?? 1,
    colSpace: wholeAttr(columns, 'w:space') ?? DEFAULT_DISTANCE,
    colWidths: widths.length > 1 ? widths : undefined,
    colSep: isOnAttr(columns, 'w:sep') || undefined,
    bidi: rawBool(children.get('w:bidi')) || undefined,
    docGrid: docGridOf(children.get('w:docGrid')),
    textDirection: textDirectionOf(children.get('w:textDirection')),
  })
}

/** A custom page border stays while the record tells of the same; else it is written as told, by default as the plain one. */
export function applySectionSettings(sectPr: string, settings: SectionSettings): string {
  const { pageWidth, pageHeight, orientation, pageBorder, colSep, bidi } = settings
  // Portrait needs no `w:orient`, because reading takes everything but "landscape" as portrait.
  const size = { 'w:w': pageWidth, 'w:h': pageHeight, 'w:orient': orientation === 'landscape' ? orientation : undefined }
  let xml = putProperty(sectPr, 'w:pgSz', element('w:pgSz', size))
  xml = editChild(xml, SECT_PR_ORDER, 'w:pgMar', old => marginsXml(old, settings))
  // Without `pageBorder` the element goes. With it the old text is tried first, because it may
  // hold details that the record has no field for.
  xml = editChild(xml, SECT_PR_ORDER, 'w:pgBorders', old =>
    pageBorder ? (sameBorder(old, settings) ?? newPageBorder(settings.pageBorderProps)) : undefined,
  )
  xml = editChild(xml, SECT_PR_ORDER, 'w:cols', old => columnsXml(old, settings))
  // This has to follow the edit of the columns, which may replace the whole `w:cols` and the
  // separator with it. A section that still has no `w:cols` gets none here.
  if (colSep) xml = editChild(xml, SECT_PR_ORDER, 'w:cols', columns => columns && setAttrs(columns, { 'w:sep': '1' }))
  // Undefined means that the caller says nothing of the direction, so the stored one stays; false
  // is an answer and goes on to the next line.
  if (bidi === undefined) return xml
  // An element that already says the same keeps its spelling. Otherwise true writes a bare
  // `w:bidi` and false removes what was there.
  return editChild(xml, SECT_PR_ORDER, 'w:bidi', old => (rawBool(old) === bidi ? old : bidi ? '<w:bidi/>' : undefined))
}

/** "nextPage" is what a section without a start type does. */
export function applySectionStartType(sectPr: string, type: string): string {
  return putProperty(sectPr, 'w:type', type === 'nextPage' ? undefined : valued('w:type', type))
}

export function applyPageNumType(sectPr: string, format: string | undefined, start: number | undefined): string {
  // A start of 0 counts as given. When both values are undefined, the whole element is removed.
  const isGiven = format !== undefined || start !== undefined
  return putProperty(sectPr, 'w:pgNumType', isGiven ? element('w:pgNumType', { 'w:fmt': format, 'w:start': start }) : undefined)
}

/** Whether the first page has a header and footer of its own. */
export function applyTitlePg(sectPr: string, isOn: boolean): string {
  return putProperty(sectPr, 'w:titlePg', isOn ? '<w:titlePg/>' : undefined)
}

/**
 * The old child is ignored: `xml` replaces it whole with its attributes, and undefined removes it.
 * Properties whose old attributes must survive go through `editChild` directly.
 */
function putProperty(sectPr: string, name: string, xml: string | undefined): string {
  return editChild(sectPr, SECT_PR_ORDER, name, () => xml)
}

/** By name. Properties before a tracked change lie deeper and don't count. */
function childrenOf(xml: string): Map<string, string> {
  // A map keeps the last entry set for a key, so the reversal lets the first of several children
  // with one name win.
  return new Map(
    childTexts(xml)
      .toReversed()
      .map(({ name, text }) => [name, text]),
  )
}

function visibleSides(pgBorders: string | undefined): string[] {
  // The sides come out in this fixed order whatever their order in the XML, and that decides whose
  // style and colour `pageBorderPropsOf` finds first.
  const sides = ['w:top', 'w:left', 'w:bottom', 'w:right'].flatMap(name => elementsOf(pgBorders ?? '', name))
  // A side without `w:val` counts as "none" and is not visible.
  return sides.filter(side => !['none', 'nil'].includes(rawAttr(side, 'w:val') ?? 'none'))
}

function hasVisiblePageBorder(pgBorders: string | undefined): boolean {
  return visibleSides(pgBorders).length > 0
}

function pageBorderPropsOf(pgBorders: string | undefined): PageBorderProps | undefined {
  const sides = visibleSides(pgBorders)
  if (sides.length === 0) return undefined
  // The summary takes the greatest value among the visible sides. `w:sz` counts eighths of a
  // point, so sides of 4 and 12 give a `widthPt` of 12 / 8 = 1.5.
  const largest = (name: string): number => Math.max(0, ...sides.map(side => wholeAttr(side, name) ?? 0))
  return present<PageBorderProps>({
    display: (['firstPage', 'notFirstPage'] as const).find(value => value === rawAttr(pgBorders, 'w:display')),
    offsetFrom: (['page', 'text'] as const).find(value => value === rawAttr(pgBorders, 'w:offsetFrom')),
    spacePt: largest('w:space'),
    widthPt: largest('w:sz') / 8,
    style: sides.map(side => rawAttr(side, 'w:val')).find(style => /^(?:double|triple|thi)/.test(style ?? '')),
    color: sides.map(colorOf).find(Boolean),
    sides: unlikeSides(sides),
  })
}

/** Pleadings have lines at the left and right alone, and often one of them is double. */
function unlikeSides(sides: readonly string[]): PageBorderProps['sides'] {
  // The side's name is cut from its own tag, so `<w:left ...>` gives "left". The match can't fail,
  // since `visibleSides` collects nothing but elements with such names.
  const lines = sides.map((side): [PageSide, PageLine] => [
    /^<w:(\w+)/.exec(side)![1] as PageSide,
    present<PageLine>({
      spacePt: wholeAttr(side, 'w:space') ?? 0,
      widthPt: (wholeAttr(side, 'w:sz') ?? 0) / 8,
      color: colorOf(side),
      style: rawAttr(side, 'w:val') ?? 'single',
    }),
  ])
  // Four equal lines are fully told by the summary, so `sides` is left out. With lines at the left
  // and right alone the length is 2, and both are listed even when they are equal.
  const isAlike = lines.length === 4 && new Set(lines.map(([, line]) => JSON.stringify(line))).size === 1
  return isAlike ? undefined : Object.fromEntries(lines)
}

/**
 * "auto" and anything else that is not six hexadecimal digits give undefined; `newPageBorder`
 * writes a missing colour back as "auto".
 */
function colorOf(side: string): string | undefined {
  const color = rawAttr(side, 'w:color')
  return color !== undefined && /^[0-9a-f]{6}$/i.test(color) ? color : undefined
}

/** Without a step there are none. */
function lineNumbersOf(lnNumType: string | undefined): SectionSettings['lineNumbers'] {
  const countBy = wholeAttr(lnNumType, 'w:countBy') ?? 0
  if (countBy < 1) return undefined
  // An absent or unknown restart reads as "newPage", and a distance of 0 as no distance.
  return present({
    countBy,
    // The file counts from the number before the first.
    start: (wholeAttr(lnNumType, 'w:start') ?? 0) + 1,
    restart: (['newSection', 'continuous'] as const).find(value => value === rawAttr(lnNumType, 'w:restart')) ?? 'newPage',
    distance: wholeAttr(lnNumType, 'w:distance') || undefined,
  })
}

function docGridOf(docGrid: string | undefined): SectionSettings['docGrid'] {
  if (docGrid === undefined) return undefined
  // The -1 lets a missing pitch share the test for negative ones. A pitch of 0 is kept.
  const linePitch = wholeAttr(docGrid, 'w:linePitch') ?? -1
  return present({
    type: GRID_TYPES.find(type => type === rawAttr(docGrid, 'w:type')) ?? 'default',
    linePitch: linePitch < 0 ? undefined : linePitch,
    charSpace: wholeAttr(docGrid, 'w:charSpace'),
  })
}

function textDirectionOf(textDirection: string | undefined): string | undefined {
  const value = readAttr(textDirection, 'w:val')
  // Left to right in lines from the top is the ordinary direction, so it reads the same as no
  // element.
  return value === 'lrTb' ? undefined : value
}

function marginsXml(old: string | undefined, settings: SectionSettings): string {
  const { marginTop, marginRight, marginBottom, marginLeft, headerDist, footerDist } = settings
  const margins = { 'w:top': marginTop, 'w:right': marginRight, 'w:bottom': marginBottom, 'w:left': marginLeft }
  if (old === undefined) {
    const distances = { 'w:header': headerDist ?? NEW_DISTANCE, 'w:footer': footerDist ?? NEW_DISTANCE, 'w:gutter': 0 }
    return element('w:pgMar', { ...margins, ...distances })
  }
  // Editing the old element keeps the attributes that are not named here, such as the gutter.
  return setAttrs(old, { ...margins, 'w:header': headerDist, 'w:footer': footerDist })
}

function sameBorder(old: string | undefined, { pageBorderProps }: SectionSettings): string | undefined {
  // Both sides are compared as JSON, so the order of keys counts: a caller should pass on the
  // props as `pageBorderPropsOf` built them. Settings without props never match, which leads to
  // the plain border.
  return pageBorderProps && JSON.stringify(pageBorderPropsOf(old)) === JSON.stringify(pageBorderProps) ? old : undefined
}

function newPageBorder({
  display,
  offsetFrom = 'page',
  spacePt = 24,
  widthPt = 0.5,
  style = 'single',
  color,
  sides,
}: Partial<PageBorderProps> = {}): string {
  const xml = (['top', 'left', 'bottom', 'right'] as const).map(side => {
    // When `sides` is given it alone decides, and a side that it doesn't name gets no line.
    // Otherwise all four share the common values.
    const line = sides ? sides[side] : { spacePt, widthPt, style, color }
    // Points go back to eighths with a floor of 2, a quarter of a point: 0.5 gives 4, while 0.1
    // gives 0.8, rounds to 1 and is raised to 2.
    const size = Math.max(2, Math.round((line?.widthPt ?? 0) * 8))
    const look = line && { 'w:val': line.style, 'w:sz': size, 'w:space': Math.round(line.spacePt), 'w:color': line.color ?? 'auto' }
    return look ? element(`w:${side}`, look) : ''
  })
  return element('w:pgBorders', { 'w:display': display, 'w:offsetFrom': offsetFrom }, xml.join(''))
}

function columnsXml(old: string | undefined, { columns, colSpace, colWidths }: SectionSettings): string | undefined {
  // Widths count only when there is one for each column; a list that doesn't fit the number falls
  // through to the handling of equal columns.
  if (colWidths && columns > 1 && colWidths.length === columns) {
    const isSame = (wholeAttr(old, 'w:num') ?? 1) === columns && columnWidths(old).join() === colWidths.join()
    return isSame ? old : unequalColumns(colWidths, colSpace ?? DEFAULT_DISTANCE)
  }
  // One column is what a section without `w:cols` has, so nothing is written for it.
  if (old === undefined) return columns > 1 ? element('w:cols', { 'w:num': columns, 'w:space': colSpace ?? NEW_COLUMN_SPACE }) : undefined
  const startTag = startTagOf(old)
  // An element with content may hold columns of unequal width. While the number is the same it
  // stays whole, with a missing `w:num` taken as 1.
  if (!startTag.endsWith('/>') && (wholeAttr(old, 'w:num') ?? 1) === columns) return old
  // Only the start tag is carried on and closed at once, which drops the old `w:col` children. For
  // two columns `<w:cols w:space="720"/>` becomes `<w:cols w:num="2" w:space="720"/>`.
  let tag = openTag(setAttrs(startTag, { 'w:num': null })).replace(/\s*>$/, '/>')
  if (columns > 1) tag = tag.replace('<w:cols', `<w:cols w:num="${columns}"`)
  // The default stands in for a missing `w:space`, so a `colSpace` of 720 adds no attribute to a
  // tag that has none.
  const isNewSpace = colSpace !== undefined && colSpace !== (wholeAttr(tag, 'w:space') ?? DEFAULT_DISTANCE)
  return isNewSpace ? setAttrs(tag, { 'w:space': colSpace }) : tag
}

function unequalColumns(widths: readonly number[], space: number): string {
  // The space belongs after a column, so the last has none: of three columns, the first two carry
  // it.
  const columns = widths.map((width, index) => element('w:col', { 'w:w': width, 'w:space': index < widths.length - 1 ? space : undefined }))
  return element('w:cols', { 'w:num': widths.length, 'w:space': space, 'w:equalWidth': '0' }, columns.join(''))
}

function columnWidths(cols: string | undefined): number[] {
  // A column without a width is skipped, so the list can be shorter than the number of columns.
  return elementsOf(cols ?? '', 'w:col').flatMap(column => wholeAttr(column, 'w:w') ?? [])
}
