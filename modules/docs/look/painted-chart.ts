// A chart as presentations draw theirs: from all that its part says. Loaded with the first chart.

import type { PassthroughBlock } from '../../../main/docx'
import type { ThemeColors } from '../../../main/office-graphics/colors'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { parseChartExXml, parseChartXml } from '../../../main/pptx/reader/charts'
import { buildChartNode } from '../../../main/slides/render/charts'
import { chartSvg } from '../../../main/slides/painting'
import { TWIPS_PER_PX } from './lengths'
import { canvasFont, textTwips } from './text-width'

/** Half-points, of which pixels have one and a half. */
const HALF_POINTS_PER_PX = 1.5

export interface DrawnChart {
  chart: NonNullable<PassthroughBlock['chartDisplay']>
  /** Of the chart's part in the file. */
  xml?: string
  themeColors?: ThemeColors
  font?: string
  width: number
  height: number
}

let count = 0

/** Nothing for charts that are not drawn there. */
export function paintedChart({ chart, xml, themeColors, font, width, height }: DrawnChart): string | undefined {
  const colors = Object.fromEntries(Object.entries(themeColors ?? {}).map(([slot, hex]) => [slot, `#${hex}`]))
  const text = chart.xml ?? xml ?? ''
  const model = (text.includes('<cx:chartSpace') ? parseChartExXml : parseChartXml)(text, { colors })
  const node =
    model &&
    buildChartNode({
      id: 'chart',
      sourceId: 'chart',
      model: { textFont: font, ...model },
      box: { x: 0, y: 0, w: width, h: height, centerX: width / 2, centerY: height / 2, rotationDeg: 0, flipH: false, flipV: false },
      vp: { scale: 1 },
      metrics: {
        measure: (text, { fontFamily, fontSizePx, bold, italic }) =>
          textTwips(text, canvasFont({ fontAscii: fontFamily, bold, italic, sizeHalfPoints: fontSizePx * HALF_POINTS_PER_PX })) /
          TWIPS_PER_PX,
        metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: fontSizePx * 0.25, lineHeight: fontSizePx * 1.25 }),
      },
    })
  if (!node) return undefined
  const border = model.border && { color: model.border.color, widthPx: model.border.widthEmu / EMU_PER_PX }
  return chartSvg({ ...node, ...(border && { border }) }, `chart${count++}-`)
}
