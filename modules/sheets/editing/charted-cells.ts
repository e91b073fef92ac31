// What the cells hold that a chart names.

import type { ChartInfo, ChartSeries } from '../../../main/xlsx/contract'
import { formatValue } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { findCells } from '../formula/found-cells'
import { sheetLines } from '../grid/sheet-lines'
import { cellCount } from '../model/selection'

const MOST_CELLS = 20_000
/** Only what is hidden matters here. */
const ANY_WIDTH = { digitPx: 7 }

/** With what its cells hold. */
export async function readChartNow(editor: SheetsEditor, chart: ChartInfo): Promise<ChartInfo> {
  const named = await readNamesNow(editor, chart)
  const series = await Promise.all(named.series.map(async one => ({ ...one, ...(await readSeriesData(editor, one, chart)) })))
  return { ...named, series }
}

/** With what the cells hold that name it and its series. */
export async function readNamesNow(editor: SheetsEditor, chart: ChartInfo): Promise<ChartInfo> {
  const [title, ...names] = await Promise.all(
    [chart.titleRef, ...chart.series.map(({ nameRef }) => nameRef)].map(one => readText(editor, one)),
  )
  return {
    ...chart,
    title: title ?? chart.title,
    series: chart.series.map((one, at) => (names[at] === undefined ? one : { ...one, name: names[at] })),
  }
}

/** What a name or a title has from its cell. */
export async function readText(editor: SheetsEditor, reference: string | undefined): Promise<string | undefined> {
  const cells = await readReference(editor, reference, true)
  return cells?.[0] && textOf(editor, cells[0])
}

/** What the named cells hold, as that chart shows it. Nothing for anything but cells of this workbook. */
export async function readSeriesData(
  editor: SheetsEditor,
  { valuesRef, categoriesRef, hasPlaces }: Pick<ChartSeries, 'valuesRef' | 'categoriesRef' | 'hasPlaces'>,
  { showsHidden = false }: Pick<ChartInfo, 'showsHidden'>,
): Promise<Partial<Pick<ChartSeries, 'values' | 'categories' | 'numberFormat'>>> {
  const [values, categories] = await Promise.all([valuesRef, categoriesRef].map(reference => readReference(editor, reference, showsHidden)))
  const numberFormat = values?.find(({ value }) => typeof value === 'number')?.style.numberFormat
  return {
    ...(numberFormat && { numberFormat }),
    ...(values && { values: values.map(({ value }) => (typeof value === 'number' ? value : value === null ? null : 0)) }),
    ...(categories && { categories: categories.map(hasPlaces ? positionOf : cell => textOf(editor, cell)) }),
  }
}

/** Where a point stands, in digits that do not depend on the format of its cell or the user's language. */
export function positionOf(cell: Cell | undefined): string {
  return String(cell?.value ?? '')
}

async function readReference(editor: SheetsEditor, reference: string | undefined, showsHidden: boolean): Promise<Cell[] | undefined> {
  const { book, sheet: shown } = editor
  const ranges = reference === undefined ? undefined : await findCells(editor, shown.id, reference)
  if (!ranges) return undefined
  const cells: Cell[] = []
  for (const { sheetId, area } of ranges) {
    const count = cellCount(area)
    if (count > MOST_CELLS) return undefined
    const sheet = book.sheet(sheetId)
    const found: Cell[] = []
    const width = area.endColumn - area.startColumn + 1
    const { style } = book.cell(sheet, { row: area.startRow, column: area.startColumn })
    for (let at = 0; at < count; at++) found.push({ value: null, style })
    for await (const { row, cells: ofRow } of readRows(editor, sheet, area)) {
      for (const { column, cell } of ofRow) found[(row - area.startRow) * width + column - area.startColumn] = cell
    }
    if (showsHidden) {
      cells.push(...found)
      continue
    }
    const { rows, columns } = sheetLines(book, sheet, ANY_WIDTH)
    const isShown = (at: number): boolean =>
      rows.sizeOf(area.startRow + Math.floor(at / width)) > 0 && columns.sizeOf(area.startColumn + (at % width)) > 0
    cells.push(...found.filter((_, at) => isShown(at)))
  }
  return cells
}

function textOf({ format }: SheetsEditor, { value, style }: Cell): string {
  return formatValue(value, style.numberFormat, format).trim()
}
