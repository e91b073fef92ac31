// What charts show: what their cells hold. Until these have been read they show what the file remembers, which may be older.

import type { ChartInfo } from '../../../../main/xlsx/contract'
import { readChartNow } from '../../editing/charted-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Drawing } from '../../model/features/drawings'
import type { Workbook } from '../../model/workbook'

export class ChartData {
  readonly #editor: SheetsEditor
  readonly #arrived: () => void
  /**
   * By the id of the drawing: `source` is the chart as the workbook has it, `chart` what is shown
   * for it.
   */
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
    // After an edit elsewhere the numbers last read stay until new ones arrive, instead of those
    // of the file.
    const shown = known?.source === chart ? known.chart : chart
    // Set before reading starts, so that painting again meanwhile starts no second reading.
    this.#charts.set(id, { workbook, chart: shown, source: chart })
    this.#reading++
    void readChartNow(this.#editor, chart).then(read => {
      this.#reading--
      const now = this.#charts.get(id)
      // A newer call has replaced the entry, and this answer is too old to show.
      if (now?.workbook !== workbook || now.source !== chart) return
      now.chart = read
      this.#arrived()
    })
    return shown
  }
}
