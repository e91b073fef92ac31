// New paragraphs from those that a text had and those that an edit wants: what the edit leaves out stays as it was.

import { present } from '../../../../common'
import type { TextParagraph, TextRun } from '../../model'
import { encodeRunLink, hex6, type LinkTarget } from '../../writer'
import { withFont, type FontPatch } from './font'
import { withParagraphFormat, type ParagraphFormat } from './paragraph-format'

type GivenFormat = Pick<
  ParagraphFormat,
  'align' | 'bullet' | 'bulletChar' | 'numType' | 'startAt' | 'marginEmu' | 'lineSpacingPct' | 'spaceBeforePt' | 'spaceAfterPt' | 'rtl'
>

export interface EditParagraph extends GivenFormat {
  runs: EditRun[]
  /** The paragraph that this one goes on with; without it, that with the same words or at the same place among others. */
  srcPara?: number
  /** The level in its list. */
  level?: number
}

export interface EditRun extends Omit<FontPatch, 'fontSizePt'> {
  text: string
  /** The run of the old paragraph whose look this one goes on with. */
  srcRun?: number
  /** The paragraph of `srcRun`, where the run has come from another one than the rest. */
  srcPara?: number
  /** Points. */
  fontSize?: number
  /** Null takes a link away. */
  link?: LinkTarget | null
}

/** Some families go by two names. */
const FONT_ALIAS = new Map([
  ['微软雅黑', 'microsoft yahei'],
  ['苹方', 'pingfang sc'],
  ['宋体', 'simsun'],
  ['黑体', 'simhei'],
  ['楷体', 'kaiti'],
  ['仿宋', 'fangsong'],
  ['等线', 'dengxian'],
])

export function applyEditParagraphs(current: readonly TextParagraph[], edited: readonly EditParagraph[]): TextParagraph[] {
  const sources = sourcesOf(current, edited)
  return edited.map((one, index) => {
    const { runs, srcPara: _, level, align, ...format } = one
    const source = sources[index]
    const sourceOf = (run: EditRun): TextParagraph | undefined => (run.srcPara === undefined ? source : current[run.srcPara])
    const given = runsAsBefore(source, runs) ?? runs
    const paragraph: TextParagraph = { ...source, runs: given.map((run, at) => editedRun(sourceRun(sourceOf(run), run, at), run)) }
    return withParagraphFormat(paragraph, {
      ...format,
      // What repeats the old alignment goes on inheriting it.
      ...(align !== source?.align && { align }),
      ...(level !== undefined && { indentDelta: level - (source?.level ?? 0) }),
    })
  })
}

export function levelsChanged(current: readonly TextParagraph[], edited: readonly EditParagraph[]): boolean {
  const sources = sourcesOf(current, edited)
  return edited.some(({ level }, index) => level !== undefined && level !== (sources[index]?.level ?? 0))
}

/** More would take long to compare. */
const MOST_COMPARED = 1_000

/**
 * Whoever gives all lines of a list anew, with one more or less or in another order, means the others as they are. What stands in the place
 * of other words looks like these, and a line that is added like the one before it.
 */
function sourcesOf(current: readonly TextParagraph[], edited: readonly EditParagraph[]): (TextParagraph | undefined)[] {
  const isKnown = edited.some(({ srcPara }) => srcPara !== undefined)
  if (isKnown || Math.max(edited.length, current.length) > MOST_COMPARED) {
    return edited.map(({ srcPara }, index) => (srcPara === undefined ? (current[index] ?? current.at(-1)) : current[srcPara]))
  }
  const [old, now] = [current.map(wordsOf), edited.map(wordsOf)]
  const places = new Map(sameLines(old, now))
  const left = new Set(current.keys())
  for (const place of places.values()) left.delete(place)
  for (const [at, words] of now.entries()) {
    const moved = places.has(at) ? undefined : [...left].find(place => old[place] === words)
    if (moved === undefined) continue
    places.set(at, moved)
    left.delete(moved)
  }
  let last = -1
  return now.map((_, at) => {
    const next = left.has(last + 1) ? last + 1 : undefined
    const place = places.get(at) ?? next ?? (last < 0 ? 0 : last)
    left.delete(place)
    last = place
    return current[place]
  })
}

function wordsOf({ runs }: Pick<EditParagraph, 'runs'> | Pick<TextParagraph, 'runs'>): string {
  return runs
    .map(({ text }) => text)
    .join('')
    .trim()
}

/** The longest row of lines that both have, as places in `edited` and in `current`. */
function sameLines(current: readonly string[], edited: readonly string[]): [number, number][] {
  // By the lines that are left on both sides.
  const lengths = Array.from({ length: edited.length + 1 }, () => new Uint16Array(current.length + 1))
  for (let at = edited.length - 1; at >= 0; at--) {
    for (let to = current.length - 1; to >= 0; to--) {
      lengths[at]![to] = edited[at] === current[to] ? lengths[at + 1]![to + 1]! + 1 : Math.max(lengths[at + 1]![to]!, lengths[at]![to + 1]!)
    }
  }
  const same: [number, number][] = []
  for (let at = 0, to = 0; at < edited.length && to < current.length;) {
    if (edited[at] === current[to]) same.push([at++, to++])
    else if (lengths[at + 1]![to]! >= lengths[at]![to + 1]!) at++
    else to++
  }
  return same
}

