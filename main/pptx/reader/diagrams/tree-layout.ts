// Organisation charts as trees. While a tree is laid out, a box is one unit wide and the root of each subtree stands at 0.

import { rawAttr, startTags } from '../../../office-graphics/markup'
import type { DiagramNode } from './data-model'

export interface HierConstraints {
  /** The height of a box. */
  boxAspect: number
  /** Between neighbouring subtrees. */
  sibSp: number
  /** Between rows. */
  sp: number
  /** From the edge of a box to the line that its children hang from. */
  trunkOff: number
  /** From the middle of a box to that of the children that hang below. */
  hangIndent: number
  /** Points. */
  fontMax: number
}

/** EMU. */
export interface HierGeometry {
  boxes: { node: DiagramNode; x: number; y: number; w: number; h: number }[]
  /** Each runs along one axis, so one of its sizes is 0. */
  lines: { x: number; y: number; cx: number; cy: number }[]
}

interface Subtree {
  rowCount: number
  /** What each row covers. */
  left: number[]
  right: number[]
  boxes: { node: DiagramNode; center: number; row: number }[]
  lines: Line[]
}

interface Line {
  x1: number
  y1: number
  x2: number
  y2: number
}

type Branch = 'std' | 'hangL' | 'hangR'

const DEFAULTS: HierConstraints = { boxAspect: 0.5, sibSp: 0.21, sp: 0.21, trunkOff: 0.1, hangIndent: 0.25, fontMax: 65 }
const ROOT_BOXES = ['rootComposite', 'rootComposite1']
/** Only trees of so many rows save room by hanging their lowest children. */
const DEEP_TREE = 4

/** The measures of the layout's part, which states distances as shares of a box. */
export function parseHierConstraints(layoutXml: string | undefined): HierConstraints {
  const constraints = startTags(layoutXml ?? '', 'dgm:constr')
  const factor = (type: string, wanted: Readonly<Record<string, readonly string[]>>, attribute = 'fact'): number | undefined => {
    const found = constraints.find(
      tag =>
        rawAttr(tag, 'type') === type &&
        rawAttr(tag, attribute) !== undefined &&
        Object.entries(wanted).every(([name, values]) => values.includes(rawAttr(tag, name) ?? '')),
    )
    const value = Number(rawAttr(found, attribute))
    return value > 0 && Number.isFinite(value) ? value : undefined
  }
  const trunk = factor('w', { for: ['ch'], forName: ['rootConnector', 'rootConnector1'] })
  return {
    ...DEFAULTS,
    boxAspect: factor('h', { for: ['des'], forName: ROOT_BOXES, refForName: ROOT_BOXES }) ?? DEFAULTS.boxAspect,
    sibSp: factor('sibSp', { refForName: ROOT_BOXES }) ?? DEFAULTS.sibSp,
    sp: factor('sp', { for: ['des'], forName: ['hierRoot1'] }) ?? DEFAULTS.sp,
    trunkOff: trunk === undefined ? DEFAULTS.trunkOff : trunk / 2,
    fontMax: factor('primFontSz', {}, 'val') ?? DEFAULTS.fontMax,
  }
}

/** As large as the frame allows, in its middle. */
export function layoutHierTree(
  roots: readonly DiagramNode[],
  constraints: HierConstraints,
  width: number,
  height: number,
): HierGeometry | undefined {
  const { boxAspect, sp, sibSp } = constraints
  const rowCount = Math.max(0, ...roots.map(standardRows))
  const trees = roots.map(root => layoutSubtree(root, 1, rowCount, constraints))
  const offsets = pack(trees, sibSp)
  const all: Subtree = { rowCount: 0, left: [], right: [], boxes: [], lines: [] }
  trees.forEach((tree, index) => merge(all, tree, offsets[index]!, 0, 0))

  const ends = all.lines.flatMap(({ x1, x2 }) => [x1, x2])
  const least = [...all.left, ...ends].reduce((low, x) => Math.min(low, x), Infinity)
  const most = [...all.right, ...ends].reduce((high, x) => Math.max(high, x), -Infinity)
  const unitHeight = all.rowCount * boxAspect + (all.rowCount - 1) * sp
  if (!(most > least) || !(unitHeight > 0)) return undefined
  const scale = Math.min(width / (most - least), height / unitHeight)
  const left = (width - (most - least) * scale) / 2 - least * scale
  const top = (height - unitHeight * scale) / 2
  return {
    boxes: all.boxes.map(({ node, center, row }) => ({
      node,
      x: left + (center - 0.5) * scale,
      y: top + row * (boxAspect + sp) * scale,
      w: scale,
      h: boxAspect * scale,
    })),
    lines: all.lines.map(({ x1, y1, x2, y2 }) => ({
      x: left + Math.min(x1, x2) * scale,
      y: top + Math.min(y1, y2) * scale,
      cx: Math.abs(x2 - x1) * scale,
      cy: Math.abs(y2 - y1) * scale,
    })),
  }
}

