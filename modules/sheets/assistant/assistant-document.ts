// What the assistant knows of the workbook, and what it may do there: read any cells, write and format them as the user would, and add
// pictures. All changes of an answer are undone as one.

import { getUiLang } from '../../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { columnToLetters, lettersToColumn, toA1Address } from '../../../main/xlsx/package'
import type { AssistantDocument, AssistantTool, RunningAnswer } from '../../assistant'
import type { Book } from '../book/book'
import { filteredOut, rowsHiddenInFile, shownRowsFrom } from '../book/filters-now'
import { readEntered, readRows } from '../book/read-cells'
import { pasteForeign } from '../editing/clipboard'
import { continueFormulas } from '../editing/continued-formulas'
import { applyStyle } from '../editing/formats'
import { wideningFor } from '../editing/grown-lines'
import { refusalOf, sheetRefusal, type Refusal } from '../editing/guard'
import { isTotal, lengthenSums, sumsEndingAbove, totalledBy } from '../editing/longer-sums'
import { hasMergedCells, looksLikeHeader } from '../editing/list-rows'
import { deletionOf, insertSelected } from '../editing/rows-columns'
import { withNeighbours, withoutTotal } from '../editing/selected-cells'
import { insertSheet, isStructureLocked } from '../editing/sheets'
import { sortArea } from '../editing/sort'
import { insertLocalPicture, localPictureOf } from '../features/drawings/insert'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import { growTableOver } from '../features/tables/grow-table'
import { choicesOf, isAllowed, isAmong, validationAt } from '../features/validation/allowed'
import type { CellEntry } from '../entry/cell-entry'
import { readTyped, type TypingRules } from '../entry/typed-value'
import { readRanges, selectionOf, type SheetCells } from '../formula/cell-ranges'
import { movedFormula, referenceText } from '../formula/references'
import type { FormulaFault } from '../formula/tokens'
import { readFormula } from '../formula/written-formula'
import { followerOf, type Place } from '../model/steps'
import { insertLines } from '../model/edits/lines'
import { sheetNameFault, type SheetNameFault } from '../model/edits/sheets'
import type { Sheet, Workbook } from '../model/workbook'
import { refusalText } from '../saving/refusal-text'
import { csvText } from '../saving/csv-text'
import { contains, isWholeColumns } from '../model/selection'
import type { Desk } from '../desk/desk'
import { KnownPlaces } from './known-places'
import { withNames } from './named-cells'
import { toldCell } from './told-cell'
import { writtenField } from './written-field'

const MOST_CELLS = 5_000
const MOST_COPIED = 50_000
/** Cells of a selection whose content is told at once. */
const MOST_TOLD = 200
/** Reports may have one in each row. */
const MOST_MERGED = 200
/** Rows of a sorted list. */
const MOST_SORTED_TOLD = 3
const LOOK_AGAIN_MS = 300

const CELLS = { type: 'string', description: 'Such as "B2:D9", or "Costs!B2:D9" on another sheet than the one that is shown' }
const LINES = { type: 'string', description: 'Such as "8:8" for a row, "C:D" for two columns, or "Costs!8:8" on another sheet' }
const STYLE =
  '{bold?, italic?, underline?, fontSize?, fontColor?: "#rrggbb", fillColor?: "#rrggbb", horizontalAlignment?: "left"|"center"|"right", ' +
  'wrapText?, numberFormat?: as "#,##0.00" or "yyyy-mm-dd"}'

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

const NAME_FAULTS: Record<SheetNameFault, string> = {
  empty: 'is no name',
  long: 'is too long for a sheet: the most are 31 letters',
  characters: 'has signs that no sheet can have in its name, such as "/" or ":"',
  taken: 'is the name of another sheet',
}

