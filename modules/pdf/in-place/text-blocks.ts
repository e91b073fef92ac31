// Pages have no paragraphs, only letters. What looks like one is edited as one.

import type { Box, PageText } from '../engine/messages'

export interface TextLine {
  text: string
  /** As the page is shown. */
  box: Box
}

export interface TextBlock {
  lines: readonly TextLine[]
  box: Box
}

const LINE_END = /[\r\n]/
/** All of a line's height: a wider gap parts columns, and a number from its paragraph. */
const COLUMN_GAP = 1.2
const LEAST_LEADING = 0.7
const MOST_LEADING = 1.7
const SAME_LEADING = 0.2
const SAME_HEIGHT = 0.2
const SAME_EDGE = 0.7
const MOST_INDENT = 4

export function textBlocks(page: PageText): TextBlock[] {
  if (page.isScan) return []
  const blocks: { lines: TextLine[]; box: Box }[] = []
  for (const line of linesOf(page)) {
    const block = blocks.findLast(({ lines }) => follows(lines, line))
    if (!block) blocks.push({ lines: [line], box: line.box })
    else {
      block.lines.push(line)
      block.box = around(block.box, line.box)
    }
  }
  return blocks
}

export function blockAt(blocks: readonly TextBlock[], x: number, y: number): TextBlock | undefined {
  return blocks.find(({ box: [left, top, right, bottom] }) => x >= left - 2 && x <= right + 2 && y >= top && y <= bottom)
}

/** Pieces without a wide gap. */
function linesOf({ text, boxes }: PageText): TextLine[] {
  const lines: TextLine[] = []
  let line: { text: string; box: Box } | undefined
  const finish = (): void => {
    if (line && line.text.trim() !== '') lines.push({ ...line, text: line.text.trimEnd() })
    line = undefined
  }
  for (let at = 0; at < text.length; at++) {
    const box = [...boxes.subarray(at * 4, at * 4 + 4)] as unknown as Box
    const [left, top, right, bottom] = box
    if (LINE_END.test(text[at]!)) finish()
    else if (right <= left || bottom <= top) {
      // A blank that only the gap between two words stands for.
      if (line) line.text += text[at]!
    } else {
      const gap = line ? left - line.box[2] : 0
      // After a divided word, the next line follows without a line end.
      if (gap > COLUMN_GAP * (bottom - top) || gap < top - bottom) finish()
      if (line) line = { text: line.text + text[at]!, box: around(line.box, box) }
      else if (text[at] !== ' ') line = { text: text[at]!, box }
    }
  }
  finish()
  return lines
}

/** Whether a paragraph goes on with this line. */
function follows(lines: readonly TextLine[], { text, box }: TextLine): boolean {
  const [last, before] = [lines.at(-1)!, lines.at(-2)]
  const [left, top, right, bottom] = box
  const height = bottom - top
  const leading = top - last.box[1]
  const lastHeight = last.box[3] - last.box[1]
  if (Math.abs(height - lastHeight) > SAME_HEIGHT * height) return false
  if (leading < LEAST_LEADING * height || leading > MOST_LEADING * height) return false
  if (before && Math.abs(leading - (last.box[1] - before.box[1])) > SAME_LEADING * height) return false
  const indent = last.box[0] - left
  const isAligned = Math.abs(indent) < SAME_EDGE * height || (!before && indent > 0 && indent < MOST_INDENT * height)
  // Where the next word had room, the paragraph ended.
  const firstWord = /^\S*/.exec(text)![0].length / text.length
  return isAligned && last.box[2] + firstWord * (right - left) > Math.min(right, Math.max(...lines.map(line => line.box[2])))
}

function around(one: Box, other: Box): Box {
  return [Math.min(one[0], other[0]), Math.min(one[1], other[1]), Math.max(one[2], other[2]), Math.max(one[3], other[3])]
}
