// The mark of a cell that shows the file's result, though the workbook has changed: nobody here can calculate its formula. What uses such
// a cell has it, too.

import type { SheetsEditor } from '../editor/sheets-editor'
import { cornerMark } from '../grid/corner-mark'
import type { CellLooks } from '../grid/scene'
import type { Sheet } from '../model/workbook'

const MARK_COLOR = '#8a6d1f'

export function keptResultLooks({ calculation }: SheetsEditor, sheet: Sheet): CellLooks {
  const isKept = calculation.keptIn(sheet)
  if (!isKept) return { at: () => undefined }
  return {
    at: (row, column) =>
      isKept({ row, column }) || calculation.isUnsure(sheet, { row, column })
        ? { paint: (context, box) => cornerMark(context, box, 'left', MARK_COLOR) }
        : undefined,
  }
}
