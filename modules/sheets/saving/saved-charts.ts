// Charts on their way into the file: with what their cells hold now, for programs that show what a chart remembers.

import { readChartNow, readText } from '../editing/charted-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Drawing } from '../model/features/drawings'
import type { Workbook } from '../model/workbook'

/** Whoever saves does not wait longer for them. */
const PATIENCE_MS = 5_000

/** The file's own charts stay as they are, but for titles: these no program reads from their cells again. */
export async function withChartsNow(editor: SheetsEditor, workbook: Workbook): Promise<Workbook> {
  const sheets = Promise.all(
    workbook.sheets.map(async sheet => {
      const old = editor.book.feature(sheet, 'drawings')
      const drawings = await Promise.all(old.map(drawing => withChartNow(editor, drawing)))
      return drawings.some((drawing, at) => drawing !== old[at]) ? { ...sheet, features: { ...sheet.features, drawings } } : sheet
    }),
  )
  const late = new Promise<undefined>(resolve => setTimeout(() => resolve(undefined), PATIENCE_MS))
  const drawn = await Promise.race([sheets, late])
  return drawn ? { ...workbook, sheets: drawn } : workbook
}

async function withChartNow(editor: SheetsEditor, drawing: Drawing): Promise<Drawing> {
  const { chart, added } = drawing
  if (!chart) return drawing
  if (added) return 'chartColors' in added ? { ...drawing, chart: await readChartNow(editor, chart) } : drawing
  const title = await readText(editor, chart.titleRef)
  return title && title !== chart.title ? { ...drawing, chart: { ...chart, title } } : drawing
}
