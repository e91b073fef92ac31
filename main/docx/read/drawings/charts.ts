// The chart of a drawing. Its part stays in the package untouched, and its text in the context is all that is needed to draw it.

import { userShapesOf } from '../../../charts/parts'
import { readAnyChart } from '../../../charts/read'
import { firstTag, firstTagAttr, intAttr } from '../../../office-graphics/markup'
import { present, type BuildContext, type ChartDisplay } from '../../model'
import { relPartPath } from '../pictures/media'
import { sizePx } from '../pictures/units'

export async function extractChart(paragraphXml: string, context: BuildContext): Promise<ChartDisplay | undefined> {
  const id = firstTagAttr(paragraphXml, 'c:chart', 'r:id') ?? firstTagAttr(paragraphXml, 'cx:chart', 'r:id')
  const partPath = relPartPath(context.rels, id)
  const xml = partPath === undefined ? undefined : await context.zip.text(partPath)
  const chart = xml === undefined ? undefined : readAnyChart(xml, undefined)
  if (!chart) return undefined
  context.chartParts.set(partPath!, xml!)
  const extent = firstTag(paragraphXml, 'wp:extent')
  return present({
    partPath: partPath!,
    title: chart.title,
    widthPx: sizePx(intAttr(extent, 'cx')),
    heightPx: sizePx(intAttr(extent, 'cy')),
    userShapes: await userShapesOf(partPath!, path => context.zip.bytes(path)),
  })
}
