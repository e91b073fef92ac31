// Copied cells in the cells of a table that is there.

import type { SlidesDesk } from '../desk/desk'
import { selectedCells } from '../text/cell-range'
import { findNode, nameOf, targetOf } from '../deck/nodes'
import { roomOps } from './merged-cells'

/** One value each, from the cell that is written in on. The table grows where it is too small. */
export async function fillCells(desk: SlidesDesk, values: readonly (readonly string[])[]): Promise<void> {
  const { editor, text } = desk
  const range = selectedCells(desk)
  const focus = text.focus ?? (range && { slideId: editor.snapshot.slideId, name: nameOf(range.table), cell: range.cells[0] })
  if (!focus?.cell) return
  const { cell, name } = focus
  const fill = editor.editShown(({ id, slide }) => {
    const found = id === focus.slideId ? findNode(slide, editor.slides.nameNow(name, id)) : undefined
    if (found?.node.type !== 'table') return []
    const ops = [
      ...roomOps(found.node, { ...cell, down: values.length, across: Math.max(...values.map(row => row.length)) }),
      { op: 'setTableCell', cells: values.flatMap((row, at) => row.map((value, col) => filled(value, cell.row + at, cell.col + col))) },
    ]
    return ops.map(op => ({ ...op, ...targetOf(id, found) }))
  })
  text.waitFor(fill)
  await fill
  await text.refresh()
}

/** In the look that the cell has. */
function filled(value: string, row: number, col: number): object {
  return { row, col, paragraphs: [{ srcPara: 0, runs: [{ text: value, srcRun: 0 }] }] }
}