function layoutSubtree(node: DiagramNode, depth: number, rowCount: number, constraints: HierConstraints): Subtree {
  const { boxAspect, sp, sibSp, trunkOff, hangIndent } = constraints
  const pitch = boxAspect + sp
  const middleOf = (row: number): number => row * pitch + boxAspect / 2
  const tree: Subtree = { rowCount: 1, left: [-0.5], right: [0.5], boxes: [{ node, center: 0, row: 0 }], lines: [] }
  const kids = kidsOf(node)
  const assistants = node.children.filter(isLeafAssistant)
  const branch = branchOf(node, depth, kids, rowCount)
  const side = branch === 'hangL' ? -1 : 1
  const trunk = branch === 'std' ? 0 : side * (trunkOff - 0.5)
  const trunkTo = (y: number): Line => ({ x1: trunk, y1: boxAspect, x2: trunk, y2: y })

  // Assistants stand in a row of their own, to the left of the trunk.
  assistants.forEach((assistant, index) => {
    const edge = trunk - sp / 2 - index * (1 + sibSp)
    tree.boxes.push({ node: assistant, center: edge - 0.5, row: 1 })
    tree.lines.push({ x1: edge, y1: middleOf(1), x2: trunk, y2: middleOf(1) })
    cover(tree, 1, edge - 1, trunk)
  })
  if (kids.length === 0) {
    if (assistants.length > 0) tree.lines.push(trunkTo(middleOf(1)))
    return tree
  }

  const subtrees = kids.map(kid => layoutSubtree(kid, depth + 1, rowCount, constraints))
  let row = assistants.length > 0 ? 2 : 1
  if (branch === 'std') {
    const offsets = pack(subtrees, sibSp)
    const middle = (offsets[0]! + offsets.at(-1)!) / 2
    const top = row * pitch
    const bus = top - sp / 2
    tree.lines.push(trunkTo(bus))
    subtrees.forEach((subtree, index) => {
      const center = offsets[index]! - middle
      tree.lines.push({ x1: trunk, y1: bus, x2: center, y2: bus }, { x1: center, y1: bus, x2: center, y2: top })
      merge(tree, subtree, center, row, top)
    })
    return tree
  }
  let last = row
  for (const subtree of subtrees) {
    const center = side * hangIndent
    tree.lines.push({ x1: trunk, y1: middleOf(row), x2: center - side * 0.5, y2: middleOf(row) })
    merge(tree, subtree, center, row, row * pitch)
    last = row
    row += subtree.rowCount
  }
  tree.lines.push(trunkTo(middleOf(last)))
  return tree
}

function branchOf(node: DiagramNode, depth: number, kids: readonly DiagramNode[], rowCount: number): Branch {
  if (kids.length === 0) return 'std'
  switch (node.branch) {
    case 'l':
      return 'hangL'
    case 'r':
    case 'hang':
      return 'hangR'
    case 'std':
      return 'std'
    default: {
      const isLowest = node.children.every(({ children }) => children.length === 0)
      return rowCount >= DEEP_TREE && depth >= 2 && kids.length >= 2 && isLowest ? 'hangR' : 'std'
    }
  }
}

/** If all children stood side by side. */
function standardRows(node: DiagramNode): number {
  const kids = kidsOf(node)
  return 1 + (kids.length < node.children.length ? 1 : 0) + Math.max(0, ...kids.map(standardRows))
}

/** An assistant with children of its own is laid out like everybody else. */
function kidsOf(node: DiagramNode): DiagramNode[] {
  return node.children.filter(child => !isLeafAssistant(child))
}

function isLeafAssistant({ isAssistant, children }: DiagramNode): boolean {
  return isAssistant === true && children.length === 0
}

/** Moves each tree as close to those before it as the gap allows in every row that both cover. */
function pack(trees: readonly Subtree[], gap: number): number[] {
  const edge: number[] = []
  return trees.map((tree, index) => {
    const needed = tree.left.flatMap((left, row) => (edge[row] === undefined ? [] : [edge[row] + gap - left]))
    const offset = index === 0 ? 0 : needed.reduce((most, one) => Math.max(most, one), -Infinity)
    tree.right.forEach((right, row) => (edge[row] = Math.max(edge[row] ?? -Infinity, right + offset)))
    return offset
  })
}

function merge(target: Subtree, tree: Subtree, x: number, row: number, y: number): void {
  tree.left.forEach((left, index) => cover(target, row + index, left + x, tree.right[index]! + x))
  for (const { node, center, row: own } of tree.boxes) target.boxes.push({ node, center: center + x, row: own + row })
  for (const { x1, y1, x2, y2 } of tree.lines) target.lines.push({ x1: x1 + x, y1: y1 + y, x2: x2 + x, y2: y2 + y })
}

function cover(tree: Subtree, row: number, left: number, right: number): void {
  tree.left[row] = Math.min(tree.left[row] ?? Infinity, left)
  tree.right[row] = Math.max(tree.right[row] ?? -Infinity, right)
  tree.rowCount = Math.max(tree.rowCount, row + 1)
}
