// References of a chart to one row or one column of cells, which is what series are made of.

import { columnLetters } from './chart-markup'

export interface CellRun {
  /** As written, with its "!"; may be empty. */
  sheet: string
  /** Counted from 0. */
  row: number
  column: number
  count: number
  runsDown: boolean
}

const REFERENCE = /^((?:'[^']*(?:''[^']*)*'|[^'!(),\s]+)!)?\$?([A-Z]{1,3})\$?(\d{1,7})(?::\$?([A-Z]{1,3})\$?(\d{1,7}))?$/

/** Nothing for several ranges, names, and areas that are more than a row or a column. */
export function readCellRun(reference: string): CellRun | undefined {
  const [, sheet = '', startLetters, startRow, endLetters = startLetters, endRow = startRow] = REFERENCE.exec(reference.trim()) ?? []
  if (startLetters === undefined) return undefined
  const [column, lastColumn] = [startLetters, endLetters!].map(columnOf) as [number, number]
  const [row, lastRow] = [Number(startRow) - 1, Number(endRow) - 1]
  if ((column !== lastColumn && row !== lastRow) || lastColumn < column || lastRow < row) return undefined
  return { sheet, row, column, count: lastRow - row + lastColumn - column + 1, runsDown: column === lastColumn }
}

export function writeCellRun({ sheet, row, column, count, runsDown }: CellRun): string {
  const [lastRow, lastColumn] = runsDown ? [row + count - 1, column] : [row, column + count - 1]
  const start = `$${columnLetters(column)}$${row + 1}`
  return sheet + (count > 1 ? `${start}:$${columnLetters(lastColumn)}$${lastRow + 1}` : start)
}

/** The letters as digits with 26 values, of which none is 0. */
function columnOf(letters: string): number {
  return Array.from(letters).reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0) - 1
}
