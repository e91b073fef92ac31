// The chart of a drawing. Its part stays in the package untouched; the model is for the preview.

import { parseChartPartXml, type ChartModel } from '../../../charts/preview'
import { firstTag, firstTagAttr, intAttr } from '../../../office-graphics/markup'
import { present, type BuildContext } from '../../model'
import { relPartPath } from '../pictures/media'
import { sizePx } from '../pictures/units'

/** Also keeps the part's text in the context, unless it is one of the newer kinds of chart. */
export async function extractChart(paragraphXml: string, context: BuildContext): Promise<ChartModel | undefined> {
  const id = firstTagAttr(paragraphXml, 'c:chart', 'r:id') ?? firstTagAttr(paragraphXml, 'cx:chart', 'r:id')
  const path = relPartPath(context.rels, id)
  const xml = path === undefined ? undefined : await context.zip.text(path)
  const chart = xml === undefined ? undefined : parseChartPartXml(xml, path!, context.themeColors)
  if (!chart) return undefined
  if (!xml!.includes('<cx:chartSpace')) context.chartParts.set(path!, xml!)
  const extent = firstTag(paragraphXml, 'wp:extent')
  return present({ ...chart, widthPx: sizePx(intAttr(extent, 'cx')), heightPx: sizePx(intAttr(extent, 'cy')) })
}
