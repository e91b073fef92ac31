// Diagrams (SmartArt) and locked drawing canvases: neither can be edited, so their text and their drawn shapes are shown.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { relsPathFor } from '../../../office-graphics/package'
import { attrsOf, childrenOf, collectNodes, findChild, integerOf, serializeXNode, textOf, type XNode } from '../../../office-graphics/xml'
import { firstElement, firstTag, intAttr, readAttr, startTags } from '../../../office-graphics/markup'
import { present, type BuildContext, type DiagramDisplay, type DiagramShape } from '../../model'
import { parseRels } from '../../package'
import { mediaDataUrl, relPartPath } from '../pictures/media'
import { sidesOf } from '../pictures/picture-meta'
import { emuToPx, rotationDeg } from '../pictures/units'
import { parseFragment } from '../text/parse-fragment'
import { reflowCanvasText } from './canvas-reflow'
import { colorNodeHex, gradFillApproxHex } from './drawing-colors'
import { shapeTexts } from './shape-texts'

/** Points that only arrange others. */
const HELPER_POINTS = ['pres', 'parTrans', 'sibTrans']
/** For colours that the theme's slots do not hold. */
const USUAL_FILL = '9AB5E4'

/** The texts in the order of the diagram's tree, a line each; nothing without any. */
export async function extractDiagramText(paragraphXml: string, context: BuildContext): Promise<string | undefined> {
  const path = dataPathOf(paragraphXml, context)
  const xml = path === undefined ? undefined : await context.zip.text(path)
  if (xml === undefined) return undefined
  const top = parseFragment(xml)
  const texts = new Map<string, string>()
  for (const point of collectNodes(top, 'dgm:pt')) {
    const { modelId = '', type = '' } = attrsOf(point)
    if (!HELPER_POINTS.includes(type)) texts.set(modelId, collectNodes([point], 'a:t').map(textOf).join('').trim())
  }
  const lines = [...treeOrder(top), ...texts.keys()].flatMap(id => {
    const text = texts.get(id)
    texts.delete(id)
    return text || []
  })
  return lines.length > 0 ? lines.join('\n') : undefined
}

/** The shapes as the application drew them last. */
export async function extractDiagramDrawing(paragraphXml: string, context: BuildContext): Promise<DiagramDisplay | undefined> {
  const path = dataPathOf(paragraphXml, context)?.replace(/data(\d*\.xml)$/, 'drawing$1')
  const frame = frameBefore(paragraphXml, paragraphXml.search(/\sr:dm\s*=/))
  if (path === undefined || !/drawing\d*\.xml$/.test(path) || !frame) return undefined
  const xml = await context.zip.text(path)
  if (xml === undefined) return undefined
  const rels = await parseRels(context.zip, relsPathFor(path))
  const shapes: DiagramShape[] = []
  for (const node of collectNodes(parseFragment(xml), 'dsp:sp')) {
    const properties = findChild(node, 'dsp:spPr') ?? {}
    const box = boxOf(properties)
    const prst = attrsOf(findChild(properties, 'a:prstGeom') ?? {})['prst']
    const isLine = prst === 'line' || prst?.includes('Connector')
    if (!box || (isLine ? Math.max(box.wPx, box.hPx) <= 0 : Math.min(box.wPx, box.hPx) <= 0)) continue
    const imageFill = findChild(properties, 'a:blipFill')
    const imageId = attrsOf(findChild(imageFill ?? {}, 'a:blip') ?? {})['r:embed']
    const imageDataUrl = await mediaDataUrl(context, rels, imageId, path)
    shapes.push(
      present<DiagramShape>({
        ...box,
        prst,
        ...outlineOf(properties, context),
        imageDataUrl,
        fillRect: imageDataUrl === undefined ? undefined : sidesOf(firstTag(serializeXNode(imageFill!), 'a:fillRect')),
        fillHex: imageFill ? undefined : diagramFill(properties, context),
        ...shapeTexts(findChild(node, 'dsp:txBody'), findChild(node, 'dsp:style'), context.themeColors),
      }),
    )
  }
  return shapes.length > 0 ? { widthPx: emuToPx(frame.cx), heightPx: emuToPx(frame.cy), shapes } : undefined
}

/** Pictures are looked up in the context's media: the caller adds those of the paragraph before. */
export function extractLockedCanvas(paragraphXml: string, context: BuildContext): DiagramDisplay | undefined {
  const frame = frameBefore(paragraphXml, paragraphXml.indexOf('<lc:lockedCanvas'))
  const canvas = parseFragment(firstElement(paragraphXml, 'lc:lockedCanvas') ?? '').find(node => 'lc:lockedCanvas' in node)
  if (!frame || !canvas) return undefined

  const transform = findChild(findChild(canvas, 'a:grpSpPr') ?? {}, 'a:xfrm') ?? {}
  const [childOffset, childExtent] = ['a:chOff', 'a:chExt'].map(name => attrsOf(findChild(transform, name) ?? {}))
  const scale = (size: number, childSize = size): number => (childSize > 0 ? size / childSize : 1)
  const space = {
    x: integerOf(childOffset!['x']) ?? 0,
    y: integerOf(childOffset!['y']) ?? 0,
    sx: scale(frame.cx, integerOf(childExtent!['cx'])),
    sy: scale(frame.cy, integerOf(childExtent!['cy'])),
  }
  const shapes = childrenOf(canvas).flatMap(node => {
    if (!('a:sp' in node) && !('a:pic' in node)) return []
    const properties = findChild(node, 'a:spPr') ?? {}
    const box = boxOf(properties, space)
    if (!box || box.wPx <= 0 || box.hPx <= 0) return []
    const { prst } = attrsOf(findChild(properties, 'a:prstGeom') ?? {})
    const look = 'a:pic' in node ? canvasPicture(node, context) : { fillHex: canvasFill(properties, context) }
    const texts = shapeTexts(findChild(findChild(node, 'a:txSp') ?? {}, 'a:txBody'), findChild(node, 'a:style'), context.themeColors)
    return [present<DiagramShape>({ ...box, prst: prst === 'rect' ? undefined : prst, ...look, ...texts })]
  })
  if (shapes.length === 0) return undefined
  return { widthPx: emuToPx(frame.cx), heightPx: emuToPx(frame.cy), shapes: reflowCanvasText(shapes), canvas: true }
}

