// Most cells of a workbook reach the engine in the form in which it stores itself. Typed in one after the other they take ten times as
// long, and formulas that differ from each other the longer, the more there are.
//
// The form is read off the engine's own bytes. It has one column for each property of all things of a kind: the rows of all sheets, the
// kinds of all cells, the values of all numbers. Numbers begin with a byte that says how they are packed; here they never are. Another
// version of the engine may store other things: then no test of calculating passes.

import type { CellScalar } from '../../../main/xlsx/contract'
import { toRelativeFormula } from './relative-formula'

type Content = NonNullable<CellScalar> | StoredFormula

/** One for all cells of a sheet that say the same. */
interface StoredFormula {
  index: number
}

interface SheetCells {
  rows: Map<number, { columns: number[]; contents: Content[] }>
  formulas: Map<string, StoredFormula>
}

/** As the engine numbers the kinds of cells. */
const [LOGICAL, NUMBER, ERROR, TEXT, FORMULA] = [1, 2, 3, 4, 5]
/** With the numbers that they have there. */
export const ERRORS = new Map(
  Object.entries({ '#REF!': 0, '#NAME?': 1, '#VALUE!': 2, '#DIV/0!': 3, '#N/A': 4, '#NUM!': 5, '#SPILL!': 8, '#CALC!': 9, '#NULL!': 11 }),
)
const REFERENCE = String.raw`R(?:\[-?\d+\]|\d+)C(?:\[-?\d+\]|\d+)`
const VALUES = new RegExp(`"(?:[^"]|"")*"|(${REFERENCE})(:${REFERENCE})?|(?<![\\p{L}\\p{N}_.])\\d+(?:\\.\\d*)?(?![\\p{L}\\p{N}_.])`, 'gu')

export class EngineCells {
  readonly #sheets: readonly SheetCells[]
  /** How much the engine stores after the cells, in bytes. */
  readonly #rest: number
  /** By what formulas have in common that differ in their values alone. */
  readonly #isSingle = new Map<string, boolean>()

  /** `stored`: an engine that has nothing but new sheets. */
  constructor(stored: Uint8Array, sheetCount: number) {
    this.#sheets = Array.from({ length: sheetCount }, () => ({ rows: new Map(), formulas: new Map() }))
    const names = this.#sheets.map((_, at) => `Sheet${at + 1}`).join('')
    this.#rest = stored.length - Buffer.from(stored).indexOf(names) - names.length - sizeOfNone(sheetCount)
  }

  addConstant(sheet: number, row: number, column: number, value: NonNullable<CellScalar>): void {
    this.#add(sheet, row, column, value)
  }

  /** `formula` begins with "=". False for one that must be typed in. `hasOneResult` is asked once for all that are built alike. */
  addFormula(sheet: number, row: number, column: number, formula: string, hasOneResult: () => boolean): boolean {
    const { formulas } = this.#sheets[sheet]!
    const text = toRelativeFormula(formula.slice(1), row, column)
    if (text === undefined) return false
    let stored = formulas.get(text)
    if (!stored) {
      const shape = text.replace(VALUES, shapeOf)
      let isSingle = this.#isSingle.get(shape)
      if (isSingle === undefined) this.#isSingle.set(shape, (isSingle = hasOneResult()))
      if (!isSingle) return false
      formulas.set(text, (stored = { index: formulas.size }))
    }
    this.#add(sheet, row, column, stored)
    return true
  }

