// A new chart of the selected cells: which of them are names, which categories, and which values.

import { CHARTS, isEditable, isRound, type ChartType } from '../../../../../main/charts/kinds'
import type { CellArea, CellScalar, ChartInfo, ChartSeries } from '../../../../../main/xlsx/contract'
import { formatValue } from '../../../../../main/xlsx/number-format'
import { parseA1Area } from '../../../../../main/xlsx/package'
import { readRows } from '../../../book/read-cells'
import type { Cell } from '../../../book/book'
import { isDateFormat } from '../../../book/styles'
import { selectedList } from '../../../editing/selected-cells'
import type { SheetsEditor } from '../../../editor/sheets-editor'
import { isOneCell } from '../../../model/selection'
import { pivotAt } from '../../pivot-tables/place-pivot'
import { fixedReference } from '../../../formula/cell-ranges'
import { positionOf } from '../../../editing/charted-cells'
import { withKind } from '../../../model/features/charts/chart-kind'

const MOST_SERIES = 24

/** One row or column of the selected cells. */
interface Line {
  area: CellArea
  cells: (Cell | undefined)[]
}

/** Undefined where there are no numbers. `word` is for series without a name. */
export async function chartOfCells(editor: SheetsEditor, kind: ChartType, word: string): Promise<ChartInfo | undefined> {
  const lines = await linesToShow(editor)
  const hasNumbers = ({ cells }: Line, from: number): boolean => cells.slice(from).some(cell => typeof cell?.value === 'number')
  const numbers = lines.filter(line => hasNumbers(line, 0))
  const hasPlaces = CHARTS[kind].standsOn === 'numbers'
  // Beside amounts, dates are what they belong to, and so are years that stand before them.
  const years = !hasPlaces && lines[0] && hasYears(lines[0]) ? lines[0] : undefined
  const amounts = numbers.filter(line => line !== years && (!isDateLine(line) || isNamedByDate(line)))
  const numeric = amounts.length > 0 ? amounts : numbers
  if (numeric.length === 0) return undefined
  const categories = lines.find(line => !numeric.includes(line) && line.cells.some(cell => cell && cell.value !== null))
  const isNamed = (line: Line): boolean => typeof (line.cells[0]?.value ?? '') === 'string' || isNamedByDate(line)
  const unnamed = numeric.filter(line => !isNamed(line))
  const isTold = unnamed.length < numeric.length || (categories !== undefined && !categories.cells[0]?.value)
  const hasNames = numeric[0]!.cells.length > 1 && (unnamed.length === 0 || areNamedByYear(unnamed, isTold))
  const start = hasNames ? 1 : 0
  const isScatter = hasPlaces && numeric.length > 1
  const [x, others] = isScatter ? [numeric[0], numeric.slice(1)] : [categories, numeric]
  const shown = isRound(kind) ? others.slice(0, 1) : others.slice(0, MOST_SERIES)
  const series = shown.map((line, at): ChartSeries => {
    const name = hasNames ? textOf(editor, line.cells[0]) : ''
    return {
      name: name || `${word} ${at + 1}`,
      ...(name && { nameRef: referenceOf(editor, line, 0, 0) }),
      values: line.cells.slice(start).map(cell => numberOf(cell?.value)),
      valuesRef: referenceOf(editor, line, start),
      ...formatOf(line, start),
      categories: x ? x.cells.slice(start).map(isScatter ? positionOf : cell => textOf(editor, cell)) : [],
      ...(x && { categoriesRef: referenceOf(editor, x, start) }),
      ...(isScatter && { hasPlaces: true }),
    }
  })
  // What several are called, the legend tells: a title would keep their names when those in the cells change.
  const [only] = series.length === 1 ? series : []
  const chart: ChartInfo = {
    type: kind,
    title: only?.name ?? '',
    ...(only?.nameRef && { titleRef: only.nameRef }),
    series,
    legend: series.length > 1 || isRound(kind) ? 'bottom' : 'none',
    gridlines: true,
  }
  return isEditable(kind) ? withKind(chart, kind) : chart
}

/** Several selected ranges count as one when they lie beside each other; the longer side tells where series run. */
async function linesToShow(editor: SheetsEditor): Promise<Line[]> {
  const { ranges } = editor.snapshot.selection
  const areas = ranges.length > 1 ? ranges : [pivotHere(editor) ?? (await selectedList(editor))]
  const { startRow, endRow } = areas[0]!
  const areBeside = areas.every(area => area.startRow === startRow && area.endRow === endRow)
  const columns: Line[][] = []
  for (const area of areas) columns.push(await columnsOf(editor, area))
  const all = columns.flat()
  // Amounts beside dates are of one kind in each column, however few rows there are.
  const runDown = areas.length > 1 ? areBeside : endRow - startRow + 1 >= all.length || (all.some(hasDates) && all.some(hasAmounts))
  return runDown ? all : areas.flatMap((area, at) => rowsOf(area, columns[at]!))
}

