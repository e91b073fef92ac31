// The cells that a command on the selection changes. Of whole rows and columns, and of areas beyond any screen, only those that exist.

import type { CellArea } from '../../../main/xlsx/contract'
import { readRows } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Place } from '../model/steps'
import { filledCells } from '../book/filled-cells'
import { dataBlock } from '../selection/moves'
import { isOneCell, isWholeColumns, isWholeRows, lastRange, withMergedCells } from '../selection/selection'

const MOST_LISTED = 200_000

export async function cellsIn(editor: SheetsEditor, areas: readonly CellArea[]): Promise<Place[]> {
  const { book, sheet } = editor
  const places: Place[] = []
  const seen = new Set<string>()
  const add = (place: Place): void => {
    const key = `${place.row},${place.column}`
    if (areas.length > 1 && seen.has(key)) return
    if (areas.length > 1) seen.add(key)
    places.push(place)
  }
  for (const area of areas) {
    if (isListed(area)) {
      for (let row = area.startRow; row <= area.endRow; row++) {
        for (let column = area.startColumn; column <= area.endColumn; column++) add({ row, column })
      }
    } else for await (const { row, cells } of readRows(book, sheet, area)) for (const { column } of cells) add({ row, column })
  }
  return places
}

/** Whether every cell of the area is meant, empty ones too. */
export function isListed(area: CellArea): boolean {
  const count = (area.endRow - area.startRow + 1) * (area.endColumn - area.startColumn + 1)
  return !isWholeRows(area) && !isWholeColumns(area) && count <= MOST_LISTED
}

/** One cell stands for all that touch each other around it. Empty rows at the end do not count. */
export async function selectedBlock({ book, sheet, snapshot }: SheetsEditor): Promise<CellArea> {
  const selected = lastRange(snapshot.selection)
  const used = book.usedArea(sheet)
  if (isOneCell(selected)) return dataBlock(snapshot.selection.active, used, filledCells(book, sheet))
  const { startRow, startColumn, endRow, endColumn } = selected
  return {
    ...selected,
    endRow: Math.max(startRow, Math.min(endRow, used.endRow)),
    endColumn: Math.max(startColumn, Math.min(endColumn, used.endColumn)),
  }
}

export function selectedAreas({ book, sheet, snapshot }: SheetsEditor): CellArea[] {
  const merged = book.feature(sheet, 'merges')
  return snapshot.selection.ranges.map(range => withMergedCells(range, merged))
}
