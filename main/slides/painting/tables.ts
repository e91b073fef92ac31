// Tables: fills first, then texts, then borders over both.

import type { RenderTableCell, TableNode } from '../render/channels'
import { gapsMask } from './compound-lines'
import { element, fillPaint, moved, type Attributes, type Definitions } from '../../office-graphics/svg'
import { strokeAttributes } from './strokes'
import { textMarkup } from './text'

export function tableMarkup({ cells, bgFill, box }: TableNode, definitions: Definitions): string {
  const background = bgFill ? element('rect', { width: box.w, height: box.h, fill: fillPaint(bgFill, box, definitions) }) : ''
  const filled = cells.map(({ x, y, w, h, fill }) =>
    fill.kind === 'none'
      ? ''
      : element('rect', { width: w, height: h, transform: moved(x, y), fill: fillPaint(fill, { w, h }, definitions) }),
  )
  // The text is laid out from the corner of its cell, so its group is moved there.
  const texts = cells.map(({ x, y, text }) => (text ? element('g', { transform: moved(x, y) }, textMarkup(text, definitions)) : ''))
  // Borders wait until all cells are filled, since half their width lies in the neighbouring cell,
  // whose fill would cover it.
  return [background, ...filled, ...texts, ...cells.map(cell => bordersMarkup(cell, definitions))].join('')
}

function bordersMarkup({ x, y, w, h, borders = {} }: RenderTableCell, definitions: Definitions): string {
  // In coordinates of the table: a cell at 100 with a width of 50 has its right border at 150,
  // where the left one of its neighbour lies too.
  const ends = { l: [x, y, x, y + h], r: [x + w, y, x + w, y + h], t: [x, y, x + w, y], b: [x, y + h, x + w, y + h] } as const
  return (['l', 'r', 't', 'b'] as const)
    .map(side => {
      const [x1, y1, x2, y2] = ends[side]
      const border = borders[side]
      if (!border) return ''
      const line = (attributes: Attributes): string => element('line', { x1, y1, x2, y2, ...attributes })
      // The size reaches from the corner of the table to the far corner of the cell, because the
      // line is not moved.
      const mask = gapsMask(border, { w: x + w, h: y + h }, definitions, line)
      // The size of zero makes `strokeAttributes` use the plain colour, even for a border with a
      // gradient.
      return line({ ...strokeAttributes(border, { w: 0, h: 0 }, definitions), mask })
    })
    .join('')
}
