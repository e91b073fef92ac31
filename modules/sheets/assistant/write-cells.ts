// Rows that a model writes into cells. What it cannot have meant is refused before anything changes, and what goes is told.

import type { CellArea } from '../../../main/xlsx/contract'
import { toA1Address } from '../../../main/xlsx/package'
import type { AssistantTool } from '../../assistant'
import type { Book } from '../book/book'
import { readEntered } from '../book/read-cells'
import { pasteForeign } from '../editing/clipboard'
import { continueFormulas } from '../editing/continued-formulas'
import type { Refusal } from '../editing/guard'
import { isTotal, sumsEndingAbove } from '../editing/longer-sums'
import { growTableOver } from '../features/tables/grow-table'
import { choicesOf, isAllowed, isAmong, validationAt } from '../features/validation/allowed'
import { readTyped } from '../entry/typed-value'
import type { SheetCells } from '../formula/cell-ranges'
import { englishWriting } from '../formula/local-writing'
import { movedFormula, referenceText } from '../formula/references'
import type { FormulaFault } from '../formula/tokens'
import { readFormula } from '../formula/written-formula'
import { editCells } from '../model/edits/cells'
import { areaOf, isOneCell } from '../model/selection'
import type { Place } from '../model/steps'
import type { Desk } from '../desk/desk'
import { toldCell } from './told-cell'
import { writtenField } from './written-field'
import { changeCells } from './change-cells'
import { looksOfNewColumns } from './new-columns'
import { CELLS, findCells } from './find-cells'
import { hiddenRows, MOST_TOLD, readCells } from './told-sheet'
import { modelRules, widen, type ToolContext } from './tool-context'

const MOST_COPIED = 50_000
const MOST_CHOICES = 50
/** For the model. */
const FAULTS: Record<FormulaFault, string> = {
  'text-open': 'a text has no closing quotation mark',
  'bracket-open': 'a closing bracket is missing',
  'bracket-extra': 'there is a closing bracket too many',
  'value-missing': 'a value is missing',
  'operator-missing': 'an operator or a comma is missing',
  'arguments-few': 'the function needs more arguments',
  'arguments-many': 'the function takes fewer arguments',
  'sheet-unknown': 'there is no such sheet',
  'column-unknown': 'there is no such table, or no such column in it',
  unknown: 'this sign cannot stand there (decimals have a point, arguments commas between them)',
}

export function writeCellsTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  return {
    name: 'write_cells',
    label: t('changingCells'),
    description:
      'Writes rows of cells, beginning with the first one of "cells", and answers what they show then. Formulas begin with "=", and have English ' +
      'names of functions and commas between arguments. Numbers have a point and no other signs, dates are as 2026-03-31; everything else stays ' +
      `a text, as "1/2" and "007". An apostrophe keeps the number of a clause as it is written, "'2.10": it would become 2.1, or "2,1". ` +
      'Empty texts empty their cells. A single row of formulas is copied down over all rows of "cells".',
    inputSchema: {
      type: 'object',
      properties: { cells: CELLS, rows: { type: 'array', items: { type: 'array', items: { type: 'string' } } } },
      required: ['cells', 'rows'],
    },
    async run({ cells, rows }, running) {
      const given = fieldsOf(rows)
      const named = findCells(context, cells)
      places.refuseMoved(named)
      const written = copiedDown(given, named.area)
      const place = placeFor(written, named)
      refuseFaults(editor.book, place, written)
      refuseOverflow(String(cells), named.area, place.area)
      refuseCovered(desk, place, written)
      await refuseBareParts(desk, place, written)
      await refuseOthers(desk, place, written)
      // The end of the last line keeps an empty one from being taken for nothing.
      const text = written.map(row => `${row.map(quoted).join('\t')}\n`).join('')
      const paste = async (): Promise<Refusal | undefined> => {
        const refusal = pasteForeign(editor, { html: '', text }, modelRules(desk), { isAnywhere: true })
        if (!refusal) await growTableOver(editor, place.area, false)
        return refusal
      }
      const { formulas: lost, others } = await contentsUnder(desk, place, written)
      const added = await addedToList(desk, place, written)
      const looks = await looksOfNewColumns(editor, place)
      await changeCells(desk, place, running, () => asPart(paste, place))
      if (looks.length > 0) await asPart(async () => editor.edit(workbook => editCells(workbook, place.sheetId, looks)))
      const continued = added.length > 0 ? await asPart(() => continueFormulas(editor, place)) : []
      for (const cell of continued) await asPart(async () => undefined, { sheetId: place.sheetId, area: areaOf(cell, cell) })
      const touched = { sheetId: place.sheetId, area: continued.reduce(covering, place.area) }
      await widen(context, touched)
      const short = await sumsEndingAbove(editor, place.sheetId, added)
      const hidden = hiddenRows(editor.book, editor.book.sheet(place.sheetId), place.area)
      return [
        await readCells(desk, touched),
        ...(continued.length > 0
          ? [`These go on with the formulas of the rows above: ${continued.map(({ row, column }) => toA1Address(row, column)).join(', ')}`]
          : []),
        ...(hidden.length > 0
          ? [`The user does not see these rows: ${hidden.join(', ')}. Put back what they held, unless he means them too`]
          : []),
        ...(Object.keys(lost).length > 0 ? [`These formulas are gone: ${JSON.stringify(lost)}`] : []),
        ...(Object.keys(others).length > 0 ? [`Before, these held ${JSON.stringify(others)}`] : []),
        ...(Object.keys(short).length > 0
          ? [
              `These formulas end above the new cells, and leave them out: ${JSON.stringify(short)}. Write them anew if they are to count these`,
            ]
          : []),
      ].join('\n')
    },
  }
}

