// Tables of a sheet. What would take their header or cut through their totals is refused: those are told in the table as well.

import { cutOut, decodeXmlEntities, escapeXmlText, applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, element, firstTag, indexAttr, rawAttr, readAttr, setAttrs } from '../../../office-graphics/markup'
import type { CellArea } from '../../contract'
import { cellTextInAttribute, decodeCellText } from '../cells/cell-text'
import { changeTags } from '../markup/change-tags'
import { parseA1Area, toRef } from '../references/a1'
import { overlaps } from '../references/areas'
import { columnKey, columnNamesFor, withoutTableColumns } from '../references/column-names'
import { contextOfOwnPart, shiftFormulaText, translateSharedFormula } from '../references/formula-references'
import { shiftRuleFormula } from '../references/rule-formulas'
import {
  StructuralShiftError,
  axisOf,
  movePosition,
  moveRange,
  toSheetShifts,
  toShift,
  type SheetShifts,
  type Shift,
} from '../references/shifts'
import { isMerge, isShifting, type StructuralOp } from '../grid/operations'
import { withMovedRef } from './moved-ref'

/**
 * Both ends of the area are inclusive. The header takes the first headerRows rows from startRow
 * on, the totals take the last totalsRows rows up to endRow, and the data lie between them.
 */
interface Table {
  name: string
  startRow: number
  startColumn: number
  endRow: number
  endColumn: number
  headerRows: number
  totalsRows: number
  /** Its columns are those of a query or of a document. */
  isFromElsewhere: boolean
}

/**
 * Elements with a ref of their own that has to follow the cells.
 */
const RANGED = ['table', 'autoFilter', 'sortState', 'sortCondition']

/** Empty when the whole table goes. */
export function shiftTablePart(xml: string, ops: readonly StructuralOp[]): string {
  // Carried from one operation to the next, so each is checked against the table as the earlier
  // ones left it: a merge after an insertion is compared with the moved table.
  let part = xml
  for (const op of ops) {
    if (isMerge(op) && op.kind === 'merge-cells') refuseMergeOver(parseTablePart(part), op.range)
    if (!isShifting(op)) continue
    const table = parseTablePart(part)
    const shifts = toSheetShifts([op])
    const { startRow, endRow, startColumn, endColumn } = table
    // Asked before the assertions, because deleting a table as a whole is allowed although its
    // header goes too. Later operations have nothing left to act on.
    if (!moveRange(startRow, endRow, shifts.row, Infinity) || !moveRange(startColumn, endColumn, shifts.column, Infinity)) return ''
    if (axisOf(op.kind) === 'row') assertTableRowShiftSupported(table, toShift(op))
    else assertTableColumnShiftSupported(table, toShift(op))
    // The order matters from here on. Ranges move first, then lost totals are taken out, and only
    // then is the part parsed again for withTableRange, which needs the new range and the new
    // number of totals rows. For A1:B5 with totals in row 5, a row inserted above them gives
    // A1:B6, while the filter A1:B4 would stay as it is and is set to A1:B5.
    part = moveRanges(part, shifts)
    // Judged by the table before the operation. If the count stayed after its rows had gone, the
    // last row of data would be taken for totals.
    if (losesTotals(table, shifts)) part = withoutTotals(part)
    // A new row above the totals belongs to the table, and lies behind what was filtered.
    part = withTableRange(part, parseTablePart(part))
    if (axisOf(op.kind) === 'column') part = moveColumns(part, table, shifts)
  }
  // Formulas are shifted once, through all shifts together, so the area beside them must be that
  // of the untouched xml, from which these shifts start.
  return ops.some(isShifting) ? shiftColumnFormulas(part, parseTablePart(xml), toSheetShifts(ops.filter(isShifting))) : part
}

/** What a column gives to new cells, told for the first row of data, and to the totals row. */
function shiftColumnFormulas(xml: string, before: Table, shifts: SheetShifts): string {
  const { startRow, startColumn, endRow, endColumn, headerRows, totalsRows } = before
  // A1:C10 with one header row and one totals row gives A2:C9.
  const data = toRef({ startRow: startRow + headerRows, startColumn, endRow: endRow - totalsRows, endColumn })
  const context = contextOfOwnPart(shifts)
  const finder = new ElementFinder(xml)
  const rewritten = (name: string, rewrite: (formula: string) => string): Splice[] =>
    Array.from(finder.all(name)).flatMap(({ contentFrom, contentTo }) => {
      // Formulas are compared in decoded form, and one that stays the same yields no splice, so
      // its text in the file is left as written.
      const old = decodeXmlEntities(xml.slice(contentFrom, contentTo))
      const formula = rewrite(old)
      return formula === old ? [] : [{ from: contentFrom, to: contentTo, insert: escapeXmlText(formula) }]
    })
  return applySplices(xml, [
    ...rewritten('calculatedColumnFormula', formula => shiftRuleFormula(formula, data, context)),
    ...rewritten('totalsRowFormula', formula => shiftFormulaText(formula, context)),
  ])
}

