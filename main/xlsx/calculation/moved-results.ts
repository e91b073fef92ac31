// Which results hold after rows and columns have moved: those of formulas that read only values of cells which moved together, without
// anything having come between them or gone.

import type { CellArea } from '../contract'
import type { Formula, Sheet } from './cells'
import { CHOICES } from './forms'
import { RELATIVE, referencesIn, type Home, type Node, type Reference } from './formulas'
import { FUNCTIONS, readsValuesAlone } from './functions'
import { cellsFrom, type MovedCells } from './moved-cells'

interface Lasting {
  /** What the formula reads, where it is by now. */
  reads: readonly { sheet: number; area: CellArea }[]
  /** Whether its tree says that in its new cell too. */
  isAlike: boolean
}

export class MovedResults {
  readonly #moved: MovedCells
  readonly #sheets: readonly { name: string; rows: Lines; columns: Lines }[]
  readonly #sheetNumbers: ReadonlyMap<string, number>

  constructor(sheets: readonly Sheet[], sheetNumbers: ReadonlyMap<string, number>, moved: MovedCells) {
    this.#moved = moved
    this.#sheetNumbers = sheetNumbers
    this.#sheets = sheets.map(({ name, lastRow, lastColumn }) => {
      if (!moved.hasMoved(name)) return { name, rows: UNMOVED, columns: UNMOVED }
      const rows = new MovedLines(lastRow + 1, row => moved.row(name, row))
      return { name, rows, columns: new MovedLines(lastColumn + 1, column => moved.column(name, column)) }
    })
  }

  row(sheet: number, row: number): number | undefined {
    return this.#sheets[sheet]!.rows.place(row)
  }

  /** `formula` is as it was before. Undefined when its result may be another one by now. */
  lasting(formula: Formula, tree: Node, now: Home): Lasting | undefined {
    const references = valuesReadBy(tree)
    if (!references) return undefined
    const [homeDown, homeRight] = [now.row - formula.row, now.column - formula.column]
    const reads: { sheet: number; area: CellArea }[] = []
    let isAlike = true
    for (const reference of references) {
      const sheet = reference.sheet === undefined ? formula.sheet : this.#sheetNumbers.get(reference.sheet)
      if (sheet === undefined) return undefined
      const cells = cellsFrom(reference, formula)
      const { startRow, startColumn, endRow, endColumn } = cells
      const { name, rows, columns } = this.#sheets[sheet]!
      const [down, right] = [rows.distance(startRow, endRow), columns.distance(startColumn, endColumn)]
      if (down === undefined || right === undefined) return undefined
      const area = { startRow: startRow + down, startColumn: startColumn + right, endRow: endRow + down, endColumn: endColumn + right }
      if (startRow !== endRow || startColumn !== endColumn) {
        // The cell beside the formula may be meant, out of a range.
        if (down !== homeDown || right !== homeRight) return undefined
        // A row that came into it may have moved to its end since.
        if (!isSame(this.#moved.area(name, cells), area)) return undefined
      }
      const { relative } = reference
      isAlike &&=
        down === (relative & RELATIVE.startRow ? homeDown : 0) &&
        down === (relative & RELATIVE.endRow ? homeDown : 0) &&
        right === (relative & RELATIVE.startColumn ? homeRight : 0) &&
        right === (relative & RELATIVE.endColumn ? homeRight : 0)
      reads.push({ sheet, area })
    }
    return { reads, isAlike }
  }
}

function isSame(a: CellArea | undefined, b: CellArea): boolean {
  return a?.startRow === b.startRow && a.startColumn === b.startColumn && a.endRow === b.endRow && a.endColumn === b.endColumn
}

interface Lines {
  place(line: number): number | undefined
  /** How far these rows or columns have moved together. Undefined when they did not, or may not have. */
  distance(start: number, end: number): number | undefined
}

const UNMOVED: Lines = { place: line => line, distance: (start, end) => (start <= end ? 0 : undefined) }

class MovedLines implements Lines {
  readonly #placeOf: (line: number) => number | undefined
  readonly #places: (number | undefined)[]
  /** Lines that have stayed together have the same number. */
  readonly #groups: number[] = []

  constructor(count: number, placeOf: (line: number) => number | undefined) {
    this.#placeOf = placeOf
    this.#places = Array.from({ length: count }, (_, line) => placeOf(line))
    let group = 0
    for (const [line, place] of this.#places.entries()) {
      const before = this.#places[line - 1]
      if (before === undefined || place !== before + 1) group++
      this.#groups.push(group)
    }
  }

  place(line: number): number | undefined {
    return line < this.#places.length ? this.#places[line] : this.#placeOf(line)
  }

  distance(start: number, end: number): number | undefined {
    const place = this.#places[start]
    return place !== undefined && start <= end && this.#groups[start] === this.#groups[end] ? place - start : undefined
  }
}

const KNOWN = new WeakMap<Node, { references?: readonly Reference[] }>()

/** Undefined for a formula that may know more of its cells than their values: where they are, what they are called, whether they are hidden. */
function valuesReadBy(tree: Node): readonly Reference[] | undefined {
  let known = KNOWN.get(tree)
  if (!known) KNOWN.set(tree, (known = isOfValues(tree) ? { references: referencesIn(tree) } : {}))
  return known.references
}

function isOfValues(node: Node): boolean {
  switch (node.kind) {
    case 'constant':
    case 'reference':
      return true
    case 'operation':
      return node.sign !== ':' && node.sign !== ' ' && isOfValues(node.left) && isOfValues(node.right)
    case 'negation':
    case 'percent':
      return isOfValues(node.of)
    case 'call': {
      const row = FUNCTIONS.get(node.name)
      return (row ? readsValuesAlone(row) : node.name in CHOICES) && node.given.every(isOfValues)
    }
    default:
      return false
  }
}