export function assistantDocument(desk: Desk): AssistantDocument {
  const { editor, session } = desk
  /** The answer whose steps are joined at its end. Those are single until then: one may have to be taken back. */
  let answer = {}
  /** With the steps of the workbook by then: rows that come later move them on. */
  let changed: (SheetCells & { steps: number })[] = []
  const places = new KnownPlaces(() => editor.book.workbook.steps)
  const asPart: AsPart = async (work, cells) => {
    const result = await editor.editAsPart(answer, work)
    if (cells) changed.push({ ...cells, steps: editor.book.workbook.steps.length })
    return result
  }
  return {
    get name() {
      return session.title
    },
    async readText() {
      const { book, sheet, format } = editor
      places.tell()
      const names = book.workbook.sheets.map(({ name, isHidden }) => `${JSON.stringify(name)}${isHidden ? ' (hidden)' : ''}`)
      const rows = withNames(readRows(editor, sheet), book.usedArea(sheet).endColumn + 1)
      const text = await csvText(rows, { ...format, separators: undefined }, toldCell)
      const notes = Object.entries(toldNotes(book, sheet)).map(([cell, note]) => `${cell}: ${note}\n`)
      const told = `Sheets: ${names.join(', ')}. This is ${JSON.stringify(sheet.name)}, with its letters and numbers around the cells:\n${text}`
      // The fields of forms: the cell beside a label is often covered by its words.
      const merges = book.feature(sheet, 'merges').toSorted((a, b) => a.startRow - b.startRow || a.startColumn - b.startColumn)
      const merged = merges.slice(0, MOST_MERGED).map(area => referenceText(area))
      return (
        told +
        toldHidden(hiddenRows(book, sheet)) +
        (merged.length > 0 ? `\nMerged cells, where forms have their fields: ${merged.join(', ')}\n` : '') +
        (notes.length > 0 ? `\nNotes on its cells:\n${notes.join('')}` : '')
      )
    },
    async tellPlace() {
      const { book, snapshot } = editor
      const selected = snapshot.selection.ranges.map(area => ({ sheetId: snapshot.sheetId, area }))
      const names = selected.map(cells => reference(book, cells)).join(', ')
      const isFew = selected.reduce((sum, { area }) => sum + cellsIn(area), 0) <= MOST_TOLD
      const contents = isFew ? await Promise.all(selected.map(cells => readCells(desk, cells))) : []
      return `The cells ${names} are selected.${contents.length > 0 ? ` They hold ${contents.join(' and ')}` : ''}`
    },
    async insertPicture(picture) {
      const local = await localPictureOf(picture)
      await editor.editAsPart(answer, () => insertPicture(desk, local))
    },
    tools: assistantTools(desk, asPart, places).map(tool => ({
      ...tool,
      async run(input, running) {
        places.begin(running)
        try {
          return await tool.run(input, running)
        } finally {
          places.tell()
        }
      },
    })),
    endAnswer() {
      editor.join(answer)
      answer = {}
      const { book } = editor
      const places = changed.flatMap(({ sheetId, area, steps }) => {
        const now = followerOf(book.workbook.steps.slice(steps), sheetId).area(area)
        return now && book.workbook.sheets.some(({ id }) => id === sheetId) ? reference(book, { sheetId, area: now }) : []
      })
      const cells = [...new Set(places)].join(', ')
      changed = []
      return cells ? [desk.t('changedCells', { cells })] : []
    },
  }
}

/** What the user does meanwhile is his own: only the change itself is a part of the answer. He is told of the cells that it touched. */
type AsPart = <Result>(work: () => Promise<Result>, cells?: SheetCells) => Promise<Result>

