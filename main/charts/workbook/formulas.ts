// Formulas in the workbook inside a chart, such as the totals of its other series. They follow when somebody changes those.

import type { ReadonlyBytes } from '../../../common'
import { ZipArchive } from '../../files/zip'
import { ElementFinder, findElements, firstTagAttr, rawAttr, readAttr } from '../../office-graphics/markup'
import { PackageEditor, archiveSource } from '../../office-graphics/package'
import { decodeXmlEntities } from '../../office-graphics/xml'
import { Calculator, type Scalar, type Table } from '../../xlsx/calculation'
import { valueWriting } from '../../xlsx/number-format'
import {
  WORKBOOK_PATH,
  parseA1,
  parseA1Area,
  parseSheetElements,
  readStoredCells,
  resolveWorksheetPath,
  translateSharedFormula,
  withExplicitPositions,
} from '../../xlsx/package'
import { readChartCells, withCellNumbers, type ChartCell } from '../edit'
import { numberOf } from '../parts'

/**
 * `sheet` is an index into the workbook's `sheets`, unlike in a `ChartCell`, which has the name.
 * Rows and columns count from zero.
 */
interface Place {
  sheet: number
  row: number
  column: number
}

interface ChartWorkbook {
  sheets: readonly string[]
  tables: readonly Table[]
  /**
   * Constants alone: cells with formulas are left out, since their stored results would be those
   * of the old numbers.
   */
  values: readonly (Place & { value: Scalar })[]
  formulas: readonly (Place & { text: string })[]
}

/** The data of charts are small. Of more cells, what is calculated would be wrong. */
const AREA = { startRow: 0, startColumn: 0, endRow: 1999, endColumn: 99 }

/** Of what a result is rounded to. */
const LEAST_DIFFERENCE = 1e-9

/**
 * Keyed by the object itself, not its content: `withResults` must get the same bytes object that
 * `learnFormulas` got. An entry of undefined means read, but with nothing to follow, which is why
 * `has` is asked and not `get`.
 */
const known = new WeakMap<ReadonlyBytes, ChartWorkbook | undefined>()

/** Unpacking takes time, so it is done before somebody edits the data. Those of a damaged workbook do not follow. */
export async function learnFormulas(workbook: ReadonlyBytes): Promise<void> {
  if (known.has(workbook)) return
  try {
    known.set(workbook, await readWorkbook(workbook))
  } catch (error) {
    console.error('[charts] the workbook inside a chart cannot be read:', error)
    // Remembered as well, so that a damaged workbook is not unpacked again at each call.
    known.set(workbook, undefined)
  }
}

/**
 * The changed chart with new results in the cells that have formulas, but for those over which somebody has typed. A formula whose result
 * was another before, as with data from elsewhere, is left alone.
 */
export function withResults(chartXml: string, before: string, workbook: ReadonlyBytes): string {
  // Until `learnFormulas` has finished for these bytes the chart comes back unchanged.
  const learned = known.get(workbook)
  if (!learned) return chartXml
  const byPlace = (xml: string): ReadonlyMap<string, ChartCell> => new Map(readChartCells(xml).map(cell => [keyOf(cell), cell]))
  const [old, now] = [byPlace(before), byPlace(chartXml)]
  // Compares the text alone; a cell that the chart did not name before counts as changed.
  const isSame = ([key, { text }]: [string, ChartCell]): boolean => old.get(key)?.text === text
  if ([...now].every(isSame)) return chartXml
  const formulas = new Set(learned.formulas.map(({ sheet, ...place }) => keyOf({ sheet: learned.sheets[sheet]!, ...place })))
  // Cells without a formula are input, and so are those with one whose text has changed: somebody
  // has typed over it.
  const isTyped = (entry: [string, ChartCell]): boolean => !formulas.has(entry[0]) || !isSame(entry)
  // Calculates twice, with the old input and with the new. Say a total of 2 and 3 shows 5, and the
  // 2 becomes 4: `then` gives 5, which matches the cell, so it gets the 7 of `anew`. Had the cell
  // shown 6, it would stay 6.
  const [then, anew] = [[...old].filter(([key]) => !formulas.has(key)), [...now].filter(isTyped)].map(typed => calculate(learned, typed))
  return withCellNumbers(chartXml, cell => {
    if (isTyped([keyOf(cell), cell])) return undefined
    const [was, result] = [then!(cell), anew!(cell)]
    // The tolerance is relative: a result of 1,000 may differ by 0.000001. Text that is no number
    // gives NaN, fails the comparison and so is left alone.
    const isRight = typeof was === 'number' && Math.abs(was - Number(cell.text)) <= Math.abs(was) * LEAST_DIFFERENCE
    return isRight && typeof result === 'number' ? result : undefined
  })
}

/**
 * The numbers come first, so that a sheet name with spaces or digits cannot make two places look
 * alike.
 */
function keyOf({ sheet, row, column }: Pick<ChartCell, 'sheet' | 'row' | 'column'>): string {
  return `${row} ${column} ${sheet}`
}

