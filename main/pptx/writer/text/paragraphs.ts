// Paragraphs. Like runs, each starts from the properties that it was read from.

import { editChild, element, filledElement, readRoot, setAttrs } from '../../../office-graphics/markup'
import { applySplices, serializeXNode } from '../../../office-graphics/xml'
import type { ParagraphProperties, ParagraphProperty, TextAlign, TextParagraph, TextRun } from '../../model'
import { srgbClrXml } from '../shapes/colors'
import { generateRunXml, isSoftBreakRun, runPropertiesXml } from './runs'

/**
 * The names in one of these four lists exclude each other. editChild is handed the whole list, so
 * a new a:buClr takes the place of an old a:buClrTx instead of standing beside it.
 */
const BULLET_COLOR = ['a:buClrTx', 'a:buClr']
const BULLET_SIZE = ['a:buSzTx', 'a:buSzPct', 'a:buSzPts']
const BULLET_FONT = ['a:buFontTx', 'a:buFont']
const BULLET = ['a:buNone', 'a:buAutoNum', 'a:buChar', 'a:buBlip']
/** A paragraph has one of each. */
export const PROPERTY_KINDS = [BULLET_COLOR, BULLET_SIZE, BULLET_FONT, BULLET]
/**
 * The schema wants the children of a:pPr in this sequence, and editChild places a new child by it.
 * A name in the wrong place here would give files that break the format.
 */
export const PROPERTIES_ORDER = [
  'a:lnSpc',
  'a:spcBef',
  'a:spcAft',
  ...BULLET_COLOR,
  ...BULLET_SIZE,
  ...BULLET_FONT,
  ...BULLET,
  'a:tabLst',
  'a:defRPr',
  'a:extLst',
]

const RUN_TAGS = ['a:r', 'a:br', 'a:fld']
/**
 * Enough of an order to put a:pPr ahead of the runs.
 */
const PARAGRAPH_ORDER = ['a:pPr', ...RUN_TAGS]

const ALIGNMENTS: Record<TextAlign, string> = { left: 'l', center: 'ctr', right: 'r', justify: 'just' }

type Property = ParagraphProperty | 'rtl' | 'level'

/** The fields in which a record tells each property. */
const PROPERTY_FIELDS: Record<Property, readonly (keyof ParagraphProperties)[]> = {
  align: ['align'],
  marL: ['marL'],
  indent: ['indent'],
  rtl: ['rtl'],
  level: ['level'],
  lnSpc: ['lineHeight', 'lineExact'],
  spcBef: ['spaceBefore', 'spaceBeforePct'],
  spcAft: ['spaceAfter', 'spaceAfterPct'],
  bullet: ['bullet'],
}

export function generateParagraphXml(paragraph: TextParagraph): string {
  return paragraphXml(paragraph, '')
}

/** Between the same runs everything stays, and what no record knows, such as an equation, stays in any case. */
export function patchParagraphXml(xml: string, paragraph: TextParagraph): string {
  // The children carry their offsets in the text, by which they are cut out or replaced below.
  const children = readRoot(xml)?.children ?? []
  const places = children.filter(({ name }) => RUN_TAGS.includes(name))
  const runs = writtenRuns(paragraph)
  // Runs are matched by count and tag, not by their text, so an edited word still counts as the
  // same run. A record of "a", "\n", "b" fits a:r, a:br, a:r in the file; one run "a\nb" has no
  // tag and forces a rebuild.
  const isSame = places.length === runs.length && places.every(({ name }, index) => name === tagOf(runs[index]!))
  // A paragraph without written runs is rebuilt too, because the look of its first run has to go
  // into a:endParaRPr, which the splices below do not touch.
  if (!isSame || runs.length === 0) {
    // On a rebuild these are written from the record and its source. The other children are copied
    // as they stand and land behind the last run.
    const others = children.filter(({ name }) => !RUN_TAGS.includes(name) && name !== 'a:pPr' && name !== 'a:endParaRPr')
    return paragraphXml(paragraph, others.map(({ from, to }) => xml.slice(from, to)).join(''))
  }
  // The offsets hold for the text as it was handed in, so the runs are replaced before editChild
  // can shift them by a longer or shorter a:pPr.
  const splices = places.map(({ from, to }, index) => ({ from, to, insert: generateRunXml(runs[index]!) }))
  return editChild(applySplices(xml, splices), PARAGRAPH_ORDER, 'a:pPr', () => propertiesXml(paragraph))
}

function paragraphXml(paragraph: TextParagraph, others: string): string {
  const runs = writtenRuns(paragraph)
  const content = runs.map(generateRunXml).join('') + others
  return element('a:p', {}, propertiesXml(paragraph) + content + endXml(paragraph, runs.length === 0))
}

/** A paragraph without text has its look at its end. */
function writtenRuns({ runs }: TextParagraph): TextRun[] {
  // One text or field is enough to keep all runs, empty ones included. A field counts even while
  // its text is empty.
  return runs.some(({ text, field }) => text !== '' || field) ? runs : []
}

