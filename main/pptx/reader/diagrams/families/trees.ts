// Diagrams that show who stands above whom.

import { DARK_TEXT, HAIRLINE, fitSize, fitSizeW, paintOf, solid, textsAt, type Stage, type SyntheticShape } from '../stage'
import { layoutHierTree, parseHierConstraints } from '../tree-layout'

/**
 * Shows nodes by rank: parents over their children, a full tree with connecting lines, or the rows
 * of a pyramid. The first and last compute places directly from the frame and the number of roots,
 * while the tree takes its geometry from layoutHierTree and adds only paint, line thickness and
 * one common font size.
 */
export function hierarchy(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.03 * width
  const w = (width - gap * (roots.length - 1)) / roots.length
  const parentHeight = 0.42 * height
  const childHeight = 0.48 * height
  return roots.flatMap((node, index): SyntheticShape[] => {
    const x = index * (w + gap)
    const childGap = 0.04 * w
    // Without children this is infinite, but then no child is there to use it.
    const childWidth = (w - childGap * (node.children.length - 1)) / node.children.length
    return [
      {
        x: x + 0.06 * w,
        y: 0,
        w: 0.88 * w,
        h: parentHeight,
        prst: 'roundRect',
        fill: paintOf(stage, node, index).fill,
        lines: textsAt(node.texts, fitSize(parentHeight, node.texts.length)),
      },
      ...node.children.map((child, place) => ({
        x: x + place * (childWidth + childGap),
        y: height - childHeight,
        w: childWidth,
        h: childHeight,
        prst: 'roundRect',
        fill: paintOf(stage, child, index).fill,
        lines: textsAt(child.texts, fitSize(childHeight, child.texts.length, 20)),
      })),
    ]
  })
}

export function orgChart(stage: Stage): SyntheticShape[] {
  const { width, height, roots, colors, layoutXml } = stage
  const constraints = parseHierConstraints(layoutXml)
  const geometry = layoutHierTree(roots, constraints, width, height)
  if (!geometry) return []
  const line = Math.max(0.0012 * width, HAIRLINE)
  // Boxes without text have no say in the common size.
  const sizes = geometry.boxes.flatMap(({ node, w, h }) => (node.texts.length > 0 ? [fitSizeW(h, w, node.texts, constraints.fontMax)] : []))
  // The smallest size that any box needs is used for all; starting from the maximum also covers a
  // chart without text.
  const size = sizes.reduce((smallest, one) => Math.min(smallest, one), constraints.fontMax)
  // Lines come first, so that boxes cover their ends. Each is a filled bar, widened by half a
  // thickness on every side, which keeps a line of zero width or height visible.
  return [
    ...geometry.lines.map(({ x, y, cx, cy }) => ({
      x: x - line / 2,
      y: y - line / 2,
      w: cx + line,
      h: cy + line,
      fill: solid(colors[0]!),
    })),
    ...geometry.boxes.map(({ node, x, y, w, h }) => ({ x, y, w, h, fill: paintOf(stage, node, 0).fill, lines: textsAt(node.texts, size) })),
  ]
}

export function pyramid(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const count = roots.length
  const base = Math.min(0.62 * width, 1.05 * height)
  const h = height / count
  return roots.map((node, index) => {
    const w = (base * (index + 1)) / count
    // The upper edge of a row is as wide as the lower edge of the one above.
    const slant = (base / (2 * count) / Math.min(w, h)) * 100_000
    // With a base of 600 and three rows of 200, the second row is 400 wide and its slant is 100 /
    // 200, or 50,000. That leaves 200 at the top, the width of the triangle above.
    return {
      x: (width - w) / 2,
      y: index * h,
      w,
      h,
      ...(index === 0 ? { prst: 'triangle' } : { prst: 'trapezoid', guides: { adj: slant } }),
      fill: paintOf(stage, node, index).fill,
      lines: textsAt(node.texts, fitSize(h, node.texts.length, 22)),
      textColor: DARK_TEXT,
    }
  })
}
