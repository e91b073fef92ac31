// Calculates what-if tables: puts each input into its cell, and looks at what the formula makes of it.

import type { Calculator, CellPlace, MovedCells, Scalar } from '../../../main/xlsx/calculation'
import type { WhatIfTable } from '../sheet'

/** Each cell may take as long as the workbook. */
const MOST_CELLS = 2000

export function calculateWhatIf(calculator: Calculator, sheet: number, { area, fromAbove, fromBeside }: WhatIfTable): void {
  const { startRow, startColumn, endRow, endColumn } = area
  if ((endRow - startRow + 1) * (endColumn - startColumn + 1) > MOST_CELLS) return
  const valueAt = (row: number, column: number): Scalar => calculator.value(sheet, row, column)
  const inputs = [fromAbove, fromBeside].filter(input => input !== undefined).map((input): CellPlace => ({ sheet, ...input }))
  // A formula in the cell of an input would have to be there again afterwards.
  if (inputs.some(input => calculator.source(sheet, input.row, input.column))) return
  const before = inputs.map(({ row, column }) => valueAt(row, column))
  const put = (values: readonly Scalar[]): void => {
    for (const [at, input] of inputs.entries()) calculator.setValue(input, values[at]!)
    calculator.renew(inputs)
  }
  const results: { place: CellPlace; value: Scalar }[] = []
  try {
    for (let row = startRow; row <= endRow; row++) {
      for (let column = startColumn; column <= endColumn; column++) {
        put([...(fromAbove ? [valueAt(startRow - 1, column)] : []), ...(fromBeside ? [valueAt(row, startColumn - 1)] : [])])
        const value = valueAt(fromBeside ? startRow - 1 : row, fromAbove ? startColumn - 1 : column)
        results.push({ place: { sheet, row, column }, value: value ?? 0 })
      }
    }
  } finally {
    put(before)
  }
  for (const { place, value } of results) calculator.setValue(place, value)
  calculator.renew(results.map(({ place }) => place))
}

/** Undefined when it, or a cell that it needs, is gone. */
export function movedWhatIf({ area, fromAbove, fromBeside }: WhatIfTable, sheet: string, moved: MovedCells): WhatIfTable | undefined {
  const left = moved.area(sheet, area)
  const inputs = [fromAbove, fromBeside].map(input => {
    const [row, column] = input ? [moved.row(sheet, input.row), moved.column(sheet, input.column)] : []
    return row === undefined || column === undefined ? undefined : { row, column }
  })
  if (!left || (fromAbove && !inputs[0]) || (fromBeside && !inputs[1])) return undefined
  return { area: left, ...(inputs[0] && { fromAbove: inputs[0] }), ...(inputs[1] && { fromBeside: inputs[1] }) }
}