/** Whoever gives a line as one plain text means no other look: a bold beginning stays one, and so does a link within it. */
function runsAsBefore(source: TextParagraph | undefined, runs: readonly EditRun[]): EditRun[] | undefined {
  const [only, ...others] = runs
  const written = (source?.runs ?? []).flatMap(({ text }, srcRun) => (text === '' ? [] : { text, srcRun }))
  if (!only || others.length > 0 || written.length < 2 || Object.values({ ...only, text: undefined }).some(value => value !== undefined)) {
    return undefined
  }
  const old = written.map(({ text }) => text).join('')
  const [oldStart, start] = [startOf(old), startOf(only.text)]
  const ends = written.map((_, at) => written.slice(0, at + 1).reduce((sum, { text }) => sum + text.length, 0))
  const runAt = (letter: number): number => written[ends.findIndex(end => letter < end)]?.srcRun ?? written.at(-1)!.srcRun
  // "Tax: due in May" becomes "Imposto: vence em maio".
  const isDivided = oldStart > 0 && start > 0 && ends.some(end => Math.abs(end - oldStart) <= 1)
  const parts = isDivided
    ? [
        { from: 0, to: oldStart, text: only.text.slice(0, start) },
        { from: oldStart, to: old.length, text: only.text.slice(start) },
      ]
    : [{ from: 0, to: old.length, text: only.text }]
  const looks = parts.flatMap(({ from, to, text }) => {
    const was = old.slice(from, to)
    const same = sameLetters(was, text)
    const end = Math.min(sameLetters(reversed(was), reversed(text)), Math.min(was.length, text.length) - same)
    // What replaces several looks has that of most of its letters.
    const [begin, stop] = [from + same, from + was.length - end]
    const replaced = ends.map((one, at) => Math.min(one, stop) - Math.max(ends[at - 1] ?? 0, begin))
    const changed = stop > begin ? written[replaced.indexOf(Math.max(...replaced))]!.srcRun : runAt(from + Math.max(0, same - 1))
    return Array.from(text.split(''), (letter, at) => {
      const isKept = at < same || at >= text.length - end
      return { letter, srcRun: isKept ? runAt(from + (at < same ? at : at - text.length + was.length)) : changed }
    })
  })
  const next: (EditRun & { srcRun: number })[] = []
  for (const { letter, srcRun } of looks) {
    const last = next.at(-1)
    if (last?.srcRun === srcRun) last.text += letter
    else next.push({ text: letter, srcRun })
  }
  return next.length > 0 ? next : undefined
}

/** Where what stands before a colon ends, which often looks otherwise than the rest. */
function startOf(text: string): number {
  return text.indexOf(':') + 1
}

function sameLetters(one: string, other: string): number {
  let count = 0
  while (count < Math.min(one.length, other.length) && one[count] === other[count]) count++
  return count
}

function reversed(text: string): string {
  return text.split('').toReversed().join('')
}

/** A run that comes after all others looks like the first. Empty ones between them have a look that nobody has seen. */
function sourceRun(source: TextParagraph | undefined, { srcRun }: EditRun, index: number): TextRun | undefined {
  if (srcRun !== undefined) return source?.runs[srcRun]
  const written = source?.runs.filter(({ text }) => text !== '') ?? []
  return written[index] ?? written[0] ?? source?.runs[0]
}

function editedRun(source: TextRun | undefined, edit: EditRun): TextRun {
  const { text, fontSize, link, ...look } = edit
  const run = withFont({ ...source, text }, changedLook(source, { ...look, fontSizePt: fontSize }))
  if (!isSameField(source, edit)) {
    delete run.field
    delete run.fieldId
  }
  return link === undefined ? run : withLink(run, link)
}

/**
 * Whether the text still stands for the same field. Other programs would put a number or a date in the place of a new one. Pages show the
 * number that a slide has by now.
 */
function isSameField(source: TextRun | undefined, { text, srcRun }: EditRun): boolean {
  return text === source?.text || (srcRun !== undefined && source?.field === 'slidenum' && /^\d+$/.test(text))
}

/** What repeats the old look goes on inheriting it. */
function changedLook(source: TextRun | undefined, look: FontPatch): FontPatch {
  const { fontFamily, fontSizePt, bold, italic, underline = source?.underline, strike = source?.strike, color, baseline } = look
  return present<FontPatch>({
    fontFamily: fontFamily !== undefined && fontKey(fontFamily) === fontKey(source?.fontFamily) ? undefined : fontFamily,
    fontSizePt: fontSizePt === source?.fontSize ? undefined : fontSizePt,
    bold: bold === source?.bold ? undefined : bold,
    italic: italic === source?.italic ? undefined : italic,
    underline: Boolean(underline) === Boolean(source?.underline) ? undefined : underline,
    strike: Boolean(strike) === Boolean(source?.strike) ? undefined : strike,
    baseline,
    color: color !== undefined && source?.color !== undefined && hex6(color) === hex6(source.color) ? undefined : color,
  })
}

function withLink(run: TextRun, link: LinkTarget | null): TextRun {
  const hyperlink = link ? encodeRunLink(link) : undefined
  if (hyperlink === run.hyperlink) return run
  const { hyperlink: _, hyperlinkRId: _id, hyperlinkAction: _action, hyperlinkTooltip: _tooltip, ...rest } = run
  // The relationship comes when the text is written.
  return hyperlink === undefined ? rest : { ...rest, hyperlink }
}

function fontKey(family: string | undefined): string | undefined {
  return family && (FONT_ALIAS.get(family) ?? family.toLowerCase())
}
