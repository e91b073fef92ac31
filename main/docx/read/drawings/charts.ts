// The chart of a drawing. Its part stays in the package untouched, and its text in the context is all that is needed to draw it.

import { readAnyChart } from '../../../charts/read'
import { firstTag, firstTagAttr, intAttr } from '../../../office-graphics/markup'
import { relationshipKind, relsPathFor, resolveRelTarget } from '../../../office-graphics/package'
import { present, type BuildContext, type ChartDisplay } from '../../model'
import { parseRels } from '../../package'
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
    userShapes: await userShapesOf(context, partPath!),
  })
}

async function userShapesOf({ zip }: BuildContext, chartPath: string): Promise<string | undefined> {
  const related = await parseRels(zip, relsPathFor(chartPath))
  const shapes = Array.from(related.values()).find(({ type }) => relationshipKind(type) === 'chartUserShapes')
  return shapes && shapes.targetMode !== 'External' ? zip.text(resolveRelTarget(chartPath, shapes.target)) : undefined
}
