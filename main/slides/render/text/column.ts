// Stacks the paragraphs of a body in one column, and spreads the lines over several.

import { present } from '../../../../common'
import type { TextParagraph } from '../../../pptx/model'
import { emuToPx, ptToPx } from '../placing'
import { paraBaseRtl } from './bidi'
import type { TextLine, TextRun } from './channels'
import { justified } from './justify'
import { layoutParagraph, type LineRoom, type ParagraphLine } from './lines'
import { ListCounter, type ListMarker } from './list-markers'
import type { TextSetting } from './setting'

/** The size of a picture before a paragraph, in sizes of its letters: as high as capitals. */
const PICTURE_SIZE = 0.72

export interface StackedText {
  lines: TextLine[]
  /**
   * The sum of line heights and paragraph spacing. Once lines are spread over several columns, it
   * is the height of the fullest column instead.
   */
  contentHeight: number
  /** The lowest point of the letters. */
  inkBottom?: number
}

/** No slide shows so many. In a box without width each letter would have its own. */
const MOST_LINES = 2000
/**
 * Used for a paragraph without a margin of its own: 457,200 EMU is half an inch, so level 2 begins
 * one inch in.
 */
const LEVEL_MARGIN_EMU = 457_200

/**
 * The counter keeps its numbers between calls, so the paragraphs must be taken in order and each
 * asked exactly once. `y` is the running top of the next line, and the text is stacked from 0;
 * anchoring happens later.
 */
export function layoutAll(paragraphs: readonly TextParagraph[], width: number, setting: TextSetting, trimEdgeSpacing = false): StackedText {
  const counter = new ListCounter()
  const lines: TextLine[] = []
  let [y, inkBottom] = [0, 0]
  for (const [index, paragraph] of paragraphs.entries()) {
    const frame = paragraphFrame(paragraph, width, counter.markerOf(paragraph, setting), setting)
    // With no lines left, a paragraph is no longer wrapped but still yields one line, which is why
    // `laidOut[0]` exists below.
    const laidOut = layoutParagraph(paragraph, frame, setting, Math.max(MOST_LINES - lines.length, 0))
    const { singleHeight } = laidOut[0]!
    // The first paragraph never gets its space before, whatever `trimEdgeSpacing` says; that flag
    // governs only the space after the last one.
    if (index > 0) y += spacing(paragraph.spaceBefore, paragraph.spaceBeforePct, singleHeight, setting)
    for (const [at, line] of laidOut.entries()) {
      const baseline = y + line.leadAbove + line.ascent
      inkBottom = Math.max(inkBottom, baseline + line.descent)
      lines.push(placedLine(line, { isFirst: at === 0, isLast: at === laidOut.length - 1, top: y, baseline }, paragraph, frame, setting))
      y += line.height
    }
    if (index < paragraphs.length - 1 || !trimEdgeSpacing)
      y += spacing(paragraph.spaceAfter, paragraph.spaceAfterPct, singleHeight, setting)
  }
  return { lines, contentHeight: y, inkBottom }
}

/** A line that would cross the lower edge opens the next column; the last one takes whatever is left. */
export function flowIntoColumns({ lines }: StackedText, height: number, count: number, stride: number): StackedText {
  // `start` is the stacked top of the line that opened the current column. With a height of 100
  // and three lines of 40, the third would reach from 80 to 120, so it opens the next column and
  // `start` becomes 80.
  let [column, start, contentHeight] = [0, 0, 0]
  const flowed = lines.map(line => {
    const top = line.top - start
    // A line at the top of a column stays there even if it is higher than the box; without `top >
    // 0` it would leave that column empty.
    if (column < count - 1 && top > 0 && top + line.height > height) {
      column++
      start = line.top
    }
    // Computed anew, because `start` may just have changed, and before `moveLine` overwrites
    // `line.top`.
    contentHeight = Math.max(contentHeight, line.top - start + line.height)
    moveLine(line, column * stride, -start)
    return line
  })
  // Without `inkBottom`, `layoutText` anchors by `contentHeight`.
  return { lines: flowed, contentHeight }
}

/**
 * Changes the line in place. Runs hold positions in the box rather than in their line, so they
 * have to move along with `top`.
 */
export function moveLine(line: TextLine, dx: number, dy: number): void {
  line.top += dy
  for (const run of line.runs) {
    run.x += dx
    run.baselineY += dy
  }
}

/** Where the lines of a paragraph stand, all mirrored in text from right to left. */
interface ParagraphFrame extends LineRoom {
  isMirrored: boolean
  align: TextParagraph['align']
  marker?: ListMarker
  markerWidth: number
  markerX: number
}