function assistantTools(desk: Desk, asPart: AsPart, places: KnownPlaces): AssistantTool[] {
  const { editor, t } = desk
  /** The model does not see that numbers no longer fit. */
  const widen = async ({ sheetId, area }: SheetCells): Promise<void> => {
    const wider = desk.place && (await wideningFor(editor, desk.place.grid, sheetId, area))
    if (wider) await asPart(async () => editor.edit(wider))
  }
  return [
    {
      name: 'read_cells',
      label: t('readingCells'),
      description:
        `Reads cells as JSON, with their formulas. At most ${MOST_CELLS} at once; empty ones are left out. ` +
        `"'650" is a text, which sums leave out.`,
      inputSchema: { type: 'object', properties: { cells: CELLS }, required: ['cells'] },
      run: ({ cells }) => readCells(desk, findCells(desk, cells)),
    },
    {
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
        const given = (Array.isArray(rows) ? rows : []).map(row =>
          (Array.isArray(row) ? row : [row]).map(field => writtenField(fieldText(field))),
        )
        const width = Math.max(0, ...given.map(({ length }) => length))
        if (width === 0) throw new Error('There are no rows to write')
        const { sheetId, area } = findCells(desk, cells)
        places.refuseMoved({ sheetId, area })
        const written = copiedDown(given, area)
        const { startRow, startColumn } = area
        for (const [down, fields] of written.entries())
          for (const [across, field] of fields.entries())
            refuseFault(editor.book, sheetId, { row: startRow + down, column: startColumn + across }, field)
        const [height, columns] = [area.endRow - startRow + 1, area.endColumn - startColumn + 1]
        if (cellsIn(area) > 1 && (written.length > height || width > columns)) {
          const size = `${written.length} × ${width}`
          throw new Error(`"${String(cells)}" has ${height} × ${columns} cells (rows × columns), and "rows" ${size}. Nothing was written`)
        }
        const target = { startRow, startColumn, endRow: startRow + written.length - 1, endColumn: startColumn + width - 1 }
        // The end of the last line keeps an empty one from being taken for nothing.
        const text = written.map(row => `${row.map(quoted).join('\t')}\n`).join('')
        const rules = modelRules(desk)
        const place = { sheetId, area: target }
        refuseCovered(desk, place, written)
        await refuseBareParts(desk, place, written)
        await refuseOthers(desk, place, written)
        const paste = async (): Promise<Refusal | undefined> => {
          const refusal = pasteForeign(editor, { html: '', text }, rules, { isAnywhere: true })
          if (!refusal) await growTableOver(editor, target, false)
          return refusal
        }
        const write = (): Promise<Refusal | undefined> => asPart(paste, place)
        const { formulas: lost, others } = await contentsUnder(desk, place, written)
        const added = await addedToList(desk, place, written)
        await changeCells(desk, place, running, write)
        const continued = added.length > 0 ? await asPart(async () => continueFormulas(editor, place)) : []
        const touched = continued.reduce((all, { row, column }) => covering(all, row, column), target)
        for (const { row, column } of continued)
          await asPart(async () => undefined, { sheetId, area: { startRow: row, endRow: row, startColumn: column, endColumn: column } })
        await widen({ sheetId, area: touched })
        const short = await sumsEndingAbove(editor, sheetId, added)
        const hidden = hiddenRows(editor.book, editor.book.sheet(sheetId), target)
        return [
          await readCells(desk, { sheetId, area: touched }),
          ...(continued.length > 0
            ? [
                `These go on with the formulas of the rows above: ${continued.map(({ row, column }) => toA1Address(row, column)).join(', ')}`,
              ]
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
    },
    {
      name: 'insert_lines',
      label: t('changingCells'),
      description:
        'Inserts empty rows or columns before those that are named, as many as these. What stands there moves on, and formulas follow. New rows ' +
        'look like the one above, and have the formulas of their table. Use it where something is to come between others, such as a row above ' +
        'a total, and at the end of a list, and write into the new cells then. Sums of the list take them in.',
      inputSchema: {
        type: 'object',
        properties: { lines: LINES },
        required: ['lines'],
      },
      async run({ lines }, running) {
        const { sheetId, area } = findCells(desk, wholeLines(lines))
        const isColumns = isWholeColumns(area)
        const place = { sheetId, area: isColumns ? area : { ...area, startColumn: 0, endColumn: LAST_COLUMN } }
        places.refuseMoved(place, true)
        const [from, to] = isColumns ? [area.startColumn, area.endColumn] : [area.startRow, area.endRow]
        await refuseUnwritable(desk, workbook => insertLines(workbook, sheetId, isColumns ? 'columns' : 'rows', from, to - from + 1))
        await changeCells(desk, place, running, () => asPart(async () => insertSelected(editor), place), sheetRefusal)
        places.noteInserted(place)
        await asPart(() => lengthenSums(editor, place))
        const around = isColumns
          ? { ...area, startColumn: Math.max(0, area.startColumn - 1), endColumn: Math.min(LAST_COLUMN, area.endColumn + 1) }
          : { ...place.area, startRow: Math.max(0, area.startRow - 1), endRow: Math.min(LAST_ROW, area.endRow + 1) }
        const told = await readCells(desk, { sheetId, area: around })
        return `${reference(editor.book, place)} is empty now, or has formulas. With its neighbours: ${told}`
      },
    },
    {
      name: 'delete_lines',
      label: t('changingCells'),
      description:
        'Deletes whole rows or columns with all that they hold. What stands behind them moves up, and formulas follow. Of several at once ' +
        'give the last ones first.',
      inputSchema: { type: 'object', properties: { lines: LINES }, required: ['lines'] },
      async run({ lines }, running) {
        const { sheetId, area } = findCells(desk, wholeLines(lines))
        const isColumns = isWholeColumns(area)
        const place = { sheetId, area: isColumns ? area : { ...area, startColumn: 0, endColumn: LAST_COLUMN } }
        places.refuseMoved(place, true)
        const { startRow, endRow, startColumn, endColumn } = area
        const told = await readCells(desk, place)
        const isHidden = isColumns ? undefined : filteredOut(editor.book, editor.book.sheet(sheetId))
        const hidden = isHidden ? hiddenRows(editor.book, editor.book.sheet(sheetId), place.area, isHidden) : []
        // Whoever names nothing but hidden rows means them.
        const isMeant = !!isHidden && shownRowsFrom(startRow, isHidden)(0) > endRow
        const span: [number, number] = isColumns ? [startColumn, endColumn] : [startRow, endRow]
        const remove = await deletionOf(editor, sheetId, isColumns ? 'columns' : 'rows', [span], isMeant)
        await refuseUnwritable(desk, remove)
        await changeCells(desk, place, running, () => asPart(async () => editor.edit(remove), place), sheetRefusal)
        const left =
          hidden.length > 0 && !isMeant ? `, but for the hidden rows ${hidden.join(', ')}, which are deleted when they are named alone` : ''
        return `${reference(editor.book, place)} is deleted${left}. It held ${told}`
      },
    },
    {
      name: 'sort_rows',
      label: t('changingCells'),
      description:
        'Sorts the rows of a list with all that they hold; formulas follow. Use it instead of writing them anew. A header and a total stay.',
      inputSchema: {
        type: 'object',
        properties: {
          cells: CELLS,
          by: {
            type: 'string',
            description: 'The column that counts, such as "B". With "B,A" rows that are the same in B are sorted by A',
          },
          descending: { type: 'boolean' },
          has_header: { type: 'boolean', description: 'Whether the first row of "cells" is a header, and no entry' },
        },
        required: ['cells', 'by', 'has_header'],
      },
      async run({ cells, by, descending = false, has_header: hasHeader }, running) {
        const { sheetId, area } = findCells(desk, cells)
        places.refuseMoved({ sheetId, area })
        const sheet = editor.book.sheet(sheetId)
        if (sheet.source !== undefined) await editor.file.load(sheet.source)
        const list = await listIn(editor.book, sheet, area)
        const keys = String(by)
          .split(',')
          .map(name => ({ column: columnOf(name, list), isDescending: descending === true }))
        const isHeader =
          (await looksLikeHeader(editor, list, sheet)) || (hasHeader === true && !(await isBelowEntries(editor.book, sheet, list)))
        const rows = isHeader ? { ...list, startRow: list.startRow + 1 } : list
        const place = { sheetId, area: rows }
        const before = await resultsIn(desk, place)
        await refuseSubtotals(editor.book, place)
        if (hasMergedCells(editor, sheetId, rows)) throw new Error('These rows have merged cells, and cannot be sorted')
        await changeCells(desk, place, running, () => asPart(() => sortArea(editor, rows, keys), place))
        places.noteSorted(place)
        const after = await resultsIn(desk, place)
        // Whoever sorts an account by hand sees his balances.
        const others = [...before].flatMap(([column, results]) => (after.get(column) === results ? [] : columnToLetters(column)))
        const order =
          others.length > 0
            ? `\nThe formulas in ${others.join(', ')} count on the order of the rows, and give other results now. Read them, and mend what is wrong`
            : ''
        const texts = (await Promise.all(keys.map(({ column }) => datesAsText(desk, place, column)))).join('')
        const isHidden = filteredOut(editor.book, editor.book.sheet(sheetId))
        const start = { ...rows, endRow: Math.min(rows.endRow, shownRowsFrom(rows.startRow, isHidden)(MOST_SORTED_TOLD - 1)) }
        const left = isHidden ? '\nThe rows that a filter hides stay where they are' : ''
        return `${reference(editor.book, place)} is sorted, and begins with ${await readCells(desk, { sheetId, area: start })}${left}${order}${texts}`
      },
    },
    {
      name: 'add_sheet',
      label: t('changingCells'),
      description: 'Adds an empty sheet behind the one that is shown, and shows it.',
      inputSchema: { type: 'object', properties: { name: { type: 'string' } }, required: ['name'] },
      async run({ name }, running) {
        const wanted = String(name).trim()
        if (isStructureLocked(editor)) throw new Error('The sheets of this workbook are protected')
        const fault = sheetNameFault(editor.book.workbook, wanted)
        if (fault) throw new Error(`${JSON.stringify(wanted)} ${NAME_FAULTS[fault]}`)
        await untilEntered(desk, running)
        const place = desk.entry.hasKeys ? editor.snapshot : undefined
        await asPart(async () => insertSheet(editor, () => wanted))
        if (place) editor.showSheet(place.sheetId, place.selection)
        return `The sheet ${JSON.stringify(wanted)} is there, and empty`
      },
    },
    {
      name: 'format_cells',
      label: t('changingCells'),
      description: 'Changes the look of cells.',
      inputSchema: {
        type: 'object',
        properties: { cells: CELLS, style: { type: 'object', description: STYLE } },
        required: ['cells', 'style'],
      },
      async run({ cells, style }, running) {
        const { styleOf } = await import('./style-of')
        const edit = styleOf(style, STYLE)
        const { sheetId, area } = findCells(desk, cells)
        places.refuseMoved({ sheetId, area })
        await changeCells(desk, { sheetId, area }, running, () => asPart(() => applyStyle(editor, edit, [area]), { sheetId, area }))
        await widen({ sheetId, area })
        const sheet = editor.book.sheet(sheetId)
        const hidden = hiddenRows(editor.book, sheet, area, filteredOut(editor.book, sheet) ?? (() => false))
        return `The cells have this look${hidden.length > 0 ? `, but for those in the hidden rows ${hidden.join(', ')}` : ''}`
      },
    },
    {
      name: 'insert_picture_file',
      label: t('addingPicture'),
      description: 'Puts a picture from the user’s disk onto the sheet. Only for a path that he has named himself; he is asked first.',
      inputSchema: {
        type: 'object',
        properties: { path: { type: 'string', description: 'Absolute, or beginning with "~/"' } },
        required: ['path'],
      },
      async run({ path }) {
        const picture = await editor.api.readPicture(String(path))
        if (!picture) throw new Error('The user does not want this picture on the sheet')
        await asPart(() => insertPicture(desk, picture))
        return 'The picture is on the sheet'
      },
    },
  ]
}

/** Without a total and what is empty at its end. Of whole columns the first list is meant: other ones may follow it. */
async function listIn(book: Book, sheet: Sheet, area: CellArea): Promise<CellArea> {
  let endRow = area.startRow
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    if (!cells.some(({ cell }) => cell.value !== null || cell.formula)) continue
    if (isWholeColumns(area) && row > endRow + 1) break
    endRow = row
  }
  return withoutTotal(book, sheet, await withNeighbours(book, sheet, { ...area, endRow }))
}

/** Whether all columns go on from the row above. A model that leaves the header out may still say that the list has one. */
async function isBelowEntries(book: Book, sheet: Sheet, area: CellArea): Promise<boolean> {
  const row = area.startRow - 1
  if (row < 0) return false
  let count = 0
  for await (const { cells } of readEntered(book, sheet, { ...area, startRow: row, endRow: row })) {
    count += cells.filter(({ cell }) => cell.value !== null || cell.formula).length
  }
  return count === area.endColumn - area.startColumn + 1
}

/** They would be torn from what they add up, and so would the headings of the parts. */
async function refuseSubtotals(book: Book, { sheetId, area }: SheetCells): Promise<void> {
  const sheet = book.sheet(sheetId)
  const parts = new Set<string>()
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    for (const { column, cell } of cells) {
      const added = cell.formula && totalledBy(`=${book.formula(sheet, cell.formula)}`, { row, column })
      if (added) parts.add(referenceText({ ...area, startRow: added.startRow, endRow: added.endRow }, sheet.name))
    }
  }
  if (parts.size === 0) return
  throw new Error(`There are subtotals between these rows. Nothing was changed. Sort each part by itself: ${[...parts].join(', ')}`)
}

