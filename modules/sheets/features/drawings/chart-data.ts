// What charts show: what their cells hold. Until these have been read they show what the file remembers, which may be older: a save changes
// the cells alone.

import type { ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import type { Cell } from '../../book/book'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { findCells } from '../../formula/found-cells'
import { sheetLines } from '../../grid/sheet-lines'
import type { Workbook } from '../../model/workbook'
import { cellCount } from '../../model/selection'
import type { Drawing } from '../../model/features/drawings'

const MOST_CELLS = 20_000
/** Only what is hidden matters here. */
const ANY_WIDTH = { digitPx: 7 }

export class ChartData {
  readonly #editor: SheetsEditor
  readonly #arrived: () => void
  readonly #charts = new Map<string, { workbook: Workbook; chart: ChartInfo; source: ChartInfo }>()
  #reading = 0

  constructor(editor: SheetsEditor, arrived: () => void) {
    this.#editor = editor
    this.#arrived = arrived
  }

  get isReading(): boolean {
    return this.#reading > 0
  }

  of({ id, chart }: Drawing & { chart: ChartInfo }): ChartInfo {
    const { workbook } = this.#editor.snapshot
    const known = this.#charts.get(id)
    if (known?.workbook === workbook && known.source === chart) return known.chart
    const shown = known?.source === chart ? known.chart : chart
    this.#charts.set(id, { workbook, chart: shown, source: chart })
    this.#reading++
    void readChartNow(this.#editor, chart).then(read => {
      this.#reading--
      const now = this.#charts.get(id)
      if (now?.workbook !== workbook || now.source !== chart) return
      now.chart = read
      this.#arrived()
    })
    return shown
  }
}

/** With what its cells hold. */
export async function readChartNow(editor: SheetsEditor, chart: ChartInfo): Promise<ChartInfo> {
  const title = await readReference(editor, chart.titleRef, true)
  const series = await Promise.all(
    chart.series.map(async one => {
      const name = await readReference(editor, one.nameRef, true)
      return {
        ...one,
        ...(await readSeriesData(editor, one, chart)),
        ...(name?.[0] && { name: textOf(editor, name[0]) }),
      }
    }),
  )
  return { ...chart, ...(title?.[0] && { title: textOf(editor, title[0]) }), series }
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
