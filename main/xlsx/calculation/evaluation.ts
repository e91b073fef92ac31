// Goes over the tree of a formula.

import type { ValueWriting } from '../number-format'
import type { KeyOf } from './cells'
import { FORMS, areaOf } from './forms'
import { RELATIVE, type Node, type Reference, type TableReference } from './formulas'
import { FUNCTIONS, call, forEach, isMany, single, toNumber, wholeRows, type Place, type WorkbookFacts } from './functions'
import { operate } from './operators'
import type { Names, Scope } from './scope'
import type { Sum } from './sum'
import { Area, Areas, Fail, Lambda, Matrix, NAME, NULL, REF, Unknown, VALUE, type Rows, type Scalar, type Value } from './values'
import { LAST_COLUMN, LAST_ROW } from '../contract'

/** The cells of the workbook, which remember who asks for them. */
export interface Cells {
  readonly writing: ValueWriting
  readonly workbook: WorkbookFacts
  cell(sheet: number, row: number, column: number): Scalar
  rows(area: Area): Rows
  filled(area: Area): readonly Scalar[]
  line(area: Area): readonly Scalar[]
  placesOf(key: Scalar, area: Area, keyOf: KeyOf): readonly number[] | undefined
  cellsAt(places: readonly number[], area: Area): readonly Scalar[]
  sumOf(area: Area): Sum
  formulasIn(area: Area): Iterable<{ row: number; column: number; text: string }>
  formula(sheet: number, row: number, column: number): string | undefined
  hiddenRows(sheet: number, by: 'filter' | 'anybody'): ReadonlySet<number>
  now(): number
  /** By a name in small letters. "jan:mar" are several, in the order of the workbook. */
  sheetsNamed(name: string): readonly number[]
  tableCells(reference: TableReference, place: Place): Area | undefined
  /** The formula that a name of the workbook stands for, as the first cell would have it. */
  definition(name: string, sheet: number): Node | undefined
  resultsOf(cell: Area): Area | Fail
  read(formula: string, place: Place): Node | undefined
  /** Runs what may call itself. Throws when it does so too often, or takes too long. */
  calling<Result>(run: () => Result): Result
  /** The formula that is calculated changes by itself. */
  noteVolatile(): void
}

const NO_NAMES: Names = new Map()

export class Evaluation implements Scope {
  readonly #cells: Cells
  readonly names: Names
  readonly place: Place

  constructor(cells: Cells, place: Place, names = NO_NAMES) {
    this.#cells = cells
    this.place = place
    this.names = names
  }

