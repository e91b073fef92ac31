// The rows and cells of a worksheet after rows and columns were inserted, removed or moved, on this sheet or on others that its
// formulas name. Rows that neither move nor hold a formula are copied as they stand.

import { decodeXmlEntities, escapeXmlText, TextSplicer } from '../../../office-graphics/xml'
import type { CellArea } from '../../contract'
import { withoutValues } from '../cells/spilled-results'
import { SharedFormulas, sharedGroupOf } from '../cells/shared-formulas'
import { addressSplice, columnIndexOf, lastColumnOf, rowIndexOf } from '../cells/positions'
import { ElementFinder, rawAttr, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { parseA1Area, toA1Address } from '../references/a1'
import { moveRefRange, shiftFormulaText, type ShiftContext } from '../references/formula-references'
import { LAST_INDEX, StructuralShiftError, movePosition, moveRange, type Shift, type SheetShifts } from '../references/shifts'
import { SharedGroups, type CellPlace } from './shared-shift'

const NO_SHIFTS: SheetShifts = { row: [], column: [] }

/** What the same save writes anew. Nobody minds what it referred to before. */
export interface Overwritten {
  /** By the cell's place after the change. */
  cell(row: number, column: number): boolean
  /** Children of the worksheet. */
  children: ReadonlySet<string>
}

export function shiftCells(xml: string, context: ShiftContext, overwritten?: Overwritten): string {
  return new CellShifter(xml, context, overwritten).run()
}

class CellShifter {
  readonly #xml: string
  readonly #finder: ElementFinder
  readonly #context: ShiftContext
  readonly #shifts: SheetShifts
  readonly #overwritten: Overwritten | undefined
  readonly #groups: SharedGroups
  /** Cells before this column stay in theirs. */
  readonly #firstMovedColumn: number
  /** What results had spilled into whose formula is removed, after the change. */
  readonly #orphaned: CellArea[] = []

  constructor(xml: string, context: ShiftContext, overwritten: Overwritten | undefined) {
    this.#xml = xml
    this.#finder = new ElementFinder(xml)
    this.#context = context
    this.#shifts = (context.home !== undefined && context.sheets.get(context.home)) || NO_SHIFTS
    this.#overwritten = overwritten
    this.#groups = new SharedGroups(new SharedFormulas(xml), context, place => this.#formulaPlace(place))
    this.#firstMovedColumn = Math.min(...this.#shifts.column.map(firstMoved))
  }

  run(): string {
    const data = this.#finder.next('sheetData')
    if (!data) throw new StructuralShiftError('Worksheet has no sheetData element.')
    const hasMoved = this.#shifts.row.some(shift => shift.kind === 'swap')
    return withoutValues(hasMoved ? this.#sorted(data) : this.#inPlace(data), this.#orphaned)
  }

  #inPlace(data: MarkupElement): string {
    const splicer = new TextSplicer(this.#xml)
    for (const row of this.#finder.all('row', data.contentFrom, data.contentTo)) {
      const moved = this.#moveRow(row)
      if (moved) splicer.replace(row.from, row.to, moved.text)
    }
    return splicer.finish()
  }

  /** After a move the rows no longer ascend, which the format demands. */
  #sorted(data: MarkupElement): string {
    const xml = this.#xml
    const rows = Array.from(this.#finder.all('row', data.contentFrom, data.contentTo))
    const between = rows.map((row, at) => xml.slice(rows[at - 1]?.to ?? data.contentFrom, row.from)).join('')
    if ((between + xml.slice(rows.at(-1)?.to ?? data.contentFrom, data.contentTo)).trim() !== '') {
      throw new StructuralShiftError('sheetData holds content other than rows — move aborted.')
    }
    const moved = rows.map(row => this.#moveRow(row) ?? { row: rowIndexOf(xml, row) ?? 0, text: xml.slice(row.from, row.to) })
    const sorted = moved.toSorted((a, b) => a.row - b.row).map(({ text }) => text)
    return xml.slice(0, data.contentFrom) + sorted.join('') + xml.slice(data.contentTo)
  }

  /** Undefined for a row that stays as it is. The text of a removed row is empty. */
  #moveRow(element: MarkupElement): { row: number; text: string } | undefined {
    const row = rowIndexOf(this.#xml, element)
    if (row === undefined) return undefined
    const newRow = movePosition(row, this.#shifts.row)
    const hasFormulas = this.#finder.next('f', element.contentFrom, element.contentTo) !== undefined
    const movesCells = this.#movesCells(element)
    if (newRow === row && !hasFormulas && !movesCells) return undefined

    const splicer = new TextSplicer(this.#xml, element.from, element.to)
    const tag = this.#xml.slice(element.from, element.contentFrom)
    const tagChanges = { ...(newRow === row || newRow === null ? {} : { r: newRow + 1 }), ...(movesCells ? { spans: null } : {}) }
    if (Object.keys(tagChanges).length > 0) splicer.replace(element.from, element.contentFrom, setAttrs(tag, tagChanges))
    for (const cell of this.#finder.all('c', element.contentFrom, element.contentTo)) this.#moveCell(cell, row, newRow, splicer)
    return newRow === null || newRow > LAST_INDEX.row ? { row, text: '' } : { row: newRow, text: splicer.finish() }
  }

  #moveCell(cell: MarkupElement, row: number, newRow: number | null, splicer: TextSplicer): void {
    const column = columnIndexOf(this.#xml, cell)
    if (column === undefined) return
    const newColumn = movePosition(column, this.#shifts.column)
    const isRemoved = newRow === null || newColumn === null
    const newPlace = isRemoved ? undefined : onSheet(newRow, newColumn)
    if (!isRemoved && !newPlace && cell.contentTo > cell.contentFrom) {
      throw new StructuralShiftError(`Inserting rows or columns would push cell ${toA1Address(row, column)} off the sheet — aborted.`, {
        code: 'off-sheet',
        about: toA1Address(row, column),
      })
    }
    if (newPlace && (newRow !== row || newColumn !== column)) {
      const { from, to, insert } = addressSplice(this.#xml, cell, toA1Address(newPlace.row, newPlace.column))
      splicer.replace(from, to, insert)
    }
    const formula = this.#finder.next('f', cell.contentFrom, cell.contentTo)
    if (formula && !newPlace) this.#tearArray(cell, formula)
    const isKept = newPlace && !this.#overwritten?.cell(newPlace.row, newPlace.column)
    const text = formula && isKept ? this.#moveFormula(formula, { row, column }, newPlace) : undefined
    if (!newPlace) splicer.replace(cell.from, cell.to, '')
    else if (formula && text !== undefined) splicer.replace(formula.from, formula.to, text)
  }

  /** Where the formula of a cell is after the change, if it is anywhere. */
  #formulaPlace({ row, column }: CellPlace): CellPlace | undefined {
    const newRow = movePosition(row, this.#shifts.row)
    const newColumn = movePosition(column, this.#shifts.column)
    const place = newRow === null || newColumn === null ? undefined : onSheet(newRow, newColumn)
    return place && this.#overwritten?.cell(place.row, place.column) ? undefined : place
  }

  /** Undefined for a formula that stays as it is. */
  #moveFormula(element: MarkupElement, place: CellPlace, newPlace: CellPlace): string | undefined {
    const old = this.#xml.slice(element.contentFrom, element.contentTo)
    // On a sheet where nothing moves, only references to other sheets do.
    if (this.#shifts === NO_SHIFTS && old !== '' && !old.includes('!')) return undefined
    const group = old === '' ? sharedGroupOf(this.#xml, element) : undefined
    if (group !== undefined) {
      const own = this.#groups.ownFormula(group, element.from, place, newPlace)
      return own === null ? '' : own && `<f>${escapeXmlText(own)}</f>`
    }
    const text = decodeXmlEntities(old)
    const moved = shiftFormulaText(text, this.#context)
    const tag = this.#xml.slice(element.from, element.contentFrom)
    const newTag = this.#moveFormulaRanges(tag)
    if (moved === text && newTag === tag) return undefined
    return newTag + (moved === text ? old : escapeXmlText(moved)) + this.#xml.slice(element.contentTo, element.to)
  }

  /**
   * The other cells of an array have no formula of their own: without the first they would keep their last results for good. Those that
   * spilled go with it.
   */
  #tearArray(cell: MarkupElement, element: MarkupElement): void {
    const range = sharedGroupOf(this.#xml, element) === undefined && rawAttr(this.#xml.slice(element.from, element.contentFrom), 'ref')
    const left = range ? moveRefRange(range, this.#shifts) : null
    if (left === null) return
    const area = rawAttr(this.#xml.slice(cell.from, cell.contentFrom), 'cm') === undefined ? undefined : parseA1Area(left)
    if (!area) throw new StructuralShiftError('Deletion would remove a shared formula anchor — aborted.', { code: 'range-torn' })
    this.#orphaned.push(area)
  }

  /** The area that a shared or array formula fills, and the input cells of a what-if table. */
  #moveFormulaRanges(tag: string): string {
    const changes: Record<string, string> = {}
    for (const name of ['ref', 'r1', 'r2']) {
      const range = rawAttr(tag, name)
      if (range === undefined) continue
      if (name === 'ref') assertSwapKeepsAnchorIntact(range, this.#shifts.row)
      const moved = moveRefRange(range, this.#shifts)
      if (moved === null) throw new StructuralShiftError('Deletion would remove a shared formula anchor — aborted.', { code: 'range-torn' })
      if (moved !== range) changes[name] = moved
    }
    return Object.keys(changes).length === 0 ? tag : setAttrs(tag, changes)
  }

  #movesCells(row: MarkupElement): boolean {
    if (this.#firstMovedColumn === Infinity) return false
    if ((lastColumnOf(this.#xml, this.#finder, row) ?? -1) < this.#firstMovedColumn) return false
    for (const cell of this.#finder.all('c', row.contentFrom, row.contentTo)) {
      const column = columnIndexOf(this.#xml, cell)
      if (column !== undefined && movePosition(column, this.#shifts.column) !== column) return true
    }
    return false
  }
}

function onSheet(row: number, column: number): CellPlace | undefined {
  return row > LAST_INDEX.row || column > LAST_INDEX.column ? undefined : { row, column }
}

function firstMoved(shift: Shift): number {
  return shift.kind === 'insert' ? shift.boundary : shift.kind === 'remove' ? shift.deleted.start : shift.first.start
}

/** The cells that share a formula, or that one formula fills, can only move together. */
function assertSwapKeepsAnchorIntact(range: string, shifts: readonly Shift[]): void {
  const area = parseA1Area(range)
  let span = area && { start: area.startRow, end: area.endRow }
  for (const shift of shifts) {
    if (!span) return
    if (shift.kind === 'swap') {
      const { start, end } = span
      const { first, second } = shift
      const isWhole = [
        end < first.start,
        start > second.end,
        start >= first.start && end <= first.end,
        start >= second.start && end <= second.end,
      ].includes(true)
      if (!isWhole)
        throw new StructuralShiftError('A shared formula anchor overlaps the moved rows — the move cannot be saved.', {
          code: 'range-torn',
        })
    }
    span = moveRange(span.start, span.end, [shift], Infinity) ?? undefined
  }
}
