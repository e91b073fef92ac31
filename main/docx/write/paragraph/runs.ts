// The runs of a paragraph written as its content: text, links, comment ranges, tracked changes, fields, notes and objects.

import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { escapeXmlText } from '../../../office-graphics/xml'
import { tableOf, type CharacterFormat, type DocRun, type InlineControl, type RevisionInfo } from '../../model'
import { element, openTag, withoutElements } from '../../../office-graphics/markup'
import { changeAttributes } from '../../parts/paragraph-mark'
import { recordInline } from '../revisions/record-block'
import { mergeRPrModel } from './run-properties'

/** Gives the id of a relationship to an outside address. */
export type HyperlinkAllocator = (href: string) => string | undefined

/** The marks of a field, each in a run of its own. */
const BEGIN = '<w:r><w:fldChar w:fldCharType="begin"/></w:r>'
const SEPARATE = '<w:r><w:fldChar w:fldCharType="separate"/></w:r>'
const END = '<w:r><w:fldChar w:fldCharType="end"/></w:r>'

const CHARACTER_ELEMENTS = tableOf<string>({
  '\t': '<w:tab/>',
  '\n': '<w:br/>',
  '\f': '<w:br w:type="page"/>',
  '\v': '<w:br w:type="column"/>',
  '\u00ad': '<w:softHyphen/>',
})
/** What makes a reader show other words than those in a content control: the bound data, or its prompt. */
const OVERRULES_TEXT = ['w:dataBinding', 'w15:dataBinding', 'w:showingPlcHdr']

/** Characters that stand for a number of every page. */
export const PAGE_FIELDS = tableOf({ [PAGE_MARK]: ' PAGE ', [TOTAL_PAGES_MARK]: ' NUMPAGES ' })

const CHECKBOXES = tableOf<number>({ '\u2610': 0, '\u2612': 1 })

/** Of a kept field, what the format allows around a tracked change only. */
const STANDS_OUTSIDE = /<w:(?:fldSimple|hyperlink)[\s>]/

/** Ids of new changes begin here in every paragraph; duplicates are renumbered when the package is finished. */
const FIRST_CHANGE_ID = 9001

/** Without an allocator, a link to an outside address that the file did not have keeps its text only. */
export function runsXml(runs: readonly DocRun[], allocateHyperlinkRel?: HyperlinkAllocator): string {
  const ranges = commentRanges(runs)
  let nextChangeId = FIRST_CHANGE_ID
  const openChange = (name: string, change: RevisionInfo): string =>
    openTag(element(name, changeAttributes(change, change.id ?? nextChangeId++)))
  const changesXml = (from: number, to: number, xmlOf: (run: DocRun, index: number) => string): string =>
    stretches(runs, from, to, changeKey)
      .map(([start, end]) => {
        const { ins, del } = runs[start]!
        const content = runs.slice(start, end).map((run, index) => xmlOf(run, start + index))
        if (STANDS_OUTSIDE.test(content.join(''))) return recordInline(content.join(''), { ins, del })
        const tags = (ins ? openChange('w:ins', ins) : '') + (del ? openChange('w:del', del) : '')
        return tags + content.join('') + (del ? '</w:del>' : '') + (ins ? '</w:ins>' : '')
      })
      .join('')
  const linksXml = (from: number, to: number): string =>
    stretches(runs, from, to, ({ link }) => (link ? `#${link.href}` : ''))
      .map(([start, end]) => {
        const { link } = runs[start]!
        const { starts, ends } = ranges
        if (!link) return changesXml(start, end, (run, index) => (starts[index] ?? '') + runFragmentXml(run) + (ends[index] ?? ''))
        const content = linkXml(runs.slice(start, end), link, allocateHyperlinkRel, xmlOf => changesXml(start, end, xmlOf))
        return starts.slice(start, end).join('') + content + ends.slice(start, end).join('')
      })
      .join('')
  const controlsXml = (from: number, to: number, depth: number): string =>
    stretches(runs, from, to, ({ controls }) => JSON.stringify(controls?.[depth] ?? null))
      .map(([start, end]) => {
        const control = runs[start]!.controls?.[depth]
        if (!control) return linksXml(start, end)
        const text = runs.slice(start, end).map(run => run.text)
        return `<w:sdt>${controlPropertiesXml(control, text.join(''))}<w:sdtContent>${controlsXml(start, end, depth + 1)}</w:sdtContent></w:sdt>`
      })
      .join('')
  return controlsXml(0, runs.length, 0)
}

