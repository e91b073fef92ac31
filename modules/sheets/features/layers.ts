// What the features of a sheet draw on its cells.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { Grid } from '../grid/grid'
import { ConditionalLooks } from './conditional-formats/looks'
import { pivotLooks, tableLooks } from './tables/looks'

/** Answers what takes it away. */
export function addFeatureLayers(grid: Grid, editor: SheetsEditor): () => void {
  const { book } = editor
  const conditions = new ConditionalLooks(editor, () => grid.invalidate())
  return grid.add({
    looks: sheet => [
      tableLooks(book.feature(sheet, 'tables')),
      pivotLooks(book.feature(sheet, 'pivotTables').flatMap(({ record }) => record ?? [])),
      conditions.looks(sheet),
    ],
    placed: () => conditions.request(),
  })
}
