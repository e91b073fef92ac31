// A new pivot table of the selected cells.

import { showMessage } from '../../../../page/ui'
import { isStructureLocked } from '../../editing/sheets'
import { selectedBlock } from '../../editing/selected-cells'
import { referenceText } from '../../formula/references'
import { freeSheetName } from '../../model/edits/sheets'
import type { Desk } from '../../view/desk'
import { pivotTexts } from './pivot-texts'
import { addPivot, inFile } from './place-pivot'
import { firstDesign, readSource } from './source'

export async function insertPivot({ editor, entry, view, t }: Desk): Promise<void> {
  if (!entry.commit()) return
  if (isStructureLocked(editor)) return showMessage(t('structureProtected'))
  const { sheet, book } = editor
  const area = await selectedBlock(editor)
  const table = await readSource(editor, sheet.id, area, t('column'))
  const design = table.rows.length > 0 ? firstDesign(table) : undefined
  if (!design) return showMessage(t('pivotNeedsCells'))
  const { workbook } = editor.snapshot
  const names = new Set(workbook.sheets.flatMap(one => book.feature(one, 'pivotTables').flatMap(({ made }) => made?.name ?? [])))
  let number = 1
  while (names.has(`${t('pivotTable')} ${number}`)) number++
  const source = { sheetId: sheet.id, reference: referenceText(area, sheet.name), fileArea: inFile(sheet, area) }
  const sheetName = freeSheetName(workbook, count => `${t('pivotTable')} ${count}`, 1)
  addPivot(editor, { design, source, table, sheetName, name: `${t('pivotTable')} ${number}` }, pivotTexts(t))
  view.change({ panel: 'format' })
}