/** A field with its instruction and the result that shows until it is computed. Each reader takes its look from another of the runs. */
export function fieldXml(instruction: string, result: string, format: CharacterFormat = {}): string {
  const rPr = mergeRPrModel(format, false)
  const field = `${BEGIN}${instructionXml(instruction)}${SEPARATE}<w:r><w:t>${result}</w:t></w:r>${END}`
  return rPr ? field.replaceAll('<w:r>', `<w:r>${rPr}`) : field
}

export function commentStartXml(id: string): string {
  return element('w:commentRangeStart', { 'w:id': id })
}

export function commentEndXml(id: string): string {
  return element('w:commentRangeEnd', { 'w:id': id }) + element('w:r', {}, element('w:commentReference', { 'w:id': id }))
}

/** Markers of the comments that begin before a run, and of those that end after it, by the run's index. */
interface CommentRanges {
  starts: string[]
  ends: string[]
}

function commentRanges(runs: readonly DocRun[]): CommentRanges {
  const spans = new Map<string, { first: number; last: number }>()
  runs.forEach((run, index) => {
    for (const id of run.commentIds ?? []) spans.set(id, { first: spans.get(id)?.first ?? index, last: index })
  })
  const ranges: CommentRanges = { starts: [], ends: [] }
  for (const [id, { first, last }] of spans) {
    ranges.starts[first] = (ranges.starts[first] ?? '') + commentStartXml(id)
    ranges.ends[last] = (ranges.ends[last] ?? '') + commentEndXml(id)
  }
  return ranges
}

/** With other words than it was read with, a control shows those instead of what it is bound to. */
function controlPropertiesXml(control: InlineControl, text: string): string {
  return text === control.text ? control.xml : OVERRULES_TEXT.reduce((xml, name) => withoutElements(xml, name), control.xml)
}

/** Neighbours with one key, as pairs of the first index and the index after the last. */
function stretches(runs: readonly DocRun[], from: number, to: number, keyOf: (run: DocRun) => string): [from: number, to: number][] {
  const found: [number, number][] = []
  let start = from
  for (let index = from + 1; index <= to; index++) {
    if (index < to && keyOf(runs[index]!) === keyOf(runs[start]!)) continue
    found.push([start, index])
    start = index
  }
  return found
}

function changeKey({ ins, del }: DocRun): string {
  return ins || del ? JSON.stringify([ins, del].map(change => change && [change.author, change.date, change.id])) : ''
}

/** A tracked change stands inside a link: the format has no links in changes. */
function linkXml(
  runs: readonly DocRun[],
  link: NonNullable<DocRun['link']>,
  allocate: HyperlinkAllocator | undefined,
  contentXml: (xmlOf: (run: DocRun) => string) => string,
): string {
  const isInside = link.href.startsWith('#')
  const rId = isInside ? undefined : (runs.find(run => run.link?.rId)?.link?.rId ?? (link.href && allocate?.(link.href)))
  if (!isInside && !rId) return contentXml(run => runFragmentXml(run))
  const attributes = { 'r:id': rId, 'w:anchor': isInside ? link.href.slice(1) : undefined, 'w:tooltip': link.tooltip || undefined }
  // A link that the file had keeps the look it had there.
  const content = contentXml(run => runFragmentXml(run, !run.link?.rId && !run.link?.isInside))
  return element('w:hyperlink', attributes, content)
}