function dataPathOf(paragraphXml: string, { rels }: BuildContext): string | undefined {
  return relPartPath(rels, readAttr(paragraphXml, 'r:dm'))
}

/** The points by their connections, each before its children. A file may connect them in circles: each counts once. */
function treeOrder(top: readonly XNode[]): Set<string> {
  const childrenOfPoint = new Map<string, { id: string; order: number }[]>()
  const hasParent = new Set<string>()
  for (const connection of collectNodes(top, 'dgm:cxn')) {
    const { type = 'parOf', srcId, destId, srcOrd } = attrsOf(connection)
    if (type !== 'parOf' || !srcId || !destId) continue
    const children = childrenOfPoint.get(srcId) ?? []
    children.push({ id: destId, order: integerOf(srcOrd) ?? 0 })
    childrenOfPoint.set(srcId, children)
    hasParent.add(destId)
  }
  const visited = new Set<string>()
  const waiting = [...childrenOfPoint.keys()].filter(id => !hasParent.has(id)).toReversed()
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    if (visited.has(id)) continue
    visited.add(id)
    const children = (childrenOfPoint.get(id) ?? []).toSorted((a, b) => a.order - b.order)
    for (const child of children.toReversed()) waiting.push(child.id)
  }
  return visited
}

/** The size of the drawing that holds what begins at `end`. */
function frameBefore(xml: string, end: number): { cx: number; cy: number } | undefined {
  const extent = startTags(end < 0 ? xml : xml.slice(0, end), 'wp:extent').at(-1)
  const [cx, cy] = [intAttr(extent, 'cx') ?? 0, intAttr(extent, 'cy') ?? 0]
  return emuToPx(cx) > 0 && emuToPx(cy) > 0 ? { cx, cy } : undefined
}

function boxOf(
  properties: XNode,
  space = { x: 0, y: 0, sx: 1, sy: 1 },
): Pick<DiagramShape, 'xPx' | 'yPx' | 'wPx' | 'hPx' | 'rotDeg'> | undefined {
  const transform = findChild(properties, 'a:xfrm') ?? {}
  const [offset, extent] = [findChild(transform, 'a:off'), findChild(transform, 'a:ext')]
  if (!offset || !extent) return undefined
  const pixels = (value: string | undefined, from: number, scale: number): number =>
    Math.round((((integerOf(value) ?? 0) - from) * scale) / EMU_PER_PX)
  return {
    xPx: pixels(attrsOf(offset)['x'], space.x, space.sx),
    yPx: pixels(attrsOf(offset)['y'], space.y, space.sy),
    wPx: pixels(attrsOf(extent)['cx'], 0, space.sx),
    hPx: pixels(attrsOf(extent)['cy'], 0, space.sy),
    rotDeg: rotationDeg(integerOf(attrsOf(transform)['rot'])) || undefined,
  }
}

function outlineOf(properties: XNode, { themeColors }: BuildContext): Pick<DiagramShape, 'lnHex' | 'lnWPx'> {
  const line = findChild(properties, 'a:ln') ?? {}
  const lnHex = findChild(line, 'a:noFill') ? undefined : colorNodeHex(findChild(line, 'a:solidFill'), themeColors)
  return lnHex ? { lnHex, lnWPx: Math.max(1, emuToPx(integerOf(attrsOf(line)['w']) ?? 0)) } : {}
}

/** Plain colours and slots of the theme as they are, without their modifiers; the usual styles fill with a gradient. */
function diagramFill(properties: XNode, { themeColors }: BuildContext): string | undefined {
  const fill = findChild(properties, 'a:solidFill') ?? {}
  const plain = findChild(fill, 'a:srgbClr')
  if (plain) return attrsOf(plain)['val']
  const scheme = findChild(fill, 'a:schemeClr')
  if (!scheme) return gradFillApproxHex(properties, themeColors)
  return new Map(Object.entries(themeColors ?? {})).get(attrsOf(scheme)['val'] ?? '') ?? USUAL_FILL
}

function canvasFill(properties: XNode, { themeColors }: BuildContext): string | undefined {
  if (findChild(properties, 'a:noFill')) return undefined
  return colorNodeHex(findChild(properties, 'a:solidFill'), themeColors) ?? gradFillApproxHex(properties, themeColors)
}

function canvasPicture(picture: XNode, { mediaByRid }: BuildContext): Pick<DiagramShape, 'imageDataUrl'> {
  const blip = findChild(findChild(picture, 'a:blipFill') ?? {}, 'a:blip') ?? {}
  return { imageDataUrl: mediaByRid.get(attrsOf(blip)['r:embed'] ?? '') }
}
