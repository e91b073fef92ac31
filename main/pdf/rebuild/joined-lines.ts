// A paragraph without the line ends of its page.

import { isNoSpaceScript, type IrFootnote, type IrLine, type IrSpan, type IrTextBlock } from '../layout'

const TRAILING_HYPHEN = /[-\u00AD\u2010]$/
const ENDS_WITH_DASH = /(?:[\p{L}\p{N}][-–—]|\d\/)$/u
const BEGINS_WITH_WORD = /^[\p{L}\p{N}]/u

/** How the reference to a note reads, by the note's id. */
export type NoteMarks = ReadonlyMap<string, string>

export function noteMarksOf(footnotes: readonly IrFootnote[] = []): NoteMarks {
  return new Map(footnotes.map(({ id, marker }) => [id, marker]))
}

/**
 * The visible spans of a block. The last one of each line ends with what stands between it and the next: a blank, a line break, or nothing
 * where a word was broken.
 */
export function joinedSpans({ lines }: IrTextBlock, marks: NoteMarks = new Map()): IrSpan[] {
  const joined: IrSpan[] = []
  for (const [index, line] of lines.entries()) {
    const before = lines[index - 1]
    const last = joined.at(-1)
    if (before && last) {
      if (line.hardBreakBefore) last.text += '\n'
      else if (before.endsWithHyphen) last.text = last.text.replace(TRAILING_HYPHEN, '')
      else if (isBlankBetween(before, line)) last.text += ' '
    }
    for (const span of line.spans) {
      if (!span.invisible) joined.push({ ...span, text: span.noteRef === undefined ? span.text : (marks.get(span.noteRef) ?? '') })
    }
  }
  return joined
}

/** Numbers and names that are written with a dash may be divided after it: "2018–" and "23", or "13/05/" and "2026". */
export function isBlankBetween(before: IrLine, line: IrLine): boolean {
  const [end, start] = [before.spans.at(-1), line.spans[0]]
  if (!end || !start || isNoSpaceScript(end.script) || isNoSpaceScript(start.script)) return false
  return !ENDS_WITH_DASH.test(before.spans.map(({ text }) => text).join('')) || !BEGINS_WITH_WORD.test(start.text)
}
