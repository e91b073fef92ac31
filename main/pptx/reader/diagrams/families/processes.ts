// Diagrams whose nodes follow one another.

import { dgmBulletLines } from '../data-model'
import { dgmTint } from '../diagram-colors'
import { DARK_TEXT, bulletsAt, fitSize, fitSizeW, paintOf, solid, textsAt, type Stage, type SyntheticShape } from '../stage'

/**
 * Draws nodes as the steps of a sequence: an equation, a staircase, chevrons, cards joined by
 * arrows, or one large arrow. Each layout first solves for a size at which the nodes and the gaps
 * between them fit the frame, then walks the roots in order. Signs and arrows that join two nodes
 * are added with the earlier one, so the last node brings none. Rotations are in 60000ths of a
 * degree, which makes this constant 90 degrees.
 */
const QUARTER_TURN = 5_400_000

export function equation(stage: Stage): SyntheticShape[] {
  const { width, height, roots, colors } = stage
  const count = roots.length
  // Circles and the slots between them share the width. Three in a width of 1000 get 1000 / 3.84 =
  // 260 each, unless 0.92 of the height is less.
  const d = Math.min(0.92 * height, width / (count + (count - 1) * 0.42))
  const slot = 0.42 * d
  const left = (width - (count * d + (count - 1) * slot)) / 2
  const top = (height - d) / 2
  const side = 0.3 * d
  return roots.flatMap((node, index): SyntheticShape[] => {
    const x = left + index * (d + slot)
    // Text is measured against less than the circle's box, whose corners lie outside the circle.
    const lines = textsAt(node.texts, fitSizeW(0.72 * d, 0.78 * d, node.texts))
    const circle: SyntheticShape = { x, y: top, w: d, h: d, prst: 'ellipse', fill: paintOf(stage, node, index).fill, lines }
    if (index === count - 1) return [circle]
    // The last node is the result: three nodes read as a plus b equals c, and two are joined by
    // the equals sign alone.
    const sign = index === count - 2 ? 'mathEqual' : 'mathPlus'
    const place = { x: x + d + (slot - side) / 2, y: top + (d - side) / 2, w: side, h: side }
    return [circle, { ...place, prst: sign, fill: solid(dgmTint(colors[0]!, 0.25)) }]
  })
}

export function stepped(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.055 * height
  const h = (height - gap * (roots.length - 1)) / roots.length
  const w = 0.62 * width
  // The last box ends at the right edge. A single box has no steps, and the check avoids a
  // division by zero.
  const step = roots.length > 1 ? (width - w) / (roots.length - 1) : 0
  const arrow = 0.95 * gap
  return roots.flatMap((node, index): SyntheticShape[] => {
    const [x, y] = [index * step, index * (h + gap)]
    const paint = paintOf(stage, node, index)
    // Bullets join the names as plain lines here, without bullet marks or a smaller size.
    const texts = [...node.texts, ...dgmBulletLines(node).map(({ text }) => text)]
    const box: SyntheticShape = { x, y, w, h, fill: paint.fill, align: 'l', lines: textsAt(texts, fitSizeW(h, w, texts, 16)) }
    if (index === roots.length - 1) return [box]
    // The arrow fills 0.95 of the gap, with 0.025 left above and below.
    const place = { x: x + 0.78 * w - (1.1 * arrow) / 2, y: y + h + 0.025 * gap, w: 1.1 * arrow, h: arrow }
    return [box, { ...place, prst: 'downArrow', fill: solid(paint.color ? dgmTint(paint.color, 0.45) : '#BFBFBF') }]
  })
}

/** Arrows that point down, each beside its bullets. */
export function chevronList(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.045 * height
  const h = (height - gap * (roots.length - 1)) / roots.length
  const w = Math.min(0.16 * width, 0.75 * h)
  const bodyWidth = width - 1.2 * w
  return roots.flatMap((node, index): SyntheticShape[] => {
    const y = index * (h + gap)
    const paint = paintOf(stage, node, index)
    // Used for measuring only; the lines that are drawn come from bulletsAt, which keeps their
    // levels.
    const bullets = dgmBulletLines(node).map(({ text }) => text)
    // With w = 100 and h = 200 the chevron is given as 200 by 100 at x = -50 and covers 0 to 100
    // once turned. The name is a shape of its own, so that it is not turned along.
    return [
      // Turned by a quarter, its box stands across the place that it covers.
      { x: w / 2 - h / 2, y: y + h / 2 - w / 2, w: h, h: w, rot: QUARTER_TURN, prst: 'chevron', fill: paint.fill },
      { x: 0, y, w, h, lines: textsAt(node.texts, fitSizeW(0.9 * h, 0.85 * w, node.texts, 13)) },
      {
        x: 1.2 * w,
        y,
        w: bodyWidth,
        h,
        prst: 'roundRect',
        guides: { adj: 10_000 },
        fill: solid('#FFFFFF'),
        stroke: paint.color ?? '#999999',
        lines: bulletsAt(node, fitSizeW(0.92 * h, 0.94 * bodyWidth, bullets, 13)),
        textColor: DARK_TEXT,
        align: 'l',
      },
    ]
  })
}

