// References to cells in the text of a formula: found, moved along with their cells, and copied from cell to cell.

import { columnToLetters, lettersToColumn } from './a1'
import { formulaWords } from './formula-text'
import { unquoteSheetName } from './sheet-names'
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
/** Users type addresses in small letters too. What goes on after the last digit is a longer name, or a function. */
const CELLS = new RegExp(`(?:${CELL}:${CELL}|${CELL}|${COLUMN}:${COLUMN}|${ROW}:${ROW})(?![\\p{L}\\p{N}_.$\\\\?(!])`, 'uy')
const CORNER = /^(?:(\$?)([A-Za-z]{1,3}))?(?:(\$?)(\d{1,7}))?$/

const NO_EDGE = { row: Infinity, column: Infinity }

/** The shifts of every sheet that has some, and the sheet that the formula itself stands on. */
export interface ShiftContext {
  sheets: ReadonlyMap<string, SheetShifts>
  /** Undefined where a part belongs to no sheet: there, references without a sheet mean nothing that moves. */
  home?: string
}

/** Refuses when a reference would point at removed cells only. */
export function shiftFormulaText(formula: string, { sheets, home }: ShiftContext): string {
  return replaceReferences(formula, (cells, sheet = home) => {
    const shifts = sheet === undefined ? undefined : sheets.get(sheet)
    if (!shifts) return undefined
    const moved = moveCells(cells, shifts)
    if (moved !== null) return moved
    throw new StructuralShiftError(
      moveCells(cells, shifts, NO_EDGE) === null
        ? `A formula references the deleted range (${cells}) — deletion aborted.`
        : `Inserting rows or columns would push ${cells}, which a formula uses, off the sheet — aborted.`,
    )
  })
}

/** Moves a range as attributes hold it, written without "$". Null when nothing of it is left; other texts stay. */
export function moveRefRange(reference: string, shifts: SheetShifts): string | null {
  const plain = reference.replaceAll('$', '')
  return cornersOf(plain) ? moveCells(plain, shifts) : reference
}

/**
 * The formula of a cell that shares the formula of another, so many rows and columns away.
 * Null when a reference would leave the sheet.
 */
export function translateSharedFormula(formula: string, rowDelta: number, columnDelta: number): string | null {
  if (rowDelta === 0 && columnDelta === 0) return formula
  let isOnSheet = true
  const translated = replaceReferences(formula, cells => {
    const corners = cornersOf(cells)!.map(corner => ({
      ...corner,
      row: corner.row === undefined || corner.rowMark !== '' ? corner.row : corner.row + rowDelta,
      column: corner.column === undefined || corner.columnMark !== '' ? corner.column : corner.column + columnDelta,
    }))
    isOnSheet &&= corners.every(isOnGrid)
    return isOnSheet ? writeCorners(corners) : undefined
  })
  return isOnSheet ? translated : null
}

/**
 * Hands every reference to cells of this workbook to `replace`, with the sheet that it names. A range of sheets comes as
 * "Jan:Mar", which no sheet is called. Undefined keeps the reference as it is.
 */
function replaceReferences(formula: string, replace: (cells: string, sheet?: string) => string | undefined): string {
  let out = ''
  let copiedTo = 0
  let readTo = 0
  let sheet: { name: string; to: number } | undefined
  for (const word of formulaWords(formula)) {
    if (word.kind === 'sheet') sheet = { name: unquoteSheetName(formula.slice(word.from, word.to - 1)), to: word.to }
    if (word.kind !== 'word' || word.from < readTo) continue
    CELLS.lastIndex = word.from
    const cells = CELLS.exec(formula)?.[0]
    if (cells === undefined || !cornersOf(cells)) continue
    readTo = word.from + cells.length
    const replaced = replace(cells, sheet?.to === word.from ? sheet.name : undefined)
    if (replaced === undefined) continue
    out += formula.slice(copiedTo, word.from) + replaced
    copiedTo = readTo
  }
  return copiedTo === 0 ? formula : out + formula.slice(copiedTo)
}

function moveCells(cells: string, shifts: SheetShifts, last: typeof NO_EDGE = LAST_INDEX): string | null {
  const corners = cornersOf(cells)!
  const rows = moveAxis(corners, 'row', shifts.row, last.row)
  const columns = moveAxis(corners, 'column', shifts.column, last.column)
  if (!rows || !columns) return null
  return writeCorners(corners.map((corner, at) => ({ ...corner, row: rows[at], column: columns[at] })))
}

/** The new position of each corner on one axis. Corners may be written in either order. */
function moveAxis(corners: readonly Corner[], axis: Axis, shifts: readonly Shift[], edge: number): (number | undefined)[] | null {
  const [first, last = first] = corners.map(corner => corner[axis])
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
