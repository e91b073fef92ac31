// What stands in and beside the text of a document that another program has printed, as it tells in flat OpenDocument markup.

import { childrenOf, collectNodes, nameOf, xmlParser, type XNode } from '../../main/office-graphics/xml'

export type ObjectKind = 'pictures' | 'equations' | 'charts' | 'boxes'
export type ObjectCounts = Record<ObjectKind, number>

const SHAPES = ['custom-shape', 'line', 'path', 'polygon', 'polyline', 'rect', 'ellipse', 'connector'].map(name => `draw:${name}`)

export function countPrintedObjects(content: string): ObjectCounts {
  const counts: ObjectCounts = { pictures: 0, equations: 0, charts: 0, boxes: 0 }
  const visit = (node: XNode): void => {
    const name = nameOf(node)
    if (name === 'text:tracked-changes') return
    const kind = name === 'draw:frame' ? kindOfFrame(childrenOf(node)) : SHAPES.includes(name ?? '') ? 'boxes' : undefined
    if (kind) counts[kind]++
    // Only boxes hold more of the document.
    if (kind === undefined || kind === 'boxes') childrenOf(node).forEach(visit)
  }
  collectNodes(xmlParser.parse(content), 'office:text').forEach(visit)
  return counts
}

/** Each has a picture of it beside it, for programs that know only these. */
function kindOfFrame(content: readonly XNode[]): ObjectKind | undefined {
  if (content.some(node => nameOf(node) === 'draw:text-box')) return 'boxes'
  const object = content.filter(node => nameOf(node) === 'draw:object')
  if (collectNodes(object, 'math:math').length + collectNodes(object, 'math').length > 0) return 'equations'
  if (collectNodes(object, 'chart:chart').length > 0) return 'charts'
  return content.some(node => /^draw:(?:image|object)/.test(nameOf(node) ?? '')) ? 'pictures' : undefined
}