/** One run: one or more `w:r`, or what stands in a run's place. */
function runFragmentXml(run: DocRun, inHyperlink = false): string {
  const { text } = run
  if (run.rangeMarkXml !== undefined) return run.rangeMarkXml
  const pageField = PAGE_FIELDS[text]
  if (pageField) return BEGIN + instructionXml(pageField) + SEPARATE + generateRunXml(run, '1', inHyperlink) + END
  if (run.fieldXml !== undefined) return keptFieldXml(run.fieldXml, run.del !== undefined)
  if (run.math) return run.math.omml
  if (run.ruby) return `<w:r>${run.ruby.xml}</w:r>`
  if (run.image) return (text && generateRunXml(run, text, inHyperlink)) + `<w:r>${run.image.xml}</w:r>`
  if (run.noteRef) return noteReferenceXml(run, run.noteRef)
  if (run.refField !== undefined) {
    const instruction = run.refInstr ?? ` REF ${unquoted(run.refField)} \\h `
    return BEGIN + instructionXml(instruction) + SEPARATE + generateRunXml(run, text, inHyperlink) + END
  }
  if (run.instrField !== undefined) {
    if (run.fldBeginXml !== undefined) return checkboxesXml(run, run.fldBeginXml, inHyperlink)
    return BEGIN + instructionXml(` ${run.instrField} `) + SEPARATE + generateRunXml(run, text, inHyperlink) + END
  }
  const entry = run.xeTerm === undefined ? '' : BEGIN + instructionXml(` XE "${unquoted(run.xeTerm)}" `) + END
  return (text && generateRunXml(run, text, inHyperlink)) + entry
}

/** Deleted text has names of its own. */
function keptFieldXml(xml: string, isDeleted: boolean): string {
  return xml.replace(/(<\/?w:)(?:(t|delText)|instrText|delInstrText)(?=[\s/>])/g, (_, start: string, text: string | undefined) => {
    const name = text ? (isDeleted ? 'delText' : 't') : isDeleted ? 'delInstrText' : 'instrText'
    return start + name
  })
}

function instructionXml(instruction: string): string {
  return `<w:r>${textXml('w:instrText', instruction)}</w:r>`
}

/** The number is not written: whoever shows the document counts. A mark of the note's own follows its reference. */
function noteReferenceXml(run: DocRun, { kind, id, hasOwnMark }: NonNullable<DocRun['noteRef']>): string {
  const reference = element(`w:${kind}Reference`, { 'w:customMarkFollows': hasOwnMark && '1', 'w:id': id })
  const format = run.rawRPr === undefined ? '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>' : mergeRPrModel(run, false)
  return `<w:r>${format}${reference}${hasOwnMark ? textXml(textName(run), run.text) : ''}</w:r>`
}

/** Each box is a field of its own, made from the run that began the one in the file. */
function checkboxesXml(run: DocRun, fldBeginXml: string, inHyperlink: boolean): string {
  const instruction = instructionXml(` ${run.instrField} `) + SEPARATE
  return run.text
    .split(/([\u2610\u2612])/)
    .map(piece => {
      const state = CHECKBOXES[piece]
      if (state === undefined) return piece && generateRunXml(run, piece, inHyperlink)
      const checked = `<w:checked w:val="${state}"/>`
      const begin = fldBeginXml
        .replaceAll(/<w:checked(?:\s[^<>]*)?\/>/g, '')
        .replace(/<w:checkBox\s*\/>|<\/w:checkBox>/, end => (end.startsWith('</') ? checked + end : `<w:checkBox>${checked}</w:checkBox>`))
      return begin + instruction + END
    })
    .join('')
}

/** One `w:r` with the run's properties; an empty text leaves it with nothing else. */
function generateRunXml(run: DocRun, text: string, inHyperlink: boolean): string {
  const name = textName(run)
  const content = text.split(/([\t\n\f\v\u00ad])/).map(piece => CHARACTER_ELEMENTS[piece] ?? (piece && textXml(name, piece)))
  return `<w:r>${mergeRPrModel(run, inHyperlink)}${content.join('')}</w:r>`
}

function textName(run: DocRun): string {
  return run.del ? 'w:delText' : 'w:t'
}

function textXml(name: string, text: string): string {
  return `<${name} xml:space="preserve">${escapeXmlText(text)}</${name}>`
}

function unquoted(text: string): string {
  return text.replaceAll('"', '')
}
