// Cells taken to another place, also on another sheet: dragged, or cut and pasted. Formulas go on naming what they named.

import type { CellArea } from '../../../main/xlsx/contract'
import { commonPart, overlaps } from '../../../main/xlsx/package'
import type { SheetArea } from '../book/calculation'
import type { Book } from '../book/book'
import { filteredOut, shownRowsFrom } from '../book/filters-now'
import { readEntered } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { marksOf, referenceText, withReferences } from '../formula/references'
import { withCellsOfOwnRow, withCellsOfTables } from '../formula/table-cells'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import { moveRows } from '../model/edits/lines'
import { BLANK_SHEET } from '../model/feature'
import { featureInFile } from '../model/features'
import { movedTable, type SheetTable } from '../model/features/tables'
import { followerOf, type FormulaText, type Place } from '../model/steps'
import { copyIdOf, type Sheet, type Workbook } from '../model/workbook'
import { contains, containsArea, isWholeRows, movedArea } from '../model/selection'
import { copiedNote, linksIn, placeKey, withCopiedNotes, withMovedNotes } from './at-cells'
import { withCarriedRules } from './carried-rules'
import { mergeable } from './contents'
import { copiedContent } from './fill'
import { refusalOf, type Refusal } from './guard'
import { loadSources, rewrittenFormulas, withFormulas, withRewrittenSources } from './rewritten-formulas'

/**
 * How moveArea treats the old place and the new one. Inserting takes effect there for whole rows
 * that are moved, not copied.
 */
export interface MoveHow {
  /**
   * A copy leaves the old cells, their tables and the formulas that read them alone. Its own
   * formulas are adapted by copiedContent instead of going on to name the same cells.
   */
  isCopying: boolean
  /** Whole rows push the others apart instead of taking their place. */
  isInserting: boolean
}

/**
 * What one moveArea call works with, settled before its first edit, so that the formulas, notes,
 * merges and tables are all shifted by the same distance.
 */
interface Move {
  source: Sheet
  from: CellArea
  target: Sheet
  /**
   * Distances, not sizes: from A1 to D5 they are 4 and 3, and upwards or to the left they are
   * negative.
   */
  rows: number
  columns: number
  /** Whole tables, which go along. */
  tables: readonly SheetTable[]
  /** Those that are tables no longer, since they would lie over others. */
  lostTables: readonly SheetTable[]
}

/** More would keep the user waiting: each looks for the formulas that follow it. */
const MOST_STRETCHES = 500

/**
 * `to` is on the sheet that is shown. Rows that a filter hides stay, here and there. Answers why not, where its cells must not be changed.
 */
export async function moveCells(editor: SheetsEditor, source: SheetArea, to: Place, how: MoveHow): Promise<Refusal | undefined> {
  // Filters split a move into stretches of rows; inserted rows go as one block regardless of them.
  const stretches = how.isInserting ? [] : shownStretches(editor, source, to.row)
  if (stretches.length === 0) return moveArea(editor, source, to, how)
  // Decided before anything is edited, so there is no half of a move to take back.
  if (stretches.length > MOST_STRETCHES) return 'too-much'
  const { startColumn, endColumn } = source.area
  const last = stretches.at(-1)!
  // Reaches from the first landing row to the last, with the hidden rows between. A last stretch
  // of rows 5 to 6 that goes to 8 ends at 8 + 6 - 5 = 9.
  const area = {
    startRow: stretches[0]!.to,
    endRow: last.to + last.endRow - last.startRow,
    startColumn: to.column,
    endColumn: to.column + endColumn - startColumn,
  }
  // Asked for the whole area before the first stretch goes, because the answers of the single
  // moveArea calls below are not looked at.
  const refusal = refusalOf(editor, [area])
  if (refusal) return refusal
  // The same object goes to each editAsPart and to the join after the loop, so it has to be made
  // once, outside of it.
  const whole = {}
  // None may be written over before it has gone itself.
  const inOrder = last.to > last.startRow ? stretches.toReversed() : stretches
  // With row 0 going to 2 and row 2 to 4, the later stretch goes first; otherwise row 2 would be
  // replaced before it is read. They run one after the other, as each reads the book that the one
  // before has left.
  for (const { startRow, endRow, to: row } of inOrder) {
    const part = { ...source, area: { ...source.area, startRow, endRow } }
    await editor.editAsPart(whole, () => moveArea(editor, part, { row, column: to.column }, how))
  }
  editor.join(whole)
  // Each moveArea has selected just its own stretch, so the whole area is selected at the end.
  editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
  return undefined
}

