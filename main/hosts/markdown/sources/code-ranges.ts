// Where a Markdown text is code: fenced blocks, indented lines and inline spans. What looks like a picture there is none.

import { escapedAt, positionInRanges, type TextRange } from './ranges'

const FENCE = /^ {0,3}(`{3,}|~{3,})(.*)$/s
const INDENTED = /^(?: {4}|\t)/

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
  for (let start = 0; start < text.length;) {
    const lineFeed = text.indexOf('\n', start)
    const end = lineFeed < 0 ? text.length : lineFeed + 1
    // Most lines begin with neither, and a text may have a million of them.
    const line = ' \t`~'.includes(text[start]!) ? text.slice(start, lineFeed < 0 ? end : lineFeed).replace(/\r$/, '') : ''
    const [, run = '', rest = ''] = FENCE.exec(line) ?? []
    if (fence) {
      if (run[0] === fence.mark && run.length >= fence.length && /^[ \t]*$/.test(rest)) {
        blocks.push({ start: fence.start, end })
        fence = undefined
      }
    } else if (run && !(run[0] === '`' && rest.includes('`'))) fence = { start, mark: run[0]!, length: run.length }
    else if (INDENTED.test(line)) blocks.push({ start, end })
    start = end
  }
  if (fence) blocks.push({ start: fence.start, end: text.length })
  return blocks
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
