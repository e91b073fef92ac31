// Where a Markdown text is code: fenced blocks, indented lines and inline spans. What looks like a picture there is none.

import { escapedAt, positionInRanges, type TextRange } from './ranges'

const FENCE = /^[ \t]*(`{3,}|~{3,})(.*)$/s
const ITEM = /^[ \t]*(?:[-+*]|\d{1,9}[.)])[ \t]+/
/** Most lines begin with none of these, and a text may have a million of them. */
const TELLING_START = /[\s`~*+\d-]/
const CODE_INDENT = 4

/** In order, without overlaps. */
export function markdownCodeRanges(text: string): TextRange[] {
  const blocks = codeBlocks(text)
  return [...blocks, ...codeSpans(text, blocks)].sort((a, b) => a.start - b.start)
}

interface OpenFence {
  start: number
  mark: string
  length: number
}

function codeBlocks(text: string): TextRange[] {
  const blocks: TextRange[] = []
  let fence: OpenFence | undefined
  /** Where the text of the innermost list item begins: what stands below it is code only when it is indented further. */
  let itemIndent = 0
  for (let start = 0; start < text.length;) {
    const lineFeed = text.indexOf('\n', start)
    const end = lineFeed < 0 ? text.length : lineFeed + 1
    const line = TELLING_START.test(text[start]!) ? text.slice(start, lineFeed < 0 ? end : lineFeed).replace(/\r$/, '') : ''
    const indent = widthOf(/^[ \t]*/.exec(line)![0])
    const isIndented = indent >= itemIndent + CODE_INDENT
    const [, run = '', rest = ''] = (!isIndented && FENCE.exec(line)) || []
    if (fence) {
      if (run[0] === fence.mark && run.length >= fence.length && /^[ \t]*$/.test(rest)) {
        blocks.push({ start: fence.start, end })
        fence = undefined
      }
    } else if (run && !(run[0] === '`' && rest.includes('`'))) fence = { start, mark: run[0]!, length: run.length }
    else if (isIndented) blocks.push({ start, end })
    else if (line.trim() || !/\s/.test(text[start]!)) {
      const [item] = ITEM.exec(line) ?? []
      if (item || indent < itemIndent) itemIndent = item ? widthOf(item) : 0
    }
    start = end
  }
  if (fence) blocks.push({ start: fence.start, end: text.length })
  return blocks
}

/** In columns: a tab reaches to the next multiple of four. */
function widthOf(start: string): number {
  let width = 0
  for (const character of start) width += character === '\t' ? 4 - (width % 4) : 1
  return width
}

function codeSpans(text: string, blocks: readonly TextRange[]): TextRange[] {
  const spans: TextRange[] = []
  const runs = backtickRuns(text, blocks)
  // The next run of a length is the last of its list.
  const startsByLength = new Map<number, number[]>()
  for (const { start, end } of runs.toReversed()) {
    const starts = startsByLength.get(end - start) ?? []
    starts.push(start)
    startsByLength.set(end - start, starts)
  }
  let spanEnd = 0
  for (const run of runs) {
    if (run.start < spanEnd) continue
    // An escaped backtick stands for itself, and those after it open a shorter span.
    const start = escapedAt(text, run.start) ? run.start + 1 : run.start
    const length = run.end - start
    const starts = startsByLength.get(length) ?? []
    while (starts.length > 0 && starts.at(-1)! < run.end) starts.pop()
    const closing = starts.at(-1)
    if (closing === undefined) continue
    spanEnd = closing + length
    spans.push({ start, end: spanEnd })
  }
  return spans
}

function backtickRuns(text: string, blocks: readonly TextRange[]): TextRange[] {
  const runs: TextRange[] = []
  for (let start = text.indexOf('`'); start >= 0; start = text.indexOf('`', start)) {
    const block = positionInRanges(blocks, start)
    if (block) {
      start = block.end
      continue
    }
    let end = start
    while (text[end] === '`') end++
    runs.push({ start, end })
    start = end
  }
  return runs
}
