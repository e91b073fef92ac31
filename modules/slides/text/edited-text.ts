// A text while it is edited: its paragraphs, and where in the deck's text each piece of them comes from. What is not changed keeps all
// that the file says of it, which is more than a page knows.

import type { EditableParagraph, TextParagraph, TextRun } from '../../../main/hosts/slides/channels'

export interface EditedParagraph {
  /** The paragraph of the deck that this one goes on with. */
  srcPara: number
  runs: EditedRun[]
  align?: Alignment
  bullet?: 'none' | 'char' | 'number'
  bulletChar?: string
  numType?: string
  startAt?: number
  marginEmu?: number
  level?: number
  lineSpacingPct?: number
  spaceBeforePt?: number
  spaceAfterPt?: number
  rtl?: boolean
}

export interface EditedRun {
  /** A line break is a run of its own, as in the deck. */
  text: string
  /** The run of that paragraph whose look this one has. */
  srcRun?: number
  /** The paragraph of `srcRun`, for what came from another one. */
  srcPara?: number
  look?: TextLook
}

export interface TextLook {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  /** Points. */
  fontSize?: number
  fontFamily?: string
  color?: string
  /** Percent: 30 raises, negative values lower. */
  baseline?: number
  /** Null takes a link away. */
  link?: LinkTarget | null
}

export type LinkTarget = { kind: 'url'; url: string } | { kind: 'slide'; slideIndex: number }

export type Alignment = 'left' | 'center' | 'right' | 'justify'

export interface TextPlace {
  para: number
  offset: number
}

export interface TextRange {
  /** Where the selection began. */
  anchor: TextPlace
  head: TextPlace
}

const BREAK = '\n'

/** `paragraphs` as the deck has them now. */
export function editedText(paragraphs: readonly TextParagraph[]): EditedParagraph[] {
  if (paragraphs.length === 0) return [{ srcPara: 0, runs: [] }]
  return paragraphs.map(({ runs, level = 0 }, srcPara) => ({ srcPara, level, runs: runs.map(({ text }, srcRun) => ({ text, srcRun })) }))
}

export function textOf({ runs }: Pick<TextParagraph | EditedParagraph, 'runs'>): string {
  return runs.map(({ text }) => text).join('')
}

/** The run in which the letter before the place stands. */
export function runAt({ runs }: Pick<TextParagraph | EditedParagraph, 'runs'>, offset: number): number {
  let at = 0
  const index = runs.findIndex(({ text }) => (at += text.length) >= Math.max(1, offset))
  return index < 0 ? runs.length - 1 : index
}

export function compare(a: TextPlace, b: TextPlace): number {
  return a.para - b.para || a.offset - b.offset
}

export function inOrder({ anchor, head }: TextRange): [from: TextPlace, to: TextPlace] {
  return compare(anchor, head) <= 0 ? [anchor, head] : [head, anchor]
}

/** Line feeds in `typed` begin paragraphs, vertical tabs are line breaks. Answers the place behind it too. */
export function replaceText(
  paragraphs: readonly EditedParagraph[],
  range: TextRange,
  typed: string,
  look?: TextLook,
): { paragraphs: EditedParagraph[]; caret: TextPlace } {
  const [from, to] = inOrder(range)
  const first = paragraphs[from.para]!
  const last = paragraphs[to.para]!
  const [before] = splitRuns(first.runs, from.offset)
  const [, after] = splitRuns(last.runs, to.offset)
  // Nothing stays of a paragraph that is gone from its first letter on, so what is left goes on as it was.
  if (typed === '' && from.offset === 0 && to.para > from.para && after.length > 0) {
    return { paragraphs: [...paragraphs.slice(0, from.para), { ...last, runs: after }, ...paragraphs.slice(to.para + 1)], caret: from }
  }
  const model = modelRun(before, splitRuns(first.runs, from.offset)[1])
  const lines = typed.split('\n').map(line => newRuns(line, model, look))
  const made = lines.map((runs, index): EditedParagraph => {
    const isLast = index === lines.length - 1
    const all = [...(index === 0 ? before : []), ...runs, ...(isLast ? movedRuns(after, last, first) : [])]
    return { ...first, runs: tidy(all, model) }
  })
  const typedLast = typed.split('\n').at(-1)!
  const caret = { para: from.para + lines.length - 1, offset: (lines.length === 1 ? from.offset : 0) + typedLast.length }
  return { paragraphs: [...paragraphs.slice(0, from.para), ...made, ...paragraphs.slice(to.para + 1)], caret }
}

export function formatText(paragraphs: readonly EditedParagraph[], range: TextRange, look: TextLook): EditedParagraph[] {
  const [from, to] = inOrder(range)
  return paragraphs.map((paragraph, para) => {
    if (para < from.para || para > to.para) return paragraph
    const [before, rest] = splitRuns(paragraph.runs, para === from.para ? from.offset : 0)
    const end = para === to.para ? to.offset - (para === from.para ? from.offset : 0) : Infinity
    const [inside, after] = splitRuns(rest, end)
    return { ...paragraph, runs: [...before, ...inside.map(run => ({ ...run, look: { ...run.look, ...look } })), ...after] }
  })
}

