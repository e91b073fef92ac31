// The tables and pivot tables of a worksheet.

import type { CellArea, WorksheetPivotTable, WorksheetTable } from '../../../main/xlsx/contract'
import { decodeCellText } from '../../../main/xlsx/package'
import { child, children, flagAttribute, indexOf, type Element, type Relationship, type WorkbookPackage } from '../package'
import { readArea, readFilterColumns } from '../sheet'
import type { Stylesheet } from '../styles'
import { tableLook } from './table-looks'

/**
 * Both limits cut the finished lists, so the parts beyond them are read all the same.
 */
const MAX_PIVOT_TABLES = 100
const MAX_PIVOT_RANGES = 1000

/**
 * Tables come in the order of the relationships, and a part without a readable range is passed
 * over. The parts are read one after another, each awaited before the next.
 */
export async function readTables(
  pack: WorkbookPackage,
  relationships: readonly Relationship[],
  stylesheet: Stylesheet,
  date1904: boolean,
): Promise<WorksheetTable[]> {
  const tables: WorksheetTable[] = []
  for (const { kind, target } of relationships) {
    const table = kind === 'table' ? readTable(await pack.element(target), stylesheet, date1904) : undefined
    if (table) tables.push(table)
  }
  return tables
}

/**
 * Gives the areas that pivot tables cover and their details as two lists. The same entry goes to
 * both, so they run in parallel until the cuts at the end.
 */
export async function readPivotTables(
  pack: WorkbookPackage,
  relationships: readonly Relationship[],
  stylesheet: Stylesheet,
): Promise<{ pivotRanges: CellArea[]; pivotTables: WorksheetPivotTable[] }> {
  const pivotRanges: CellArea[] = []
  const pivotTables: WorksheetPivotTable[] = []
  for (const { kind, target } of relationships) {
    if (kind !== 'pivotTable') continue
    const definition = await pack.element(target)
    const location = child(definition, 'location')
    const outputRef = location?.attributes['ref']
    const area = readArea(outputRef)
    // Without a readable place on the sheet a pivot table enters neither list, which keeps their
    // positions in step.
    if (!outputRef || !area) continue
    pivotRanges.push(area)
    // The cache is reached through the relationships of the pivot table itself, not those of the
    // sheet. Null tells that it names none.
    const cachePath = (await pack.relationships(target)).find(relationship => relationship.kind === 'pivotCacheDefinition')?.target ?? null
    const styleName = child(definition, 'pivotTableStyleInfo')?.attributes['name']
    // A pivot table takes just these four fills and colours from the look. An unknown style gives
    // none of them, though its name is still told below.
    const { headerFill, headerFontColor, wholeTableFill, stripeFill } = tableLook(styleName, stylesheet) ?? {}
    // Compared with undefined further down, because zero is a valid offset and must not be lost.
    const firstDataRow = indexOf(location?.attributes['firstDataRow'])
    pivotTables.push({
      path: target,
      cachePath,
      outputRef,
      ...(headerFill && { headerFill }),
      ...(headerFontColor && { headerFontColor }),
      ...(wholeTableFill && { wholeTableFill }),
      ...(stripeFill && { stripeFill }),
      ...(styleName && { styleName, styled: true }),
      ...(firstDataRow !== undefined && { firstDataRow }),
      rowGrandTotals: flagAttribute(definition, 'rowGrandTotals', true),
    })
  }
  // The limit for ranges is the higher one, so with 150 pivot tables all 150 areas are told but
  // only the first 100 have details.
  return { pivotRanges: pivotRanges.slice(0, MAX_PIVOT_RANGES), pivotTables: pivotTables.slice(0, MAX_PIVOT_TABLES) }
}

/**
 * Needs a readable range and takes defaults for the rest. A missing headerRowCount means one
 * header row, while a written zero stays zero, which is why the fallback is for undefined only.
 */
function readTable(table: Element | undefined, stylesheet: Stylesheet, date1904: boolean): WorksheetTable | undefined {
  const range = readArea(table?.attributes['ref'])
  if (!table || !range) return undefined
  const { displayName, name, headerRowCount, totalsRowCount } = table.attributes
  const style = child(table, 'tableStyleInfo')
  const styleName = style?.attributes['name']
  // Zero rows of totals are treated like a missing count: the record then has no such key.
  const totals = indexOf(totalsRowCount)
  const look = tableLook(styleName, stylesheet) ?? {}
  const filterColumns = readFilterColumns(child(table, 'autoFilter'), date1904)
  // These two fills are taken out of the look because they show only when the table switches on
  // its first or last column. The others are passed on as they are, next to the switches for
  // stripes.
  const { firstColumnFill, lastColumnFill, ...others } = look
  return {
    range,
    headerRowCount: indexOf(headerRowCount) ?? 1,
    showRowStripes: flagAttribute(style, 'showRowStripes'),
    showColumnStripes: flagAttribute(style, 'showColumnStripes'),
    ...((displayName ?? name) && { name: displayName ?? name }),
    columns: children(child(table, 'tableColumns'), 'tableColumn').map(column => decodeCellText(column.attributes['name'] ?? '')),
    ...(child(table, 'autoFilter') && { hasFilter: true }),
    ...(child(table, 'autoFilter', 'filterColumn') && { isFiltered: true }),
    ...(filterColumns.length > 0 && { filterColumns }),
    ...(styleName && { styleName }),
    ...others,
    ...(firstColumnFill && flagAttribute(style, 'showFirstColumn') && { firstColumnFill }),
    ...(lastColumnFill && flagAttribute(style, 'showLastColumn') && { lastColumnFill }),
    ...(totals && { totalsRowCount: totals }),
  }
}
