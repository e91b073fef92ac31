// The cells that a pivot table is made of: a header, and a row for each thing that is counted.

import type { CellArea, CellScalar } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Measure, PivotDesign } from './design'

export interface SourceTable {
  fieldNames: readonly string[]
  rows: readonly (readonly CellScalar[])[]
  /** Of the first filled cell below each header. */
  numberFormats: readonly (string | undefined)[]
}

const LONGEST_NAME = 255

/** `word` names columns without a header. */
export async function readSource(editor: SheetsEditor, sheetId: string, area: CellArea, word: string): Promise<SourceTable> {
  const { book, calculation, format } = editor
  const sheet = book.sheet(sheetId)
  const width = area.endColumn - area.startColumn + 1
  const headers = Array<string>(width).fill('')
  const numberFormats = Array<string | undefined>(width).fill(undefined)
  const rows: CellScalar[][] = []
  const used = { ...area, endRow: Math.min(area.endRow, book.usedArea(sheet).endRow) }
  await calculation.settle([{ sheetId, area: used }])
  for await (const { row, cells } of readRows(book, sheet, used)) {
    if (row === area.startRow) {
      for (const { column, cell } of cells)
        headers[column - area.startColumn] = formatValue(cell.value, cell.style.numberFormat, format).trim()
      continue
    }
    const values = Array<CellScalar>(width).fill(null)
    for (const { column, cell } of cells) {
      const at = column - area.startColumn
      values[at] = cell.value
      if (cell.value !== null) numberFormats[at] ??= cell.style.numberFormat ?? 'General'
    }
    if (values.some(value => value !== null)) rows.push(values)
  }
  return { fieldNames: differentNames(headers, word), rows, numberFormats }
}

export function isDateFormat(code: string | undefined): boolean {
  return code !== undefined && /[dy]|m{3}/i.test(code.replaceAll(/"[^"]*"|\\.|\[[^\]]*\]|General/gi, ''))
}

/** Something to begin with: the sum of the last numbers, by the texts that differ least. */
export function firstDesign({ fieldNames, rows, numberFormats }: SourceTable): PivotDesign | undefined {
  const kinds = fieldNames.map((_, field) => {
    const values = new Set(rows.map(row => row[field]))
    const isNumeric = [...values].every(value => typeof value === 'number' || value === null) && !isDateFormat(numberFormats[field])
    return { field, isNumeric, count: values.size }
  })
  const amounts = kinds.findLast(({ isNumeric }) => isNumeric)
  const [group] = kinds.filter(kind => kind !== amounts && !kind.isNumeric && kind.count > 1).toSorted((a, b) => a.count - b.count)
  const row = group ?? kinds.find(kind => kind !== amounts)
  if (!row) return undefined
  return {
    fieldNames,
    rows: [{ field: row.field }],
    columns: [],
    pages: [],
    values: [measureOf(amounts?.field ?? row.field, amounts !== undefined)],
  }
}

export function measureOf(fieldIndex: number, isNumeric: boolean): Measure {
  return { fieldIndex, agg: isNumeric ? 'sum' : 'count' }
}

function differentNames(headers: readonly string[], word: string): string[] {
  const taken = new Set<string>()
  return headers.map((header, at) => {
    const base = (header || `${word} ${at + 1}`).slice(0, LONGEST_NAME - 4)
    let name = base
    for (let number = 2; taken.has(name.toLowerCase()); number++) name = `${base} ${number}`
    taken.add(name.toLowerCase())
    return name
  })
}
