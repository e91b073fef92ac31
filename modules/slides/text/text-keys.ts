// What keys and commands do to the text that is being edited.

import { PLATFORM } from '../../../common'
import { caretAt, lineAt, placeInLine } from './caret-places'
import {
  compare,
  formatParagraphs,
  formatText,
  inOrder,
  replaceText,
  runAt,
  textOf,
  type EditedParagraph,
  type LinkTarget,
  type TextLook,
  type TextPlace,
  type TextRange,
} from './edited-text'
import { measureStart } from './measure'
import { endOf, type Draft, type TextEdit } from './text-editing'

/**
 * Only these fields are read, so a plain object with them serves as well as a real event.
 */
type Key = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey'>

/**
 * The mark lets edits typed in a row travel in one request and, without a rest between them, be
 * undone in one step.
 */
export function typing(text: string): TextEdit {
  return { ...inserting(text), isTyping: true }
}

/** What comes at once, such as a paste. */
export function inserting(text: string): TextEdit {
  // The look is used up here: the change brings none back, and TextEditing then clears the one
  // that was chosen.
  return {
    run: ({ paragraphs, range, look }) => {
      const { caret, ...changed } = replaceText(paragraphs, range, text, look)
      return { ...changed, range: at(caret) }
    },
  }
}

/** Text of an input method stays selected, so that the next one takes its place. */
export function composing(text: string): TextEdit {
  // The anchor is taken as the start of the old range before it is replaced. With "k" at offset 4
  // the range is 4 to 5; "ka" then replaces it and the range becomes 4 to 6. The look is handed
  // back because the next composition writes the same letters anew and needs it again.
  return {
    isTyping: true,
    run: ({ paragraphs, range, look }) => {
      const [anchor] = inOrder(range)
      const { caret, ...changed } = replaceText(paragraphs, range, text, look)
      return { ...changed, range: { anchor, head: caret }, look }
    },
  }
}

/** Nothing for keys that do not belong to the text. */
export function editOfKey(event: Key): TextEdit | undefined {
  const { key, shiftKey } = event
  const isMac = PLATFORM === 'mac'
  const byWord = isMac ? event.altKey : event.ctrlKey
  const toEdge = isMac && event.metaKey
  // With Shift only the head moves and the anchor stays. Moves that need lines wait until changed
  // text has been laid out, as the lines in a draft belong to the last layout.
  const move = (to: (now: Draft) => TextPlace, needsLines = false): TextEdit => ({
    needsLines,
    run: now => {
      const head = to(now)
      return { range: shiftKey ? { anchor: now.range.anchor, head } : at(head) }
    },
  })
  const remove = (direction: 1 | -1): TextEdit => ({
    isTyping: true,
    // Without a selection the range runs from the cursor to where the arrow key would lead, so a
    // whole word goes when the word key is held. At either end of the text that range is empty,
    // and returning nothing keeps the look and sends no request.
    run: now => {
      const { range, paragraphs } = now
      const isRange = compare(range.anchor, range.head) !== 0
      const removed = isRange ? range : { anchor: range.head, head: stepped(now, direction, byWord) }
      if (compare(removed.anchor, removed.head) === 0) return undefined
      const { caret, ...changed } = replaceText(paragraphs, removed, '')
      return { ...changed, range: at(caret) }
    },
  })
  switch (key) {
    case 'ArrowLeft':
    case 'ArrowRight': {
      if (toEdge) return move(now => edgeOfLine(now, directionOf(key, now)), true)
      return move(now => {
        const direction = directionOf(key, now)
        const [from, to] = inOrder(now.range)
        // A selection collapses to its edge on that side and goes no further: with 2 to 5
        // selected, right leads to 5 and left to 2.
        if (!shiftKey && compare(from, to) !== 0) return direction > 0 ? to : from
        return stepped(now, direction, byWord)
      })
    }
    case 'ArrowUp':
    case 'ArrowDown':
      return move(now => inNextLine(now, key === 'ArrowDown' ? 1 : -1), true)
    case 'Home':
    case 'End':
      // The ends of the whole text follow from the paragraphs alone, so this move need not wait
      // for a layout.
      if (event.ctrlKey) return move(({ paragraphs }) => (key === 'Home' ? { para: 0, offset: 0 } : endOf(paragraphs)))
      return move(now => edgeOfLine(now, key === 'End' ? 1 : -1), true)
    case 'Backspace':
      return remove(-1)
    case 'Delete':
      return remove(1)
    case 'Enter':
      // A vertical tab breaks the line within the paragraph, while a newline starts another
      // paragraph.
      return typing(shiftKey ? '\v' : '\n')
    case 'Tab':
      return indenting(shiftKey ? -1 : 1)
    default:
      return undefined
  }
}

/** Whether an arrow leads on in the text: in one from right to left it is the left one. */
export function directionOf(key: 'ArrowLeft' | 'ArrowRight', { lines, range }: Draft): 1 | -1 {
  // The first line of the paragraph with the head decides. Where no line is found, the text counts
  // as running from left to right.
  const isMirrored = lines.find(({ para }) => para === range.head.para)?.line.rtl === true
  return (key === 'ArrowRight') === isMirrored ? -1 : 1
}

export const selectAll: TextEdit = { run: ({ paragraphs }) => ({ range: { anchor: { para: 0, offset: 0 }, head: endOf(paragraphs) } }) }

