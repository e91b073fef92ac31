// Sum, average and count of the selected cells. Large selections are left to the calculation.

import type { CellArea } from '../../../main/xlsx/contract'
import type { SheetsEditor } from '../editor/sheets-editor'
import { referenceText } from '../formula/references'
import { isOneCell } from '../selection/selection'

export interface Figures {
  count: number
  /** Missing without numbers. */
  sum?: number
  average?: number
  numberFormat?: string
}

const MOST_COUNTED_HERE = 20_000

/** Undefined for a single cell, and for cells that hold nothing. */
export async function figuresOf(editor: SheetsEditor): Promise<Figures | undefined> {
  const { snapshot, book, sheet } = editor
  const { ranges } = snapshot.selection
  if (ranges.length === 1 && isOneCell(ranges[0]!)) return undefined
  const used = book.usedArea(sheet)
  const areas = ranges
    .map(area => ({ ...area, endRow: Math.min(area.endRow, used.endRow), endColumn: Math.min(area.endColumn, used.endColumn) }))
    .filter(area => area.startRow <= area.endRow && area.startColumn <= area.endColumn)
  if (areas.length === 0) return undefined
  const { numberFormat } = book.cell(sheet, snapshot.selection.active).style
  const figures =
    areas.reduce((sum, area) => sum + sizeOf(area), 0) <= MOST_COUNTED_HERE ? countHere(editor, areas) : await countElsewhere(editor, areas)
  if (figures.count === 0) return undefined
  const { count, numbers, sum } = figures
  return { count, ...(numbers > 0 && { sum, average: sum / numbers }), ...(numberFormat && { numberFormat }) }
}

function countHere({ book, sheet }: SheetsEditor, areas: readonly CellArea[]): { count: number; numbers: number; sum: number } {
  const figures = { count: 0, numbers: 0, sum: 0 }
  for (const { startRow, endRow, startColumn, endColumn } of areas) {
    for (let row = startRow; row <= endRow; row++) {
      for (let column = startColumn; column <= endColumn; column++) {
        const { value } = book.cell(sheet, { row, column })
        if (value !== null && value !== '') figures.count++
        if (typeof value !== 'number') continue
        figures.numbers++
        figures.sum += value
      }
    }
  }
  // Binary fractions add up to digits that nobody has typed.
  return { ...figures, sum: Number(figures.sum.toPrecision(15)) }
}

async function countElsewhere(
  { calculation, snapshot }: SheetsEditor,
  areas: readonly CellArea[],
): Promise<{ count: number; numbers: number; sum: number }> {
  const cells = areas.map(area => referenceText(area)).join(',')
  const ask = async (name: string): Promise<number> =>
    Number(await calculation.ask({ sheetId: snapshot.sheetId, formula: `${name}(${cells})` })) || 0
  const [count, numbers, sum] = await Promise.all([ask('COUNTA'), ask('COUNT'), ask('SUM')])
  return { count, numbers, sum }
}

function sizeOf({ startRow, endRow, startColumn, endColumn }: CellArea): number {
  return (endRow - startRow + 1) * (endColumn - startColumn + 1)
}
