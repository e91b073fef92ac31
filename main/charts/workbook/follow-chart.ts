// The workbook inside a changed chart. Other programs edit the data there, and would bring the old ones back.

import type { ReadonlyBytes } from '../../../common'
import { ZipArchive } from '../../files/zip'
import { ElementFinder, firstTagAttr, setAttrs } from '../../office-graphics/markup'
import { PackageEditor, applyPlan, archiveSource } from '../../office-graphics/package'
import { applySplices } from '../../office-graphics/xml'
import {
  StylesheetEditor,
  WORKBOOK_PATH,
  addDefaultStylesheet,
  cellTextInAttribute,
  ensureFullCalcOnLoad,
  parseA1Area,
  parseSheetElements,
  readNumberFormats,
  readStoredCells,
  resolveWorksheetPath,
  stylesheetPath,
  writeCellValues,
  type WrittenCell,
} from '../../xlsx/package'
import { readChartCells, type ChartCell } from '../edit'
import { numberOf } from '../parts'

/**
 * The cells that the chart names get what it shows, and its number formats, where it showed something else `before`; formulas stay, and so
 * does everything else.
 */
export async function followChart(workbook: ReadonlyBytes, chartXml: string, before = ''): Promise<ReadonlyBytes> {
  const known = new Set(readChartCells(before).map(cellKey))
  const named = readChartCells(chartXml).filter(cell => !known.has(cellKey(cell)))
  if (named.length === 0) return workbook
  const archive = ZipArchive.open(workbook)
  // Those in the binary format are no XML.
  if (!archive.has(WORKBOOK_PATH)) return workbook
  const editor = new PackageEditor(archiveSource(archive), 'workbook')
  const formats = await newFormats(editor, named, before)
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH))
  for (const { name } of sheets) {
    const cells = named.filter(({ sheet }) => sheet === name)
    if (cells.length === 0) continue
    const path = await resolveWorksheetPath(editor, name)
    const changed = await changedCells(editor, path, cells, formats?.formatOf)
    if (changed.length === 0) continue
    await editor.change(path, xml => writeCellValues(xml, changed, formats?.styles))
    await renameColumns(editor, path, changed)
    // The results that the file remembers are those of the old numbers.
    if (/<f[\s>]/.test(await editor.readText(path))) await editor.change(WORKBOOK_PATH, xml => ensureFullCalcOnLoad(xml))
  }
  if (formats?.styles.changed) editor.write(formats.path, formats.styles.serialize())
  const plan = editor.toPlan()
  if (plan.touchedEntries.length === 0) return workbook
  applyPlan(archive, plan)
  return archive.write()
}

function cellKey({ text, format, ...cell }: ChartCell): string {
  return JSON.stringify([placeKey(cell), text, format])
}

function placeKey({ sheet, row, column }: Pick<ChartCell, 'sheet' | 'row' | 'column'>): string {
  return JSON.stringify([sheet, row, column])
}

interface NewFormats {
  /** Of the stylesheet. */
  path: string
  styles: StylesheetEditor
  /** What a cell gets that has the format of this index. */
  formatOf: (cell: ChartCell, style: number) => string | undefined
}

/** Programs that edit the data write labels and axes as the cells are. */
async function newFormats(editor: PackageEditor, cells: readonly ChartCell[], before: string): Promise<NewFormats | undefined> {
  const known = new Map(readChartCells(before).map(cell => [placeKey(cell), cell.format]))
  const isNew = (cell: ChartCell): boolean => Boolean(cell.format) && cell.format !== 'General' && known.get(placeKey(cell)) !== cell.format
  if (!cells.some(isNew)) return undefined
  const path = await stylesheetPath(editor)
  if (!editor.has(path)) await addDefaultStylesheet(editor, [])
  const stored = await editor.readText(path)
  const codes = readNumberFormats(stored)
  const formatOf = (cell: ChartCell, style: number): string | undefined =>
    isNew(cell) && cell.format !== codes[style]?.('en') ? cell.format : undefined
  return { path, styles: new StylesheetEditor(stored), formatOf }
}

async function changedCells(
  editor: PackageEditor,
  path: string,
  cells: readonly ChartCell[],
  formatOf?: NewFormats['formatOf'],
): Promise<WrittenCell[]> {
  const rows = cells.map(({ row }) => row)
  const columns = cells.map(({ column }) => column)
  const [startRow, startColumn] = [Math.min(...rows), Math.min(...columns)]
  const area = { startRow, startColumn, endRow: Math.max(...rows), endColumn: Math.max(...columns) }
  const stored = await readStoredCells(editor, path, area)
  const changed = new Map<string, WrittenCell>()
  for (const cell of cells) {
    const { row, column, text, isNumber } = cell
    const old = stored[row - startRow]?.[column - startColumn]
    const wasNumber = typeof old?.value === 'number'
    const number = isNumber || wasNumber ? numberOf(text) : null
    const value = number ?? text
    const numberFormat = formatOf?.(cell, old?.style ?? 0)
    const isSame = old?.hasFormula || (old?.value ?? null) === value || (old?.value ?? '') === (value ?? '')
    if (isSame && numberFormat === undefined) continue
    changed.set(`${row} ${column}`, { row, column, ...(!isSame && { value }), numberFormat })
  }
  return [...changed.values()]
}

/** The header of a table and the names of its columns must say the same, or readers report a damaged file. */
async function renameColumns(editor: PackageEditor, worksheetPath: string, changed: readonly WrittenCell[]): Promise<void> {
  for (const path of await editor.targetsOf(worksheetPath)) {
    if (!/\/tables\/[^/]*\.xml$/.test(path) || !editor.has(path)) continue
    await editor.change(path, xml => {
      const area = parseA1Area(firstTagAttr(xml, 'table', 'ref') ?? '')
      const columns = [...new ElementFinder(xml).all('tableColumn')]
      return applySplices(
        xml,
        changed.flatMap(({ row, column, value }) => {
          const renamed = area && row === area.startRow ? columns[column - area.startColumn] : undefined
          if (!renamed || value == null) return []
          const { from, contentFrom } = renamed
          return [{ from, to: contentFrom, insert: setAttrs(xml.slice(from, contentFrom), { name: cellTextInAttribute(String(value)) }) }]
        }),
      )
    })
  }
}
