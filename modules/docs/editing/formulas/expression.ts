// What the formulas of tables say: "=SUM(ABOVE)", "=B2*C2". The first cell is A1, and each cell of a row counts as one.

/** Stands before the decimals. */
export type Decimal = '.' | ','

/** In each cell of each row, where it holds one. */
export type Numbers = readonly (readonly (number | undefined)[])[]

/**
 * Row and column are those of the cell that holds the formula, counted from 0; ABOVE, LEFT and the
 * like start from them.
 */
interface FormulaPlace extends Cell {
  rows: Numbers
}

const FUNCTIONS: Record<string, (numbers: readonly number[]) => number> = {
  SUM: numbers => numbers.reduce((sum, one) => sum + one, 0),
  PRODUCT: numbers => numbers.reduce((product, one) => product * one, 1),
  // Without numbers this is 0 / 0, and MIN and MAX give an infinity; valueOf turns both into
  // undefined.
  AVERAGE: numbers => FUNCTIONS.SUM!(numbers) / numbers.length,
  COUNT: numbers => numbers.length,
  MIN: numbers => Math.min(...numbers),
  MAX: numbers => Math.max(...numbers),
  ABS: ([number = NaN]) => Math.abs(number),
  INT: ([number = NaN]) => Math.floor(number),
  // Shifts the decimals by way of the exponent, as multiplying would bring in binary errors: 1.005
  // with 2 digits is read as "1.005e2", which is 100.5, rounds to 101 and comes back as "101e-2",
  // 1.01.
  ROUND: ([number = NaN, digits = 0]) => Number(`${Math.round(Number(`${number}e${digits}`))}e${-digits}`),
}
const CELL = /^([A-Z]{1,2})(\d{1,4})$/i
/** As an office suite writes its own formulas into such files: "ooow:sum B1:B3". */
const OTHER_CALL = /^ooow:\s*(\w+)\s+([A-Z]{1,2}\d+(?::[A-Z]{1,2}\d+)?)$/i
/** Alone, or from one to another. */
export const CELL_NAMES = /\b([A-Z]{1,2}\d{1,4})(?:\s*:\s*([A-Z]{1,2}\d{1,4}))?\b/gi

export interface Cell {
  row: number
  column: number
}

/**
 * The name has to match CELL, or this throws. Letters count in base 26 with A as 1: AB12 gives 1 *
 * 26 + 2 - 1 = column 27, and row 11.
 */
export function cellNamed(name: string): Cell {
  const [, letters = '', digits] = CELL.exec(name)!
  const column = Array.from(letters.toUpperCase()).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
  return { row: Number(digits) - 1, column }
}

/**
 * The reverse of cellNamed, for columns up to 701 (ZZ). Column 27 gives A for 27 / 26, rounded
 * down and less one, and B for the remainder 1.
 */
export function nameOfCell({ row, column }: Cell): string {
  const letter = (index: number): string => String.fromCharCode(65 + index)
  return (column < 26 ? '' : letter(Math.floor(column / 26) - 1)) + letter(column % 26) + (row + 1)
}

/** Nothing where it says what the page does not know. */
export function valueOf(formula: string, place: FormulaPlace, decimal: Decimal): number | undefined {
  // With a decimal comma "1,5" is one token, so that SUM(1,5;2) has two arguments; with a point
  // the same comma parts arguments.
  const number = decimal === ',' ? String.raw`\d+(?:,\d+)?` : String.raw`\d+(?:\.\d+)?`
  const tokens =
    formula
      .replace(OTHER_CALL, '$1($2)')
      .toUpperCase()
      .match(new RegExp(String.raw`[A-Z]+\d*|${number}|\S`, 'g')) ?? []
  const value = new Reader(tokens, place, decimal).whole()
  return Number.isFinite(value) ? value : undefined
}

/** Whatever it does not know is no number, and neither is all that is made of it. */
class Reader {
  /**
   * Index of the next token to be read. It only moves forward, so each method has to leave it
   * right behind what it has read.
   */
  #at = 0
  readonly #tokens: readonly string[]
  readonly #place: FormulaPlace
  readonly #decimal: string

