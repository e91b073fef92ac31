// What charts show once the cells that they read have changed. Until then they show what the file remembers.

import type { ChartInfo } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import type { Cell } from '../../book/book'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { namedCells } from '../../formula/references'
import type { Workbook } from '../../model/workbook'
import type { Drawing } from './state'

const MOST_CELLS = 20_000

export class ChartData {
  readonly #editor: SheetsEditor
  readonly #opened: Workbook
  readonly #arrived: () => void
  readonly #charts = new Map<string, { workbook: Workbook; chart: ChartInfo; source: ChartInfo }>()

  constructor(editor: SheetsEditor, arrived: () => void) {
    this.#editor = editor
    this.#opened = editor.snapshot.workbook
    this.#arrived = arrived
  }

  of({ id, chart }: Drawing & { chart: ChartInfo }): ChartInfo {
    const { workbook } = this.#editor.snapshot
    const known = this.#charts.get(id)
    if (workbook === this.#opened && !known) return chart
    if (known?.workbook === workbook && known.source === chart) return known.chart
    const shown = known?.source === chart ? known.chart : chart
    this.#charts.set(id, { workbook, chart: shown, source: chart })
    void this.#read(chart).then(read => {
      const now = this.#charts.get(id)
      if (now?.workbook !== workbook || now.source !== chart) return
      now.chart = read
      this.#arrived()
    })
    return shown
  }

  async #read(chart: ChartInfo): Promise<ChartInfo> {
    const series = await Promise.all(
      chart.series.map(async one => {
        const [values, categories, name] = await Promise.all([
          this.#cells(one.valuesRef),
          this.#cells(one.categoriesRef),
          this.#cells(one.nameRef),
        ])
        return {
          ...one,
          ...(values && { values: values.map(({ value }) => (typeof value === 'number' ? value : 0)) }),
          ...(categories && { categories: categories.map(cell => this.#text(cell)) }),
          ...(name?.[0] && { name: this.#text(name[0]) }),
        }
      }),
    )
    return { ...chart, series }
  }

  /** Undefined for anything but cells of this workbook. */
  async #cells(reference: string | undefined): Promise<Cell[] | undefined> {
    const { book, calculation, sheet: shown } = this.#editor
    const named = reference === undefined ? [] : namedCells(`=${reference}`)
    if (named.length === 0) return undefined
    const cells: Cell[] = []
    for (const { sheetName, area } of named) {
      const sheet =
        sheetName === undefined ? shown : book.workbook.sheets.find(({ name }) => name.toLowerCase() === sheetName.toLowerCase())
      const count = (area.endRow - area.startRow + 1) * (area.endColumn - area.startColumn + 1)
      if (!sheet || count > MOST_CELLS) return undefined
      await calculation.settle([{ sheetId: sheet.id, area }])
      const start = cells.length
      const width = area.endColumn - area.startColumn + 1
      for (let at = 0; at < count; at++)
        cells.push({ value: null, style: book.cell(sheet, { row: area.startRow, column: area.startColumn }).style })
      for await (const { row, cells: ofRow } of readRows(book, sheet, area)) {
        for (const { column, cell } of ofRow) cells[start + (row - area.startRow) * width + column - area.startColumn] = cell
      }
    }
    return cells
  }

  #text({ value, style }: Cell): string {
    return formatValue(value, style.numberFormat, this.#editor.format).trim()
  }
}
