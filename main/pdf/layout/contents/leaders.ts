// Lines of a table of contents: a title, dots, a page number.

import { rectUnionAll } from '../measures'
import type { ExtractedChar, IrLine, IrTextBlock } from '../records'
import { firstStrongDir, lineText, withoutBreak } from '../text'
import { levelOf } from './levels'

/**
 * Each line is read from its end: a page number, the dots before it, and the title that remains. A
 * paragraph that holds such lines is cut up, so every entry becomes a block of its own and the
 * other lines stay together in between, in their old order. Levels are measured from the leftmost
 * entry found in the given blocks, so all lines are read before any block is split.
 */
const LEADER_MIN_DOTS = 4
const LEADER_CHAR = /[\s.·]/
const PAGE_NUMBER = /^(?:\d+|[ivxlcdm]+)$/i

interface TocLine {
  line: IrLine
  /**
   * Where the title ends in the text of the line, before the blanks and dots.
   */
  titleLength: number
  pageNumber: string
}

/** Takes the paragraphs of one column, and gives the same list when none holds such a line. */
export function detectTocBlocks(blocks: IrTextBlock[]): IrTextBlock[] {
  // Keyed by the line objects themselves, which is how the second pass finds them again.
  const found = new Map(blocks.filter(block => !block.list && block.dir === 'ltr').flatMap(({ lines }) => lines.flatMap(readTocLine)))
  if (found.size === 0) return blocks
  const left = Math.min(...[...found.keys()].map(line => line.box.x0))
  return blocks.flatMap(block => {
    if (!block.lines.some(line => found.has(line))) return block
    const pieces: IrTextBlock[] = []
    let rest: IrLine[] = []
    // Closes the ordinary lines gathered so far. It must run before each entry and once after the
    // last line, or lines would be lost or out of order.
    const flush = () => {
      const [first, ...others] = rest
      if (first) pieces.push({ ...block, lines: [withoutBreak(first), ...others], box: rectUnionAll(rest.map(line => line.box)) })
      rest = []
    }
    for (const line of block.lines) {
      const entry = found.get(line)
      if (entry) {
        flush()
        pieces.push(tocBlockOf(entry, left))
      } else rest.push(line)
    }
    flush()
    return pieces
  })
}

function readTocLine(line: IrLine): [IrLine, TocLine][] {
  const text = lineText(line)
  // Without any dot this is 0, the whole text is tried as a page number, and the missing title
  // rejects it below.
  const leaderEnd = Math.max(text.lastIndexOf('.'), text.lastIndexOf('·')) + 1
  const pageNumber = text.slice(leaderEnd).trim()
  if (!PAGE_NUMBER.test(pageNumber)) return []
  let titleEnd = leaderEnd
  // For "Intro ..... 7" the leader ends at 11, and going back over dots and blanks stops at 5, the
  // length of "Intro".
  while (titleEnd > 0 && LEADER_CHAR.test(text[titleEnd - 1]!)) titleEnd--
  // Blanks between dots don't count, so ". . . ." has four.
  const dots = text.slice(titleEnd, leaderEnd).replaceAll(/\s/g, '').length
  return titleEnd > 0 && dots >= LEADER_MIN_DOTS ? [[line, { line, titleLength: titleEnd, pageNumber }]] : []
}

function tocBlockOf({ line, titleLength, pageNumber }: TocLine, left: number): IrTextBlock {
  const kept = { ...withoutBreak(line), spans: spansBefore(line, titleLength) }
  return {
    kind: 'text',
    lines: [kept],
    box: line.box,
    align: 'left',
    firstLineIndentPt: 0,
    dir: firstStrongDir([line]),
    tocEntry: { level: levelOf(line.box.x0, left), pageNumber, hasLeader: true },
  }
}

function spansBefore({ spans }: IrLine, end: number): IrLine['spans'] {
  let from = 0
  return spans.flatMap(span => {
    // With an end of 5, spans of 3 and 8 characters keep 3 and 2; those that start later become
    // empty and are dropped.
    const text = span.text.slice(0, Math.max(0, end - from))
    from += span.text.length
    return text === '' ? [] : { ...span, text }
  })
}

/** Whether the characters of a line hold dots that lead to a number. */
export function hasDotLeaderRun(chars: readonly ExtractedChar[]): boolean {
  let dots = 0
  for (const { code, text } of chars) {
    if (text === '.' || text === '·') dots++
    else if (code === 32 || text === ' ') continue
    else if (dots >= LEADER_MIN_DOTS && text >= '0' && text <= '9') return true
    else dots = 0
  }
  return false
}
