// Graphic frames: tables, charts, diagrams and embedded objects.

import { present } from '../../../../common'
import { at, attr, collectNodes, findChild, type XNode } from '../../../office-graphics/xml'
import type { ChartElement, ElementAnchor, PassthroughElement, PictureElement, SlideElement } from '../../model'
import { parseChartExXml, parseChartXml } from '../../../charts/read'
import { diagramPreview } from '../diagrams/preview'
import { parseFill } from '../paint/fills'
import type { ParseContext } from '../parse-context'
import { themeWithOverride } from '../theme/theme'
import { parseTable } from '../tables/tables'
import { parseXfrm } from '../transform'
import { uid } from '../uid'
import { nonVisualOf } from './non-visual'
import { parsePicture } from './pictures'

/** What the address of a graphic says of its kind; the first that fits counts. */
const FRAME_KINDS: readonly (readonly [part: string, kind: PassthroughElement['kind']])[] = [
  ['/table', 'table'],
  ['/chart', 'chart'],
  ['/diagram', 'smartart'],
  ['SmartArt', 'smartart'],
  ['/ole', 'ole'],
]

/** Kinds that are understood. What their readers refuse is kept as it stands. */
const MODELLED = new Map<PassthroughElement['kind'], FrameReader>([
  ['table', (frame, data, anchor, ctx) => parseTable(frame, at(data, 'a:tbl'), anchor, ctx)],
  ['chart', chartElement],
])

type FrameReader = (frame: XNode, data: XNode, anchor: ElementAnchor, ctx: ParseContext) => SlideElement | undefined

export function graphicFramePassthrough(frame: XNode, anchor: ElementAnchor, ctx: ParseContext): SlideElement {
  const data = at(frame, 'a:graphic', 'a:graphicData')
  const uri = attr(data, 'uri') ?? ''
  const kind = FRAME_KINDS.find(([part]) => uri.includes(part))?.[1] ?? 'unknown'
  const element = MODELLED.get(kind)?.(frame, data, anchor, ctx)
  if (element) return element
  const transform = parseXfrm(findChild(frame, 'p:xfrm'))
  const previewShapes = kind === 'smartart' ? diagramPreview(data, transform.offset, ctx, attr(nonVisualOf(frame), 'id')) : []
  return present<PassthroughElement>({
    id: uid('gf'),
    type: 'passthrough',
    kind,
    anchor,
    transform,
    previewShapes: previewShapes.length > 0 ? previewShapes : undefined,
    previewPicture: kind === 'ole' ? objectPreview(data, { anchor, transform }, ctx) : undefined,
  })
}

/** Nothing when the chart's part is missing, or shows nothing that is drawn here. */
function chartElement(frame: XNode, data: XNode, anchor: ElementAnchor, ctx: ParseContext): ChartElement | undefined {
  const isExtended = findChild(data, 'cx:chart') !== undefined
  const id = attr(at(data, isExtended ? 'cx:chart' : 'c:chart'), 'r:id') ?? ''
  const xml = ctx.chartXmls?.get(id)
  if (xml === undefined) return undefined
  const override = ctx.chartThemeOverrides?.get(id)
  const theme = override === undefined ? ctx.theme : themeWithOverride(ctx.theme, override)
  const chartContext = { ...ctx, theme, mediaRels: ctx.chartMediaRels?.get(id) ?? new Map<string, string>() }
  const reading = { resolveFill: (spPr: XNode) => parseFill(spPr, chartContext), userShapes: ctx.chartUserShapes?.get(id) }
  const chart = isExtended ? parseChartExXml(xml, theme, reading) : parseChartXml(xml, theme, reading)
  if (!chart) return undefined

  const nonVisual = nonVisualOf(frame)
  return present<ChartElement>({
    id: uid('chart'),
    type: 'chart',
    anchor,
    transform: parseXfrm(findChild(frame, 'p:xfrm')),
    name: attr(nonVisual, 'name'),
    // A marker on extended elements allows edits, which write the older kind of part.
    descr: isExtended ? undefined : attr(nonVisual, 'descr') || undefined,
    chart: { ...chart, ...(ctx.chartStyleRels?.has(id) && { hasStylePart: true }) },
  })
}

/** An element that is kept as it stands. */
export function passthrough(anchor: ElementAnchor, kind: PassthroughElement['kind'], element: XNode = {}): PassthroughElement {
  const xfrm = findChild(at(element, 'p:spPr'), 'a:xfrm') ?? findChild(at(element, 'p:grpSpPr'), 'a:xfrm')
  return { id: uid('pt'), type: 'passthrough', kind, anchor, transform: parseXfrm(xfrm) }
}

/** An object brings its own picture, or names a shape in the slide's old-style drawing that has one. */
function objectPreview(data: XNode, place: Pick<PictureElement, 'anchor' | 'transform'>, ctx: ParseContext): PictureElement | undefined {
  const picture = collectNodes([data], 'p:pic')[0]
  if (picture && attr(at(picture, 'p:blipFill', 'a:blip'), 'r:embed')) return parsePicture(picture, place.anchor, ctx)
  const object = collectNodes([data], 'p:oleObj')[0]
  const mediaRef = ctx.vmlPreviews?.get((object && attr(object, 'spid')) ?? '')
  return mediaRef ? { id: uid('olepic'), type: 'picture', ...place, mediaRef } : undefined
}
