// What the formulas of a workbook name, and how large it is.

import type { ValueWriting } from '../../../main/xlsx/number-format'
import { allText, child, children, indexOf } from '../package'
import { readTables, type OpenWorkbook } from '../workbook'
import type { Engine } from './engine'
import { isFixedReference } from './formulas/formula-names'
import type { FormulaContext } from './prepare-formula'

const TOTAL = /<f[^<]*(?:SUBTOTAL|AGGREGATE)\(/
const CONTENT = /<(?:v|f|is)[\s/>]/
/** What formulas with whole columns look at below the last filled row, so that a list can grow. */
const ROOM_ROWS = 1000

/** Names that the engine can hold are defined there. `lastRow` will be filled, if none below it is. */
export async function readFormulaContext(
  workbook: OpenWorkbook,
  engine: Engine,
  writing: ValueWriting,
  lastRow: number,
): Promise<Omit<FormulaContext, 'money'>> {
  const context = await sheetContext(workbook)
  context.usedRows.count = Math.max(context.usedRows.count, lastRow + 1) + ROOM_ROWS
  const cellNames = new Map<string, string>()
  const names = defineNames(workbook, engine, cellNames)
  return { sheets: workbook.sheets.map(({ name }) => name), names, cellNames, writing, ...context }
}

function defineNames(workbook: OpenWorkbook, engine: Engine, cellNames: Map<string, string>): FormulaContext['names'] {
  return children(child(workbook.part, 'definedNames'), 'definedName').flatMap(element => {
    const [name, formula] = [element.attributes['name'], allText(element)]
    if (!name || !formula) return []
    const sheet = indexOf(element.attributes['localSheetId'])
    if (sheet === undefined && isFixedReference(formula) && engine.defineName(name, formula)) {
      cellNames.set(name.toLowerCase(), formula)
      return []
    }
    const sheetName = sheet === undefined ? undefined : workbook.sheets.find(({ position }) => position === sheet)?.name
    return [{ name, formula, ...(sheetName !== undefined && { sheet: sheetName }) }]
  })
}

/** Its size, rows and tables, and the sheets on which a filter hides rows. */
async function sheetContext(
  workbook: OpenWorkbook,
): Promise<Pick<FormulaContext, 'tables' | 'filteredSheets' | 'hasSubtotals' | 'size' | 'usedRows'>> {
  const tables: FormulaContext['tables'][number][] = []
  const filteredSheets = new Set<string>()
  let hasSubtotals = false
  let size = 0
  let count = 0
  for (const place of workbook.sheets) {
    const { name: sheet, path } = place
    const found = await readTables(workbook.pack, await workbook.pack.relationships(path), workbook.stylesheet, workbook.date1904)
    for (const { name, range, headerRowCount, totalsRowCount = 0, columns = [] } of found) {
      if (name) tables.push({ name, sheet, range, headerRows: headerRowCount, totalsRows: totalsRowCount, columns })
    }
    const { frame, xml, rows } = await workbook.worksheet(place)
    size += xml.length
    hasSubtotals ||= TOTAL.test(xml)
    // Formatted rows often go on without end.
    count = Math.max(count, (rows.findLast(({ element }) => CONTENT.test(xml.slice(element.contentFrom, element.to)))?.row ?? -1) + 1)
    if (found.some(({ isFiltered }) => isFiltered) || child(frame, 'autoFilter', 'filterColumn')) filteredSheets.add(sheet)
  }
  return { tables, filteredSheets, hasSubtotals, size, usedRows: { count, isAsked: false } }
}