/**
 * Expects a part whose range has already moved, and `before` from ahead of the operation. A table
 * over columns 1 to 4 that loses column 2 still starts at 1: its columns 0, 2 and 3 get the places
 * 0, 1 and 2, and column 1 gets none.
 */
function moveColumns(xml: string, before: Table, shifts: SheetShifts): string {
  const { startColumn } = parseTablePart(xml)
  return arrangeTableColumns(xml, at => {
    const column = movePosition(before.startColumn + at, shifts.column)
    return column === null ? undefined : column - startColumn
  })
}

/** A table that has got another place. `columns` are those of the part that it has there, null for new ones. */
export function movedTablePart(xml: string, area: CellArea, columns: readonly (number | null)[], hasTotals: boolean): string {
  const table = parseTablePart(xml)
  const part = table.totalsRows > 0 && !hasTotals ? withoutTotals(xml) : xml
  const rows = area.startRow - table.startRow
  // Turns `columns` round, from the old place listed for each new one to the new place of an old
  // one. With [2, null, 0], old column 2 comes first, old column 0 comes third, and old column 1
  // has no place.
  const placeOf = (at: number): number | undefined => (columns.includes(at) ? columns.indexOf(at) : undefined)
  const moved = (tag: string): string => {
    const ref = parseA1Area(rawAttr(tag, 'ref') ?? '')
    // A sorted range moves only if both its edge columns have a new place. Otherwise the tag
    // stays, and arrangeTableColumns drops the sortState once a column is gone.
    const [first, last] = ref ? [ref.startColumn, ref.endColumn].map(column => placeOf(column - table.startColumn)) : []
    if (!ref || first === undefined || last === undefined) return tag
    const [startColumn, endColumn] = [area.startColumn + first, area.startColumn + last]
    return setAttrs(tag, { ref: toRef({ startRow: ref.startRow + rows, startColumn, endRow: ref.endRow + rows, endColumn }) })
  }
  const sorted = ['sortState', 'sortCondition'].reduce((old, name) => changeTags(old, name, moved), part)
  // The range has to be written before the columns are arranged, since arrangeTableColumns takes
  // their number from it.
  return arrangeTableColumns(withoutCellFormulas(withTableRange(sorted, area)), placeOf)
}

export function withTableRange(xml: string, area: CellArea): string {
  // The number of totals rows comes from the part itself, so totals that go must have been taken
  // out before this call.
  const { totalsRows } = parseTablePart(xml)
  const ranged = changeTags(xml, 'table', tag => setAttrs(tag, { ref: toRef(area) }))
  // Totals are neither filtered nor sorted.
  return changeTags(ranged, 'autoFilter', tag => setAttrs(tag, { ref: toRef({ ...area, endRow: area.endRow - totalsRows }) }))
}

/** What a column gives to new cells, where that counts from the old place. */
function withoutCellFormulas(xml: string): string {
  const formulas = Array.from(new ElementFinder(xml).all('calculatedColumnFormula'))
  return cutOut(
    xml,
    formulas.filter(({ contentFrom, contentTo }) => {
      const formula = decodeXmlEntities(xml.slice(contentFrom, contentTo))
      // A formula that changes when carried one row and one column further holds a relative
      // reference, as A2*2 does, and is cut. One like $A$2*2 stays the same and is kept.
      return translateSharedFormula(formula, 1, 1) !== formula
    }),
  )
}

/**
 * For a part whose range is already the present one. `placeOf` tells where a column is by now, undefined for one that goes. New columns get a
 * name, which a save exchanges for that in their header.
 */
