// Bookmarks that enclose a piece of a paragraph, after its text was changed: the piece stays the same words.

import type { DocRun, ParagraphBlock } from '../../../main/docx'

export function withMovedSpans(old: ParagraphBlock, runs: readonly DocRun[]): ParagraphBlock {
  if (!old.hiddenBookmarkSpans) return old
  const before = textOf(old.runs)
  const after = textOf(runs)
  const most = Math.min(before.length, after.length)
  let head = 0
  while (head < most && before[head] === after[head]) head++
  let tail = 0
  while (tail < most - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const moved = (at: number): number => (at <= head ? at : Math.max(head, at + after.length - before.length))
  const spans = Object.entries(old.hiddenBookmarkSpans).map(([name, [from, to]]) => [name, [moved(from), moved(to)]] as const)
  return { ...old, hiddenBookmarkSpans: Object.fromEntries(spans) as ParagraphBlock['hiddenBookmarkSpans'] }
}

function textOf(runs: readonly DocRun[]): string {
  return runs.map(run => run.text).join('')
}
