// Diagrams whose nodes fill a grid.

import { dgmBulletLines } from '../data-model'
import { DARK_TEXT, bulletsAt, fitSize, fitSizeW, paintOf, solid, textsAt, type Box, type Stage, type SyntheticShape } from '../stage'
import { dgmTint } from '../diagram-colors'

/**
 * Fills the frame with equal boxes, one for each root, in three styles: plain boxes, boxes with
 * bullets, and cards with a coloured foot and a badge. Each style hands its proportions to
 * gridBoxes, which picks the number of columns and returns the places in the order of the roots,
 * so a box and its node share an index. Proportions are given in widths of a box, since the width
 * is what gridBoxes solves for.
 */
interface GridShape {
  /** Height of a box, and gap between boxes, in widths of a box. */
  aspect: number
  gap: number
  usableHeight: number
  centersLastRow?: boolean
}

export function flatGrid(stage: Stage): SyntheticShape[] {
  const boxes = gridBoxes(stage, { aspect: 0.6, gap: 0.115, usableHeight: 0.98, centersLastRow: true })
  return stage.roots.map((node, index) => {
    const box = boxes[index]!
    const size = fitSizeW(0.5 * box.h, box.w, node.texts)
    return { ...box, fill: paintOf(stage, node, index).fill, lines: textsAt(node.texts, size) }
  })
}

export function blocks(stage: Stage): SyntheticShape[] {
  const boxes = gridBoxes(stage, { aspect: 0.62, gap: 0.115, usableHeight: 0.98, centersLastRow: true })
  return stage.roots.map((node, index) => {
    const box = boxes[index]!
    // Names and bullets are measured together at full size, though bullets are then drawn at 0.8
    // of it.
    const size = fitSizeW(box.h, box.w, [...node.texts, ...dgmBulletLines(node).map(({ text }) => text)])
    const lines = [...textsAt(node.texts, size), ...bulletsAt(node, 0.8 * size)]
    return { ...box, fill: paintOf(stage, node, index).fill, align: 'l', lines }
  })
}

export function cards(stage: Stage): SyntheticShape[] {
  const boxes = gridBoxes(stage, { aspect: 1.05, gap: 0.14, usableHeight: 0.96 })
  return stage.roots.flatMap((node, index): SyntheticShape[] => {
    const { x, y, w, h } = boxes[index]!
    const paint = paintOf(stage, node, index)
    const color = paint.color ?? '#4472C4'
    const foot = 0.28 * h
    const bodySize = fitSize(h - foot, 2 * Math.max(1, dgmBulletLines(node).length), 14)
    // The badge is a circle of 1.1 feet across that sticks out over the card's right edge by 0.4
    // of this value, less than the gap to the next card.
    const badge = 0.55 * foot
    return [
      { x, y, w, h: h - foot, stroke: color, lines: bulletsAt(node, bodySize), textColor: DARK_TEXT, align: 'l', anchor: 't' },
      { x, y: y + h - foot, w, h: foot, fill: paint.fill, lines: textsAt(node.texts, fitSize(foot, node.texts.length, 12)), align: 'l' },
      {
        x: x + w - 1.6 * badge,
        y: y + h - foot - 0.45 * badge,
        w: 2 * badge,
        h: 2 * badge,
        prst: 'ellipse',
        fill: solid(dgmTint(color, 0.35)),
      },
    ]
  })
}

/** In as many columns as give the largest boxes. */
function gridBoxes({ width, height, roots }: Stage, { aspect, gap, usableHeight, centersLastRow }: GridShape): Box[] {
  const count = roots.length
  let columns = 1
  let w = 0
  for (let tried = 1; tried <= count; tried++) {
    const rows = Math.ceil(count / tried)
    const candidate = Math.min(width / (tried + (tried - 1) * gap), (usableHeight * height) / (rows * aspect + (rows - 1) * gap))
    // A tie keeps the fewer columns. Five flat boxes in 1000 by 600 allow a width of 290 in two
    // columns, 310 in three and 230 in four, so three win.
    if (candidate > w) [columns, w] = [tried, candidate]
  }
  const rows = Math.ceil(count / columns)
  const h = aspect * w
  const space = gap * w
  const widthOf = (boxes: number): number => boxes * w + (boxes - 1) * space
  const top = (height - (rows * h + (rows - 1) * space)) / 2
  return roots.map((_, index) => {
    const row = Math.floor(index / columns)
    // In that example the last row holds 5 - 3 = 2 boxes and is centred by itself; without the
    // flag it starts under the first column.
    const inRow = centersLastRow && row === rows - 1 ? count - row * columns : columns
    const left = (width - widthOf(inRow)) / 2
    return { x: left + (index - row * columns) * (w + space), y: top + row * (h + space), w, h }
  })
}