  /** `stored`: the engine that they go into, which has the names of its sheets but no cells. */
  putInto(stored: Uint8Array): Uint8Array {
    const texts = new Map<string, number>()
    const cells = writeCells(this.#sheets, texts)
    const restFrom = stored.length - this.#rest
    return Buffer.concat([
      ...writeTexts([[...texts.keys()]]),
      stored.subarray(1, restFrom - sizeOfNone(this.#sheets.length)),
      ...cells,
      stored.subarray(restFrom),
    ])
  }

  #add(sheet: number, row: number, column: number, content: Content): void {
    const { rows } = this.#sheets[sheet]!
    let cells = rows.get(row)
    if (!cells) rows.set(row, (cells = { columns: [], contents: [] }))
    cells.columns.push(column + 1)
    cells.contents.push(content)
  }
}

/** A range of one cell is none. */
function shapeOf(value: string, start?: string, end?: string): string {
  if (start) return end ? (end.slice(1) === start ? 'c:c' : 'c:d') : 'c'
  return value.startsWith('"') ? '""' : Number(value) === 0 ? '0' : '1'
}

/** Numbers the texts on the way. */
function writeCells(sheets: readonly SheetCells[], texts: Map<string, number>): Uint8Array[] {
  const rows = sheets.flatMap(sheet => [...sheet.rows])
  const kinds: number[] = []
  const values: number[][] = Array.from({ length: FORMULA + 1 }, () => [])
  const add = (kind: number, value: number): void => {
    kinds.push(kind)
    values[kind]!.push(value)
  }
  for (const [, { contents }] of rows) {
    for (const content of contents) {
      if (typeof content === 'number') add(NUMBER, content)
      else if (typeof content === 'boolean') add(LOGICAL, Number(content))
      else if (typeof content === 'object') add(FORMULA, content.index)
      else if (ERRORS.has(content)) add(ERROR, ERRORS.get(content)!)
      else {
        if (!texts.has(content)) texts.set(content, texts.size)
        add(TEXT, texts.get(content)!)
      }
    }
  }
  const withoutFormat = (kind: number): Uint8Array => writeIntegers(values[kind]!.map(() => 0))
  return [
    ...writeLengths(sheets.map(sheet => sheet.rows.size)),
    writeIntegers(rows.map(([row]) => row + 1)),
    ...writeLengths(rows.map(([, { columns }]) => columns.length)),
    writeIntegers(rows.flatMap(([, { columns }]) => columns)),
    writeBits(kinds, 4),
    writeBits(values[LOGICAL]!, 1),
    withoutFormat(LOGICAL),
    writeNumbers(values[NUMBER]!),
    withoutFormat(NUMBER),
    writeBits(values[ERROR]!, 4),
    withoutFormat(ERROR),
    writeIntegers(values[TEXT]!),
    withoutFormat(TEXT),
    writeIntegers(values[FORMULA]!),
    withoutFormat(FORMULA),
    // No formula has a result yet. There are five kinds of results, three to a byte.
    new Uint8Array(Math.ceil(values[FORMULA]!.length / 3)),
    ...writeTexts(sheets.map(sheet => [...sheet.formulas.keys()])),
  ]
}

function writeTexts(lists: readonly (readonly string[])[]): Uint8Array[] {
  const texts = lists.flat().map(text => Buffer.from(text))
  return [...writeLengths(lists.map(list => list.length)), ...writeLengths(texts.map(({ length }) => length)), ...texts]
}

/** The longer ones follow after all others. */
function writeLengths(lengths: readonly number[]): Uint8Array[] {
  const long = lengths.filter(length => length >= 255)
  return [
    ...(lengths.length > 2 ? [new Uint8Array(1)] : []),
    Uint8Array.from(lengths, length => Math.min(length, 255)),
    ...(long.length > 0 ? [new Uint8Array(1), bytesOf(BigUint64Array.from(long, BigInt))] : []),
  ]
}

/** What the engine writes for sheets without rows and formulas: eight lengths to a byte, when there are more than two. */
function sizeOfNone(sheetCount: number): number {
  return 2 * (sheetCount > 2 ? 1 + Math.ceil(sheetCount / 8) : sheetCount)
}

function writeIntegers(numbers: readonly number[]): Uint8Array {
  return numbers.length === 0 ? new Uint8Array() : Buffer.concat([new Uint8Array(1), bytesOf(Int32Array.from(numbers))])
}

function writeNumbers(numbers: readonly number[]): Uint8Array {
  return numbers.length === 0 ? new Uint8Array() : Buffer.concat([new Uint8Array(1), bytesOf(Float64Array.from(numbers))])
}

/** Several small numbers to a byte, the first one lowest. */
function writeBits(numbers: readonly number[], size: number): Uint8Array {
  const inByte = 8 / size
  const bytes = new Uint8Array(Math.ceil(numbers.length / inByte))
  for (const [at, number] of numbers.entries()) bytes[Math.floor(at / inByte)]! |= number << ((at % inByte) * size)
  return bytes
}

function bytesOf({ buffer }: Int32Array<ArrayBuffer> | Float64Array<ArrayBuffer> | BigUint64Array<ArrayBuffer>): Uint8Array {
  return new Uint8Array(buffer)
}
