// Sums, counts and the like of the source's values, for each group of its rows and columns and for all that lie in them.

import type { CellScalar } from '../../../../../main/xlsx/contract'
import { parsePivotFormula, type PivotFormula } from '../../../../../main/xlsx/features/pivots'
import type { Measure } from './design'
import { sourceValue, type SourceData } from './members'

/** A group of rows or columns: the members of its leading levels. The first has none, and holds everything. */
export interface Group {
  parent: Group | undefined
  member: number
  id: number
  /** By their members. */
  children: Map<number, Group>
}

interface Figures {
  filled: number
  numbers: number
  sum: number
  max: number
  min: number
}

const DIVISION = '#DIV/0!'

export function rootGroup(): Group {
  return { parent: undefined, member: -1, id: 0, children: new Map() }
}

export class Totals {
  readonly #fieldNames: readonly string[]
  readonly #formulas = new Map<Measure, PivotFormula>()
  /** Those whose figures are needed, with their place in each list of figures. */
  readonly #fields = new Map<number, number>()
  readonly #figures = new Map<number, Figures[]>()

  constructor(fieldNames: readonly string[], measures: readonly Measure[]) {
    this.#fieldNames = fieldNames
    for (const measure of measures) {
      if (measure.formula === undefined) this.#need(measure.fieldIndex)
      else {
        const formula = parsePivotFormula(measure.formula, fieldNames)
        this.#formulas.set(measure, formula)
        for (const name of namesIn(formula)) this.#need(fieldNames.indexOf(name))
      }
    }
  }

  /** The groups that a source row lies in, from the outermost to its own. */
  add(row: SourceData['rows'][number], rowGroups: readonly Group[], columnGroups: readonly Group[]): void {
    for (const rowGroup of rowGroups) {
      for (const columnGroup of columnGroups) {
        const figures = this.#figuresOf(rowGroup, columnGroup)
        for (const [field, place] of this.#fields) count(figures[place]!, sourceValue(row[field]))
      }
    }
  }

  /** Null where the source has nothing. */
  value(measure: Measure, row: Group, column: Group, rowRoot: Group, columnRoot: Group): CellScalar {
    const own = this.#plainValue(measure, row, column)
    const { showDataAs } = measure
    if (!showDataAs || own === null || typeof own !== 'number') return own
    const whole = this.#plainValue(
      measure,
      showDataAs === 'percentOfRow' ? row : rowRoot,
      showDataAs === 'percentOfCol' ? column : columnRoot,
    )
    return typeof whole === 'number' && whole !== 0 ? own / whole : DIVISION
  }

  #plainValue(measure: Measure, row: Group, column: Group): CellScalar {
    const figures = this.#figures.get(keyOf(row, column))
    if (!figures) return null
    const formula = this.#formulas.get(measure)
    if (formula) {
      const result = calculate(formula, name => figures[this.#fields.get(this.#fieldNames.indexOf(name))!]!.sum)
      return Number.isFinite(result) ? result : DIVISION
    }
    const { filled, numbers, sum, max, min } = figures[this.#fields.get(measure.fieldIndex)!]!
    if (measure.agg === 'count') return filled
    if (numbers === 0) return measure.agg === 'average' ? DIVISION : 0
    // Binary fractions add up to digits that nobody has typed.
    const exact = { sum, max, min, average: sum / numbers }[measure.agg]
    return Number(exact.toPrecision(15))
  }

  #need(field: number): void {
    if (!this.#fields.has(field)) this.#fields.set(field, this.#fields.size)
  }

  #figuresOf(row: Group, column: Group): Figures[] {
    const key = keyOf(row, column)
    let figures = this.#figures.get(key)
    if (!figures) {
      figures = Array.from({ length: this.#fields.size }, () => ({ filled: 0, numbers: 0, sum: 0, max: -Infinity, min: Infinity }))
      this.#figures.set(key, figures)
    }
    return figures
  }
}

/** More groups of columns than any pivot table has. */
const MOST_COLUMN_GROUPS = 1_000_000

function keyOf(row: Group, column: Group): number {
  return row.id * MOST_COLUMN_GROUPS + column.id
}

function count(figures: Figures, value: ReturnType<typeof sourceValue>): void {
  if (value === null || value === '') return
  figures.filled++
  if (typeof value !== 'number') return
  figures.numbers++
  figures.sum += value
  figures.max = Math.max(figures.max, value)
  figures.min = Math.min(figures.min, value)
}

function namesIn(formula: PivotFormula): string[] {
  switch (formula.kind) {
    case 'num':
      return []
    case 'field':
      return [formula.name]
    case 'neg':
      return namesIn(formula.operand)
    case 'bin':
      return [...namesIn(formula.left), ...namesIn(formula.right)]
  }
}

function calculate(formula: PivotFormula, sumOf: (name: string) => number): number {
  switch (formula.kind) {
    case 'num':
      return formula.value
    case 'field':
      return sumOf(formula.name)
    case 'neg':
      return -calculate(formula.operand, sumOf)
    case 'bin': {
      const [left, right] = [calculate(formula.left, sumOf), calculate(formula.right, sumOf)]
      if (formula.op === '+') return left + right
      if (formula.op === '-') return left - right
      return formula.op === '*' ? left * right : left / right
    }
  }
}
