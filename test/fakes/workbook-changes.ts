// A workbook after each of the small changes that people make, as the program saves it.

import { readFileSync } from 'node:fs'
import { errorText } from '../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../main/xlsx/contract'
import { toggleStyle } from '../../modules/sheets/editing/formats'
import { deleteSelected, insertSelected } from '../../modules/sheets/editing/rows-columns'
import { sortArea } from '../../modules/sheets/editing/sort'
import type { SheetsEditor } from '../../modules/sheets/editor/sheets-editor'
import { editCells } from '../../modules/sheets/model/edits/cells'
import { areaOf } from '../../modules/sheets/model/selection'
import { openSheetsDesk, type SheetsDesk } from './sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from './sheets-editor'

export { openSheetsDesk }

export interface ChangedWorkbook {
  kind: 'typed' | 'bold' | 'inserted row' | 'deleted column' | 'sorted'
  sheetName: string
  /** What another program would do for the same. */
  lines?: { sheetName: string; kind: 'insert-rows' | 'remove-cols'; index: number; count: number }
  /** Missing where the program has refused. */
  bytes?: Uint8Array
  refusal?: string
}

interface Change extends Pick<ChangedWorkbook, 'kind' | 'lines'> {
  make: (editor: SheetsEditor) => Promise<void> | void
}

/** Fails when the workbook does not open. The file is called as `name`, in a folder of the desk. */
export async function* changedWorkbooks(desk: SheetsDesk, name: string, bytes: Uint8Array): AsyncGenerator<ChangedWorkbook> {
  const path = desk.file(name, bytes)
  const opened = await openSheetsEditor(desk, path)
  const changes = changesFor(opened)
  await closeTabs(desk, opened)
  for (const change of changes) {
    desk.file(name, bytes)
    yield await changed(desk, path, change)
  }
}

async function changed(desk: SheetsDesk, path: string, { kind, lines, make }: Change): Promise<ChangedWorkbook> {
  let refusal: string | undefined
  const editor = await openSheetsEditor(desk, path, message => void (refusal = message))
  const { name: sheetName } = editor.sheet
  try {
    await make(editor)
    const { workbook } = editor.snapshot
    // What no save could write is taken back.
    await editor.calculation.accepted()
    if (editor.snapshot.workbook !== workbook) return { kind, sheetName, refusal: refusal ?? 'taken back' }
    await saveSheetsEditor(editor)
    return { kind, sheetName, lines, bytes: readFileSync(path) }
  } catch (error) {
    return { kind, sheetName, refusal: errorText(error) }
  } finally {
    await closeTabs(desk, editor)
  }
}

/** Each open workbook has a thread of its own. */
async function closeTabs({ shell }: SheetsDesk, editor: SheetsEditor): Promise<void> {
  editor.close()
  for (const { id, kind } of shell.tabs()) if (kind === 'sheets') await shell.closeTab(id)
}

function changesFor(editor: SheetsEditor): Change[] {
  const { sheet, book, file } = editor
  if (file.sheet(sheet.id)?.record.hasNoCells) return []
  const { endRow, endColumn } = book.usedArea(sheet)
  const select = (one: SheetsEditor, area: CellArea): void =>
    one.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
  const [row, column] = [(endRow + 1) >> 1, (endColumn + 1) >> 1]
  const changes: Change[] = [
    {
      kind: 'typed',
      make: one => one.edit(workbook => editCells(workbook, one.sheet.id, [{ row: endRow + 3, column: 0, content: { value: 7 } }])),
    },
    {
      kind: 'bold',
      async make(one) {
        select(one, areaOf({ row: 0, column: 0 }, { row: 2, column: 2 }))
        await toggleStyle(one, 'bold')
      },
    },
    {
      kind: 'inserted row',
      lines: { sheetName: sheet.name, kind: 'insert-rows', index: row, count: 1 },
      make(one) {
        select(one, { startRow: row, endRow: row, startColumn: 0, endColumn: LAST_COLUMN })
        insertSelected(one, 'rows')
      },
    },
    {
      kind: 'deleted column',
      lines: { sheetName: sheet.name, kind: 'remove-cols', index: column, count: 1 },
      async make(one) {
        select(one, { startRow: 0, endRow: LAST_ROW, startColumn: column, endColumn: column })
        await deleteSelected(one, 'columns')
      },
    },
  ]
  // Formulas would rightly give other results, and pivot tables keep their places.
  const isSorted = !file.sheets.some(({ id, pivotTables }) => file.sheet(id)?.hasFormulas || pivotTables.length > 0)
  const rows = { startRow: 1, endRow, startColumn: 0, endColumn }
  return isSorted ? [...changes, { kind: 'sorted', make: one => sortArea(one, rows, [{ column: 0, isDescending: true }]) }] : changes
}
