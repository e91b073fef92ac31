// Rings of a hierarchy: each part is as wide as all that lies beneath it.

import type { ChartModel } from '../model'
import type { DrawnChart, ChartWedge } from './channels'
import { paletteColor } from './looks'
import { ChartPen, type ChartInput } from './pen'

/**
 * Each data point adds its size to all branches on its path, so `value` covers the whole subtree.
 * Equal labels under one parent share a branch, while the same label under two parents gives two.
 */
interface Branch {
  label: string
  /** 1 for the innermost ring. */
  depth: number
  value: number
  children: Map<string, Branch>
  /** The first data point that ends here. */
  point?: number
}

/**
 * As a share of the outer radius: with an outer radius of 100 and two levels, the hole takes 20
 * and each ring 40.
 */
const HOLE = 0.2
const TRANSPARENT = /^#[0-9a-f]{6}00$/i
const FILLED = 0.9

export function buildSunburstNode(chart: ChartInput): DrawnChart | undefined {
  const { model, box } = chart
  const root = model.sunburst && treeOf(model.sunburst)
  if (!root || root.children.size === 0) return undefined

  const pen = new ChartPen(chart)
  const size = pen.textSize * 0.8
  // The margin is 2 % of the shorter side but at least 4 px: a box of 400 by 300 gives 150 - 6 =
  // 144.
  const outer = Math.max(Math.min(box.w, box.h) / 2 - Math.max(4, Math.min(box.w, box.h) * 0.02), 5)
  const hole = outer * HOLE
  const ring = (outer - hole) / Math.max(depthOf(root), 1)
  const [cx, cy] = [box.w / 2, box.h / 2]
  const wedges: ChartWedge[] = []

  const draw = (branch: Branch, startDeg: number, sweepDeg: number, inherited: string): void => {
    // Only a branch where some data point ends has a `point`, so others take the color handed down
    // from their parent.
    const color = (branch.point !== undefined && model.sunburst!.pointColors?.[branch.point]) || inherited
    // A part with zero alpha leaves its place empty, but its children are still visited and may
    // bring a color of their own.
    if (!TRANSPARENT.test(color)) {
      const innerR = hole + (branch.depth - 1) * ring
      wedges.push({ cx, cy, outerR: innerR + ring, innerR, startDeg, sweepDeg, color })
      writeAlong(branch.label, innerR + ring / 2, startDeg + sweepDeg / 2, sweepDeg)
    }
    drawChildren(branch, startDeg, sweepDeg, () => color)
  }
  const drawChildren = (branch: Branch, startDeg: number, sweepDeg: number, colorOf: (label: string) => string): void => {
    let start = startDeg
    for (const child of [...branch.children.values()].toSorted((a, b) => b.value - a.value)) {
      // Points that end at this branch count in its value but have no child, so their share stays
      // open in the next ring. With a value of 10, a sweep of 90° and children of 4 and 3, these
      // get 36° and 27°, and 27° stay empty.
      const sweep = (child.value / branch.value) * sweepDeg
      draw(child, start, sweep, colorOf(child.label))
      start += sweep
    }
  }
  const writeAlong = (text: string, radius: number, middleDeg: number, sweepDeg: number): void => {
    const width = pen.width(text, size)
    // The label must fit both the length of the arc at mid-ring and the thickness of the ring, or
    // it is left out.
    if (width >= (FILLED * sweepDeg * Math.PI * radius) / 180 || size >= FILLED * ring) return
    const rotationDeg = uprightDeg(middleDeg + 90)
    const [turn, middle] = [(rotationDeg * Math.PI) / 180, (middleDeg * Math.PI) / 180]
    // The label turns about its upper left corner, so that corner is found by going back from the
    // middle of the wedge: half the width along the writing and half the size across it.
    const x = cx + radius * Math.cos(middle) - (width / 2) * Math.cos(turn) + (size / 2) * Math.sin(turn)
    const y = cy + radius * Math.sin(middle) - (width / 2) * Math.sin(turn) - (size / 2) * Math.cos(turn)
    pen.label(text, x, y, { size, color: '#FFFFFF', rotationDeg })
  }

  const colors = topColors(model)
  // Starts at twelve o'clock and runs clockwise, as y grows downwards. Each child of the root has
  // a color, because its label comes from the same last level that `topColors` reads.
  drawChildren(root, -90, 360, label => colors.get(label)!)
  return { ...pen.node, wedges }
}

/** Levels are listed from the leaves to the top. */
function treeOf({ levels, sizes }: NonNullable<ChartModel['sunburst']>): Branch {
  const root: Branch = { label: '', depth: 0, value: 0, children: new Map() }
  for (const [point, signed] of sizes.entries()) {
    const size = Math.abs(signed ?? 0)
    let branch = root
    for (const labels of size > 0 ? levels.toReversed() : []) {
      const label = labels[point]
      // The first empty label ends the path, and deeper levels of this point are ignored.
      if (!label) break
      // Counted here and not before the loop, so that points without a top label leave no gap in
      // the circle.
      if (branch === root) root.value += size
      const child: Branch = branch.children.get(label) ?? { label, depth: branch.depth + 1, value: 0, children: new Map() }
      branch.children.set(label, child)
      child.value += size
      branch = child
    }
    if (branch !== root) branch.point ??= point
  }
  return root
}

function depthOf({ depth, children }: Branch): number {
  return Math.max(depth, ...[...children.values()].map(depthOf))
}

function topColors(model: ChartModel): Map<string, string> {
  // Colors follow the order in which labels first appear, not the order of size in which wedges
  // are drawn.
  const labels = [...new Set(model.sunburst!.levels.at(-1))].filter(label => label)
  return new Map(labels.map((label, index) => [label, paletteColor(model, index, labels.length)]))
}

/** So that no text stands on its head. */
function uprightDeg(deg: number): number {
  // Brings the angle into -90 to 89 degrees and beyond by less than one; the second remainder is
  // needed because `%` keeps the sign of a negative number. 120 becomes -60, and 180 becomes 0.
  const turned = ((((deg + 90) % 180) + 180) % 180) - 90
  return turned === -90 ? 90 : turned
}