export function chevronRow(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const overlap = 0.18
  // Children follow their parent as chevrons of the same size, and colours go by the place in this
  // joined list. Deeper levels are not drawn.
  const items = roots.flatMap(node => [node, ...node.children])
  // Each chevron after the first adds only 0.82 of its width. Three in a width of 1000 are 1000 /
  // 2.64 = 379 wide and 159 high, if 0.34 of the frame's height allows it.
  const h = Math.min(0.34 * height, (width / (items.length - (items.length - 1) * overlap)) * 0.42)
  const w = h / 0.42
  const step = w * (1 - overlap)
  const left = (width - (w + step * (items.length - 1))) / 2
  return items.map((item, index) => ({
    x: left + index * step,
    y: (height - h) / 2,
    w,
    h,
    prst: 'chevron',
    fill: paintOf(stage, item, index).fill,
    lines: textsAt(item.texts, fitSize(h, item.texts.length, 20)),
  }))
}

export function procCards(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.1 * width
  const w = (width - gap * (roots.length - 1)) / roots.length
  const h = Math.min(0.5 * height, 1.1 * w)
  const top = (height - h) / 2
  const title = 0.42 * h
  const arrow = 0.55 * gap
  return roots.flatMap((node, index): SyntheticShape[] => {
    const x = index * (w + gap)
    const paint = paintOf(stage, node, index)
    const color = paint.color ?? '#4472C4'
    const titleSize = fitSize(title, node.texts.length, 18)
    // Counting 1.6 lines for each bullet leaves room for some to wrap.
    const bodySize = fitSize(h - title, 1.6 * Math.max(1, dgmBulletLines(node).length), 15)
    const card: SyntheticShape[] = [
      { x, y: top, w: 0.62 * w, h: title, prst: 'roundRect', fill: paint.fill, lines: textsAt(node.texts, titleSize), align: 'l' },
      {
        x: x + 0.14 * w,
        y: top + 0.62 * title,
        w: 0.66 * w,
        h: h - 0.62 * title,
        prst: 'roundRect',
        stroke: color,
        lines: bulletsAt(node, bodySize),
        textColor: DARK_TEXT,
        align: 'l',
        anchor: 't',
      },
    ]
    if (index === roots.length - 1) return card
    // Centred in the gap: with a gap of 100 the arrow is 55 long and has 22.5 free on both sides.
    const place = { x: x + w + (gap - arrow) / 2, y: top + 0.28 * title, w: arrow, h: 0.45 * title }
    return [...card, { ...place, prst: 'rightArrow', fill: solid(dgmTint(color, 0.45)) }]
  })
}

/** One large arrow with all texts on it. */
export function ruleArrow(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const h = 0.9 * height
  const top = (height - h) / 2
  const head = Math.min(0.255 * width, 0.554 * h)
  // The same share as `adj1` below, so the text boxes match the shaft; change both together.
  const shaft = 0.404 * h
  // Texts divide the shaft and stay off the head. In a frame of 1000 by 500 the head is 0.554 *
  // 450 = 249 long, and `adj2`, which counts in the arrow's shorter side, becomes 55,400.
  const w = (width - head) / roots.length
  return [
    {
      x: 0,
      y: top,
      w: width,
      h,
      prst: 'rightArrow',
      guides: { adj1: 40_400, adj2: (head / Math.min(width, h)) * 100_000 },
      fill: paintOf(stage, roots[0]!, 0).fill,
    },
    ...roots.map(({ texts }, index) => ({
      x: index * w,
      y: top + (h - shaft) / 2,
      w,
      h: shaft,
      lines: textsAt(texts, fitSize(shaft, texts.length), true),
    })),
  ]
}
