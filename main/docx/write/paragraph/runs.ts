// The runs of a paragraph written as its content, with what encloses them: content controls, links, tracked changes, comment ranges.

import type { DocRun, InlineControl, RevisionInfo } from '../../model'
import { editFirst, element, firstTag, hasTag, openTag, rawAttr, setAttrs, withoutElements } from '../../../office-graphics/markup'
import { changeAttributes } from '../../parts/paragraph-mark'
import { recordInline } from '../revisions/record-block'
import { withNewWords } from './control-words'
import { runFragmentXml } from './run'

/** Gives the id of a relationship to an outside address. */
export type HyperlinkAllocator = (href: string) => string | undefined

/** What a kept field may have that the format allows around a tracked change only. */
const STANDS_OUTSIDE = /<w:(?:fldSimple|hyperlink)[\s>]/

/** Ids of new changes begin here in every paragraph; duplicates are renumbered when the package is finished. */
const FIRST_CHANGE_ID = 9001

interface Surroundings {
  /** Without it, a link to an outside address that the file did not have keeps its text only. */
  allocateHyperlinkRel?: HyperlinkAllocator
  /** Comments that begin among these runs and end elsewhere, and the reverse. */
  commentStarts?: readonly string[]
  commentEnds?: readonly string[]
}

export function runsXml(given: readonly DocRun[], { allocateHyperlinkRel, ...wide }: Surroundings = {}): string {
  const runs = withWholeControls(given)
  const ranges = commentRanges(runs, wide)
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
        return `<w:sdt>${controlPropertiesXml(control, runs.slice(start, end))}<w:sdtContent>${controlsXml(start, end, depth + 1)}</w:sdtContent></w:sdt>`
      })
      .join('')
  return controlsXml(0, runs.length, 0)
}

/** What was put into a control belongs to it. Cut in two, it would have its number twice. */
function withWholeControls(runs: readonly DocRun[]): readonly DocRun[] {
  const spans = new Map<string, { controls: readonly InlineControl[]; first: number; last: number }>()
  for (const [index, { controls = [] }] of runs.entries()) {
    for (const [depth, { xml }] of controls.entries()) {
      if (hasTag(xml, 'w:id')) spans.set(xml, { controls: controls.slice(0, depth + 1), first: index, ...spans.get(xml), last: index })
    }
  }
  if (spans.size === 0) return runs
  return runs.map((run, index) => {
    if (run.controls) return run
    const around = Array.from(spans.values()).filter(({ first, last }) => first < index && index < last)
    const [inner] = around.toSorted((a, b) => b.controls.length - a.controls.length)
    return inner ? { ...run, controls: inner.controls } : run
  })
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

function commentRanges(runs: readonly DocRun[], { commentStarts = [], commentEnds = [] }: Surroundings): CommentRanges {
  const spans = new Map<string, { first: number; last: number }>()
  runs.forEach((run, index) => {
    for (const id of run.commentIds ?? []) spans.set(id, { first: spans.get(id)?.first ?? index, last: index })
  })
  const ranges: CommentRanges = { starts: [], ends: [] }
  for (const [id, { first, last }] of spans) {
    const [isStart, isEnd] = [commentStarts.includes(id), commentEnds.includes(id)]
    if (isStart || !isEnd) ranges.starts[first] = (ranges.starts[first] ?? '') + commentStartXml(id)
    if (isEnd || !isStart) ranges.ends[last] = (ranges.ends[last] ?? '') + commentEndXml(id)
  }
  return ranges
}

/** With other words than it was read with, a control shows those instead of what it is bound to, and its box or date follows them. */
function controlPropertiesXml(control: InlineControl, runs: readonly DocRun[]): string {
  // One for plain text that holds a note or a picture would show neither that nor what stands behind it.
  const xml = runs.some(isMoreThanText) ? withoutElements(control.xml, 'w:text') : control.xml
  if (textOf(runs) === control.text) return xml
  const live = withNewWords(xml)
  const sign = rawAttr(firstTag(live, 'w14:checkedState'), 'w14:val') ?? '2612'
  const isTicked = textOf(runs.filter(({ del }) => !del)) === String.fromCharCode(parseInt(sign, 16))
  const ticked = editFirst(live, 'w14:checked', tag => setAttrs(tag, { 'w14:val': isTicked ? 1 : 0 }))
  return editFirst(ticked, 'w:date', date => setAttrs(date, { 'w:fullDate': null }))
}

function isMoreThanText({ noteRef, image, math, ruby, link, fieldXml, refField, instrField }: DocRun): boolean {
  return (noteRef ?? image ?? math ?? ruby ?? link ?? fieldXml ?? refField ?? instrField) !== undefined
}

function textOf(runs: readonly DocRun[]): string {
  return runs.map(({ text }) => text).join('')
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
  const attributes = {
    'r:id': rId,
    'w:anchor': isInside ? link.href.slice(1) : undefined,
    'w:tooltip': link.tooltip || undefined,
    ...link.attributes,
  }
  // A link that the file had keeps the look it had there.
  const content = contentXml(run => runFragmentXml(run, !run.link?.rId && !run.link?.isInside))
  return element('w:hyperlink', attributes, content)
}
