// What paragraphs and verse ask about lines.

import { isNoSpaceScript, median, rectWidth } from '../measures'
import type { IrLine } from '../records'

const WORD_SLACK_EMS = 0.5

export function lineFontSize(line: IrLine): number {
  return median(line.spans.map(span => span.fontSize)) || 12
}

export function medianFontSize(lines: readonly IrLine[]): number {
  return median(lines.map(lineFontSize)) || 12
}

export function lineText(line: IrLine): string {
  return line.spans.map(span => span.text).join('')
}

/** The room that the first word of a line would have taken on the line before. */
export function roomForFirstWord(line: IrLine, em: number): number {
  return firstWordWidthPt(line) + WORD_SLACK_EMS * em
}

/** An ideograph is a word. */
function firstWordWidthPt({ spans: [span] }: IrLine): number {
  if (!span) return 0
  const width = rectWidth(span.box)
  const text = span.text.trim()
  if (isNoSpaceScript(span.script)) return width / Math.max(1, Array.from(text).length)
  const end = text.indexOf(' ')
  return end < 0 ? width : (width * end) / text.length
}
