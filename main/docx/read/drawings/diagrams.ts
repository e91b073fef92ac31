// Diagrams (SmartArt) cannot be edited: their text and their drawn shapes are shown.

import { relsPathFor } from '../../../office-graphics/package'
import { attrsOf, collectNodes, findChild, integerOf, serializeXNode, textOf, type XNode } from '../../../office-graphics/xml'
import { firstTag, readAttr } from '../../../office-graphics/markup'
import { present, type BuildContext, type DiagramDisplay, type DiagramShape } from '../../model'
import { parseRels } from '../../package'
import { mediaDataUrl, relPartPath } from '../pictures/media'
import { sidesOf } from '../pictures/picture-meta'
import { emuToPx } from '../pictures/units'
import { parseFragment } from '../text/parse-fragment'
import { colorNodeHex, gradFillApproxHex } from './drawing-colors'
import { drawnBoxOf, frameBefore } from './drawn-frame'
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
    const box = drawnBoxOf(properties)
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

function outlineOf(properties: XNode, { themeColors }: BuildContext): Pick<DiagramShape, 'lnHex' | 'lnWPx'> {
  const line = findChild(properties, 'a:ln') ?? {}
  const lnHex = findChild(line, 'a:noFill') ? undefined : colorNodeHex(findChild(line, 'a:solidFill'), themeColors)
  return lnHex ? { lnHex, lnWPx: Math.max(1, emuToPx(integerOf(attrsOf(line)['w']) ?? 0)) } : {}
}

/** The usual styles fill with a gradient. */
function diagramFill(properties: XNode, { themeColors }: BuildContext): string | undefined {
  const fill = findChild(properties, 'a:solidFill')
  return fill ? (colorNodeHex(fill, themeColors) ?? USUAL_FILL) : gradFillApproxHex(properties, themeColors)
}
