// References to cells in the text of a formula: found, moved along with their cells, and copied from cell to cell.

import { columnToLetters, lettersToColumn } from './a1'
import { formulaWords } from './formula-text'
import { SheetMap, unquoteSheetName } from './sheet-names'
import { LAST_INDEX, StructuralShiftError, moveRange, type Axis, type Shift, type SheetShifts } from './shifts'

/** One end of a reference. A whole column has no row, a whole row has no column. */
interface Corner {
  row?: number
  column?: number
  /** "$" or nothing. */
  rowMark: string
  columnMark: string
}

const CELL = String.raw`\$?[A-Za-z]{1,3}\$?\d{1,7}`
const COLUMN = String.raw`\$?[A-Za-z]{1,3}`
const ROW = String.raw`\$?\d{1,7}`
/** The one function that would be a cell if a user puts a space before its parenthesis. */
const LOG10_CALL = String.raw`[Ll][Oo][Gg]10\s*\(`
/** Users type addresses in small letters too. What goes on after the last digit is a longer name, or a function. */
const CELLS = new RegExp(`(?!${LOG10_CALL})(?:${CELL}:${CELL}|${CELL}|${COLUMN}:${COLUMN}|${ROW}:${ROW})(?![\\p{L}\\p{N}_.$\\\\?(!])`, 'uy')
const CORNER = /^(?:(\$?)([A-Za-z]{1,3}))?(?:(\$?)(\d{1,7}))?$/

const NO_EDGE = { row: Infinity, column: Infinity }

/** A reference to cells of this workbook. */
interface CellReference {
  from: number
  to: number
  /** As the formula names it. A range of sheets reads "Jan:Mar", which no sheet is called. */
  sheet?: string
  /** One for a cell, two for a range. */
  corners: readonly Corner[]
  /** The corners are no longer those of the text. */
  isMoved?: boolean
  /** Nothing is left of the cells. */
  isGone?: boolean
}

/** A formula with its references found, so that the thousands of cells that share it need not read it again. */
export interface ParsedFormula {
  text: string
  references: readonly CellReference[]
}

/** The shifts of every sheet that has some, and the sheet that the formula itself stands on. */
export interface ShiftContext {
  sheets: SheetMap<SheetShifts>
  /** Undefined where a part belongs to no sheet: there, references without a sheet mean nothing that moves. */
  home?: string
  /** For defined names: a reference without "$" counts from whatever cell uses the name, so it does not move. */
  onlyFixed?: boolean
  /** For names, rules and charts: what points at removed cells only says so, as "#REF!". It keeps nobody from removing them. */
  marksGone?: boolean
}

/**
 * For a part that belongs to one sheet: moves its references without a sheet's name. Those with one are left to whoever follows their
 * sheet through the whole package.
 */
export function contextOfOwnPart(shifts: SheetShifts): ShiftContext {
  return { home: '', sheets: new SheetMap([['', shifts]]) }
}

export function shiftFormulaText(text: string, context: ShiftContext): string {
  return writeFormula(shiftFormula(parseFormula(text), context))
}

/** Refuses when a reference would point at removed cells only, unless the context marks it. */
export function shiftFormula(formula: ParsedFormula, { sheets, home, onlyFixed, marksGone }: ShiftContext): ParsedFormula {
  return withCorners(formula, ({ sheet = home, corners }) => {
    const all = sheet === undefined ? undefined : sheets.get(sheet)
    if (!all) return corners
    const shifts = onlyFixed ? shiftsOfFixed(corners, all) : all
    const moved = moveCorners(corners, shifts)
    if (moved) return moved
    const isPushedOff = moveCorners(corners, shifts, NO_EDGE) !== null
    if (marksGone && !isPushedOff) return undefined
    const cells = writeCorners(corners)
    throw isPushedOff
      ? new StructuralShiftError(`Inserting rows or columns would push ${cells}, which a formula uses, off the sheet — aborted.`, {
          code: 'off-sheet',
          about: cells,
        })
      : new StructuralShiftError(`A formula references the deleted range (${cells}) — deletion aborted.`, {
          code: 'cells-in-use',
          about: cells,
        })
  })
}

/** With "#REF!" for the cells of a sheet that goes. Its names and tables stay named. */
export function withoutCellsOfSheet(text: string, gone: string): string {
  const qualifiers = new Map<number, number>()
  for (const { kind, from, to } of formulaWords(text)) if (kind === 'sheet') qualifiers.set(to, from)
  const named = parseFormula(text).references.filter(({ sheet }) => sheet?.toLowerCase() === gone.toLowerCase())
  return named.reduceRight((left, { from, to }) => `${left.slice(0, qualifiers.get(from))}#REF!${left.slice(to)}`, text)
}

/** Moves a range as attributes hold it, written without "$". Null when nothing of it is left; other texts stay. */
export function moveRefRange(reference: string, shifts: SheetShifts): string | null {
  const corners = cornersOf(reference.replaceAll('$', ''))
  if (!corners) return reference
  const moved = moveCorners(corners, shifts)
  return moved && writeCorners(moved)
}

/** For ranges joined by spaces. Null when none is left. */
export function moveRefRanges(references: string, shifts: SheetShifts): string | null {
  const moved = references.split(' ').flatMap(reference => moveRefRange(reference, shifts) ?? [])
  return moved.length === 0 ? null : moved.join(' ')
}

