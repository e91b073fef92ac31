// The workbook inside a changed chart. Other programs edit the data there, and would bring the old ones back.

import type { ReadonlyBytes } from '../../../common'
import { ZipArchive } from '../../files/zip'
import { ElementFinder, firstTagAttr, setAttrs } from '../../office-graphics/markup'
import { PackageEditor, applyPlan, archiveSource } from '../../office-graphics/package'
import { applySplices } from '../../office-graphics/xml'
import {
  WORKBOOK_PATH,
  cellTextInAttribute,
  parseA1Area,
  parseSheetElements,
  readStoredCells,
  resolveWorksheetPath,
  writeCellValues,
} from '../../xlsx/package'
import { readChartCells, type ChartCell } from '../edit'
import { numberOf } from '../parts'

interface CellValue {
  row: number
  column: number
  value: string | number | null
}

/**
 * The cells that the chart names get what it shows, where it showed something else `before`; formulas stay, and so does everything
 * else.
 */
export async function followChart(workbook: ReadonlyBytes, chartXml: string, before = ''): Promise<ReadonlyBytes> {
  const known = new Set(readChartCells(before).map(cellKey))
  const named = readChartCells(chartXml).filter(cell => !known.has(cellKey(cell)))
  if (named.length === 0) return workbook
  const archive = ZipArchive.open(workbook)
  // Those in the binary format are no XML.
  if (!archive.has(WORKBOOK_PATH)) return workbook
  const editor = new PackageEditor(archiveSource(archive), 'workbook')
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH))
  for (const { name } of sheets) {
    const cells = named.filter(({ sheet }) => sheet === name)
    if (cells.length === 0) continue
    const path = await resolveWorksheetPath(editor, name)
    const changed = await changedCells(editor, path, cells)
    if (changed.length === 0) continue
    await editor.change(path, xml => writeCellValues(xml, changed))
    await renameColumns(editor, path, changed)
  }
  const plan = editor.toPlan()
  if (plan.touchedEntries.length === 0) return workbook
  applyPlan(archive, plan)
  return archive.write()
}

function cellKey({ sheet, row, column, text }: ChartCell): string {
  return JSON.stringify([sheet, row, column, text])
}

async function changedCells(editor: PackageEditor, path: string, cells: readonly ChartCell[]): Promise<CellValue[]> {
  const rows = cells.map(({ row }) => row)
  const columns = cells.map(({ column }) => column)
  const [startRow, startColumn] = [Math.min(...rows), Math.min(...columns)]
  const area = { startRow, startColumn, endRow: Math.max(...rows), endColumn: Math.max(...columns) }
  const stored = await readStoredCells(editor, path, area)
  const changed = new Map<string, CellValue>()
  for (const { row, column, text, isNumber } of cells) {
    const old = stored[row - startRow]?.[column - startColumn]
    const wasNumber = typeof old?.value === 'number'
    const number = isNumber || wasNumber ? numberOf(text) : null
    const value = number ?? text
    if (old?.hasFormula || (old?.value ?? null) === value || (old?.value ?? '') === (value ?? '')) continue
    changed.set(`${row} ${column}`, { row, column, value })
  }
  return [...changed.values()]
}

/** The header of a table and the names of its columns must say the same, or readers report a damaged file. */
async function renameColumns(editor: PackageEditor, worksheetPath: string, changed: readonly CellValue[]): Promise<void> {
  for (const path of await editor.targetsOf(worksheetPath)) {
    if (!/\/tables\/[^/]*\.xml$/.test(path) || !editor.has(path)) continue
    await editor.change(path, xml => {
      const area = parseA1Area(firstTagAttr(xml, 'table', 'ref') ?? '')
      const columns = [...new ElementFinder(xml).all('tableColumn')]
      return applySplices(
        xml,
        changed.flatMap(({ row, column, value }) => {
          const renamed = area && row === area.startRow ? columns[column - area.startColumn] : undefined
          if (!renamed || value === null) return []
          const { from, contentFrom } = renamed
          return [{ from, to: contentFrom, insert: setAttrs(xml.slice(from, contentFrom), { name: cellTextInAttribute(String(value)) }) }]
        }),
      )
    })
  }
}