function endXml({ runs: [first], source }: TextParagraph, isEmpty: boolean): string {
  // The first run is taken from the record, since writtenRuns gives an empty list in this case.
  // With text, or without any run, the properties that were read for the end are written again.
  const look = isEmpty && first ? runPropertiesXml(first, 'a:endParaRPr') : source?.endParaRPr && serializeXNode(source.endParaRPr)
  return look === undefined || look === '<a:endParaRPr/>' ? '' : look
}

function tagOf(run: TextRun): string | undefined {
  // The break is asked for first, yet a field whose text is "\n" still becomes a:fld, because
  // isSoftBreakRun turns fields down.
  if (isSoftBreakRun(run)) return 'a:br'
  if (run.field) return 'a:fld'
  return run.text.includes('\n') ? undefined : 'a:r'
}

function propertiesXml(paragraph: TextParagraph): string {
  const { source, align, marL, indent, rtl, level } = paragraph
  // Undefined leaves an attribute as it was read, null takes it away. So a property that was
  // changed to nothing is inherited again, and one that was not changed keeps its old text.
  const changed = (property: Property, value: string | number | undefined): string | number | null | undefined =>
    isChanged(paragraph, property) ? (value ?? null) : undefined
  // Zero and missing differ for marL and indent: 0 is written as 0, while undefined removes the
  // attribute. Level 0 is the default and removes lvl.
  const tag = setAttrs(source?.pPr ? serializeXNode(source.pPr) : '<a:pPr/>', {
    marL: changed('marL', marL && Math.round(marL)),
    indent: changed('indent', indent && Math.round(indent)),
    algn: changed('align', align && ALIGNMENTS[align]),
    rtl: changed('rtl', rtl === undefined ? undefined : Number(rtl)),
    lvl: changed('level', level || undefined),
  })
  const changes = [...spacingChanges(paragraph), ...(isChanged(paragraph, 'bullet') ? bulletChanges(paragraph) : [])]
  // Starts from the element with its attributes done and passes it from change to change, so
  // children that no change names survive.
  const xml = changes.reduce((edited, [names, child]) => editChild(edited, PROPERTIES_ORDER, names, () => child), tag)
  return xml === '<a:pPr/>' ? '' : xml
}

/** An empty text takes the children of these names away. */
type ChildChange = [names: readonly string[], child: string]

function spacingChanges(paragraph: TextParagraph): ChildChange[] {
  const { lineExact, lineHeight, spaceBefore, spaceBeforePct, spaceAfter, spaceAfterPct } = paragraph
  const change = (property: 'lnSpc' | 'spcBef' | 'spcAft', points: number | undefined, percent: number | undefined): ChildChange[] => {
    if (!isChanged(paragraph, property)) return []
    // Points are written in hundredths and percents in thousandths: 12 becomes 1200, 90 becomes
    // 90000. If both are given, the points win.
    const exact = points === undefined ? '' : element('a:spcPts', { val: Math.round(points * 100) })
    const relative = percent === undefined ? '' : element('a:spcPct', { val: Math.round(percent * 1000) })
    return [[[`a:${property}`], filledElement(`a:${property}`, exact || relative)]]
  }
  return [
    ...change('lnSpc', lineExact, lineHeight),
    ...change('spcBef', spaceBefore, spaceBeforePct),
    ...change('spcAft', spaceAfter, spaceAfterPct),
  ]
}

function bulletChanges({ bullet, source }: TextParagraph): ChildChange[] {
  // Without a bullet all of these are undefined, the kind is taken away and the paragraph inherits
  // again. That differs from type "none", which writes a:buNone and so switches an inherited
  // bullet off.
  const { type, char = '•', numType = 'arabicPeriod', startAt, color, sizePct, font } = bullet ?? {}
  const kinds = { none: '<a:buNone/>', char: element('a:buChar', { char }), number: element('a:buAutoNum', { type: numType, startAt }) }
  // A colour of the theme stays one, unless another was chosen.
  const keepsColor = color !== undefined && color === source?.bullet?.color
  return [
    ...(keepsColor ? [] : [[BULLET_COLOR, color ? element('a:buClr', {}, srgbClrXml(color)) : ''] satisfies ChildChange]),
    [BULLET_SIZE, sizePct === undefined ? '' : element('a:buSzPct', { val: Math.round(sizePct * 1000) })],
    [BULLET_FONT, font ? element('a:buFont', { typeface: font }) : ''],
    [BULLET, type ? kinds[type] : ''],
  ]
}

/** Since it was read. All that a new paragraph has counts, unless it tells what it states. */
function isChanged(paragraph: TextParagraph, property: Property): boolean {
  const { source, pPrExplicit } = paragraph
  const isStated = (explicit: TextParagraph['pPrExplicit']): boolean => explicit?.[property as ParagraphProperty] === true
  // A new paragraph that tells what it states writes just that, besides direction and level, which
  // the record of stated properties does not cover.
  if (!source) return pPrExplicit === undefined || property === 'rtl' || property === 'level' || isStated(pPrExplicit)
  // Compared as JSON, because a bullet is an object and an equal copy of it must not count as a
  // change. Spacings have two fields, so going from percent to points is noticed as well.
  const differs = PROPERTY_FIELDS[property].some(field => JSON.stringify(paragraph[field]) !== JSON.stringify(source[field]))
  return differs || (isStated(pPrExplicit) && !isStated(source.pPrExplicit))
}