/** Whether cells with other contents would be written over. Whoever drags may have let go in the wrong place. */
export async function replacesOthers(editor: SheetsEditor, from: CellArea, to: Place, { isInserting }: MoveHow): Promise<boolean> {
  if (isInserting && isWholeRows(from)) return false
  const area = movedArea(from, to.row - from.startRow, to.column - from.startColumn)
  for await (const { row, cells } of readEntered(editor.book, editor.sheet, area)) {
    // A cell with nothing but a format does not count, while a formula does even if its value is
    // null.
    if (cells.some(({ column, cell }) => (cell.value !== null || cell.formula) && !contains(from, { row, column }))) return true
  }
  return false
}

/** Rows that go together. Only one where no filter hides any. */
function shownStretches({ book, sheet }: SheetsEditor, { sheetId, area }: SheetArea, toRow: number): Stretch[] {
  const [isHidden, isHiddenThere] = [filteredOut(book, book.sheet(sheetId)), filteredOut(book, sheet)]
  // With no filter at work on either sheet, the empty answer makes moveCells move the area in one
  // piece.
  if (!isHidden && !isHiddenThere) return []
  // Gives the target row for the n-th shown source row, counted from 0.
  const targetOf = shownRowsFrom(toRow, isHiddenThere)
  const stretches: Stretch[] = []
  let count = 0
  // Rows 4 to 7 with 5 hidden, going to 10 where none is hidden: 4 goes to 10, 6 to 11 and 7 to
  // 12. That makes two stretches, 4 to 10 and 6-7 to 11.
  for (let row = area.startRow; row <= area.endRow; row++) {
    // Skipped before the count is raised, so a hidden row leaves no gap at the target.
    if (isHidden?.(row)) continue
    const [last, to] = [stretches.at(-1), targetOf(count++)]
    // Joined only if the rows follow each other both here and there; a hidden row on either side
    // starts a new stretch.
    if (last?.endRow === row - 1 && last.to + row - last.startRow === to) last.endRow = row
    else stretches.push({ startRow: row, endRow: row, to })
  }
  return stretches
}

/**
 * Rows of the source, both ends included. While the list is built, endRow of the last one still
 * grows.
 */
interface Stretch {
  startRow: number
  endRow: number
  /** The row to which its first one goes. */
  to: number
}

/**
 * Reads all it needs from the book first and then changes everything in a single edit. Answers
 * undefined when it is done, also when there was nothing to do.
 */
