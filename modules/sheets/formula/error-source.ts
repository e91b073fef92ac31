// Where an error comes from: formulas pass on those of the cells that they name.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { errorWords } from './error-words'
import { namedCells } from './references'

export interface ErrorSource {
  sheet: Sheet
  place: Place
}

/**
 * Two cells beyond the start can name each other, and the return to the start never comes then;
 * this bound ends the walk, with whichever cell was reached last.
 */
const MOST_STEPS = 100
/**
 * Counted anew for each named area. An error beyond this many cells is not found, and the area
 * passes for one without errors.
 */
const MOST_CELLS = 10_000

/** The cell itself, when no cell that it names has an error. */
export function errorSource(book: Book, sheet: Sheet, place: Place): ErrorSource {
  let source: ErrorSource = { sheet, place }
  for (let step = 0; step < MOST_STEPS; step++) {
    const next = faultyPrecedent(book, source)
    // A circle that leads back to the first cell ends here, so the answer is the last cell before
    // it closes. With A1 naming B1 and B1 naming A1, both faulty, A1 gets B1.
    if (!next || (next.sheet === sheet && next.place.row === place.row && next.place.column === place.column)) break
    source = next
  }
  return source
}

function faultyPrecedent(book: Book, { sheet, place }: ErrorSource): ErrorSource | undefined {
  const { formula } = book.cell(sheet, place)
  if (!formula) return undefined
  // The equals sign is put in front because namedCells reads a whole formula as typed. The first
  // named area with an error wins, in the order in which namedCells gives them.
  for (const { sheetName, area } of namedCells(`=${book.formula(sheet, formula)}`)) {
    // A name without a sheet means the sheet of the formula, which after some steps may be another
    // than that of the first cell. Capitals do not count. A sheet that is not found leaves this
    // undefined, and the next reference is tried.
    const named = sheetName === undefined ? sheet : book.workbook.sheets.find(({ name }) => name.toLowerCase() === sheetName.toLowerCase())
    const found = named && firstError(book, named, area)
    if (found) return { sheet: named, place: found }
  }
  return undefined
}

function firstError(book: Book, sheet: Sheet, area: CellArea): Place | undefined {
  // Whole columns such as D:D would run far past the filled cells, so the loops end where the used
  // area does.
  const used = book.usedArea(sheet)
  let seen = 0
  for (let row = area.startRow; row <= Math.min(area.endRow, used.endRow); row++) {
    for (let column = area.startColumn; column <= Math.min(area.endColumn, used.endColumn); column++) {
      // Cells are counted row by row, empty ones too. In an area 100 columns wide, 100 rows are
      // looked at before this gives up.
      if (++seen > MOST_CELLS) return undefined
      const { value } = book.cell(sheet, { row, column })
      if (errorWords(value)) return { row, column }
    }
  }
  return undefined
}
