// What a workbook is calculated from: its names, tables and formulas at once, and the cells of each sheet when somebody needs them.

import { basename, dirname, sep } from 'node:path'
import { normalizeLang, serialOfTime, DAYS_TO_1904 } from '../../../common'
import { Calculator, Fail, cellArea, type DefinedName, type MovedCells, type Scalar, type Table } from '../../../main/xlsx/calculation'
import type { CellArea, CellScalar, SidecarRequests } from '../../../main/xlsx/contract'
import { usualMoney, valueWriting, type ValueWriting } from '../../../main/xlsx/number-format'
import { rawAttr } from '../../../main/office-graphics/markup'
import { overlaps } from '../../../main/xlsx/package'
import { allText, child, children, flagAttribute, flagOf, indexOf, numberOf, type Element } from '../package'
import { readArea, readCells } from '../sheet'
import { readOtherSheets } from './other-sheets'
import { readTables, type OpenWorkbook } from '../workbook'

/**
 * Anchored at both ends, so a text that merely contains an error, such as "see #REF!", stays a
 * text.
 */
const ERROR = /^#(?:REF!|N\/A|NAME\?|VALUE!|DIV\/0!|NUM!|NULL!|SPILL!|CALC!)$/

/** As many as other programs take. A file may say four billion. */
const MOST_ROUNDS = 32_767

interface LoadOptions {
  /**
   * Leads from places in the file to the places of now. What it leaves undefined is no longer
   * there.
   */
  moved: MovedCells
  writingOfFile: ValueWriting | undefined
  /** What is known of the workbook from before its cells moved again. */
  before?: { calculator: Calculator; moved: MovedCells }
}

/**
 * Sheets are known by number here: those of this workbook come first, in the order of
 * `workbook.sheets`, and those of other workbooks follow. With three own sheets, the second other
 * sheet is number 4.
 */
export async function openCalculator(
  workbook: OpenWorkbook,
  { path, locale, region, shortDateFormat }: SidecarRequests['open'],
  { moved, writingOfFile, before }: LoadOptions,
): Promise<Calculator> {
  const name = basename(path)
  const others = await readOtherSheets(workbook)
  const firstOther = workbook.sheets.length
  const calculator = new Calculator({
    writing: valueWriting(locale, shortDateFormat, workbook.date1904),
    writingOfFile,
    workbook: {
      sheets: workbook.sheets.map(sheet => sheet.name),
      folder: dirname(path) + sep,
      name,
      money: usualMoney(normalizeLang(locale), region),
    },
    names: [...readNames(workbook, moved), ...others.flatMap(({ names }, at) => names.map(own => ({ ...own, sheet: firstOther + at })))],
    otherSheets: others.map(other => other.name),
    tables: await readAllTables(workbook, moved),
    moved,
    now: () => localTime(workbook.date1904),
    circles: readCircles(child(workbook.part, 'calcPr')),
    // Unlike the time of day, this one never runs backwards when the clock of the computer is set,
    // so it suits measuring how long something takes.
    clock: () => performance.now(),
  })
  // What was calculated before is taken over instead of reading any cells here. Names, tables and
  // moves are still those just given to the new calculator.
  if (before) {
    calculator.takeOver(before.calculator, before.moved)
    return calculator
  }
  // Has to count in the same order as `otherSheets` above, or values would land in the wrong
  // sheet.
  for (const [at, { cells }] of others.entries())
    for (const { row, column, value } of cells) calculator.setValue({ sheet: firstOther + at, row, column }, toScalar(value))
  for (const [sheet, place] of workbook.sheets.entries()) {
    const { xml } = await workbook.worksheet(place)
    // A quick look at the text instead of reading all cells. It may also hit another element whose
    // name begins with "f", which only loads a sheet sooner than needed. Sheets without a hit wait
    // for `loadSheet`.
    if (xml.includes('<f')) await loadSheet(calculator, workbook, sheet, moved)
    else calculator.sheets[sheet]!.isLoaded = false
  }
  return calculator
}

function readCircles(calculation: Element | undefined): { mostRounds: number; leastChange: number } | undefined {
  if (!flagAttribute(calculation, 'iterate')) return undefined
  const { iterateCount, iterateDelta } = calculation!.attributes
  // Without a count it is 100 rounds, without a change 0.001. A count of 50 stays 50, one of
  // 1,000,000 becomes 32,767.
  return { mostRounds: Math.min(indexOf(iterateCount) ?? 100, MOST_ROUNDS), leastChange: numberOf(iterateDelta) ?? 0.001 }
}

/**
 * Goes through the rows as they stand in the file and puts each cell where it is now. Formulas and
 * values are added to the page that the calculator already has for this sheet.
 */