/** Without a selection it holds for what is typed next. */
export function textFormat(look: TextLook): TextEdit {
  // With a bare cursor no paragraphs are returned, so nothing is sent to the host. Earlier choices
  // stay unless the new look sets the same field: bold chosen first and italic next gives both.
  return {
    run: ({ paragraphs, range, look: before }) => {
      if (compare(range.anchor, range.head) === 0) return { look: { ...before, ...look } }
      return { paragraphs: formatText(paragraphs, range, look) }
    },
  }
}

export function paragraphFormat(change: (paragraph: EditedParagraph) => Partial<EditedParagraph>): TextEdit {
  // What was chosen for the next letters still holds.
  return { run: ({ paragraphs, range, look }) => ({ paragraphs: formatParagraphs(paragraphs, range, change), look }) }
}

/** The link of what is selected, or of the link or the word at the cursor. */
export function linking(link: LinkTarget | null, isLinked: boolean): TextEdit {
  return {
    run: ({ paragraphs, range }) => {
      const { para, offset } = range.head
      const paragraph = paragraphs[para]!
      // This range counts only when nothing is selected.
      const around = isLinked ? runRange(paragraph, para, offset) : wordAt(textOf(paragraph), para, offset)
      return { paragraphs: formatText(paragraphs, compare(range.anchor, range.head) === 0 ? around : range, { link }) }
    },
  }
}

/** Into the next level of the list, or out of it. */
export function indenting(by: 1 | -1): TextEdit {
  // A missing level counts as 0, and the result stays within 0 and 8, so Tab at level 8 gives 8
  // again.
  return paragraphFormat(({ level = 0 }) => ({ level: Math.min(8, Math.max(0, level + by)) }))
}

export function wordAt(text: string, para: number, offset: number): TextRange {
  const words = [...new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)]
  // A cursor between two segments belongs to the one that starts there: in "one two" offset 4
  // gives 4 to 7. Offset 7 lies behind them all and falls back to the last one, again 4 to 7.
  // Empty text has no segments and gives an empty range.
  const word = words.find(({ index, segment }) => offset >= index && offset < index + segment.length) ?? words.at(-1)
  if (!word) return at({ para, offset })
  return { anchor: { para, offset: word.index }, head: { para, offset: word.index + word.segment.length } }
}

function runRange(paragraph: EditedParagraph, para: number, offset: number): TextRange {
  const { runs } = paragraph
  const index = runAt(paragraph, offset)
  // The letters of the runs before it give the start: with "Offer " and "now", a cursor at 8 gives
  // 6 to 9.
  const from = textOf({ runs: runs.slice(0, index) }).length
  return { anchor: { para, offset: from }, head: { para, offset: from + (runs[index]?.text.length ?? 0) } }
}

function at(place: TextPlace): TextRange {
  return { anchor: place, head: place }
}

function stepped({ paragraphs, range: { head } }: Draft, direction: 1 | -1, byWord: boolean): TextPlace {
  const { para, offset } = head
  const text = textOf(paragraphs[para]!)
  // Passing from one paragraph to the next is a step of its own, by letter or by word. At the end
  // of the text the head comes back unchanged, which is how removing knows that there is nothing
  // to remove.
  if (direction > 0 && offset >= text.length) return para + 1 < paragraphs.length ? { para: para + 1, offset: 0 } : head
  if (direction < 0 && offset === 0) return para > 0 ? { para: para - 1, offset: textOf(paragraphs[para - 1]!).length } : head
  // Graphemes keep a letter made of several code units whole, so the cursor never stops inside it.
  const segments = [...new Intl.Segmenter(undefined, { granularity: byWord ? 'word' : 'grapheme' }).segment(text)]
  // Stops are the starts of segments, without blank ones when going by word, and the end of the
  // text. "Offer now" has 0, 6 and 9 by word, so from 2 right leads to 6 and left to 0. With
  // blanks in front there may be no stop to the left, and then 0 is taken.
  const stops = [...segments.filter(({ segment }) => !byWord || segment.trim() !== '').map(({ index }) => index), text.length]
  return {
    para,
    offset:
      (direction > 0 ? stops.find(stop => stop > offset) : stops.findLast(stop => stop < offset)) ?? (direction > 0 ? text.length : 0),
  }
}

function edgeOfLine({ lines, range: { head } }: Draft, direction: 1 | -1): TextPlace {
  const line = lineAt(lines, head)
  if (!line) return head
  // The end of a wrapped line can be the very offset at which the next one starts, so the cursor
  // goes to the line's last place instead.
  return { para: head.para, offset: direction < 0 ? line.from : line.last }
}

function inNextLine({ lines, range: { head } }: Draft, direction: 1 | -1): TextPlace {
  const line = lineAt(lines, head)
  const caret = caretAt(lines, head, measureStart)
  if (!line || !caret) return head
  // The lines of all paragraphs stand in one list, so this also crosses from paragraph to
  // paragraph. Above the first or below the last there is none, and the cursor goes to the start
  // or the end of its line.
  const next = lines[lines.indexOf(line) + direction]
  if (next) return placeInLine(next, caret.x, measureStart)
  return { para: head.para, offset: direction < 0 ? line.from : line.to }
}