  run(node: Node): Value {
    switch (node.kind) {
      case 'constant':
        return node.value
      case 'reference':
        return this.#cellsOf(node)
      case 'operation':
        return this.#operate(node.sign, this.run(node.left), this.run(node.right))
      case 'call':
        return this.#call(node.name, node.given)
      case 'name':
        return this.#named(node.name, node.sheet)
      case 'table':
        return this.#cells.tableCells(node, this.place) ?? REF
      case 'negation':
        return this.#each(this.run(node.of), value => -value)
      case 'percent':
        return this.#each(this.run(node.of), value => value / 100)
      case 'single':
        return single(this.run(node.of), this.#as(false))
      case 'results': {
        const cell = this.run(node.of)
        return cell instanceof Area ? this.#cells.resultsOf(cell) : REF
      }
      case 'list':
        return new Matrix(node.rows.map(cells => cells.map(cell => single(this.run(cell), this))))
      case 'areas':
        return joined(node.parts.map(part => this.run(part)))
      case 'invocation': {
        const made = this.run(node.made)
        return made instanceof Lambda ? made.call(node.given.map(given => this.run(given))) : made instanceof Fail ? made : VALUE
      }
    }
  }

  get writing(): ValueWriting {
    return this.#cells.writing
  }

  get workbook(): WorkbookFacts {
    return this.#cells.workbook
  }

  get inArrays(): Evaluation {
    return this.place.isArray ? this : this.#as(true)
  }

  naming(names: Names): Scope {
    return new Evaluation(this.#cells, this.place, names)
  }

  calling<Result>(run: () => Result): Result {
    return this.#cells.calling(run)
  }

  read(formula: string): Node | undefined {
    return this.#cells.read(formula, this.place)
  }

  resultsOf(cell: Area): Area | Fail {
    return this.#cells.resultsOf(cell)
  }

  rows(value: Value): Rows {
    if (value instanceof Matrix) return wholeRows(value)
    if (value instanceof Area) return this.#cells.rows(value)
    if (value instanceof Areas) return value.areas.flatMap(area => this.#cells.rows(area))
    return [[single(value, this)]]
  }

  filled(value: Value): readonly Scalar[] {
    if (value instanceof Area) return this.#cells.filled(value)
    if (value instanceof Areas) return value.areas.flatMap(area => this.#cells.filled(area))
    return this.rows(value)
      .flat()
      .filter(cell => cell !== null)
  }

  line(area: Area): readonly Scalar[] {
    return this.#cells.line(area)
  }

  placesOf(key: Scalar, area: Area, keyOf: KeyOf): readonly number[] | undefined {
    return this.#cells.placesOf(key, area, keyOf)
  }

  cellsAt(places: readonly number[], area: Area): readonly Scalar[] {
    return this.#cells.cellsAt(places, area)
  }

  sumOf(area: Area): Sum {
    return this.#cells.sumOf(area)
  }

  cell(sheet: number, row: number, column: number): Scalar {
    return this.#cells.cell(sheet, row, column)
  }

  formulasIn(area: Area): Iterable<{ row: number; column: number; text: string }> {
    return this.#cells.formulasIn(area)
  }

  formula(sheet: number, row: number, column: number): string | undefined {
    return this.#cells.formula(sheet, row, column)
  }

  hiddenRows(sheet: number, by: 'filter' | 'anybody'): ReadonlySet<number> {
    return this.#cells.hiddenRows(sheet, by)
  }

  now(): number {
    this.#cells.noteVolatile()
    return this.#cells.now()
  }

  #as(isArray: boolean): Evaluation {
    return new Evaluation(this.#cells, { ...this.place, isArray }, this.names)
  }

  #cellsOf(reference: Reference): Value {
    const { sheet, relative } = reference
    const sheets = sheet === undefined ? [this.place.sheet] : this.#cells.sheetsNamed(sheet)
    if (sheets.length === 0 && sheet?.includes('[')) throw new Unknown(sheet)
    if (sheets.length === 0) return REF
    const { row, column } = this.place
    // Names may mean what lies on the other side of the sheet's edge.
    const rowAt = (at: number, mark: number): number => (relative & mark ? (at + row) & LAST_ROW : at)
    const columnAt = (at: number, mark: number): number => (relative & mark ? (at + column) & LAST_COLUMN : at)
    const [top, bottom] = [rowAt(reference.startRow, RELATIVE.startRow), rowAt(reference.endRow, RELATIVE.endRow)]
    const [left, right] = [columnAt(reference.startColumn, RELATIVE.startColumn), columnAt(reference.endColumn, RELATIVE.endColumn)]
    const areas = sheets.map(
      one => new Area(one, Math.min(top, bottom), Math.min(left, right), Math.max(top, bottom), Math.max(left, right)),
    )
    return areas.length === 1 ? areas[0]! : new Areas(areas)
  }

  #operate(sign: string, left: Value, right: Value): Value {
    if (sign === ':' || sign === ' ') return between(sign, left, right)
    const { writing } = this
    if (!isMany(left, this) && !isMany(right, this)) return operate(sign, single(left, this), single(right, this), writing)
    return forEach([left, right], this, ([a, b]) => operate(sign, single(a!, this), single(b!, this), writing))
  }

  #each(value: Value, apply: (value: number) => number): Value {
    const applied = (one: Value): Scalar => {
      const given = single(one, this)
      try {
        return apply(toNumber(given, this.writing))
      } catch (error) {
        if (error instanceof Fail) return error
        throw error
      }
    }
    return isMany(value, this) ? forEach([value], this, ([one]) => applied(one!)) : applied(value)
  }

  #call(name: string, given: readonly Node[]): Value {
    const row = FUNCTIONS.get(name)
    const form = row ? undefined : FORMS.get(name)
    try {
      if (form) return form(given, this)
      if (row) {
        if (row.isVolatile) this.#cells.noteVolatile()
        const scope = row.takesArrays ? this.inArrays : this
        return call(
          row,
          given.map(one => scope.run(one)),
          scope,
        )
      }
      const made = this.#lambda(name.toLowerCase())
      return made.call(given.map(one => this.run(one)))
    } catch (error) {
      if (error instanceof Fail) return error
      throw error
    }
  }

  #lambda(name: string): Lambda {
    const made = this.names.get(name) ?? this.#defined(name, this.place.sheet)
    if (made instanceof Lambda) return made
    throw made instanceof Fail ? made : new Unknown(name)
  }

  #named(name: string, sheet: string | undefined): Value {
    const own = sheet === undefined ? this.names.get(name) : undefined
    if (own !== undefined) return own
    const home = sheet === undefined ? this.place.sheet : (this.#cells.sheetsNamed(sheet)[0] ?? -1)
    const found = this.#defined(name, home)
    if (found !== undefined) return found
    if (sheet?.includes('[')) throw new Unknown(name)
    const row = FUNCTIONS.get(name.toUpperCase())
    return row ? new Lambda(Infinity, values => call(row, values, this)) : NAME
  }

  #defined(name: string, sheet: number): Value | undefined {
    const node = this.#cells.definition(name, sheet)
    if (!node) return undefined
    const evaluation = new Evaluation(this.#cells, { ...this.place, isArray: true })
    return this.calling(() => evaluation.run(node))
  }
}

/** Areas that are named together, or what two have in common. */
function between(sign: ':' | ' ', left: Value, right: Value): Value {
  if (left instanceof Fail) return left
  if (right instanceof Fail) return right
  if (!(left instanceof Area) || !(right instanceof Area) || left.sheet !== right.sheet) return VALUE
  const [inner, outer] = sign === ':' ? [Math.min, Math.max] : [Math.max, Math.min]
  const [startRow, endRow] = [inner(left.startRow, right.startRow), outer(left.endRow, right.endRow)]
  const [startColumn, endColumn] = [inner(left.startColumn, right.startColumn), outer(left.endColumn, right.endColumn)]
  if (startRow > endRow || startColumn > endColumn) return NULL
  return areaOf(left.sheet, startRow, startColumn, endRow, endColumn) ?? REF
}

function joined(parts: readonly Value[]): Value {
  const areas: Area[] = []
  for (const part of parts) {
    if (part instanceof Fail) return part
    if (part instanceof Area) areas.push(part)
    else if (part instanceof Areas) areas.push(...part.areas)
    // No program reads `(4,3)`. Whoever stored it had commas before decimals.
    else throw new Unknown('a list without braces')
  }
  return new Areas(areas)
}
