// What the toolbar shows: the format of the active cell, and what can be done with the selection.

import type { CellStyle } from '../../../main/xlsx/contract'
import { derived, type Observed } from '../../editor'
import { styleHere } from './formats'
import { contains } from '../model/selection'
import type { SheetsEditor } from '../editor/sheets-editor'

export interface FormatHere {
  style: CellStyle
  isMerged: boolean
  canUndo: boolean
  canRedo: boolean
  /** A chart or picture is selected, and no cells. */
  isDrawing: boolean
  isProtected: boolean
}

export function formatHere(editor: SheetsEditor): Observed<FormatHere> {
  return derived(editor, ({ canUndo, canRedo, drawing, selection }) => {
    const { book, sheet } = editor
    return {
      style: styleHere(editor),
      isMerged: book.feature(sheet, 'merges').some(area => contains(area, selection.active)),
      canUndo,
      canRedo,
      isDrawing: drawing !== undefined,
      isProtected: book.feature(sheet, 'isProtected'),
    }
  })
}