async function moveArea(editor: SheetsEditor, { sheetId, area: from }: SheetArea, to: Place, how: MoveHow): Promise<Refusal | undefined> {
  const { book, sheet: target } = editor
  const { isCopying, isInserting } = how
  const source = book.sheet(sheetId)
  const place = { source, from, target, rows: to.row - from.startRow, columns: to.column - from.startColumn }
  const move: Move = { ...place, ...(isCopying ? { tables: [], lostTables: [] } : tablesOf(book, place)) }
  const area = movedArea(from, move.rows, move.columns)
  const selection = { active: to, ranges: [area] }
  if (isInserting && !isCopying && isWholeRows(from)) {
    const count = from.endRow - from.startRow + 1
    // The row, in the numbering before the move, in front of which the others are parted. Rows 1
    // and 2 going to 4 must be put before 6, since the rows below close up by two once they are
    // taken out; upwards nothing shifts.
    const before = move.rows > 0 ? to.row + count : to.row
    // Dropped where they already are, the rows stay without an edit.
    const isElsewhere = before < from.startRow || before > from.endRow + 1
    if (isElsewhere) editor.edit(workbook => moveRows(workbook, sheetId, from.startRow, count, before), { selection })
    return undefined
  }
  const refusal = refusalOf(editor, [area])
  if (refusal) return refusal
  // Noted with every moved formula: its text names cells as they stand after this many steps.
  const steps = book.workbook.steps.length
  // Both are read before the edit, the second to find links at the new place that have to go.
  const [links, oldLinks] = [linksIn(book, move.source, from), linksIn(book, target, area)]
  // At the new place, at the old place, and blanks for what stood at the new place before.
  const [written, cleared, overwritten]: [CellEdit[], CellEdit[], CellEdit[]] = [[], [], []]
  for await (const { row, cells } of readEntered(book, move.source, from)) {
    for (const { column, cell } of cells) {
      const [old, next] = [
        { row, column },
        { row: row + move.rows, column: column + move.columns },
      ]
      // A moved formula is changed twice, in this order: outsideTables turns references to its own
      // table row into plain cells, and followed can then shift these like others.
      const content =
        isCopying || !cell.formula
          ? copiedContent(book.workbook, sheetId, cell, old, next)
          : { value: null, formula: { text: followed(outsideTables(book, cell.formula, move, old), move.source, move, true), steps } }
      const link = links.get(placeKey(old))
      // A cell without a link that lands on one needs an explicit null to remove it; where neither
      // has one, the edit leaves links out.
      const isLinked = link !== undefined || oldLinks.has(placeKey(next))
      written.push({
        ...next,
        content,
        isStyleReset: true,
        style: styleEditOf(cell.style),
        ...(isLinked && { link: link ?? null }),
      })
      if (!isCopying) cleared.push({ ...old, content: { value: null }, isStyleReset: true, ...(link !== undefined && { link: null }) })
    }
  }
  // Empty source cells yield no edit of their own, so what stands under them at the target is
  // blanked here.
  for await (const { row, cells } of readEntered(book, target, area)) {
    for (const { column } of cells) {
      const wasLinked = oldLinks.has(placeKey({ row, column }))
      overwritten.push({ row, column, content: { value: null }, isStyleReset: true, ...(wasLinked && { link: null }) })
    }
  }
  // Formulas that stay where they are but read moved cells. A copy changes none of them.
  const following = isCopying ? [] : await rewrittenFormulas(editor, (formula, home) => followed(formula, home, move, false))
  // Must be finished before the edit, whose function runs without waiting and rewrites these
  // sources.
  if (!isCopying) await loadSources(book)
  const noted = isCopying ? book.feature(move.source, 'notes').filter(note => contains(from, note)) : []
  const copies = noted.map(note => copiedNote(note, { row: note.row + move.rows, column: note.column + move.columns }))
  // For the same cell the later edit wins: cleared, then overwritten, then written. When A1:B1
  // goes to B1, the cell B1 is emptied as an old place and a target, and ends with the 5 from A1.
  editor.edit(
    workbook => {
      // Those that stand where cells are taken from or to go with them, so they must not come last.
      const moved = editCells(editCells(withFormulas(workbook, following), sheetId, cleared), target.id, [...overwritten, ...written])
      const followers = isCopying
        ? withCopiedNotes(book, moved, target, copies)
        : withMovedTables(book, withNotesOf(book, moved, move, area), move)
      const placed = withMovedMerges(editor, followers, move, isCopying)
      const read = isCopying
        ? placed
        : withRewrittenSources(book, placed, (formula, home, isOfRule) => followed(formula, home, move, false, isOfRule))
      return withCarriedRules(book, read, {
        source: move.source,
        target,
        // A rule may reach beyond what is moved. Of one on A1:A9, moving A1:A2 to D5 takes along
        // just D5:D6.
        land: range => {
          const part = commonPart(range, from)
          return part ? [movedArea(part, move.rows, move.columns)] : []
        },
        ...(!isCopying && { moved: { from, follow: formula => followed(formula, move.source, move, true) } }),
      })
    },
    { selection },
  )
  return undefined
}

/** Notes of the cells that are written over go. */
function withNotesOf(book: Book, workbook: Workbook, { source, from, target, rows, columns }: Move, area: CellArea): Workbook {
  const placeAfter = ({ row, column }: Place): Place => ({ row: row + rows, column: column + columns })
  // On one sheet the old and new areas may overlap, so `from` is tested first: a note in B1 goes
  // along when A1:B1 moves to B1, instead of being dropped as written over.
  if (source === target) {
    return withMovedNotes(book, workbook, source, place =>
      contains(from, place) ? placeAfter(place) : contains(area, place) ? undefined : place,
    )
  }
  const notes = book.feature(source, 'notes')
  const taken = notes.filter(note => contains(from, note))
  const left = withMovedNotes(book, workbook, source, place => (contains(from, place) ? undefined : place))
  const kept = withMovedNotes(book, left, target, place => (contains(area, place) ? undefined : place))
  if (taken.length === 0) return kept
  const added = taken.map(note => copiedNote(note, placeAfter(note)))
  // withFeature sets the whole list of the target, so the notes that stay there have to be in it
  // beside the new ones.
  const others = book.feature(target, 'notes').filter(note => !contains(area, note))
  return withFeature(kept, target.id, 'notes', [...others, ...added])
}

function tablesOf(
  book: Book,
  { source, from, target, rows, columns }: Omit<Move, 'tables' | 'lostTables'>,
): Pick<Move, 'tables' | 'lostTables'> {
  // A table that is only partly inside stays where it is.
  const whole = book.feature(source, 'tables').filter(({ range }) => containsArea(from, range))
  const filter = book.feature(target, 'filter')
  // Tables that move too are no obstacle: they shift by the same distance, so they cannot run into
  // each other. A filter on the target sheet takes up room like a table.
  const others = [...book.feature(target, 'tables').filter(table => !whole.includes(table)), ...(filter ? [filter] : [])]
  const hasRoom = ({ range }: SheetTable): boolean => !others.some(other => overlaps(other.range, movedArea(range, rows, columns)))
  return { tables: whole.filter(hasRoom), lostTables: whole.filter(table => !hasRoom(table)) }
}

