// The points of a diagram as a tree.

import { present } from '../../../../common'
import {
  at,
  attr,
  findChild,
  findChildren,
  integerOf,
  rootOf,
  serializeXNode,
  textOf,
  valOf,
  type XNode,
} from '../../../office-graphics/xml'
import { resolveColorNode, type ColorContext } from '../paint/fills'

export interface DiagramNode {
  texts: string[]
  /** A fill of the node's own, and its colour where that can be told. */
  fill?: { xml: string; color?: string }
  isAssistant?: true
  /** How an organisation chart hangs the children below this node. */
  branch?: string
  children: DiagramNode[]
}

export interface BulletLine {
  text: string
  level: number
}

/** The depth comes from the file, and nobody could read a diagram that is deeper. */
const MAX_DEPTH = 100

/** The nodes at the top; none for a text that holds no diagram. */
export function readDiagramTree(dataXml: string, ctx: ColorContext): DiagramNode[] {
  const model = rootOf(dataXml)
  const points = findChildren(at(model, 'dgm:ptLst'), 'dgm:pt')
  const documentPoint = points.find(point => attr(point, 'type') === 'doc')
  if (!documentPoint) return []
  const nodes = new Map(points.filter(isNodePoint).map(point => [attr(point, 'modelId'), point]))
  const branches = branchStyles(points)
  const childIds = childIdsByParent(model, nodes)

  const placed = new Set<string>()
  const childrenOf = (id: string, depth: number): DiagramNode[] => {
    if (depth > MAX_DEPTH) return []
    const ids = (childIds.get(id) ?? []).filter(childId => !placed.has(childId) && placed.add(childId))
    return ids.map(childId => {
      const point = nodes.get(childId)!
      const fill = findChild(at(point, 'dgm:spPr'), 'a:solidFill')
      return present<DiagramNode>({
        texts: collectDgmTexts(point),
        fill: fill && present({ xml: serializeXNode(fill), color: resolveColorNode(fill, ctx) }),
        isAssistant: attr(point, 'type') === 'asst' || undefined,
        branch: branches.get(childId),
        children: childrenOf(childId, depth + 1),
      })
    })
  }
  return childrenOf(attr(documentPoint, 'modelId') ?? '', 1)
}

/** One text for each paragraph that has any. */
function collectDgmTexts(point: XNode): string[] {
  const paragraphs = findChildren(at(point, 'dgm:t'), 'a:p')
  const texts = paragraphs.map(paragraph =>
    findChildren(paragraph, 'a:r')
      .map(run => textOf(at(run, 'a:t')))
      .join(''),
  )
  return texts.filter(text => text !== '')
}

/** The texts of everything below a node, each deeper level indented. */
export function dgmBulletLines(node: DiagramNode, level = 1): BulletLine[] {
  return node.children.flatMap(child => [...child.texts.map(text => ({ text, level })), ...dgmBulletLines(child, level + 1)])
}

function isNodePoint(point: XNode): boolean {
  return ['node', 'asst'].includes(attr(point, 'type') ?? 'node')
}

/** Stated by the points that belong to the presentation; the first that speaks for a node counts. */
function branchStyles(points: readonly XNode[]): Map<string, string> {
  const branches = new Map<string, string>()
  for (const point of points) {
    const properties = at(point, 'dgm:prSet')
    const id = attr(properties, 'presAssocID')
    const branch = valOf(at(properties, 'dgm:presLayoutVars'), 'dgm:hierBranch')
    if (attr(point, 'type') === 'pres' && id && branch && branch !== 'init' && !branches.has(id)) branches.set(id, branch)
  }
  return branches
}

function childIdsByParent(model: XNode, nodes: ReadonlyMap<string | undefined, XNode>): Map<string, string[]> {
  const groups = new Map<string, { id: string; order: number }[]>()
  for (const connection of findChildren(at(model, 'dgm:cxnLst'), 'dgm:cxn')) {
    const id = attr(connection, 'destId')
    if (!id || !nodes.has(id) || (attr(connection, 'type') ?? 'parOf') !== 'parOf') continue
    const parent = attr(connection, 'srcId') ?? ''
    let group = groups.get(parent)
    if (!group) groups.set(parent, (group = []))
    group.push({ id, order: integerOf(attr(connection, 'srcOrd')) ?? 0 })
  }
  return new Map(
    Array.from(groups, ([parent, group]) => [parent, group.toSorted((one, other) => one.order - other.order).map(({ id }) => id)]),
  )
}
