// Lines that somebody drew onto a chart.

import { at, attr, findChild, findChildren, intAttr, rootOf, textOf } from '../../office-graphics/xml'
import type { ChartUserLine } from '../model'
import { colorIn, type ChartTheme } from './colors'
import { above, decimal } from './axes'

/**
 * Shapes of these two presets count as lines; parseChartUserLines leaves out all others.
 */
const LINES = ['line', 'straightConnector1']

/** Of a chart's user-shapes part. Other shapes are not drawn. */
export function parseChartUserLines(xml: string, theme: ChartTheme | undefined): ChartUserLine[] {
  return findChildren(rootOf(xml), 'cdr:relSizeAnchor').flatMap((place): ChartUserLine[] => {
    const spPr = at(place, 'cdr:sp', 'cdr:spPr')
    const line = at(spPr, 'a:ln')
    const color = colorIn(findChild(line, 'a:solidFill'), theme)
    // A line also needs a solid colour that can be read, since nothing else stands in for a
    // missing one.
    if (!color || !LINES.includes(attr(at(spPr, 'a:prstGeom'), 'prst') ?? '')) return []
    // The ends are given relative to the chart, as fractions of its width and height. One that is
    // missing or unreadable counts as 0.
    const coordinate = (corner: string, axis: string): number => decimal(textOf(at(place, corner, axis))) ?? 0
    // A line without a usable width gets 9525 EMU, which is 0.75 points.
    return [
      {
        x1: coordinate('cdr:from', 'cdr:x'),
        y1: coordinate('cdr:from', 'cdr:y'),
        x2: coordinate('cdr:to', 'cdr:x'),
        y2: coordinate('cdr:to', 'cdr:y'),
        color,
        widthEmu: above(0, intAttr(line, 'w')) ?? 9525,
      },
    ]
  })
}