function columnOf(name: string, { startColumn, endColumn }: CellArea): number {
  const column = lettersToColumn(name.trim().toUpperCase())
  if (column >= startColumn && column <= endColumn) return column
  throw new Error(
    `"${name.trim()}" is no column of these cells. Name it by its letters, as "${columnToLetters(startColumn)}". Nothing was changed`,
  )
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

/** Tables keep their columns and headers, for example. The user's own change would be taken back a moment later, and he would be told. */
async function refuseUnwritable({ editor }: Desk, change: (workbook: Workbook) => Workbook): Promise<void> {
  const refusal = await editor.calculation.refusalOf(change(editor.book.workbook))
  if (refusal) throw new Error(`${refusalText(refusal, getUiLang())} Nothing was changed`)
}

function refuseFault(book: Book, sheetId: string, place: Place, field: string): void {
  if (!/^=./s.test(field)) return
  const { formula, fault } = readFormula(field, book, book.sheet(sheetId), place)
  if (!fault) return
  const where = formula.slice(fault.at, fault.at + 20)
  throw new Error(`${field} is no formula: ${FAULTS[fault.fault]}${where && ` at "${where}"`}. Nothing was written`)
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

const MOST_CHOICES = 50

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

/** As the descriptions of the tools tell it to write. */
function modelRules(desk: Desk): TypingRules {
  return { ...desk.rules(), separators: { decimal: '.', group: ',' }, dateOrder: 'ymd' }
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

function covering({ startRow, endRow, startColumn, endColumn }: CellArea, row: number, column: number): CellArea {
  return {
    startRow: Math.min(startRow, row),
    endRow: Math.max(endRow, row),
    startColumn: Math.min(startColumn, column),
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

/** Lists of other programs often have such ones: "05/02/2026" comes before "28/01/2026". */
async function datesAsText({ editor }: Desk, { sheetId, area }: SheetCells, column: number): Promise<string> {
  for await (const { cells } of readRows(editor, editor.book.sheet(sheetId), { ...area, startColumn: column, endColumn: column })) {
    const text = cells.map(({ cell }) => cell.value).find(value => typeof value === 'string' && /^\d+(?:[./,-]\d+)*$/.test(value))
    if (text === undefined) continue
    return (
      `\n${columnToLetters(column)} has dates or numbers that are texts, such as "'${String(text)}", and texts are sorted by their letters, behind ` +
      'all others. If that is not the order that the user wants, write them anew without the apostrophe, dates as 2026-03-31, and sort again'
    )
  }
  return ''
}

/** Of the formulas in each column, whatever their order. */
async function resultsIn({ editor }: Desk, { sheetId, area }: SheetCells): Promise<Map<number, string>> {
  const results = new Map<number, unknown[]>()
  for await (const { cells } of readRows(editor, editor.book.sheet(sheetId), area)) {
    for (const { column, cell } of cells) {
      if (!cell.formula) continue
      const values = results.get(column) ?? []
      values.push(cell.value)
      results.set(column, values)
    }
  }
  return new Map(Array.from(results, ([column, values]) => [column, JSON.stringify(values.map(String).toSorted())]))
}

function reference(book: Book, { sheetId, area }: SheetCells): string {
  return referenceText(area, book.sheet(sheetId).name)
}

function cellsIn({ startRow, startColumn, endRow, endColumn }: CellArea): number {
  return (endRow - startRow + 1) * (endColumn - startColumn + 1)
}

function findCells({ editor: { book, snapshot } }: Desk, text: unknown): SheetCells {
  // Sheets are told in quotation marks.
  const asked = String(text).replace(/^"(.*)"!/, '$1!')
  const at = asked.lastIndexOf('!')
  // Formulas put names with blanks between apostrophes; models forget them.
  const inQuotes = `'${asked.slice(0, at).replaceAll(/^'|'$/g, '').replaceAll("'", "''")}'${asked.slice(at)}`
  const [found, ...others] = readRanges(book, snapshot.sheetId, asked) ?? readRanges(book, snapshot.sheetId, inQuotes) ?? []
  if (others.length > 0) throw new Error(`"${asked}" names several ranges. Give one in each call`)
  if (found) return found
  const names = book.workbook.sheets.map(({ name }) => name).join(', ')
  throw new Error(`"${asked}" names no cells. Name them as "B2:D9" or "Costs!B2:D9". The sheets are ${names}`)
}

/** Models write "8" for the row "8:8". */
function wholeLines(lines: unknown): string {
  return String(lines).replace(/(^|!)(\d+|[a-z]{1,3})$/i, '$1$2:$2')
}

async function readCells({ editor }: Desk, { sheetId, area }: SheetCells): Promise<string> {
  const { book, file, format } = editor
  const sheet = book.sheet(sheetId)
  if (sheet.source !== undefined) await file.load(sheet.source)
  const notes = toldNotes(book, sheet, area)
  const hidden = hiddenRows(book, sheet, area)
  const found: Record<string, unknown> = {
    ...(Object.keys(notes).length > 0 && { notes }),
    ...(hidden.length > 0 && { 'hidden rows': hidden.join(', ') }),
  }
  let count = 0
  for await (const { row, cells } of readRows(editor, sheet, area)) {
    for (const { column, cell } of cells) {
      if (cell.value === null && !cell.formula) continue
      if (++count > MOST_CELLS) return JSON.stringify({ ...found, isCutOff: true })
      const text = toldCell(cell, format)
      found[toA1Address(row, column)] = cell.formula ? { formula: `=${book.formula(sheet, cell.formula)}`, result: text } : text
    }
  }
  return JSON.stringify(found)
}

const MOST_HIDDEN = 200

/** By a filter, or by the user: he means no row that he does not see. As "4" and "6:9". */
function hiddenRows(book: Book, sheet: Sheet, area?: CellArea, isHidden = hiddenIn(book, sheet)): string[] {
  const spans: { from: number; to: number }[] = []
  const end = Math.min(area?.endRow ?? LAST_ROW, book.usedArea(sheet).endRow)
  for (let row = area?.startRow ?? 0; row <= end && spans.length <= MOST_HIDDEN; row++) {
    if (!isHidden(row)) continue
    const last = spans.at(-1)
    if (last?.to === row - 1) last.to = row
    else spans.push({ from: row, to: row })
  }
  const told = spans.map(({ from, to }) => (from === to ? `${from + 1}` : `${from + 1}:${to + 1}`))
  return told.length > MOST_HIDDEN ? [...told.slice(0, MOST_HIDDEN), '…'] : told
}

function hiddenIn(book: Book, sheet: Sheet): (row: number) => boolean {
  const [isFilteredOut, isHiddenByHand] = [filteredOut(book, sheet), rowsHiddenInFile(book, sheet)]
  return row => isFilteredOut?.(row) === true || isHiddenByHand(sheet.rows.idAt(row))
}

function toldHidden(rows: readonly string[]): string {
  return rows.length > 0 ? `\nHidden rows, which the user does not see: ${rows.join(', ')}\n` : ''
}

/** By cells. Many programs begin a note with the name of its author. */
function toldNotes(book: Book, sheet: Sheet, area?: CellArea): Record<string, string> {
  const notes = book.feature(sheet, 'notes').filter(place => !area || contains(area, place))
  return Object.fromEntries(
    notes.map(({ row, column, author, text, conversation }) => [
      toA1Address(row, column),
      conversation ?? (text.startsWith(author) ? text : `${author}: ${text}`),
    ]),
  )
}

function fieldText(field: unknown): string {
  if (field === undefined || field === null) return ''
  if (typeof field === 'string' || typeof field === 'number' || typeof field === 'boolean') return String(field)
  throw new Error('A cell takes a text. Write rows as [["Rate", "1.5"]]')
}

/**
 * The cells are selected, so that the user sees where something happens, and undoing leads him back there. Whoever works in the sheet
 * meanwhile ends his entry first and keeps his place, or his next letters would go into the changed cells.
 */
async function changeCells(
  { editor, entry, t }: Desk,
  { sheetId, area }: { sheetId: string; area: CellArea },
  running: RunningAnswer,
  change: () => Promise<Refusal | undefined | void>,
  refusalFor = refusalOf,
): Promise<void> {
  const { source, cells: before } = editor.book.sheet(sheetId)
  if (source !== undefined) await editor.file.load(source)
  await untilEntered({ entry }, running)
  const sheet = editor.book.sheet(sheetId)
  const written = [...sheet.cells.changesSince(before)].flatMap(({ row, column }) => {
    const place = { row: sheet.rows.placeOf(row) ?? -1, column: sheet.columns.placeOf(column) ?? -1 }
    return contains(area, place) ? toA1Address(place.row, place.column) : []
  })
  if (written.length > 0) {
    throw new Error(
      `The user has just written into ${written.join(', ')} himself, so nothing was changed. Read these cells, and leave out his`,
    )
  }
  const place = entry.hasKeys ? editor.snapshot : undefined
  if (sheetId !== editor.snapshot.sheetId) editor.showSheet(sheetId)
  editor.select(selectionOf([area]), { isRevealed: !place })
  const refused = refusalFor(editor, [area])
  const { steps } = editor.book.workbook
  const changed = refused ? undefined : change()
  if (place) {
    // New rows above him have moved his cells.
    const { place: now, areas } = followerOf(editor.book.workbook.steps.slice(steps.length), place.sheetId)
    const { active, ranges } = place.selection
    editor.showSheet(place.sheetId, { active: now(active) ?? active, ranges: areas(ranges) })
  }
  const refusal = refused ?? (await changed)
  if (refusal) throw new Error(t(REFUSAL_WORDS[refusal]))
}

/** Whoever is typing into a cell ends that first. */
async function untilEntered({ entry }: Pick<Desk, 'entry'>, { stopped, waitForUser }: RunningAnswer): Promise<void> {
  const isTyping = (): boolean => entry.snapshot.isOpen && entry.hasKeys && !stopped.aborted
  const untilHeIsDone = async (): Promise<void> => {
    while (isTyping()) await nextChange(entry)
  }
  if (isTyping()) await waitForUser(untilHeIsDone())
  if (stopped.aborted) throw new Error('The user has stopped the answer')
  if (!entry.commit()) throw new Error('The user is typing something that the cell does not take')
}

/** The keys may go elsewhere without a change of the entry. */
function nextChange(entry: CellEntry): Promise<void> {
  return new Promise(resolve => {
    const end = (): void => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(end, LOOK_AGAIN_MS)
    const unsubscribe = entry.subscribe(end)
  })
}

async function insertPicture(desk: Desk, picture: Parameters<typeof insertLocalPicture>[1]): Promise<void> {
  if (!(await insertLocalPicture(desk, picture, true))) throw new Error('The sheet cannot be changed')
}

function quoted(field: string): string {
  return /^"|[\t\n]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field
}