/** Null when a reference would leave the sheet. */
export function translateSharedFormula(text: string, rowDelta: number, columnDelta: number): string | null {
  const translated = translateFormula(parseFormula(text), rowDelta, columnDelta)
  return translated && writeFormula(translated)
}

/**
 * The formula of a cell that shares the formula of another, so many rows and columns away.
 * Null when a reference would leave the sheet.
 */
export function translateFormula(formula: ParsedFormula, rowDelta: number, columnDelta: number): ParsedFormula | null {
  if (rowDelta === 0 && columnDelta === 0) return formula
  const translated = withCorners(formula, ({ corners }) =>
    corners.map(corner => ({
      ...corner,
      row: corner.row === undefined || corner.rowMark !== '' ? corner.row : corner.row + rowDelta,
      column: corner.column === undefined || corner.columnMark !== '' ? corner.column : corner.column + columnDelta,
    })),
  )
  return translated.references.every(({ corners }) => corners.every(isOnGrid)) ? translated : null
}

/** Whether two formulas that were made from one text refer to the same cells. */
export function refersAlike(a: ParsedFormula, b: ParsedFormula): boolean {
  return a.references.every(({ corners }, at) => haveSamePlaces(corners, b.references[at]!.corners))
}

export function parseFormula(text: string): ParsedFormula {
  const references: CellReference[] = []
  let readTo = 0
  let sheet: { name: string; to: number } | undefined
  for (const word of formulaWords(text)) {
    if (word.kind === 'sheet') sheet = { name: unquoteSheetName(text.slice(word.from, word.to - 1)), to: word.to }
    if (word.kind !== 'word' || word.from < readTo) continue
    CELLS.lastIndex = word.from
    const cells = CELLS.exec(text)?.[0]
    const corners = cells === undefined ? undefined : cornersOf(cells)
    if (!corners) continue
    readTo = word.from + cells!.length
    references.push({ from: word.from, to: readTo, sheet: sheet?.to === word.from ? sheet.name : undefined, corners })
  }
  return { text, references }
}

export function writeFormula({ text, references }: ParsedFormula): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, corners, isMoved, isGone } of references) {
    if (!isMoved && !isGone) continue
    out += text.slice(copiedTo, from) + (isGone ? '#REF!' : writeCorners(corners))
    copiedTo = to
  }
  return copiedTo === 0 ? text : out + text.slice(copiedTo)
}

function shiftsOfFixed(corners: readonly Corner[], { row, column }: SheetShifts): SheetShifts {
  return {
    row: corners.every(corner => corner.rowMark !== '') ? row : [],
    column: corners.every(corner => corner.columnMark !== '') ? column : [],
  }
}

/** `move` answers nothing where nothing is left of the cells. */
function withCorners(formula: ParsedFormula, move: (reference: CellReference) => readonly Corner[] | undefined): ParsedFormula {
  const references = formula.references.map(reference => {
    const corners = move(reference)
    if (!corners) return { ...reference, isGone: true }
    return haveSamePlaces(corners, reference.corners) ? reference : { ...reference, corners, isMoved: true }
  })
  return { text: formula.text, references }
}

/** Null when nothing is left of the cells. */
function moveCorners(corners: readonly Corner[], shifts: SheetShifts, last: typeof NO_EDGE = LAST_INDEX): readonly Corner[] | null {
  const rows = moveAxis(corners, 'row', shifts.row, last.row)
  const columns = rows && moveAxis(corners, 'column', shifts.column, last.column)
  return columns && corners.map((corner, at) => ({ ...corner, row: rows[at], column: columns[at] }))
}

/** The new position of each corner on one axis. Corners may be written in either order. */
function moveAxis(corners: readonly Corner[], axis: Axis, shifts: readonly Shift[], edge: number): (number | undefined)[] | null {
  const first = corners[0]![axis]
  const last = corners.at(-1)![axis]
  if (first === undefined || last === undefined || shifts.length === 0) return [first, last]
  const moved = moveRange(Math.min(first, last), Math.max(first, last), shifts, edge)
  if (!moved) return null
  return first <= last ? [moved.start, moved.end] : [moved.end, moved.start]
}

/** Undefined when the text is no reference, or one beyond the sheet's edge: "YTD2024" is a name. */
function cornersOf(cells: string): Corner[] | undefined {
  const corners: Corner[] = []
  for (const text of cells.split(':')) {
    const found = CORNER.exec(text)
    if (!found || text === '') return undefined
    const [, columnMark = '', letters, rowMark = '', digits] = found
    const column = letters === undefined ? undefined : lettersToColumn(letters.toUpperCase())
    corners.push({ row: digits === undefined ? undefined : Number(digits) - 1, column, rowMark, columnMark })
  }
  const isCell = corners[0]!.row !== undefined && corners[0]!.column !== undefined
  return corners.length <= 2 && (isCell || corners.length === 2) && corners.every(isOnGrid) ? corners : undefined
}

function haveSamePlaces(a: readonly Corner[], b: readonly Corner[]): boolean {
  return a.every((corner, at) => corner.row === b[at]!.row && corner.column === b[at]!.column)
}

function isOnGrid({ row = 0, column = 0 }: Corner): boolean {
  return row >= 0 && row <= LAST_INDEX.row && column >= 0 && column <= LAST_INDEX.column
}

function writeCorners(corners: readonly Corner[]): string {
  return corners
    .map(({ row, column, rowMark, columnMark }) => {
      const letters = column === undefined ? '' : columnMark + columnToLetters(column)
      return letters + (row === undefined ? '' : rowMark + String(row + 1))
    })
    .join(':')
}
