// What paragraphs and verse ask about lines.

import { isNoSpaceScript, median, rectWidth } from '../measures'
import type { IrLine } from '../records'

const WORD_SLACK_EMS = 0.5

/** The size of most of its characters, so that a raised number does not count. */
export function lineFontSize({ spans }: IrLine): number {
  const length = spans.reduce((sum, span) => sum + span.text.length, 0)
  let passed = 0
  const bySize = spans.length > 1 ? spans.toSorted((a, b) => a.fontSize - b.fontSize) : spans
  return bySize.find(span => (passed += span.text.length) >= length / 2)?.fontSize || 12
}

export function medianFontSize(lines: readonly IrLine[]): number {
  return median(lines.map(lineFontSize)) || 12
}

export function lineText(line: IrLine): string {
  return line.spans.map(span => span.text).join('')
}

/** For a line that begins a paragraph. */
export function withoutBreak(line: IrLine): IrLine {
  const { hardBreakBefore: _, ...rest } = line
  return rest
}

/** The room that the first word of a line would have taken on the line before. */
export function roomForFirstWord(line: IrLine, em: number): number {
  return firstWordWidthPt(line) + WORD_SLACK_EMS * em
}

/** Whether the first word of the next line did not fit any more before `edge`. */
export function isWrapped(line: IrLine, next: IrLine, edge: number): boolean {
  return edge - line.box.x1 < roomForFirstWord(next, lineFontSize(line))
}

/** The width is estimated for lines that were changed since they were read. */
function firstWordWidthPt({ spans, firstWordPt }: IrLine): number {
  if (firstWordPt !== undefined) return firstWordPt
  let width = 0
  for (const span of spans) {
    const text = span.text.trimStart()
    const end = isNoSpaceScript(span.script) ? 1 : text.indexOf(' ')
    if (end >= 0) return width + (rectWidth(span.box) * end) / Math.max(1, text.trimEnd().length)
    width += rectWidth(span.box)
  }
  return width
}