export function arrangeTableColumns(xml: string, placeOf: (at: number) => number | undefined): string {
  const { name: table, startColumn, endColumn } = parseTablePart(xml)
  const finder = new ElementFinder(xml)
  const list = finder.next('tableColumns')
  const old = Array.from(finder.all('tableColumn'), ({ from, contentFrom, to }) => ({ tag: xml.slice(from, contentFrom), from, to }))
  // The count is compared as well, because a column added at the end leaves all old ones in place:
  // three columns in a range of four still need a new one.
  if (!list || old.length === 0 || (old.length === endColumn - startColumn + 1 && old.every((_, at) => placeOf(at) === at))) return xml

  const nameOf = (tag: string): string => decodeCellText(readAttr(tag, 'name') ?? '')
  // Names of the columns that go, as keys, so that formulas of the remaining ones can be searched
  // for them.
  const gone = new Set(old.filter((_, at) => placeOf(at) === undefined).map(({ tag }) => columnKey(nameOf(tag))))
  // An empty string marks a place that no old column takes. Those still empty after the loop
  // become new columns.
  const columns = Array.from({ length: endColumn - startColumn + 1 }, () => '')
  for (const [at, { from, to }] of old.entries()) {
    const place = placeOf(at)
    if (place !== undefined) columns[place] = withoutFormulasOf(xml.slice(from, to), new Map([[table.toLowerCase(), gone]]))
  }
  // New ids count on from the highest one, columns that go included, so none is given twice: after
  // 1, 2 and 5 comes 6.
  let id = Math.max(...old.map(({ tag }) => indexAttr(tag, 'id') ?? 0))
  const names = columns.map(column => nameOf(firstTag(column, 'tableColumn') ?? ''))
  // Kept columns are written as they are. Only the new ones take their name from this list, which
  // is made in view of the names already there.
  const named = columnNamesFor(names, names)
  const written = columns.map((column, at) => column || element('tableColumn', { id: ++id, name: cellTextInAttribute(named[at]!) }))
  const filters = Array.from(finder.all('filterColumn')).flatMap(({ from, contentFrom, to }): Splice[] => {
    const tag = xml.slice(from, contentFrom)
    // A filter follows its column by position and goes with it. Only its start tag is replaced, so
    // the criteria inside stay.
    const colId = placeOf(indexAttr(tag, 'colId') ?? 0)
    return colId === undefined ? [{ from, to, insert: '' }] : [{ from, to: contentFrom, insert: setAttrs(tag, { colId }) }]
  })
  // It may have been sorted by a column that goes.
  const sorted = gone.size > 0 ? Array.from(finder.all('sortState'), ({ from, to }): Splice => ({ from, to, insert: '' })) : []
  const replaced = { from: list.from, to: list.to, insert: element('tableColumns', { count: written.length }, written.join('')) }
  // Splices must not overlap, so those within a sortState that is cut as a whole are left out.
  return applySplices(xml, [...filters.filter(({ from }) => !sorted.some(one => from >= one.from && from < one.to)), ...sorted, replaced])
}

/** What a column gives to new cells, where that names a column which is no more. */
function withoutFormulasOf(column: string, gone: ReadonlyMap<string, ReadonlySet<string>>): string {
  const finder = new ElementFinder(column)
  const lost = ['calculatedColumnFormula', 'totalsRowFormula'].flatMap(name =>
    Array.from(finder.all(name)).filter(({ contentFrom, contentTo }) => {
      const formula = decodeXmlEntities(column.slice(contentFrom, contentTo))
      // The rewritten formula serves only for the comparison: if it differs, the formula names a
      // lost column and its whole element is cut.
      return withoutTableColumns(formula, gone, undefined) !== formula
    }),
  )
  return cutOut(column, lost)
}

/**
 * Missing attributes mean one header row, no totals and a plain worksheet table. A written 0 for
 * the header is kept as 0. Without a readable ref nothing can be checked or moved, so it throws.
 */
function parseTablePart(xml: string): Table {
  const tag = firstTag(xml, 'table') ?? ''
  const area = parseA1Area(rawAttr(tag, 'ref') ?? '')
  if (!area) throw new StructuralShiftError('An Excel table part has no readable ref — aborted.')
  return {
    ...area,
    name: rawAttr(tag, 'name') ?? 'Table',
    headerRows: indexAttr(tag, 'headerRowCount') ?? 1,
    totalsRows: indexAttr(tag, 'totalsRowCount') ?? 0,
    isFromElsewhere: (rawAttr(tag, 'tableType') ?? 'worksheet') !== 'worksheet',
  }
}