export async function loadSheet(calculator: Calculator, workbook: OpenWorkbook, sheet: number, moved: MovedCells): Promise<void> {
  const page = calculator.sheets[sheet]!
  const { name } = page
  const worksheet = await workbook.worksheet(workbook.sheets[sheet]!)
  const context = await workbook.cellContext()
  const hiddenRows = new Set<number>()
  /** Results of removed formulas. */
  const orphaned: CellArea[] = []
  for (const line of worksheet.rows) {
    const row = moved.row(name, line.row)
    // Looks at the opening tag of the row only, so nothing inside its cells can be taken for the
    // attribute.
    if (row !== undefined && flagOf(rawAttr(worksheet.xml.slice(line.element.from, line.element.contentFrom), 'hidden')))
      hiddenRows.add(row)
    for (const cell of readCells(worksheet, line, context)) {
      const { value, formula, arrayRef, spillRef } = cell
      const column = moved.column(name, cell.column)
      const filled = readArea(spillRef ?? arrayRef)
      if (row === undefined || column === undefined) {
        // The formula is gone, but cells it filled may still be there with their last results.
        // They must not turn into values that somebody typed. The area is kept as the file has it,
        // because cells are compared with it by their places in the file.
        if (filled) orphaned.push(filled)
        continue
      }
      const place = { sheet, row, column }
      // A value beside a formula is only its stored result. A value alone is set as input, unless
      // `page.source` already has something for that cell or a removed formula had filled it.
      if (formula !== undefined) {
        const kind = spillRef !== undefined ? 'spill' : arrayRef !== undefined ? 'area' : 'cell'
        // A formula that fills no range, or whose range is gone, covers just its own cell.
        const area = (filled && moved.area(name, filled)) ?? cellArea(row, column)
        // The text of the formula is passed on as the file has it, so its place there goes along.
        // One written in row 5 that is now in row 7 still carries row 5.
        const written = moved.hasMoved() && { written: { row: line.row, column: cell.column } }
        calculator.addFormula(place, { text: formula, ...written, kind, area, ...(value !== null && { stored: toScalar(value) }) })
      } else if (value !== null && !page.source(row, column) && !orphaned.some(area => overlaps(area, cellArea(cell.row, cell.column))))
        calculator.setValue(place, toScalar(value))
    }
  }
  page.hiddenRows = hiddenRows
  // An autoFilter without any filterColumn hides nothing and does not count. Tables are read only
  // if the sheet itself has no such filter.
  page.isFiltered = child(worksheet.frame, 'autoFilter', 'filterColumn') !== undefined || (await hasFilteredTable(workbook, sheet))
  // Also undoes the false that `openCalculator` sets for a sheet without formulas.
  page.isLoaded = true
}

export function toScalar(value: CellScalar): Scalar {
  return typeof value === 'string' && ERROR.test(value) ? Fail.of(value) : value
}

function readNames(workbook: OpenWorkbook, moved: MovedCells): DefinedName[] {
  return children(child(workbook.part, 'definedNames'), 'definedName').flatMap(element => {
    const [name, formula] = [element.attributes['name'], allText(element)]
    const position = indexOf(element.attributes['localSheetId'])
    // `localSheetId` is compared with the position of each sheet, while the calculator wants its
    // index in `workbook.sheets`. Names of a sheet that is not found are dropped; those without a
    // position belong to the whole workbook.
    const sheet = workbook.sheets.findIndex(place => place.position === position)
    if (!name || !formula || (position !== undefined && sheet < 0)) return []
    return [{ name, formula: moved.named(formula), ...(position !== undefined && { sheet }) }]
  })
}

async function readAllTables(workbook: OpenWorkbook, moved: MovedCells): Promise<Table[]> {
  const tables: Table[] = []
  for (const [sheet, { name: sheetName }] of workbook.sheets.entries())
    for (const { name, range: inFile, headerRowCount, totalsRowCount = 0, columns = [] } of await tablesOf(workbook, sheet)) {
      const range = moved.area(sheetName, inFile)
      if (!name || !range) continue
      // One entry for each column the table has now. A column that the file does not know keeps an
      // empty name.
      const columnsNow = Array.from({ length: range.endColumn - range.startColumn + 1 }, () => '')
      for (const [at, column] of columns.entries()) {
        const place = moved.column(sheetName, inFile.startColumn + at)
        // If a table began in column 1 with A, B and C, and B was removed, A goes to 0 and C, now
        // in column 2, to 1.
        if (place !== undefined) columnsNow[place - range.startColumn] = column
      }
      // Asks whether the totals rows are still there. With one of them and a last row of 20, that
      // is row 20 alone.
      const totals = totalsRowCount > 0 && moved.area(sheetName, { ...inFile, startRow: inFile.endRow - totalsRowCount + 1 })
      tables.push({ name, sheet, range, headerRows: headerRowCount, totalsRows: totals ? totalsRowCount : 0, columns: columnsNow })
    }
  return tables
}

async function hasFilteredTable(workbook: OpenWorkbook, sheet: number): Promise<boolean> {
  return (await tablesOf(workbook, sheet)).some(({ isFiltered }) => isFiltered)
}

async function tablesOf(workbook: OpenWorkbook, sheet: number): ReturnType<typeof readTables> {
  const { pack, stylesheet, date1904 } = workbook
  return readTables(pack, await pack.relationships(workbook.sheets[sheet]!.path), stylesheet, date1904)
}

/** As the clock on the wall shows it. */
function localTime(date1904: boolean): number {
  const now = new Date()
  // The offset is in minutes and negative east of Greenwich: two hours ahead gives -120, which
  // adds 7,200,000 milliseconds.
  return serialOfTime(now.getTime() - now.getTimezoneOffset() * 60_000) - (date1904 ? DAYS_TO_1904 : 0)
}
