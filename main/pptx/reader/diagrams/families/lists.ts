// Diagrams that list their nodes in rows or columns.

import { dgmBulletLines, type DiagramNode } from '../data-model'
import { dgmTint } from '../diagram-colors'
import { DARK_TEXT, bulletsAt, fitSize, fitSizeW, paintOf, solid, textsAt, tinted, type Stage, type SyntheticShape } from '../stage'

/**
 * Lays out nodes as columns or rows, with their children or bullets below, beside or inside them.
 * The functions share one pattern: gaps are fixed as a share of the frame, the rest is divided by
 * the number of nodes, and each node is turned into one or more shapes at its index. Colours come
 * from paintOf by that index, and paler bodies from tinted, which leaves a node's own fill as it
 * is. rowsOf and bulletCount supply row heights and line counts to several of the layouts.
 */
export function colProcess(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.045 * width
  const w = (width - gap * (roots.length - 1)) / roots.length
  // The fullest column sets the row height for all, so that the children of neighbouring columns
  // line up.
  const most = Math.max(...roots.map(({ children }) => children.length))
  if (most === 0) {
    // Without children each column is one panel, held to 1.5 times the frame's height and centred
    // in its share of the width.
    const panel = Math.min(w, 1.5 * height)
    return roots.map((node, index) => ({
      x: index * (w + gap) + (w - panel) / 2,
      y: 0.06 * height,
      w: panel,
      h: 0.88 * height,
      prst: 'roundRect',
      guides: { adj: 10_000 },
      fill: tinted(paintOf(stage, node, index), 0.22),
      lines: textsAt(node.texts, fitSizeW(0.25 * height, panel, node.texts, 22)),
      textColor: '#000000',
      anchor: 't',
    }))
  }

  const top = 0.55 * (height - 0.78 * height)
  // A column is a header and, for each child, a gap of 0.48 and a box of 1, which together take
  // 0.78 of the height. With two children in a height of 1000 that is 780 / 3.96 = 197 for a box
  // and about 95 for a gap.
  const h = (0.78 * height) / (1 + 1.48 * most)
  const space = 0.48 * h
  return roots.flatMap((node, index): SyntheticShape[] => {
    const x = index * (w + gap)
    const paint = paintOf(stage, node, index)
    const dot = 0.14 * h
    return [
      { x, y: top, w, h, fill: paint.fill, lines: textsAt(node.texts, fitSizeW(0.9 * h, w, node.texts)) },
      ...node.children.flatMap((child, place): SyntheticShape[] => {
        // The upper edge of the gap before this child: the dot sits in the middle of the gap, and
        // the child's box begins below it.
        const y = top + h + place * (space + h)
        return [
          { x: x + w / 2 - dot / 2, y: y + space / 2 - dot / 2, w: dot, h: dot, prst: 'ellipse', fill: paint.fill },
          {
            x,
            y: y + space,
            w,
            h,
            prst: 'roundRect',
            guides: { adj: 8000 },
            fill: tinted(paint, 0.25),
            lines: textsAt(child.texts, fitSizeW(0.7 * h, w, child.texts, 17)),
            textColor: '#404040',
          },
        ]
      }),
    ]
  })
}

export function columns(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.055 * height
  const usable = 0.92 * height
  // Few columns would become very wide, so the width is capped by the height and the group is
  // centred by `left`.
  const w = Math.min((width - gap * (roots.length - 1)) / roots.length, 0.52 * usable)
  const left = (width - (roots.length * w + (roots.length - 1) * gap)) / 2
  const top = 0.04 * height
  const header = 0.18 * usable
  // Header, a slit of 0.01 of the height and body add up to `usable`; the slit here must match the
  // one in the body's `y`.
  const body = usable - header - 0.01 * height
  return roots.flatMap((node, index): SyntheticShape[] => {
    const x = left + index * (w + gap)
    const paint = paintOf(stage, node, index)
    return [
      { x, y: top, w, h: header, fill: paint.fill, lines: textsAt(node.texts, fitSize(header, node.texts.length, 20)) },
      {
        x,
        y: top + header + 0.01 * height,
        w,
        h: body,
        fill: tinted(paint, 0.2),
        lines: bulletsAt(node, fitSize(body, bulletCount(node), 16)),
        textColor: DARK_TEXT,
        align: 'l',
        anchor: 't',
      },
    ]
  })
}

/** A header over its items. */
export function tableList(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const parent = roots[0]!
  // Data may hold the items as children of the first root or as its siblings; siblings count only
  // when there are no children.
  const items = parent.children.length > 0 ? parent.children : roots.slice(1)
  const header = 0.28 * height
  const gap = 0.012 * width
  // At least one, which keeps the division below from running into zero when the header stands
  // alone.
  const count = Math.max(items.length, 1)
  const w = (width - gap * (count - 1)) / count
  const { fill } = paintOf(stage, parent, 0)
  return [
    { x: 0, y: 0, w: width, h: header, fill, lines: textsAt(parent.texts, fitSize(header, parent.texts.length)) },
    ...items.map((item, index) => ({
      x: index * (w + gap),
      y: header + 0.012 * height,
      w,
      h: 0.62 * height,
      fill: paintOf(stage, item, index + 1).fill,
      lines: textsAt(item.texts, fitSize(0.62 * height, item.texts.length)),
    })),
    { x: 0, y: 0.945 * height, w: width, h: 0.055 * height, fill },
  ]
}

