// What the features of a sheet draw on its cells.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { Grid } from '../grid/grid'
import { Asked } from './asked'
import { CellButtons, type CellList } from './cell-lists/cell-buttons'
import { ConditionalLooks } from './conditional-formats/looks'
import { DrawingLayer } from './drawings/layer'
import { keptResultLooks } from './kept-results'
import { noteLooks } from './notes/looks'
import { pivotFrames } from './pivot-tables/place-pivot'
import { sparklineLooks } from './sparklines/looks'
import { pivotLooks, tableLooks } from './tables/looks'

/**
 * Puts what the features draw onto a grid and hands back the two layers that callers use, with one
 * function that takes everything off again. The looks are made per sheet; frames, buttons and
 * drawings join the grid as additions of their own.
 */
export interface FeatureLayers {
  drawings: DrawingLayer
  buttons: CellButtons
  close: () => void
}

export function addFeatureLayers(grid: Grid, editor: SheetsEditor, openList: (list: CellList) => void): FeatureLayers {
  const { book } = editor
  // Conditional formats and sparklines share this one, so a single `request()` serves both, and
  // its callback redraws the grid.
  const asked = new Asked(editor, () => grid.invalidate())
  const conditions = new ConditionalLooks(editor, asked)
  const drawings = new DrawingLayer(editor, grid)
  const buttons = new CellButtons(editor, grid, openList)
  // `grid.add` returns the function that undoes it; whatever is added outside this list would
  // outlive `close`.
  const endings = [
    grid.add({
      looks: sheet => [
        tableLooks(book, sheet),
        pivotLooks(book, sheet),
        conditions.looks(sheet),
        sparklineLooks(editor, sheet, asked),
        noteLooks(book.feature(sheet, 'notes')),
        keptResultLooks(editor, sheet),
      ],
      placed: () => asked.request(),
    }),
    grid.add({ frames: () => pivotFrames(editor) }),
    grid.add(buttons),
    grid.add(drawings),
  ]
  return { drawings, buttons, close: () => endings.forEach(end => end()) }
}