/** The cells of the pivot table around a single selected cell: beside its grand totals all else would look small. */
function pivotHere(editor: SheetsEditor): CellArea | undefined {
  const { active, ranges } = editor.snapshot.selection
  const { record } = (isOneCell(ranges[0]!) && pivotAt(editor, active)) || {}
  const area = record && parseA1Area(record.outputRef)
  if (!area) return undefined
  const { firstDataRow = 1, rowGrandTotals = true } = record
  const hasColumnFields = firstDataRow > 1
  return {
    ...area,
    startRow: area.startRow + firstDataRow - 1,
    endRow: area.endRow - (rowGrandTotals ? 1 : 0),
    endColumn: area.endColumn - (hasColumnFields ? 1 : 0),
  }
}

async function columnsOf(editor: SheetsEditor, area: CellArea): Promise<Line[]> {
  const { startRow, endRow, startColumn, endColumn } = area
  const lines = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => ({
    area: { ...area, startColumn: startColumn + at, endColumn: startColumn + at },
    cells: Array<Cell | undefined>(endRow - startRow + 1).fill(undefined),
  }))
  for await (const { row, cells } of readRows(editor, editor.sheet, area)) {
    for (const { column, cell } of cells) lines[column - startColumn]!.cells[row - startRow] = cell
  }
  return lines
}

function rowsOf(area: CellArea, columns: readonly Line[]): Line[] {
  return columns[0]!.cells.map((_, at) => ({
    area: { ...area, startRow: area.startRow + at, endRow: area.startRow + at },
    cells: columns.map(({ cells }) => cells[at]),
  }))
}

/** Amounts of a month below it, say. */
function isNamedByDate(line: Line): boolean {
  return isDateLine({ ...line, cells: line.cells.slice(0, 1) }) && hasAmounts(line)
}

/** Amounts of a year below it. An amount may look like a year, too: unless something else tells of names, there have to be several. */
function areNamedByYear(lines: readonly Line[], isTold: boolean): boolean {
  const [first, ...others] = lines[0]!.cells.map((_, at) => ({ area: lines[0]!.area, cells: lines.map(({ cells }) => cells[at]) }))
  const isYear = (cell: Cell | undefined): boolean => /^(?:19|20)\d\d$/.test(String(cell?.value))
  const areYears = hasYears(first!) || (isTold && first!.cells.every(isYear))
  return areYears && others.some(({ cells }) => cells.some(cell => typeof cell?.value === 'number' && !isYear(cell)))
}

/** Below a heading, which may be a date itself. */
function hasDates({ area, cells }: Line): boolean {
  return isDateLine({ area, cells: cells.slice(1) })
}

function hasAmounts(line: Line): boolean {
  return line.cells.slice(1).some(cell => typeof cell?.value === 'number') && !hasDates(line)
}

/** One after the other. */
function hasYears({ cells }: Line): boolean {
  const numbers = cells.flatMap(cell => (typeof cell?.value === 'number' ? cell.value : []))
  const [first = 0] = numbers
  return numbers.length > 1 && first >= 1900 && first < 2100 && numbers.every((year, at) => year === first + at)
}

function isDateLine({ cells }: Line): boolean {
  return isDateFormat(cells.find(cell => typeof cell?.value === 'number')?.style.numberFormat)
}

function referenceOf({ book, snapshot }: SheetsEditor, { area, cells }: Line, start: number, end = cells.length - 1): string {
  const isColumn = area.startColumn === area.endColumn
  const rest = isColumn
    ? { ...area, startRow: area.startRow + start, endRow: area.startRow + end }
    : { ...area, startColumn: area.startColumn + start, endColumn: area.startColumn + end }
  return fixedReference(book, { sheetId: snapshot.sheetId, area: rest })
}

function formatOf({ cells }: Line, start: number): Pick<ChartSeries, 'numberFormat'> {
  const numberFormat = cells.slice(start).find(cell => typeof cell?.value === 'number')?.style.numberFormat
  return numberFormat ? { numberFormat } : {}
}

function textOf({ format }: SheetsEditor, cell: Cell | undefined): string {
  return cell ? formatValue(cell.value, cell.style.numberFormat, format).trim() : ''
}

function numberOf(value: CellScalar | undefined): number {
  return typeof value === 'number' ? value : 0
}