export function formatParagraphs(
  paragraphs: readonly EditedParagraph[],
  range: TextRange,
  change: (paragraph: EditedParagraph) => Partial<EditedParagraph>,
): EditedParagraph[] {
  const [from, to] = inOrder(range)
  return paragraphs.map((paragraph, para) => (para < from.para || para > to.para ? paragraph : { ...paragraph, ...change(paragraph) }))
}

/** As the operations that set texts take them. `before` is what the deck has: a date that nobody changed goes on following the calendar. */
export function paragraphFields(paragraphs: readonly EditedParagraph[], before: readonly EditableParagraph[]): object[] {
  return paragraphs.map(({ runs, ...paragraph }) => {
    const fields = runs.map(({ look, ...run }) => {
      const source = before[run.srcPara ?? paragraph.srcPara]?.runs[run.srcRun ?? -1]
      return { ...run, ...(source?.text === run.text && source.stored !== undefined && { text: source.stored }), ...look }
    })
    return { ...paragraph, runs: fields }
  })
}

/** What goes into the clipboard as plain text. */
export function selectedText(paragraphs: readonly Pick<EditedParagraph, 'runs'>[], range: TextRange): string {
  return selectedPart(paragraphs, range).map(textOf).join('\n')
}

/** What of each paragraph is selected. */
export function selectedPart<Paragraph extends { runs: readonly { text: string }[] }>(
  paragraphs: readonly Paragraph[],
  range: TextRange,
): Paragraph[] {
  const [from, to] = inOrder(range)
  return paragraphs.slice(from.para, to.para + 1).map((paragraph, index, all) => {
    const end = index === all.length - 1 ? to.offset : Infinity
    const [, rest] = splitRuns(paragraph.runs, index === 0 ? from.offset : 0)
    const [runs] = splitRuns(rest, end - (index === 0 ? from.offset : 0))
    return { ...paragraph, runs }
  })
}

export function lookOf({ bold, italic, underline, strike, fontSize, fontFamily, color, baseline }: TextRun): TextLook {
  const look = { bold, italic, underline, strike, fontSize, fontFamily, color: color?.slice(0, 7), baseline }
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined))
}

function splitRuns<Run extends { text: string }>(runs: readonly Run[], offset: number): [before: Run[], after: Run[]] {
  const before: Run[] = []
  const after: Run[] = []
  let at = 0
  for (const run of runs) {
    const cut = Math.min(run.text.length, Math.max(0, offset - at))
    at += run.text.length
    if (cut > 0 || (run.text === '' && at <= offset)) before.push(cut === run.text.length ? run : { ...run, text: run.text.slice(0, cut) })
    if (cut < run.text.length) after.push(cut === 0 ? run : { ...run, text: run.text.slice(cut) })
  }
  return [before, after]
}

/** Numbers of runs count in their own paragraph. */
function movedRuns(runs: readonly EditedRun[], from: EditedParagraph, to: EditedParagraph): readonly EditedRun[] {
  return from.srcPara === to.srcPara ? runs : runs.map(run => ({ ...run, srcPara: run.srcPara ?? from.srcPara }))
}

/** New text looks like what stands before it. */
function modelRun(before: readonly EditedRun[], after: readonly EditedRun[]): EditedRun | undefined {
  return before.findLast(({ text }) => text !== BREAK) ?? after.find(({ text }) => text !== BREAK) ?? before.at(-1) ?? after[0]
}

function newRuns(line: string, model: EditedRun | undefined, look: TextLook | undefined): EditedRun[] {
  const pieces = line.split(/(\v)/).filter(piece => piece !== '')
  return pieces.map(piece => ({ ...model, text: piece === '\v' ? BREAK : piece, ...(look && { look: { ...model?.look, ...look } }) }))
}

/** Neighbours that look alike become one, and a paragraph without text still knows how it is to look. */
function tidy(runs: readonly EditedRun[], model: EditedRun | undefined): EditedRun[] {
  const joined: EditedRun[] = []
  for (const run of runs) {
    if (run.text === '') continue
    const last = joined.at(-1)
    const isAlike =
      last &&
      last.text !== BREAK &&
      run.text !== BREAK &&
      last.srcRun === run.srcRun &&
      last.srcPara === run.srcPara &&
      sameLook(last.look, run.look)
    if (isAlike) joined[joined.length - 1] = { ...last, text: last.text + run.text }
    else joined.push(run)
  }
  return joined.length === 0 && model ? [{ ...model, text: '' }] : joined
}

function sameLook(one: TextLook = {}, other: TextLook = {}): boolean {
  const names = new Set([...Object.keys(one), ...Object.keys(other)]) as Set<keyof TextLook>
  return [...names].every(name => one[name] === other[name])
}