/** With these cells in place of those that the workbook has. */
function calculate(
  { sheets, tables, values, formulas }: ChartWorkbook,
  typed: readonly [string, ChartCell][],
): (cell: ChartCell) => Scalar {
  const calculator = new Calculator({
    writing: valueWriting('en'),
    workbook: { sheets, folder: '', name: '', money: '0' },
    names: [],
    tables,
    otherSheets: [],
    // A fixed time, so that both calculations of `withResults` see the same one.
    now: () => 0,
    clock: () => performance.now(),
  })
  // A sheet that the workbook does not have becomes -1; such cells are not set below, and asking
  // for them gives null.
  const placeOf = ({ sheet, row, column }: ChartCell): Place => ({ sheet: sheets.indexOf(sheet), row, column })
  const known = typed.map(([, cell]) => ({ ...placeOf(cell), value: cell.isNumber ? numberOf(cell.text) : cell.text }))
  // The order matters: the chart's cells come after the stored ones, to take their place.
  for (const { value, ...place } of [...values, ...known]) if (place.sheet >= 0) calculator.setValue(place, value)
  const keys = new Set(typed.map(([key]) => key))
  for (const { text, ...place } of formulas) {
    // A formula in a typed cell is left out, or it would compete with the value just set there.
    if (!keys.has(keyOf({ ...place, sheet: sheets[place.sheet]! }))) calculator.addFormula(place, { text, kind: 'cell' })
  }
  return cell => {
    const { sheet, row, column } = placeOf(cell)
    return sheet < 0 ? null : calculator.value(sheet, row, column)
  }
}

/** Nothing without formulas, or where they need what is not read here. */
async function readWorkbook(bytes: ReadonlyBytes): Promise<ChartWorkbook | undefined> {
  const archive = ZipArchive.open(bytes)
  if (!archive.has(WORKBOOK_PATH)) return undefined
  const editor = new PackageEditor(archiveSource(archive), 'workbook')
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH)).map(({ name }) => name)
  const read: { [Part in 'tables' | 'values' | 'formulas']: ChartWorkbook[Part][number][] } = { tables: [], values: [], formulas: [] }
  for (const [sheet, name] of sheets.entries()) {
    const path = await resolveWorksheetPath(editor, name)
    // Files may leave out the positions of cells, but `formulasIn` finds each cell by its `r`.
    const xml = withExplicitPositions(await editor.readText(path))
    read.formulas.push(...formulasIn(xml).map(formula => ({ sheet, ...formula })))
    read.tables.push(...(await tablesOf(editor, path, sheet)))
    for (const [row, cells] of (await readStoredCells(editor, path, AREA)).entries())
      for (const [column, cell] of cells.entries())
        if (cell && !cell.hasFormula && cell.value !== null) read.values.push({ sheet, row, column, value: cell.value })
  }
  // Without formulas nothing could follow, so `withResults` can stop at once.
  return read.formulas.length > 0 ? { sheets, ...read } : undefined
}

/** Formulas that were filled down stand in their first cell alone. */
function formulasIn(xml: string): { row: number; column: number; text: string }[] {
  // From the index of a group to the cell that has its text. The map is made anew for each sheet,
  // as the indexes hold within one sheet only.
  const shared = new Map<string, { row: number; column: number; text: string }>()
  const finder = new ElementFinder(xml)
  return [...finder.all('c')].flatMap(cell => {
    const place = parseA1(rawAttr(xml.slice(cell.from, cell.contentFrom), 'r') ?? '')
    const formula = finder.next('f', cell.contentFrom, cell.contentTo)
    if (!place || !formula) return []
    const { row, column } = place
    const text = decodeXmlEntities(xml.slice(formula.contentFrom, formula.contentTo))
    const group = rawAttr(xml.slice(formula.from, formula.contentFrom), 'si')
    // The cell that has the text must come before those that refer to it; the finder goes through
    // the cells in the order of the file.
    if (text !== '') {
      if (group !== undefined) shared.set(group, { row, column, text })
      return { row, column, text }
    }
    const first = group === undefined ? undefined : shared.get(group)
    // Moves the references by the distance from the first cell: with `A2+B2` in row 2, the cell
    // two rows below gets `A4+B4`. A cell whose group is not known yet gives no formula.
    const moved = first && translateSharedFormula(first.text, row - first.row, column - first.column)
    return moved ? { row, column, text: moved } : []
  })
}

async function tablesOf(editor: PackageEditor, worksheetPath: string, sheet: number): Promise<Table[]> {
  const paths = (await editor.targetsOf(worksheetPath)).filter(path => /\/tables\/[^/]*\.xml$/.test(path) && editor.has(path))
  const texts = await Promise.all(paths.map(path => editor.readText(path)))
  return texts.flatMap(xml => {
    // A table without a readable area or a name is left out, as formulas could not refer to it.
    const range = parseA1Area(firstTagAttr(xml, 'table', 'ref') ?? '')
    const name = firstTagAttr(xml, 'table', 'displayName')
    if (!range || !name) return []
    // A column without a name stays in the list as empty text, so that the others keep their
    // positions.
    const columns = findElements(xml, 'tableColumn').map(({ from, contentFrom }) => readAttr(xml.slice(from, contentFrom), 'name') ?? '')
    // Only a missing attribute gets the default; a `headerRowCount` of 0 stays 0, for a table
    // without headers.
    const count = (attribute: string, otherwise: number): number => Number(firstTagAttr(xml, 'table', attribute) ?? otherwise)
    return { name, sheet, range, headerRows: count('headerRowCount', 1), totalsRows: count('totalsRowCount', 0), columns }
  })
}