function moveRanges(xml: string, shifts: SheetShifts): string {
  return RANGED.reduce((part, name) => changeTags(part, name, tag => withMovedRef(tag, shifts)), xml)
}

function losesTotals({ endRow, totalsRows }: Table, { row }: SheetShifts): boolean {
  // True only when all totals rows go. If one of two is deleted, a range remains, and
  // assertTableRowShiftSupported refuses the deletion.
  return totalsRows > 0 && !moveRange(endRow - totalsRows + 1, endRow, row, Infinity)
}

/** What its columns say of them goes as well. */
function withoutTotals(xml: string): string {
  const part = cutOut(xml, Array.from(new ElementFinder(xml).all('totalsRowFormula')))
  // Null takes an attribute out of the tag.
  const columns = changeTags(part, 'tableColumn', tag => setAttrs(tag, { totalsRowLabel: null, totalsRowFunction: null }))
  return changeTags(columns, 'table', tag => setAttrs(tag, { totalsRowCount: null, totalsRowShown: 0 }))
}

function refuseMergeOver(table: Table, range: CellArea): void {
  if (overlaps(range, table))
    throw new StructuralShiftError(`Merging cells over table "${table.name}" is not supported.`, { code: 'table-merge', about: table.name })
}

function assertTableRowShiftSupported(table: Table, shift: Shift): void {
  if (shift.kind === 'insert') return
  const isMoved = shift.kind === 'swap'
  // A move exchanges two blocks of rows, so everything from the start of the first to the end of
  // the second changes place.
  const { start, end } = isMoved ? { start: shift.first.start, end: shift.second.end } : shift.deleted
  if (isMoved) {
    // A table that lies wholly within one block travels as one piece, header and totals included.
    const movesWhole = [shift.first, shift.second].some(block => table.startRow >= block.start && table.endRow <= block.end)
    if (movesWhole) return
  }
  // The check from <= to covers empty ranges: without header rows the range would end one row
  // before it starts, and touches nothing.
  const touches = (from: number, to: number): boolean => from <= to && from <= end && to >= start
  const verb = isMoved ? 'Moving' : 'Deleting'
  if (touches(table.startRow, table.startRow + table.headerRows - 1)) {
    throw new StructuralShiftError(`${verb} the header row of table "${table.name}" is not supported.`, {
      code: 'table-header',
      about: table.name,
    })
  }
  const hasNoTotals = losesTotals(table, { row: [shift], column: [] })
  if (!hasNoTotals && touches(table.endRow - table.totalsRows + 1, table.endRow)) {
    throw new StructuralShiftError(`${verb} the totals row of table "${table.name}" is not supported.`, {
      code: 'table-totals',
      about: table.name,
    })
  }
  // A move leaves the number of data rows as it was.
  if (isMoved) return
  const left = moveRange(table.startRow, table.endRow, [shift], Infinity)
  // For rows 0 to 4 with one header and one totals row, deleting 1 to 3 leaves two rows and 2 - 1
  // - 1 = 0 of data, which is refused. Deleting 1 and 2 leaves one, which is allowed.
  const dataRows = left ? left.end - left.start + 1 - table.headerRows - (hasNoTotals ? 0 : table.totalsRows) : 0
  if (dataRows < 1) {
    throw new StructuralShiftError(`Deleting these rows would leave table "${table.name}" without data rows — not supported.`, {
      code: 'table-emptied',
      about: table.name,
    })
  }
}

function assertTableColumnShiftSupported(table: Table, shift: Shift): void {
  if (!table.isFromElsewhere) return
  // One shared column is enough. Deleting the whole table does not get here, as shiftTablePart has
  // returned by then.
  if (shift.kind === 'remove' && shift.deleted.start <= table.endColumn && shift.deleted.end >= table.startColumn) {
    throw new StructuralShiftError(`Deleting columns of table "${table.name}" is not supported — delete the table first.`, {
      code: 'table-columns',
      about: table.name,
    })
  }
  // Only a boundary between two columns of the table counts. For columns 1 to 3, an insertion at 2
  // or 3 is refused, one at 1 pushes the whole table aside, and one at 4 lies behind it.
  if (shift.kind === 'insert' && shift.boundary > table.startColumn && shift.boundary <= table.endColumn) {
    throw new StructuralShiftError(`Inserting columns inside table "${table.name}" is not supported.`, {
      code: 'table-columns',
      about: table.name,
    })
  }
}