function withMovedTables(book: Book, workbook: Workbook, { source, target, rows, columns, tables, lostTables }: Move): Workbook {
  if (tables.length + lostTables.length === 0) return workbook
  const inFile = featureInFile('tables', book.fileSheet(source) ?? BLANK_SHEET, copyIdOf(source)) as readonly SheetTable[]
  const follower = followerOf(book.workbook.steps, source.id)
  const moved = tables.map(table => movedTable(table, movedArea(table.range, rows, columns), source.id, inFile, follower))
  // Lost tables are left out as well, though they are not added anywhere; their cells move as
  // plain ones.
  const left = book.feature(source, 'tables').filter(table => !tables.includes(table) && !lostTables.includes(table))
  // On one sheet the list must start from `left`, or the moved tables would also remain at their
  // old place, as the second withFeature sets the final list.
  const there = source === target ? left : book.feature(target, 'tables')
  return withFeature(withFeature(workbook, source.id, 'tables', left), target.id, 'tables', [...there, ...moved])
}

/** Merged cells that reach beyond what is moved, as beside a whole column, stay. */
function withMovedMerges({ book }: SheetsEditor, workbook: Workbook, move: Move, isCopying: boolean): Workbook {
  const { source, from, target, rows, columns } = move
  const inside = book.feature(source, 'merges').filter(area => containsArea(from, area))
  const [old, next] = [book.feature(target, 'merges'), movedArea(from, rows, columns)]
  // A copy keeps the merges of the source, a move takes out those that went along.
  const kept = (areas: readonly CellArea[]): CellArea[] => (isCopying ? [...areas] : areas.filter(area => !inside.includes(area)))
  // Nothing merged comes or is hit, so the lists stay untouched.
  if (inside.length === 0 && !old.some(area => overlaps(area, next))) return workbook
  // Merges that touch the landing area are given up, even if they reach beyond it.
  const placed = [
    ...(source === target ? kept(old) : old).filter(area => !overlaps(area, next)),
    ...mergeable(
      book,
      target,
      inside.map(area => movedArea(area, rows, columns)),
    ),
  ]
  const left = source === target ? workbook : withFeature(workbook, source.id, 'merges', kept(book.feature(source, 'merges')))
  return withFeature(left, target.id, 'merges', placed)
}

/** What a formula reads of its own row of a table, it goes on reading when it leaves that table behind. */
function outsideTables(book: Book, formula: FormulaText, { source, target, rows, tables, lostTables }: Move, { row }: Place): string {
  const text = book.formula(source, formula)
  // Lost tables are among these, since formulas can no longer name them.
  const others = book.feature(source, 'tables').filter(table => !tables.includes(table))
  const lost = lostTables.map(({ range }) => range)
  const next = row + rows
  // The header row counts as outside: with a table in rows 0 to 4, a formula landing in row 3
  // stays with it, one landing in 0 or 5 leaves it. Another sheet or a lost table always means
  // leaving.
  const isLeft = (range: CellArea): boolean => source !== target || lost.includes(range) || next <= range.startRow || next > range.endRow
  return withCellsOfOwnRow(text, others, row, isLeft) ?? text
}

/** The formula of a cell on `home`, after the move. One that is moved itself goes on naming the cells that stay behind. */
function followed(formula: string, home: Sheet, move: Move, isMoved: boolean, isOfRule = false): string {
  // Serves moved formulas, those that stay, and the ones of names and rules, told apart by isMoved
  // and isOfRule.
  const { source, from, target, rows, columns, lostTables } = move
  // Names of lost tables become plain cells first, so that the step below can shift them.
  const inCells = withCellsOfTables(formula, lostTables, home === source ? undefined : source.name)
  return withReferences(inCells, ({ sheetName, area }, written) => {
    const isOnSource = sheetName === undefined ? home === source : sheetName.toLowerCase() === source.name.toLowerCase()
    // A range follows only as a whole: with A1 moved alone, SUM(A1:A2) stays. In a rule, a
    // reference without "$" counts from each cell of the rule and so names no fixed cell to
    // follow.
    const isInside = containsArea(from, area) && !(isOfRule && marksOf(written) === '')
    // What stays behind needs new text only for a formula that goes to another sheet itself.
    if (!isOnSource || (!isInside && (!isMoved || source === target))) return written
    const [newSheet, newHome] = [isInside ? target : source, isMoved ? target : home]
    // A name is added once formula and cells are on different sheets: $A$1:$A$2 read on Data
    // becomes New!$B$5:$B$6 when the cells go to New. A name that was written out is kept, even
    // where it could be dropped.
    const newName = sheetName === undefined && newSheet === newHome ? undefined : newSheet.name
    return referenceText(isInside ? movedArea(area, rows, columns) : area, newName, marksOf(written))
  })
}