function paragraphFrame(
  paragraph: TextParagraph,
  columnWidth: number,
  marker: ListMarker | undefined,
  setting: TextSetting,
): ParagraphFrame {
  const { scale } = setting
  const { level = 0, align, marL: marLEmu = level * LEVEL_MARGIN_EMU, indent = 0 } = paragraph
  const marL = emuToPx(marLEmu, scale)
  const isMirrored = paraBaseRtl(paragraph)
  // A negative indent lets the marker hang in the margin. With a margin of 48 and an indent of -24
  // it stands at 24: one 10 wide ends at 34 and the text still begins at 48, while one 30 wide
  // ends at 54 and pushes the first line by 6. Without a marker the first line shifts by -24 and
  // gains that much room.
  const firstX = Math.max(marL + emuToPx(indent, scale), 0)
  const markerWidth = marker ? widthOf(marker, setting) : 0
  return {
    isMirrored,
    align: align ?? (isMirrored ? 'right' : undefined),
    marL,
    width: Math.max(columnWidth - marL, 1),
    firstShift: marker ? Math.max(firstX + markerWidth - marL, 0) : firstX - marL,
    marker,
    markerWidth,
    markerX: firstX,
  }
}

interface LinePlace {
  isFirst: boolean
  isLast: boolean
  top: number
  baseline: number
}

function placedLine(
  line: ParagraphLine,
  place: LinePlace,
  paragraph: TextParagraph,
  frame: ParagraphFrame,
  setting: TextSetting,
): TextLine {
  const { isFirst, isLast, top, baseline } = place
  const { isMirrored, align, marL, marker, markerX, markerWidth } = frame
  const shift = isFirst ? frame.firstShift : 0
  const room = frame.width - shift
  // The last line of a paragraph and lines ended by a break keep their natural width, as do lines
  // that already fill or exceed their room.
  const isSpread =
    align === 'justify' && setting.wrap && !isLast && line.softBreakAfter === undefined && line.widthPx < room && line.widthPx > 0
  const runs = isSpread ? justified(line.runs, room - line.widthPx, setting.metrics) : line.runs
  const width = isSpread ? room : line.widthPx
  // Text from right to left has its margin on the right, and starts there unless it says otherwise.
  const x = isMirrored ? alignOffset(align === 'justify' ? 'right' : align, room, width) : marL + shift + alignOffset(align, room, width)

  // Until here x counts from the start of the line and the baseline is 0. The marker is added only
  // afterwards, since its position is already final.
  for (const run of runs) {
    run.x += x
    run.baselineY = baseline - (run.baselineShiftPx ?? 0)
  }
  if (isFirst && marker) {
    // As far from the text as it stands from the margin.
    const before = marL + shift - markerX
    // With a distance of 24 and a marker 10 wide, text beginning at 48 has its marker at 24.
    // Mirrored text ending at 200 has it at 214, so that its right edge is 24 away from the text.
    runs.unshift(markerRun(marker, isMirrored ? x + width + before - markerWidth : x - before, baseline, frame, setting))
  }
  return present<TextLine>({
    runs,
    top,
    height: line.height,
    leadAbove: line.leadAbove || undefined,
    paraStart: isFirst,
    trailingSpace: line.trailingSpace,
    softBreakAfter: line.softBreakAfter,
    align: paragraph.align,
    rtl: isMirrored || undefined,
    level: paragraph.level || undefined,
    marLPx: marL || undefined,
    indentPx: emuToPx(paragraph.indent ?? 0, setting.scale) || undefined,
  })
}

/**
 * Negative when the text is wider than its room: centered text then sticks out on both sides,
 * right-aligned text on the left.
 */
function alignOffset(align: TextParagraph['align'], available: number, width: number): number {
  return align === 'center' ? (available - width) / 2 : align === 'right' ? available - width : 0
}

function widthOf({ text, style, picture }: ListMarker, { metrics }: TextSetting): number {
  return picture === undefined ? metrics.measure(text, style) : PICTURE_SIZE * style.fontSizePx
}

function markerRun(
  { text, style, color, isNumber, picture }: ListMarker,
  x: number,
  baselineY: number,
  frame: ParagraphFrame,
  { metrics }: TextSetting,
): TextRun {
  return {
    text,
    x,
    baselineY,
    fontFamily: metrics.displayFamily?.(style, text) || style.fontFamily,
    fontSizePx: style.fontSizePx,
    color,
    bold: style.bold,
    italic: false,
    underline: false,
    widthPx: frame.markerWidth,
    isBullet: true,
    ...(isNumber && { isNumber }),
    ...(picture !== undefined && { picture }),
    ascentPx: metrics.metrics(style).ascent,
    ...(frame.isMirrored && { rtl: true }),
  }
}

/**
 * Points and percent add up. The percentage refers to single spacing, so 50 of a 24 px line gives
 * 12 px even where the paragraph's own lines are wider.
 */
export function spacing(points = 0, percent = 0, singleHeight: number, { scale }: TextSetting): number {
  return ptToPx(points, scale) + (singleHeight * percent) / 100
}