function fieldsOf(rows: unknown): string[][] {
  const fields = (Array.isArray(rows) ? rows : []).map(row =>
    (Array.isArray(row) ? row : [row]).map(field => inEnglish(writtenField(fieldText(field)))),
  )
  if (fields.every(({ length }) => length === 0)) throw new Error('There are no rows to write')
  return fields
}

/** Some models write formulas as the user reads them. Where semicolons stand between arguments, a comma is a decimal one. */
function inEnglish(field: string): string {
  if (!/^=./s.test(field)) return field
  const hasSemicolons = field.replaceAll(/"[^"]*"|\{[^}]*\}/g, '').includes(';')
  return englishWriting(field, hasSemicolons ? ',' : '.')
}

function fieldText(field: unknown): string {
  if (field === undefined || field === null) return ''
  if (typeof field === 'string' || typeof field === 'number' || typeof field === 'boolean') return String(field)
  throw new Error('A cell takes a text. Write rows as [["Rate", "1.5"]]')
}

/** A column of a year's entries has the same formula in a thousand rows: nobody writes it out so often. */
function copiedDown(rows: string[][], area: CellArea): string[][] {
  const [formulas = [], ...others] = rows
  const height = area.endRow - area.startRow + 1
  if (others.length > 0 || height === 1 || !formulas.every(field => /^=./s.test(field))) return rows
  if (height * formulas.length > MOST_COPIED) throw new Error('These are too many rows. Name those that have entries, such as "H2:H900"')
  const from = { row: area.startRow, column: area.startColumn }
  return Array.from({ length: height }, (_, down) =>
    formulas.map(field => `=${movedFormula(field.slice(1), from, { ...from, row: from.row + down })}`),
  )
}

function quoted(field: string): string {
  return /^"|[\t\n]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field
}

function placeFor(rows: readonly string[][], { sheetId, area: { startRow, startColumn } }: SheetCells): SheetCells {
  const width = Math.max(...rows.map(({ length }) => length))
  return { sheetId, area: { startRow, startColumn, endRow: startRow + rows.length - 1, endColumn: startColumn + width - 1 } }
}

function refuseFaults(book: Book, { sheetId, area }: SheetCells, rows: readonly string[][]): void {
  for (const [down, fields] of rows.entries()) {
    for (const [across, field] of fields.entries()) {
      if (!/^=./s.test(field)) continue
      const place = { row: area.startRow + down, column: area.startColumn + across }
      const { formula, fault } = readFormula(field, book, book.sheet(sheetId), place)
      if (!fault) continue
      const where = formula.slice(fault.at, fault.at + 20)
      throw new Error(`${field} is no formula: ${FAULTS[fault.fault]}${where && ` at "${where}"`}. Nothing was written`)
    }
  }
}

/** A single cell names where the rows begin. */
function refuseOverflow(named: string, area: CellArea, wanted: CellArea): void {
  const [height, width] = sizeOf(area)
  const [rows, columns] = sizeOf(wanted)
  if (isOneCell(area) || (rows <= height && columns <= width)) return
  throw new Error(`"${named}" has ${height} × ${width} cells (rows × columns), and "rows" ${rows} × ${columns}. Nothing was written`)
}

function sizeOf({ startRow, startColumn, endRow, endColumn }: CellArea): [height: number, width: number] {
  return [endRow - startRow + 1, endColumn - startColumn + 1]
}

/** Only the first one of merged cells shows anything: a form may have its label in two cells, and the field in the third. */
function refuseCovered({ editor: { book } }: Desk, { sheetId, area }: SheetCells, rows: readonly string[][]): void {
  for (const merge of book.feature(book.sheet(sheetId), 'merges')) {
    const { startRow, startColumn, endRow, endColumn } = merge
    for (let row = Math.max(startRow, area.startRow); row <= Math.min(endRow, area.endRow); row++) {
      for (let column = Math.max(startColumn, area.startColumn); column <= Math.min(endColumn, area.endColumn); column++) {
        if ((row === startRow && column === startColumn) || !rows[row - area.startRow]?.[column - area.startColumn]) continue
        const [cell, first, next] = [toA1Address(row, column), toA1Address(startRow, startColumn), toA1Address(startRow, endColumn + 1)]
        throw new Error(
          `${cell} is merged into ${referenceText(merge)}, of which only ${first} is seen. The cell beside it is ${next}. Nothing was written`,
        )
      }
    }
  }
}

