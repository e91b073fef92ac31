// Diagrams whose nodes stand around a centre.

import type { DiagramNode } from '../data-model'
import { dgmTint } from '../diagram-colors'
import { DARK_TEXT, bulletsAt, clamp, fitSize, paintOf, solid, textsAt, type Stage, type SyntheticShape } from '../stage'

/**
 * Sets nodes around the middle of the frame as a ring of arrows, the quarters of a pie, circles
 * about a central one, or boxes on an ellipse. Each layout takes a Stage and returns shapes in
 * EMU, measured from the frame's upper left corner. Except for the pie, places come from onRing as
 * offsets from the centre; half the frame is added and half the shape taken off to reach its
 * corner. Where shapes overlap, the order of the list matters, as later ones lie on top. The
 * constant turns EMU into points for font sizes.
 */
const EMU_PER_PT = 12_700

export function arrowRing(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const count = roots.length
  const radius = Math.min(width, height) / 2
  // Up to four arrows keep 0.98 of the radius as their height. From five on 4.66 / count is the
  // smaller, and six arrows get about 0.78.
  const h = radius * Math.min(0.98, 4.66 / count)
  const w = clamp(0.885 + (count - 3) * 0.055, 0.8, 1.8) * h
  const size = clamp(2 + (h / EMU_PER_PT) * 0.08, 5, 20)
  return roots.map((node, index) => {
    // The radius is shortened by half an arrow, so that the tails end on the outer circle. With
    // four nodes, index 1 stands at 0 degrees, on the right, and is turned by 90, which makes a
    // down arrow point left.
    const { x, y, degrees } = onRing(index, count, radius - h / 2, radius - h / 2)
    return {
      x: width / 2 + x - w / 2,
      y: height / 2 + y - h / 2,
      w,
      h,
      prst: 'downArrow',
      guides: { adj1: 50_000, adj2: 32_000 },
      // Every arrow points at the centre.
      rot: Math.round((degrees + 90) * 60_000),
      fill: paintOf(stage, node, index).fill,
      lines: textsAt(node.texts, size),
    }
  })
}

/** Four wedges of a pie, each with a box in its corner. */
export function cycleMatrix({ width, height, roots, colors }: Stage): SyntheticShape[] {
  const radius = 0.44 * height
  const gap = 0.015 * height
  const box = { w: 0.333 * width, h: 0.316 * height }
  const inset = 0.064 * width
  const size = clamp((radius / EMU_PER_PT) * 0.115, 10, 24)
  // Clockwise from the upper left; a fifth root and later ones are dropped, which also keeps the
  // lookup of `start` in range. Angles run clockwise from the right, so index 0 covers 180 to 270
  // degrees.
  const quarters = roots.slice(0, 4).map((node, index) => {
    const right = index === 1 || index === 2 ? 1 : -1
    const down = index >= 2 ? 1 : -1
    const start = [10_800_000, 16_200_000, 0, 5_400_000][index]!
    return { node, right, down, start, centerX: width / 2 + right * gap, centerY: height / 2 + down * gap }
  })
  const hole = 0.07 * height
  return [
    ...quarters.map(({ node, right, down }): SyntheticShape => ({
      ...box,
      x: right > 0 ? width - inset - box.w : inset,
      y: down > 0 ? height - box.h : 0,
      prst: 'roundRect',
      guides: { adj: 9000 },
      fill: solid('#FFFFFF'),
      stroke: node.fill?.color ?? colors[0]!,
      lines: bulletsAt(node, clamp(0.45 * size, 8, 12)),
      textColor: '#000000',
      align: 'l',
      anchor: 't',
    })),
    ...quarters.flatMap(({ node, right, down, start, centerX, centerY }): SyntheticShape[] => {
      const label = { w: 0.9 * radius, h: size * EMU_PER_PT * 1.6 }
      return [
        {
          x: centerX - radius,
          y: centerY - radius,
          w: 2 * radius,
          h: 2 * radius,
          prst: 'pie',
          guides: { adj1: start, adj2: start + 5_400_000 },
          fill: node.fill?.xml ?? solid(colors[0]!),
        },
        {
          ...label,
          x: centerX + (right * radius) / 2 - label.w / 2,
          y: centerY + (down * radius) / 2 - label.h / 2,
          lines: textsAt(node.texts, size),
        },
      ]
    }),
    {
      x: width / 2 - hole,
      y: height / 2 - hole,
      w: 2 * hole,
      h: 2 * hole,
      prst: 'donut',
      guides: { adj: 28_000 },
      fill: solid('#FFFFFF'),
    },
  ]
}

export function cycle(stage: Stage): SyntheticShape[] {
  return stage.layoutId.startsWith('radial') ? aroundOne(stage) : ring(stage)
}

/** The first node in the middle of its children. */
function aroundOne({ width, height, roots, colors }: Stage): SyntheticShape[] {
  const center = roots[0]!
  // The other roots serve as satellites only when the first has no children.
  const around = center.children.length > 0 ? center.children : roots.slice(1)
  const diameter = Math.min(width, height)
  const centerRadius = 0.28 * diameter
  const radius = 0.17 * diameter
  // Less than the sum of both radii, so each satellite reaches under the central circle by 0.18 of
  // its own radius. The centre must therefore come last in the list.
  const distance = centerRadius + 0.82 * radius
  const circle = ({ texts }: DiagramNode, x: number, y: number, r: number, cap: number): SyntheticShape => ({
    x: width / 2 + x - r,
    y: height / 2 + y - r,
    w: 2 * r,
    h: 2 * r,
    prst: 'ellipse',
    fill: solid(dgmTint(colors[0]!, 0.45)),
    lines: textsAt(texts, fitSize(2 * r, 1.6 * Math.max(1, texts.length), cap)),
    textColor: DARK_TEXT,
  })
  return [
    ...around.map((node, index) => {
      const { x, y } = onRing(index, around.length, distance, distance)
      return circle(node, x, y, radius, 20)
    }),
    circle(center, 0, 0, centerRadius, 26),
  ]
}

function ring(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const w = Math.min(width / 3.6, height / 2.6)
  const h = 0.6 * w
  return roots.map((node, index) => {
    // Separate radii make the ring an ellipse that fills the frame in both directions, with the
    // top box touching the upper edge.
    const { x, y } = onRing(index, roots.length, width / 2 - w / 2, height / 2 - h / 2)
    return {
      x: width / 2 + x - w / 2,
      y: height / 2 + y - h / 2,
      w,
      h,
      prst: 'roundRect',
      fill: paintOf(stage, node, index).fill,
      lines: textsAt(node.texts, fitSize(h, node.texts.length, 18)),
    }
  })
}

/** The first stands at the top, the others follow clockwise. */
function onRing(index: number, count: number, radiusX: number, radiusY: number): { x: number; y: number; degrees: number } {
  // As y grows downwards, a growing angle runs clockwise.
  const degrees = -90 + (index * 360) / count
  const angle = (degrees * Math.PI) / 180
  return { x: Math.cos(angle) * radiusX, y: Math.sin(angle) * radiusY, degrees }
}
