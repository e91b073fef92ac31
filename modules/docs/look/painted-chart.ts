// A chart as presentations draw theirs: from all that its part says. Loaded with the first chart.

import type { PassthroughBlock } from '../../../main/docx'
import { readAnyChart, type ChartTheme } from '../../../main/charts/read'
import { chartSvg, drawChart } from '../../../main/charts/draw'
import { TWIPS_PER_PX } from './lengths'
import { canvasFont, textTwips } from './text-width'

/** Half-points, of which pixels have one and a half. */
const HALF_POINTS_PER_PX = 1.5

export interface DrawnChart {
  chart: NonNullable<PassthroughBlock['chartDisplay']>
  /** The XML of the chart's part in the file. */
  xml?: string
  theme: ChartTheme
  font?: string
  width: number
  height: number
}

let count = 0

/** Nothing for charts that are not drawn there. */
export function paintedChart({ chart, xml, theme, font, width, height }: DrawnChart): string | undefined {
  const text = chart.xml ?? xml ?? ''
  const model = readAnyChart(text, theme, { userShapes: chart.userShapes })
  const drawn =
    model &&
    drawChart({
      model: { textFont: font, ...model },
      box: { w: width, h: height },
      scale: 1,
      metrics: {
        measure: (words, { fontFamily, fontSizePx, bold, italic }) =>
          textTwips(words, canvasFont({ fontAscii: fontFamily, bold, italic, sizeHalfPoints: fontSizePx * HALF_POINTS_PER_PX })) /
          TWIPS_PER_PX,
        metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: fontSizePx * 0.25, lineHeight: fontSizePx * 1.25 }),
      },
    })
  return drawn && chartSvg(drawn, `chart${count++}-`)
}
