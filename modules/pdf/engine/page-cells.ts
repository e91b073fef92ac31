// The cells of tables that a tagged document names. Where nothing is drawn between them, they may stand as near to each other as words.

import { objectBounds, readTags, type CellTag, type Pdfium } from '../../../main/pdf/pdfium'
import type { Box, Matrix } from './messages'
import { mapBox } from './places'

/** The places of their texts. */
export function readPageCells(pdfium: Pdfium, doc: number, page: number, toView: Matrix): Box[] {
  const cells = new Map<CellTag, Box>()
  for (const [object, { cell }] of readTags(pdfium, doc, page)) {
    const bounds = cell && !cell.table.holdsTables ? objectBounds(pdfium, object) : undefined
    if (!bounds) continue
    const [x0, y0, x1, y1] = cells.get(cell!) ?? [Infinity, Infinity, -Infinity, -Infinity]
    cells.set(cell!, [Math.min(x0, bounds.x0), Math.min(y0, bounds.y0), Math.max(x1, bounds.x1), Math.max(y1, bounds.y1)])
  }
  return [...cells.values()].map(box => mapBox(toView, box))
}
