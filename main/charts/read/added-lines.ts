// Lines that a chart adds to its series: where they tend to, and how far their values may be off.

import type { PositionRoom } from '../parts'
import { EMU_PER_PT } from '../../office-graphics/geometry'
import { readDash } from '../../office-graphics/paints'
import { present } from '../../../common'
import { at, attr, findChildren, has, intAttr, isSet, textOf, valOf, type XNode } from '../../office-graphics/xml'
import type { ChartErrorBars, ChartLineLook, ChartTrendLine, TrendKind } from '../model'
import { above, decimal } from './axes'
import { CLEAR, fillColorIn, type ChartTheme } from './colors'
import { readNumPoints } from './points'
import { typedText } from './texts'

/**
 * Reads the trend lines and error bars of one series, and the look of lines in general. Trend
 * lines are only described here, with their kind, reach and label, while error bars are worked out
 * to one length per value and side. For that, readErrorBars picks the values to measure from and
 * lengthsOf does the arithmetic, unless the file lists the lengths itself. Both kinds of line get
 * their colour, width and dash from lineLook.
 */
const TRENDS: readonly TrendKind[] = ['exp', 'linear', 'log', 'movingAvg', 'poly', 'power']

export function readTrendLines(series: XNode, theme: ChartTheme | undefined): ChartTrendLine[] | undefined {
  // An unknown kind becomes a straight line. The order of a polynomial and the period of a moving
  // average share one field, which is 2 where neither is given.
  const lines = findChildren(series, 'c:trendline').map((line): ChartTrendLine => ({
    kind: TRENDS.find(kind => kind === valOf(line, 'c:trendlineType')) ?? 'linear',
    order: intAttr(at(line, 'c:order'), 'val') ?? intAttr(at(line, 'c:period'), 'val') ?? 2,
    forward: decimal(valOf(line, 'c:forward')) ?? 0,
    backward: decimal(valOf(line, 'c:backward')) ?? 0,
    ...formulaOf(line),
    ...lineLook(line, theme),
  }))
  return lines.length > 0 ? lines : undefined
}

function formulaOf(line: XNode): Partial<ChartTrendLine> {
  const label = at(line, 'c:trendlineLbl')
  const format = attr(at(label, 'c:numFmt'), 'formatCode')
  return present<Partial<ChartTrendLine>>({
    name: textOf(at(line, 'c:name')) || undefined,
    showsFormula: isSet(line, 'c:dispEq') || undefined,
    showsCloseness: isSet(line, 'c:dispRSqr') || undefined,
    format: format === 'General' ? undefined : format,
    formula: typedText(label),
  })
}

export function readErrorBars(
  series: XNode,
  values: readonly (number | null)[],
  theme: ChartTheme | undefined,
  room: PositionRoom,
): ChartErrorBars[] | undefined {
  const all = findChildren(series, 'c:errBars').map((bars): ChartErrorBars => {
    const isAcross = valOf(bars, 'c:errDir') === 'x'
    // Bars that run across measure from the x values of the series, the others from the values
    // handed in.
    const measured = isAcross ? readNumPoints(at(series, 'c:xVal'), room) : values
    const lengths = (side: 'plus' | 'minus'): (number | null)[] => {
      const type = valOf(bars, 'c:errBarType') ?? 'both'
      // A side that is not drawn gets an empty list, not a list of zeros.
      if (type !== 'both' && type !== side) return []
      const kind = valOf(bars, 'c:errValType')
      return kind === 'cust'
        ? readNumPoints(at(bars, `c:${side}`), room)
        : lengthsOf(kind, decimal(valOf(bars, 'c:val')) ?? 1, measured, side)
    }
    return { isAcross, plus: lengths('plus'), minus: lengths('minus'), hasCaps: !isSet(bars, 'c:noEndCap'), ...lineLook(bars, theme) }
  })
  return all.length > 0 ? all : undefined
}

function lengthsOf(kind: string | undefined, size: number, values: readonly (number | null)[], side: 'plus' | 'minus'): (number | null)[] {
  const present = values.filter(value => value !== null)
  const mean = present.reduce((sum, value) => sum + value, 0) / present.length
  // Divides by one less than the count, but at least by 1, so a single value has a deviation of 0.
  // Without values the mean is not a number, which does no harm because the result below is then
  // null throughout.
  const deviation = Math.sqrt(present.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(present.length - 1, 1))
  // For 2, 4 and 6 the mean is 4 and the deviation 2. With "stdDev" and size 1, the value 2 gets 4
  // upwards and 0 downwards, so its bar spans 2 to 6, as do the bars of the others. A length turns
  // negative when its value lies beyond that span.
  return values.map(value => {
    if (value === null) return null
    if (kind === 'percentage') return (Math.abs(value) * size) / 100
    // Deviations are shown around the mean of all.
    if (kind === 'stdDev') return deviation * size + (side === 'plus' ? mean - value : value - mean)
    // The standard error ignores the size; an unknown or missing kind counts as a fixed length.
    return kind === 'stdErr' ? deviation / Math.sqrt(present.length) : size
  })
}

export function lineLook(holder: XNode, theme: ChartTheme | undefined): ChartLineLook {
  const line = at(holder, 'c:spPr', 'a:ln')
  // A line switched off gets the clear colour, so that it differs from a line that names no
  // colour. A width of 0 counts as not given.
  const [color, width, dash] = [has(line, 'a:noFill') ? CLEAR : fillColorIn(line, theme), above(0, intAttr(line, 'w')), readDash(line)]
  return { ...(color && { color }), ...(width && { widthPt: width / EMU_PER_PT }), ...(dash && dash !== 'solid' && { dash }) }
}
