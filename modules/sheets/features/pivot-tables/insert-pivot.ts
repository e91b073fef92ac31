// A new pivot table of the selected cells.

import type { CellArea } from '../../../../main/xlsx/contract'
import { showMessage } from '../../../../page/ui'
import { isStructureLocked } from '../../editing/sheets'
import { selectedList } from '../../editing/selected-cells'
import { freeSheetName } from '../../model/edits/sheets'
import { contains, isOneCell, isSameArea } from '../../model/selection'
import type { Desk } from '../../desk/desk'
import { numberedName } from '../free-names'
import { cellsOfName } from '../../formula/defined-names'
import { pivotTexts } from './pivot-texts'
import { addPivot } from './place-pivot'
import { firstDesign, readSource, sourceOf } from './source'

export async function insertPivot({ editor, entry, view, t }: Desk): Promise<void> {
  // This comes before the sheet and the selection are read, so that both are as the commit leaves
  // them.
  if (!entry.commit()) return
  if (isStructureLocked(editor)) return showMessage(t('structureProtected'))
  const { sheet, book } = editor
  const { active, ranges } = editor.snapshot.selection
  // A table is meant when each selected range is exactly its range, or is one cell while the
  // active cell lies inside. In a table at A1:D4, B2 alone means all of it, but A1:B2 means just
  // those four cells.
  const isMeant = (range: CellArea): boolean =>
    ranges.every(selected => isSameArea(selected, range) || (isOneCell(selected) && contains(range, active)))
  // By its name, so that later rows of the table count too.
  const around = book.feature(sheet, 'tables').find(({ range }) => isMeant(range))?.name
  const named = around ? cellsOfName(book, around, sheet.id) : undefined
  const area = named?.area ?? (await selectedList(editor))
  const table = await readSource(editor, sheet.id, area, t('column'))
  // Headings without rows below them give no design, and neither may cells from which
  // `firstDesign` can make none.
  const design = table.rows.length > 0 ? firstDesign(table) : undefined
  if (!design) return showMessage(t('pivotNeedsCells'))
  const { workbook } = editor.snapshot
  // Names are gathered from all sheets, but pivot tables without `made` add none.
  const names = new Set(workbook.sheets.flatMap(one => book.feature(one, 'pivotTables').flatMap(({ made }) => made?.name ?? [])))
  // The name is passed on only if it was resolved to cells.
  const source = sourceOf(book, { sheetId: sheet.id, area }, named && around)
  const sheetName = freeSheetName(workbook, count => `${t('pivotTable')} ${count}`, 1)
  addPivot(editor, { design, source, table, sheetName, name: numberedName(t('pivotTable'), names) }, pivotTexts(t))
  // `addPivot` has already selected the first cell of the new table, so the panel opens for it.
  view.change({ panel: 'format' })
}
