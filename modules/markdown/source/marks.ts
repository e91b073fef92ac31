// Bold, italic and their like: marks around a text, some of which may be marked already. Signs of the same kind are counted in pairs
// along the line.

import { EditorSelection, type ChangeSpec, type EditorState, type Line, type SelectionRange, type StateCommand } from '@codemirror/state'

export type InlineMark = '**' | '*' | '~~' | '`'

/** A piece of a line; of a marked one without its marks. */
interface Span {
  from: number
  to: number
}

interface MarkedLine {
  spans: readonly Span[]
  /** What is to be marked, or no more: words of the line or of its cells, without white space around them. */
  pieces: readonly Span[]
}

interface Toggled {
  range: SelectionRange
  changes?: ChangeSpec
}

const RUNS: Record<InlineMark, RegExp> = { '**': /(?<!\\)\*+/g, '*': /(?<!\\)\*+/g, '~~': /(?<!\\)~+/g, '`': /`+/g }
/** A mark stands inside of these, or one of them would end between its signs. Stars may stand in any order. */
const OTHERS: Record<InlineMark, readonly InlineMark[]> = { '**': ['~~'], '*': ['~~'], '~~': ['**', '*'], '`': ['~~', '**', '*'] }
/** Heading, quote, list and task: a mark in front of them would end them. */
export const LINE_START = /^[\s>]*(?:#{1,6}\s+|(?:[-*+]|\d+[.)])\s+(?:\[[ xX]\]\s+)?)?/
const TABLE_ROW = /^\s*\|/

/** Marks the selected text, or the word at the cursor; when all of it is marked, the marks go. */
export function toggleMark(mark: InlineMark): StateCommand {
  return ({ state, dispatch }) => {
    const change = state.changeByRange(range => (range.empty ? toggleAtCursor(state, range, mark) : toggleSelected(state, range, mark)))
    dispatch(state.update(change, { userEvent: 'input.format', scrollIntoView: true }))
    return true
  }
}

/** Who has begun a marked text with the command ends it with the command: the cursor goes on behind it. */
function toggleAtCursor(state: EditorState, range: SelectionRange, mark: InlineMark): Toggled {
  const { length } = mark
  const line = state.doc.lineAt(range.head)
  const head = outsideOfSigns(line, range.head)
  if (isMark(mark, signsAround(state, head, mark[0]!))) {
    return { changes: { from: head - length, to: head + length }, range: EditorSelection.cursor(head - length) }
  }
  const spans = markedSpans(line, mark)
  const isEnd = ({ to }: Span): boolean => to <= head && state.sliceDoc(to, head + length) === mark[0]!.repeat(head + length - to)
  if (spans.some(isEnd)) {
    // Behind a space the mark would be shown as it is written.
    const spaces = /\s*$/.exec(state.sliceDoc(line.from, head))![0]
    const changes = [
      { from: head - spaces.length, to: head },
      { from: head + length, insert: spaces },
    ]
    return { changes, range: EditorSelection.cursor(head + length) }
  }
  const word = state.wordAt(head)
  if (word) {
    const changes = state.changes(togglePieces(state, [{ spans, pieces: [word] }], mark))
    return { changes, range: EditorSelection.cursor(head).map(changes, head === word.to ? -1 : 1) }
  }
  if (spans.some(({ from, to }) => from < head && head < to)) return { range }
  return { changes: { from: head, insert: mark + mark }, range: EditorSelection.cursor(head + length) }
}

/** A mark in front of the signs of a line, or of a marked text, would take their meaning away. */
function outsideOfSigns(line: Line, head: number): number {
  let place = Math.max(head, line.from + LINE_START.exec(line.text)![0].length)
  for (const mark of ['~~', '**', '*'] as const) {
    for (const { from } of markedSpans(line, mark)) {
      if (place >= from - mark.length && place < from) place = from
    }
  }
  return place
}

function toggleSelected(state: EditorState, range: SelectionRange, mark: InlineMark): Toggled {
  const lines = selectedLines(state, range, mark)
  const pieces = lines.flatMap(line => line.pieces)
  if (pieces.length === 0) return { range }
  const changes = state.changes(togglePieces(state, lines, mark))
  const [from, to] = [pieces[0]!.from, pieces.at(-1)!.to]
  const selected = range.anchor <= range.head ? EditorSelection.range(from, to) : EditorSelection.range(to, from)
  return { changes, range: selected.map(changes) }
}

function selectedLines(state: EditorState, { from, to }: SelectionRange, mark: InlineMark): MarkedLine[] {
  const lines: MarkedLine[] = []
  for (let { number } = state.doc.lineAt(from); number <= state.doc.lineAt(to).number; number++) {
    const line = state.doc.line(number)
    const spans = markedSpans(line, mark)
    const start = Math.max(from, line.from + LINE_START.exec(line.text)![0].length)
    const selected = state.sliceDoc(start, Math.max(start, Math.min(to, line.to)))
    const texts = [...selected.matchAll(TABLE_ROW.test(line.text) ? /[^|]+/g : /.+/g)]
    // Such as the line below the head of a table.
    const written = texts.filter(([text]) => /[\p{L}\p{N}]/u.test(text))
    const pieces = written.map(({ index, 0: { length } }) => trimmed(state, { from: start + index, to: start + index + length }))
    const inside = pieces.map(piece => OTHERS[mark].reduce((rest, other) => withoutMarks(rest, markedSpans(line, other), other), piece))
    lines.push({ spans, pieces: inside.map(piece => withoutMarks(piece, spans, mark)) })
  }
  return lines
}

/** Those at its ends may be selected too. */
function withoutMarks({ from, to }: Span, spans: readonly Span[], { length }: InlineMark): Span {
  const begun = spans.find(span => from < span.from && from >= span.from - length)
  const ended = spans.find(span => to > span.to && to <= span.to + length)
  return { from: begun?.from ?? from, to: ended?.to ?? to }
}

function togglePieces(state: EditorState, lines: readonly MarkedLine[], mark: InlineMark): ChangeSpec[] {
  const { length } = mark
  const isEmpty = ({ from, to }: Span): boolean => state.sliceDoc(from, to).trim() === ''
  const withMarks = ({ from, to }: Span): Span => ({ from: from - length, to: to + length })
  const isOn = lines.every(({ spans, pieces }) => without(pieces, spans.map(withMarks)).every(isEmpty))
  return lines.flatMap(({ spans, pieces }) => {
    const wanted = isOn ? without(spans, pieces) : joined(state, [...spans, ...pieces], mark)
    return [
      ...spans.flatMap(({ from, to }) => [
        { from: from - length, to: from },
        { from: to, to: to + length },
      ]),
      ...wanted
        .filter(span => !isEmpty(span))
        .map(span => trimmed(state, span))
        .flatMap(({ from, to }) => [
          { from, insert: mark },
          { from: to, insert: mark },
        ]),
    ]
  })
}

function markedSpans({ from: start, text }: Line, mark: InlineMark): Span[] {
  const spans: Span[] = []
  let open: number | undefined
  const begin = LINE_START.exec(text)![0].length
  for (const { index, 0: signs } of text.matchAll(RUNS[mark])) {
    if (index < begin || !isMark(mark, signs.length)) continue
    const end = index + signs.length
    if (open !== undefined) {
      spans.push({ from: start + open, to: start + index })
      open = undefined
    } else if (/\S/.test(text[end] ?? '')) open = end
  }
  return spans
}

/** Three stars are a bold text that is italic too. */
function isMark(mark: InlineMark, signs: number): boolean {
  return mark === '*' ? signs % 2 === 1 : signs >= mark.length
}

/** How many stand on both sides. */
function signsAround(state: EditorState, at: number, sign: string): number {
  let count = 0
  while (count < 3 && state.sliceDoc(at - count - 1, at - count) === sign && state.sliceDoc(at + count, at + count + 1) === sign) count++
  return count
}

function without(spans: readonly Span[], holes: readonly Span[]): Span[] {
  let left = [...spans]
  for (const hole of holes) {
    const parts = left.flatMap(({ from, to }) => [
      { from, to: Math.min(to, hole.from) },
      { from: Math.max(from, hole.to), to },
    ])
    left = parts.filter(({ from, to }) => from < to)
  }
  return left
}

/** Those that overlap, or have only space and their marks between them, become one. */
function joined(state: EditorState, spans: readonly Span[], mark: InlineMark): Span[] {
  const whole: Span[] = []
  for (const span of spans.toSorted((one, other) => one.from - other.from)) {
    const last = whole.at(-1)
    if (last && state.sliceDoc(last.to, Math.max(last.to, span.from)).replaceAll(mark[0]!, '').trim() === '') {
      last.to = Math.max(last.to, span.to)
    } else whole.push({ ...span })
  }
  return whole
}

function trimmed(state: EditorState, { from, to }: Span): Span {
  const text = state.sliceDoc(from, to)
  return { from: from + text.length - text.trimStart().length, to: to - text.length + text.trimEnd().length }
}