  constructor(tokens: readonly string[], place: FormulaPlace, decimal: string) {
    this.#tokens = tokens
    this.#place = place
    this.#decimal = decimal
  }

  /**
   * Tokens left over mean that the formula was not understood to its end: "2 3" is NaN, not 2.
   */
  whole(): number {
    const value = this.#sum()
    return this.#at === this.#tokens.length ? value : NaN
  }

  #takes(...wanted: string[]): string | undefined {
    const token = this.#tokens[this.#at]
    if (token === undefined || !wanted.includes(token)) return undefined
    this.#at++
    return token
  }

  #sum(): number {
    let value = this.#product()
    for (let sign = this.#takes('+', '-'); sign; sign = this.#takes('+', '-')) value += (sign === '+' ? 1 : -1) * this.#product()
    return value
  }

  #product(): number {
    let value = this.#power()
    for (let sign = this.#takes('*', '/'); sign; sign = this.#takes('*', '/')) {
      const other = this.#power()
      value = sign === '*' ? value * other : value / other
    }
    return value
  }

  /**
   * The sign belongs to the base, so -2^2 is 4. The call to itself on the right makes 2^3^2 the
   * same as 2^9.
   */
  #power(): number {
    const value = this.#takes('-') ? -this.#single() : this.#single()
    return this.#takes('^') ? value ** this.#power() : value
  }

  #single(): number {
    const value = this.#open()
    return this.#takes('%') ? value / 100 : value
  }

  #open(): number {
    if (this.#takes('(')) {
      const value = this.#sum()
      return this.#takes(')') ? value : NaN
    }
    const token = this.#tokens[this.#at++] ?? ''
    if (/^\d/.test(token)) return Number(token.replace(this.#decimal, '.'))
    const call = FUNCTIONS[token]
    // Within a calculation an empty cell counts as 0. Any other word, and a function without its
    // bracket, is NaN.
    if (!call || !this.#takes('(')) return CELL.test(token) ? (this.#cells(token, token)[0] ?? 0) : NaN
    const numbers = [...this.#argument()]
    while (this.#takes(';', ',')) numbers.push(...this.#argument())
    return this.#takes(')') ? call(numbers) : NaN
  }

  /**
   * Looks three tokens ahead to tell cells from a calculation. Empty cells are dropped here
   * instead of counting as 0: with 4 in A1 and nothing in A2, AVERAGE(A1;A2) is 4, but
   * AVERAGE(A1;A2+0) is 2.
   */
  #argument(): readonly number[] {
    const [token = '', next, end = ''] = this.#tokens.slice(this.#at, this.#at + 3)
    const { row, column, rows } = this.#place
    const cells: Record<string, () => readonly (number | undefined)[]> = {
      ABOVE: () => rows.slice(0, row).map(cellsOfRow => cellsOfRow[column]),
      BELOW: () => rows.slice(row + 1).map(cellsOfRow => cellsOfRow[column]),
      LEFT: () => rows[row]!.slice(0, column),
      RIGHT: () => rows[row]!.slice(column + 1),
    }
    const beside = cells[token]
    if (beside) this.#at++
    else if (CELL.test(token) && next === ':' && CELL.test(end)) this.#at += 3
    // A cell alone, which may be empty.
    else if (CELL.test(token) && /^[;,)]$/.test(next ?? '')) this.#at++
    else return [this.#sum()]
    return beside ? beside().filter(one => one !== undefined) : this.#cells(token, next === ':' ? end : token)
  }

  /**
   * Both corners belong to the range, hence the + 1. Rows and cells beyond the edge of the table
   * add nothing.
   */
  #cells(from: string, to: string): number[] {
    const [first, last] = [from, to].map(cellNamed)
    return this.#place.rows
      .slice(first!.row, last!.row + 1)
      .flatMap(row => row.slice(first!.column, last!.column + 1))
      .filter(one => one !== undefined)
  }
}