export function stacked(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const { h, gap } = rowsOf(stage, 0.06 * height)
  return roots.map((node, index) => {
    // A node without bullets still counts one line for them, which leaves its name a little
    // smaller than the row would allow.
    const size = fitSize(h, Math.max(1, node.texts.length) + bulletCount(node))
    const lines = [...textsAt(node.texts, size, true), ...bulletsAt(node, 0.8 * size)]
    return { x: 0, y: index * (h + gap), w: width, h, prst: 'roundRect', fill: paintOf(stage, node, index).fill, align: 'l', lines }
  })
}

/** A label over the left edge of its bullets. */
export function sideList(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const gap = 0.045 * height
  // Few rows are capped at a fifth of the height and stay at the top. In a height of 1000, three
  // rows would get 296 and are cut to 200, while five get 160.
  const h = Math.min((0.98 * height - gap * (roots.length - 1)) / roots.length, 0.2 * height)
  return roots.flatMap((node, index): SyntheticShape[] => {
    const y = 0.02 * height + index * (h + gap)
    const paint = paintOf(stage, node, index)
    const bullets = bulletsAt(node, fitSize(h, bulletCount(node), 15))
    const label: SyntheticShape = {
      x: 0,
      y,
      w: 0.205 * width,
      h,
      prst: 'roundRect',
      fill: paint.fill,
      lines: textsAt(node.texts, fitSize(h, node.texts.length, 20)),
    }
    // Without bullets the tinted body is left out and the label stands alone.
    if (bullets.length === 0) return [label]
    const body = { x: 0.2 * width, y, w: 0.38 * width, h, fill: tinted(paint, 0.16), lines: bullets, textColor: DARK_TEXT }
    // The label comes last because it covers the first 0.005 of the width of the body. `align` is
    // added here, not in `body`, where its type would widen to string and no longer fit the shape.
    return [{ ...body, align: 'l' }, label]
  })
}

export function boxList(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const pitch = height / roots.length
  const title = 0.7 * pitch
  return roots.flatMap((node, index): SyntheticShape[] => {
    // Each node owns a band of the height. The outlined box starts at the middle of the title and
    // has no fill, so the title stays visible behind it.
    const y = index * pitch + 0.04 * pitch
    const paint = paintOf(stage, node, index)
    return [
      {
        x: 0.053 * width,
        y,
        w: 0.692 * width,
        h: title,
        prst: 'roundRect',
        fill: paint.fill,
        lines: textsAt(node.texts, fitSize(title, 2 * Math.max(1, node.texts.length), 14)),
        align: 'l',
      },
      {
        x: 0,
        y: y + 0.5 * title,
        w: width,
        h: 0.9 * title,
        stroke: paint.color ?? '#4472C4',
        lines: bulletsAt(node, fitSize(0.9 * title, bulletCount(node), 16)),
        textColor: DARK_TEXT,
        align: 'l',
        anchor: 't',
      },
    ]
  })
}

export function strips(stage: Stage): SyntheticShape[] {
  const { width, height, roots } = stage
  const { h, gap } = rowsOf(stage, 0.05 * height)
  // Only names are drawn here. The outline needs a plain colour, which a node with its own fill
  // does not give, hence the fixed blue.
  return roots.map((node, index) => ({
    x: 0.2 * width,
    y: index * (h + gap),
    w: 0.45 * width,
    h,
    stroke: paintOf(stage, node, index).color ?? '#4472C4',
    lines: textsAt(node.texts, fitSize(h, 1.4 * Math.max(1, node.texts.length), 24)),
    textColor: DARK_TEXT,
    align: 'l',
  }))
}

/** Places for pictures, which the data does not hold, over the texts. */
export function pictureList(stage: Stage): SyntheticShape[] {
  const { width, height, roots, colors } = stage
  const container = 0.44 * height
  const gap = 0.03 * width
  // The 0.04 is the margin of 0.02 at either side. Three nodes in a width of 1000 get (1000 - 60 -
  // 40) / 3 = 300 and start at 20, 350 and 680.
  const w = (width - gap * (roots.length - 1) - 0.04 * width) / roots.length
  const top = container + 0.02 * height
  return [
    { x: 0, y: 0, w: width, h: container, prst: 'roundRect', fill: solid(dgmTint(colors[0]!, 0.25)) },
    ...roots.flatMap((node, index): SyntheticShape[] => {
      const x = 0.02 * width + index * (w + gap)
      // Names and bullets share the box below the picture band, so their lines are added up before
      // the size is chosen.
      const size = fitSize(height - top, Math.max(1, node.texts.length) + bulletCount(node), 18)
      return [
        { x, y: 0.12 * container, w, h: 0.76 * container, prst: 'roundRect', fill: solid(dgmTint(colors[0]!, 0.12)) },
        {
          x,
          y: top,
          w,
          h: height - top,
          prst: 'roundRect',
          fill: paintOf(stage, node, index).fill,
          lines: [...textsAt(node.texts, size), ...bulletsAt(node, 0.85 * size)],
          align: 'l',
          anchor: 't',
        },
      ]
    }),
  ]
}

function rowsOf({ height, roots }: Stage, gap: number): { h: number; gap: number } {
  // The rows fill the height exactly, with gaps between them but none after the last: four rows in
  // 1000 with gaps of 60 are 205 high. The gap is handed back so that callers step by the same
  // value.
  return { h: (height - gap * (roots.length - 1)) / roots.length, gap }
}

function bulletCount(node: DiagramNode): number {
  // Never zero, so an empty node counts as one line.
  return Math.max(1, dgmBulletLines(node).length)
}