/** Where percentages are shown, a model means 24 % by 0.24 as often as by 24. */
async function refuseBareParts({ editor: { book, file } }: Desk, { sheetId, area }: SheetCells, rows: readonly string[][]): Promise<void> {
  const sheet = book.sheet(sheetId)
  if (sheet.source !== undefined) await file.load(sheet.source)
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    for (const { column, cell } of cells) {
      const field = rows[row - area.startRow]?.[column - area.startColumn] ?? ''
      if (!cell.style.numberFormat?.includes('%') || !/^-?\d+(?:\.\d+)?$/.test(field) || Number(field) === 0) continue
      throw new Error(`${toA1Address(row, column)} shows percentages. Write "24%", and not "0.24" or "24". Nothing was written`)
    }
  }
}

/** What the user could not enter himself, since the cell only takes what stands in its list. */
async function refuseOthers(desk: Desk, { sheetId, area }: SheetCells, rows: readonly string[][]): Promise<void> {
  const { book, calculation, format } = desk.editor
  const onSheet = { book, calculation, format, sheet: book.sheet(sheetId) }
  for (const [down, fields] of rows.entries()) {
    for (const [across, field] of fields.entries()) {
      const place = { row: area.startRow + down, column: area.startColumn + across }
      const rule = field && !field.startsWith('=') ? validationAt(onSheet, place) : undefined
      if (!rule?.showErrorMessage || (rule.errorStyle ?? 'stop') !== 'stop') continue
      const { value } = readTyped(field, modelRules(desk))
      if (rule.ruleType !== 'list') {
        if (isAllowed(onSheet, rule, place, value) !== false) continue
        const limits = rule.formulas.map(limit => {
          const isDay = rule.ruleType === 'date' && /^\d+$/.test(limit)
          return isDay ? toldCell({ value: Number(limit), style: { numberFormat: 'yyyy-mm-dd' } }, format) : limit
        })
        const wanted = [rule.ruleType, rule.operator ?? 'between', limits.join(' and '), rule.error && `(${rule.error})`]
        throw new Error(`${toA1Address(place.row, place.column)} only takes this: ${wanted.filter(Boolean).join(' ')}. Nothing was written`)
      }
      const choices = await choicesOf(onSheet, rule, place)
      if (isAmong(onSheet, choices, value)) continue
      const told = choices.slice(0, MOST_CHOICES).map(({ value, numberFormat }) => {
        return JSON.stringify(toldCell({ value, style: { numberFormat } }, format))
      })
      throw new Error(`${toA1Address(place.row, place.column)} only takes one of these: ${told.join(', ')}. Nothing was written`)
    }
  }
}

/** By cells, what goes. A model that takes a total for an amount, or a filled row for an empty one, writes over it and notices nothing. */
async function contentsUnder(
  { editor: { book, file, format } }: Desk,
  { sheetId, area }: SheetCells,
  rows: readonly string[][],
): Promise<{ formulas: Record<string, string>; others: Record<string, string> }> {
  const sheet = book.sheet(sheetId)
  if (sheet.source !== undefined) await file.load(sheet.source)
  const [formulas, others]: Record<string, string>[] = [{}, {}]
  let count = 0
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    for (const { column, cell } of cells) {
      const field = rows[row - area.startRow]?.[column - area.startColumn]
      if (field === undefined) continue
      const address = toA1Address(row, column)
      if (cell.formula) {
        if (!field.startsWith('=')) formulas![address] = `=${book.formula(sheet, cell.formula)}`
      } else if (cell.value !== null && count < MOST_TOLD) {
        const text = toldCell(cell, format)
        if (text === field) continue
        others![address] = text
        count++
      }
    }
  }
  return { formulas: formulas!, others: others! }
}

function covering({ startRow, startColumn, endRow, endColumn }: CellArea, { row, column }: Place): CellArea {
  return {
    startRow: Math.min(startRow, row),
    startColumn: Math.min(startColumn, column),
    endRow: Math.max(endRow, row),
    endColumn: Math.max(endColumn, column),
  }
}

/** What comes into empty cells of the first row, but for totals: it may go on with the list above. */
async function addedToList(
  { editor: { book } }: Desk,
  { sheetId, area }: SheetCells,
  [fields = []]: readonly string[][],
): Promise<Place[]> {
  const { startRow: row, startColumn } = area
  const taken = new Set<number>()
  for await (const { cells } of readEntered(book, book.sheet(sheetId), { ...area, endRow: row })) {
    for (const { column, cell } of cells) if (cell.value !== null || cell.formula) taken.add(column)
  }
  return fields
    .map((field, across) => ({ field, row, column: startColumn + across }))
    .filter(({ field, column }) => field !== '' && !taken.has(column) && !isTotal(field, { row, column }))
}
