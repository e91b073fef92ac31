// Edits of a table that is selected. Its panel and its menu offer the same ones for rows, columns and merged cells.

import type { EditOp } from '../../../main/hosts/slides/channels'
import type { TableNode } from '../../../main/slides/render/channels'
import { nameOf, targetOf } from '../deck/nodes'
import { changeSelected, deleteSelected } from '../deck/selected'
import type { SlidesDesk } from '../desk/desk'
import type { SlidesKey } from '../strings'
import { selectedCells } from '../text/cell-range'
import type { Cell } from '../text/text-editing'
import { mergeOps, structureOps, type StructureEdit } from './merged-cells'

/** The cell that is written in stays open, if it is still there. */
export async function editTable(desk: SlidesDesk, ...ops: EditOp[]): Promise<void> {
  await changeTable(desk, [() => ops])
}

/**
 * Each function hears how the table is by then. All are one step to undo. `newCell` is where somebody who writes goes on: what he types
 * meanwhile waits for it.
 */
function changeTable(desk: SlidesDesk, changes: readonly ((table: TableNode) => EditOp[])[], newCell?: Partial<Cell>): Promise<void> {
  const { editor, text, canvas } = desk
  const { shown, selection } = editor
  const [table] = selection
  return editor.bring(async () => {
    await text.settle()
    // Whoever asks for a row in the menu of a cell writes there, too.
    const written = text.text?.cell ?? (newCell && selectedCells(desk)?.cells[0])
    const cell = written && { ...written, ...newCell }
    text.close()
    if (newCell) canvas.change({ cells: undefined })
    const step = editor.newStep()
    for (const change of changes) {
      await changeSelected(
        editor,
        (found, { id }) => (found.node.type === 'table' ? change(found.node).map(op => ({ ...op, ...targetOf(id, found) })) : []),
        step,
        { shown, selection },
      )
    }
    const [found] = editor.selection
    // Whoever has gone on by now writes elsewhere.
    if (text.focus || editor.snapshot.slideId !== shown?.id) return
    if (!cell || found?.node.type !== 'table' || !table || editor.slides.nameNow(nameOf(table.node)) !== nameOf(found.node)) return
    const { cells } = found.node
    const next = cells.find(({ row, col }) => row === cell.row && col === cell.col) ?? cells.findLast(({ row }) => row <= cell.row)
    if (next) await text.open(nameOf(found.node), { row: next.row, col: next.col })
  })
}

export interface Lines {
  first: number
  last: number
}

interface LinesInUse {
  rows: Lines
  columns: Lines
  /** When there is only one. */
  cell?: Cell
}

/** The rows and columns in which somebody writes or has selected cells; else the last ones. */
export function linesInUse(desk: SlidesDesk, { gridX, gridY }: TableNode): LinesInUse {
  const written = desk.text.focus?.cell
  const selected = written ? [written] : (selectedCells(desk)?.cells ?? [])
  const cells = selected.length > 0 ? selected : [{ row: gridY.length - 2, col: gridX.length - 2 }]
  const linesOf = (numbers: number[]): Lines => ({ first: Math.min(...numbers), last: Math.max(...numbers) })
  return {
    rows: linesOf(cells.map(({ row }) => row)),
    columns: linesOf(cells.map(({ col }) => col)),
    ...(selected.length === 1 && { cell: selected[0] }),
  }
}

export interface GridCommand {
  text: SlidesKey
  run: () => void
  isUsable?: boolean
}

export function gridCommands(desk: SlidesDesk, table: TableNode): Record<'insert' | 'delete' | 'merge', GridCommand[]> {
  const { rows, columns, cell } = linesInUse(desk, table)
  const last = { row: table.gridY.length - 2, col: table.gridX.length - 2 }
  const here = cell && table.cells.find(({ row, col }) => row === cell.row && col === cell.col)
  const insert = (kind: 'insert-row' | 'insert-col', index: number, before: boolean) => () => {
    const at = before ? index : index + 1
    void changeTable(desk, [now => structureOps(now, { kind, index, before })], kind === 'insert-row' ? { row: at } : { col: at })
  }
  /** From the last one on, so that the others keep their numbers. */
  const remove =
    (kind: StructureEdit['kind'], { first, last: end }: Lines) =>
    () =>
      void changeTable(
        desk,
        Array.from({ length: end - first + 1 }, (_, at) => (now: TableNode) => structureOps(now, { kind, index: end - at })),
      )
  const merge = (kind: string) => () => void editTable(desk, { op: 'tableMerge', kind, row: cell?.row, col: cell?.col })
  const selected = cell ? [] : (selectedCells(desk)?.cells ?? [])
  const merged = selected.filter(({ gridSpan, rowSpan }) => (gridSpan ?? rowSpan) !== undefined)
  return {
    insert: [
      { text: 'rowAbove', run: insert('insert-row', rows.first, true) },
      { text: 'rowBelow', run: insert('insert-row', rows.last, false) },
      { text: 'columnBefore', run: insert('insert-col', columns.first, true) },
      { text: 'columnBehind', run: insert('insert-col', columns.last, false) },
    ],
    delete: [
      { text: 'deleteRow', run: remove('delete-row', rows), isUsable: rows.last - rows.first < last.row },
      { text: 'deleteColumn', run: remove('delete-col', columns), isUsable: columns.last - columns.first < last.col },
      {
        text: 'deleteTable',
        run() {
          desk.text.close()
          void deleteSelected(desk.editor)
        },
      },
    ],
    merge:
      selected.length > 0
        ? [
            { text: 'mergeCells', run: () => void editTable(desk, ...mergeOps(table, selected)) },
            {
              text: 'splitCell',
              run: () => void editTable(desk, ...merged.map(({ row, col }) => ({ op: 'tableMerge', kind: 'split', row, col }))),
              isUsable: merged.length > 0,
            },
          ]
        : [
            { text: 'mergeRight', run: merge('merge-right'), isUsable: cell !== undefined && cell.col < last.col },
            { text: 'mergeDown', run: merge('merge-down'), isUsable: cell !== undefined && cell.row < last.row },
            { text: 'splitCell', run: merge('split'), isUsable: (here?.gridSpan ?? here?.rowSpan) !== undefined },
          ],
  }
}
