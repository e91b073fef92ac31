// Calculates a workbook: what a formula reads comes first, and after a change only what it reaches.

import type { CellArea } from '../contract'
import type { ValueWriting } from '../number-format'
import { KeptLists, MARKS, Results, Sheet, cellArea, filledCells, placesIn, type CellPlace, type Formula, type KeyOf } from './cells'
import { Evaluation, type Cells } from './evaluation'
import { SharedTrees, UnreadableFormula, type Home, type Node, type TableReference } from './formulas'
import { isMany, single, type Place, type WorkbookFacts } from './functions'
import type { MovedCells } from './moved-cells'
import { MovedResults } from './moved-results'
import { Sum } from './sum'
import { cellsOfTable, type Table } from './tables'
import { Area, CIRCLE, Fail, NUM, REF, TOO_LONG, UNREADABLE, Unknown, type Rows, type Scalar } from './values'

export interface DefinedName {
  name: string
  /** Without "=". */
  formula: string
  /** Undefined for a name of the whole workbook. */
  sheet?: number
}

export interface CalculatorOptions {
  /** The user's. */
  writing: ValueWriting
  /** In which the workbook was made, where that is known to be another. */
  writingOfFile?: ValueWriting
  workbook: WorkbookFacts
  names: readonly DefinedName[]
  tables: readonly Table[]
  /** Where the file's cells are by now. */
  moved?: MovedCells
  /** The sheets of other workbooks, such as "[1]Rates", behind the own ones. */
  otherSheets: readonly string[]
  now: () => number
  /** The workbook allows formulas that need themselves. They go on from the result that they had, until it changes by less. */
  circles?: { mostRounds: number; leastChange: number }
  /** Milliseconds, from any moment on. */
  clock: () => number
}

/** Thrown for cells that nobody has needed so far. Whoever calculates loads them, and asks again. */
export class NotLoaded extends Error {
  constructor(readonly sheet: number) {
    super('cells are missing')
  }
}

/** Thrown where too many formulas wait for each other: this one is calculated first, from a list instead of the processor's stack. */
class TooDeep extends Error {
  constructor(readonly formula: Formula) {
    super('too many formulas wait for each other')
  }
}

/** For one formula, without those that it waits for. */
const MOST_MS = 10_000
const MOST_CALLS = 1000
const MOST_DEPTH = 60
/** More of them are left out at the end of an area. */
const FEW_EMPTY_ROWS = 10_000
const FEW_EMPTY_COLUMNS = 1000
/** By one array formula: four whole columns. Only a damaged file says more, and its first cell has a result all the same. */
const MOST_FILLED = 2 ** 22
const NO_ROWS: ReadonlySet<number> = new Set()
/** Results that move each other about come to rest sooner, or never. */
const MOST_ROUNDS = 50

export class Calculator implements Cells {
  readonly sheets: readonly Sheet[]
  readonly workbook: WorkbookFacts
  readonly #options: CalculatorOptions
  readonly #sheetNumbers: ReadonlyMap<string, number>
  readonly #results: Results
  readonly #lists = new KeptLists()
  readonly #trees = new SharedTrees()
  readonly #definitions = new Map<string, Node | undefined>()
  /** The one that is calculated. */
  #reader: Formula | undefined
  #depth = 0
  /** Calls of functions and names that are not done yet. */
  #calls = 0
  /** Formulas that need themselves, where that is allowed. */
  readonly #circular = new Set<Formula>()
  /** When a formula was last done. */
  #progressAt = 0
  /** Those whose results take as many cells as there are. */
  readonly #spilling = new Set<Formula>()
  /** Array formulas that fill a given area. */
  readonly #filling = new Set<Formula>()
  readonly #volatile = new Set<Formula>()
  #writingOfFile: ValueWriting
  #movedLast: MovedCells | undefined

  constructor(options: CalculatorOptions) {
    this.#options = options
    this.#writingOfFile = options.writingOfFile ?? options.writing
    this.workbook = options.workbook
    this.sheets = [...options.workbook.sheets, ...options.otherSheets].map(name => new Sheet(name))
    this.#results = new Results(this.sheets)
    this.#sheetNumbers = new Map(this.sheets.map(({ name }, at) => [name.toLowerCase(), at]))
    // The first cell stands for any: what has no "$" is told from there.
    const home = { sheet: 0, row: 0, column: 0, isArray: true }
    for (const { name, formula, sheet } of options.names) this.#definitions.set(nameKey(name, sheet), this.read(formula, home))
  }

  /** How the formula that is calculated reads and writes numbers and dates within texts. */
  get writing(): ValueWriting {
    return this.#reader?.isTyped ? this.#options.writing : this.#writingOfFile
  }

  /** For a workbook that was made in another language. */
  readFileAs(writing: ValueWriting): void {
    this.#writingOfFile = writing
    this.renew(this.formulas())
  }

  setValue({ sheet, row, column }: CellPlace, value: Scalar): void {
    const page = this.sheets[sheet]!
    page.reach(row, column)
    page.columnAt(column).set(row, value)
  }

  /** `area`: the cells that an array formula fills. `stored`: the result that the file has. */
  addFormula(
    { sheet, row, column }: CellPlace,
    own: Pick<Formula, 'text' | 'written' | 'kind' | 'stored' | 'isTyped'> & { area?: CellArea },
  ): Formula {
    const { area = cellArea(row, column) } = own
    const isTooLarge = (area.endRow - area.startRow + 1) * (area.endColumn - area.startColumn + 1) > MOST_FILLED
    const formula: Formula = { sheet, row, column, state: 'stale', marks: 0, ...own, area: isTooLarge ? cellArea(row, column) : area }
    this.#enterAnew(formula)
    return formula
  }

  #enterAnew(formula: Formula): void {
    this.enter(formula)
    const { sheet, row, column, stored } = formula
    if (this.#options.circles && stored !== undefined) this.sheets[sheet]!.columnAt(column).set(row, stored)
  }

  /**
   * Takes all cells from another one, which has the same workbook from before its cells moved so, and is not needed any more. Nothing that
   * was typed may lie over them.
   */
  takeOver(old: Calculator, moved: MovedCells): void {
    const arrays: [Formula, CellPlace][] = []
    /** What they show may be another value by now. */
    const changed: CellPlace[] = []
    const results = new MovedResults(old.sheets, this.#sheetNumbers, moved)
    this.#movedLast = moved
    for (const [sheet, { name, columns, hiddenRows, isFiltered, isLoaded }] of old.sheets.entries()) {
      const hidden = [...hiddenRows].flatMap(row => moved.row(name, row) ?? [])
      Object.assign(this.sheets[sheet]!, { hiddenRows: new Set(hidden), isFiltered, isLoaded })
      for (const [at, cells] of columns.entries()) {
        const column = moved.column(name, at)
        if (!cells || column === undefined) continue
        for (const [oldRow, value] of cells.values.entries()) {
          const row = value === undefined || cells.sources.has(oldRow) ? undefined : results.row(sheet, oldRow)
          if (row !== undefined) this.setValue({ sheet, row, column }, value!)
        }
        for (const [oldRow, source] of cells.sources) {
          const row = results.row(sheet, oldRow)
          if (row === undefined) continue
          const place = { sheet, row, column }
          const isOwn = source.row === oldRow && source.column === at
          if (isOwn && source.kind === 'cell') {
            if (source.state === 'done') {
              if (this.#keepResult(old, results, source, place)) continue
              changed.push(place)
            }
            this.#move(source, place)
          } else {
            changed.push(place)
            if (isOwn) arrays.push([source, place])
          }
        }
      }
    }
    // Where there is no room for all, the first one takes it.
    arrays.sort(([, a], [, b]) => a.sheet - b.sheet || a.row - b.row || a.column - b.column)
    for (const [formula, place] of arrays) {
      const area = moved.area(this.sheets[place.sheet]!.name, formula.area)
      this.#move(formula, place, area ?? cellArea(place.row, place.column))
    }
    this.renew(changed)
  }

  /** Answers whether it could. */
  #keepResult(old: Calculator, results: MovedResults, formula: Formula, place: CellPlace): boolean {
    if (formula.marks !== 0 || formula.isCircular || this.#options.circles) return false
    const tree = (formula.tree ??= old.#treeOf(formula))
    const lasting = tree && results.lasting(formula, tree, place)
    if (!lasting) return false
    const value = old.sheets[formula.sheet]!.value(formula.row, formula.column)
    placeAt(formula, place)
    formula.last = undefined
    formula.tree = lasting.isAlike ? tree : undefined
    this.#results.enterDone(formula, value)
    for (const { sheet, area } of lasting.reads) this.sheets[sheet]!.readers.add(area, formula)
    return true
  }

  #move(formula: Formula, place: CellPlace, area?: CellArea): void {
    const { tree, row, column } = formula
    formula.last = tree ? { tree, row, column } : undefined
    formula.tree = undefined
    placeAt(formula, place, area)
    this.#enterAnew(formula)
  }

  /** A formula comes into its cell, and an array formula into all that it fills. */
  enter(formula: Formula): void {
    if (formula.kind === 'spill') this.#spilling.add(formula)
    if (formula.kind === 'area') this.#filling.add(formula)
    this.#results.enter(formula)
    if (formula.kind !== 'cell') this.renew(placesIn(formula))
  }

  /** An empty cell belongs to the array formula around it. */
  fillAgain({ sheet, row, column }: CellPlace): void {
    const isAround = ({ sheet: own, area }: Formula): boolean =>
      own === sheet && row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn
    const around = [...this.#filling].find(isAround)
    if (!around || this.source(sheet, row, column)) return
    this.#results.remove(around)
    this.enter(around)
  }

  /** Empties a cell, for something else. An array formula goes on filling its other cells. */
  clear({ sheet, row, column }: CellPlace): void {
    const source = this.source(sheet, row, column)
    if (!source) return this.setValue({ sheet, row, column }, null)
    if (source.row !== row || source.column !== column) {
      this.#results.yield(source, row, column)
      if (source.kind === 'spill') this.renew([source])
      return
    }
    this.#spilling.delete(source)
    this.#filling.delete(source)
    this.#volatile.delete(source)
    this.renew(this.#results.remove(source))
  }

  /** The formula whose results a cell shows. */
  source(sheet: number, row: number, column: number): Formula | undefined {
    return this.sheets[sheet]!.source(row, column)
  }

  *formulas(): Generator<Formula> {
    for (const { columns } of this.sheets)
      for (const [column, cells] of columns.entries())
        for (const [row, source] of cells?.sources ?? []) if (source.row === row && source.column === column) yield source
  }

  value(sheet: number, row: number, column: number): Scalar {
    const ask = (): Scalar => this.#fromList(() => this.#valueAt(sheet, row, column))
    const value = ask()
    if (this.#circular.size === 0) return value
    this.#goRound()
    return ask()
  }

  /** Forgets what depends on these cells, and they themselves. */
  renew(places: Iterable<CellPlace>): void {
    const list = [...places]
    const forget = (formula: Formula): void => {
      if (formula.state !== 'done') return
      this.#results.forget(formula)
      for (const place of placesIn(formula)) list.push(place)
    }
    for (let place = list.pop(); place; place = list.pop()) {
      const { sheet, row, column } = place
      const source = this.source(sheet, row, column)
      if (source) forget(source)
      this.sheets[sheet]!.readers.each(row, column, forget)
    }
  }

  /** Something has changed, and so has the time: formulas whose results may take any number of cells find their place first. */
  settle(): void {
    this.renew([...this.#volatile, ...this.#results.blocked])
    for (let round = 0; round < MOST_ROUNDS; round++) {
      for (const formula of this.#spilling) if (formula.state === 'stale') this.#fromList(() => this.#calculate(formula))
      const moved = this.#results.takeMoved()
      if (moved.length === 0) return
      for (const { sheet, row, column } of moved)
        this.sheets[sheet]!.readers.each(row, column, reader => this.renew(reader.state === 'done' ? [reader] : []))
    }
  }

  cell(sheet: number, row: number, column: number): Scalar {
    if (this.#reader) this.sheets[sheet]!.readers.addCell(row, column, this.#reader)
    return this.#valueAt(sheet, row, column)
  }

  rows(area: Area): Rows {
    this.#look(area)
    return this.#lists.rows(this.sheets[area.sheet]!, this.#clip(area))
  }

  filled(area: Area): readonly Scalar[] {
    this.#look(area)
    return filledCells(this.sheets[area.sheet]!, this.#clip(area))
  }

  line(area: Area): readonly Scalar[] {
    this.#look(area)
    return this.#lists.line(this.sheets[area.sheet]!, this.#clip(area))
  }

  placesOf(key: Scalar, area: Area, keyOf: KeyOf): readonly number[] | undefined {
    this.#look(area)
    return this.sheets[area.sheet]!.columns[area.startColumn]?.indexes.places(key, area.startRow, area.endRow, keyOf)
  }

  cellsAt(places: readonly number[], area: Area): readonly Scalar[] {
    // What is calculated for these cells may make the list longer: it belongs to everybody who looks into its column.
    const { length } = places
    this.#look(area)
    const { values = [] } = this.sheets[area.sheet]!.columns[area.startColumn] ?? {}
    return Array.from({ length }, (_, at) => values[area.startRow + places[at]!] ?? null)
  }

  sumOf(area: Area): Sum {
    this.#look(area)
    return this.sheets[area.sheet]!.columns[area.startColumn]?.sumOf(area.startRow, area.endRow) ?? new Sum()
  }

  *formulasIn(area: Area): Generator<{ row: number; column: number; text: string }> {
    const { columns } = this.sheets[area.sheet]!
    for (let column = area.startColumn; column <= Math.min(area.endColumn, columns.length - 1); column++)
      for (const [row, source] of columns[column]?.sources ?? [])
        if (source.row === row && source.column === column && row >= area.startRow && row <= area.endRow) yield source
  }

  formula(sheet: number, row: number, column: number): string | undefined {
    if (this.#reader) this.sheets[sheet]!.readers.addCell(row, column, this.#reader)
    const source = this.source(sheet, row, column)
    return source && source.row === row && source.column === column ? `=${this.#textNow(source)}` : undefined
  }

  hiddenRows(sheet: number, by: 'filter' | 'anybody'): ReadonlySet<number> {
    const { hiddenRows, isFiltered } = this.sheets[sheet]!
    return by === 'anybody' || isFiltered ? hiddenRows : NO_ROWS
  }

  now(): number {
    return this.#options.now()
  }

  sheetsNamed(name: string): readonly number[] {
    const found = this.#sheetNumbers.get(name)
    if (found !== undefined) return [found]
    const ends = name.split(':').map(one => this.#sheetNumbers.get(one) ?? -1)
    if (ends.length !== 2 || ends.includes(-1)) return []
    const [first, last] = [Math.min(...ends), Math.max(...ends)]
    return Array.from({ length: last - first + 1 }, (_, at) => first + at)
  }

  tableCells(reference: TableReference, place: Place): Area | undefined {
    return cellsOfTable(this.#options.tables, reference, place)
  }

  definition(name: string, sheet: number): Node | undefined {
    return this.#definitions.get(nameKey(name, sheet)) ?? this.#definitions.get(nameKey(name))
  }

  resultsOf({ sheet, startRow, startColumn }: Area): Area | Fail {
    this.cell(sheet, startRow, startColumn)
    const source = this.source(sheet, startRow, startColumn)
    if (source?.kind !== 'spill' || source.row !== startRow || source.column !== startColumn) return REF
    const { area } = source
    return new Area(sheet, area.startRow, area.startColumn, area.endRow, area.endColumn)
  }

  read(formula: string, place: Place): Node | undefined {
    return this.#read(formula, place)
  }

  #read(formula: string, home: Home): Node | undefined {
    try {
      return this.#trees.read(formula, home)
    } catch (error) {
      if (error instanceof UnreadableFormula) return undefined
      throw error
    }
  }

  noteVolatile(): void {
    if (!this.#reader) return
    this.#reader.marks |= MARKS.volatile
    this.#volatile.add(this.#reader)
  }

  calling<Result>(run: () => Result): Result {
    if (this.#calls >= MOST_CALLS) throw NUM
    this.#checkTime()
    this.#calls++
    try {
      return run()
    } finally {
      this.#calls--
    }
  }

  #checkTime(): void {
    if (this.#options.clock() - this.#progressAt > MOST_MS) throw new Unknown('it takes too long', TOO_LONG)
  }

  #valueAt(sheet: number, row: number, column: number): Scalar {
    const page = this.sheets[sheet]!
    if (!page.isLoaded) throw new NotLoaded(sheet)
    const cells = page.columns[column]
    if (!cells) return null
    if (cells.stale + cells.marked > 0) this.#bringUp(cells.sources.get(row))
    return cells.values[row] ?? null
  }

  /** Makes sure that the results of a formula are there, for the one that reads them. */
  #bringUp(source: Formula | undefined): void {
    if (!source) return
    if (source.state === 'stale') this.#calculate(source)
    else if (source.state === 'waiting') {
      if (this.#options.circles) this.#circular.add(source)
      else this.#results.showCircle(source)
    }
    if (!this.#reader || source.marks === 0) return
    if (source.marks & MARKS.volatile) this.#reader.marks |= MARKS.volatile
    if (source.marks & (MARKS.kept | MARKS.unsure)) this.#reader.marks |= MARKS.unsure
  }

  /** The formula that is calculated reads these cells. */
  #look(area: Area): void {
    const page = this.sheets[area.sheet]!
    if (!page.isLoaded) throw new NotLoaded(area.sheet)
    this.#checkTime()
    if (this.#reader) page.readers.add(area, this.#reader)
    const { startRow, startColumn, endRow, endColumn } = this.#clip(area)
    for (let column = startColumn; column <= endColumn; column++) {
      const cells = page.columns[column]
      if (!cells || cells.stale + cells.marked === 0) continue
      if (cells.sources.size < endRow - startRow) {
        for (const [row, source] of cells.sources) if (row >= startRow && row <= endRow) this.#bringUp(source)
      } else for (let row = startRow; row <= endRow; row++) this.#bringUp(cells.sources.get(row))
    }
  }

  /** Whole columns and rows are read up to the last filled cell of their sheet. */
  #clip(area: Area): Area {
    const { sheet, startRow, startColumn, endRow, endColumn } = area
    const { lastRow, lastColumn } = this.sheets[sheet]!
    const bottom = endRow - lastRow > FEW_EMPTY_ROWS ? Math.max(startRow, lastRow) : endRow
    const right = endColumn - lastColumn > FEW_EMPTY_COLUMNS ? Math.max(startColumn, lastColumn) : endColumn
    return bottom === endRow && right === endColumn ? area : new Area(sheet, startRow, startColumn, bottom, right)
  }

  /** Chains of any length: where too many formulas wait for each other, the last one is calculated first. */
  #fromList<Found>(ask: () => Found): Found {
    const waiting = new Set<Formula>()
    for (;;) {
      const last = [...waiting].at(-1)
      try {
        if (!last) return ask()
        this.#calculate(last)
        waiting.delete(last)
      } catch (error) {
        if (!(error instanceof TooDeep)) throw error
        if (waiting.has(error.formula)) this.#endCircle(error.formula)
        else waiting.add(error.formula)
      }
    }
  }

  #calculate(formula: Formula): void {
    if (formula.state === 'done') return
    if (this.#depth >= MOST_DEPTH) throw new TooDeep(formula)
    const [reader, { marks }] = [this.#reader, formula]
    this.#progressAt = this.#options.clock()
    this.#reader = formula
    this.#depth++
    Object.assign(formula, { state: 'waiting', marks: 0, isCircular: false })
    try {
      this.#results.write(formula, this.#resultOf(formula), marks)
    } finally {
      if (formula.state === 'waiting') Object.assign(formula, { state: 'stale', marks })
      this.#reader = reader
      this.#depth--
      this.#progressAt = this.#options.clock()
    }
  }

  #goRound(): void {
    const { mostRounds, leastChange } = this.#options.circles!
    const formulas = [...this.#circular]
    const valuesNow = (): Scalar[] => formulas.map(({ sheet, row, column }) => this.sheets[sheet]!.value(row, column))
    let before = valuesNow()
    for (let round = 0; round < mostRounds; round++) {
      this.renew(formulas)
      for (const formula of formulas) this.#fromList(() => this.#calculate(formula))
      const after = valuesNow()
      const isAtRest = after.every((value, at) => value === before[at] || Math.abs(Number(value) - Number(before[at])) < leastChange)
      if (isAtRest) break
      before = after
    }
    this.#circular.clear()
  }

  #endCircle(formula: Formula): void {
    if (this.#options.circles) {
      const { sheet, row, column, marks } = formula
      this.#circular.add(formula)
      return this.#results.write(formula, this.sheets[sheet]!.value(row, column), marks)
    }
    formula.isCircular = true
    this.#results.write(formula, CIRCLE, formula.marks)
  }

  #treeOf(formula: Formula): Node | undefined {
    const { sheet, text, written, last } = formula
    const { moved } = this.#options
    if (last && this.#movedLast?.isAlike(last.tree, this.sheets[sheet]!.name, last, formula)) return last.tree
    if (!written || !moved) return this.#read(text, formula)
    const old = this.#read(text, written)
    return old && moved.isAlike(old, this.sheets[sheet]!.name, written, formula) ? old : this.#read(this.#textNow(formula), formula)
  }

  #textNow({ text, written, sheet }: Formula): string {
    const { moved } = this.#options
    return written && moved ? moved.formula(text, this.sheets[sheet]!.name) : text
  }

  #resultOf(formula: Formula): Scalar | Rows {
    const { sheet, row, column, kind } = formula
    const place: Place = { sheet, row, column, isArray: kind !== 'cell' }
    formula.tree ??= this.#treeOf(formula) ?? null
    const evaluation = new Evaluation(this, place)
    try {
      if (!formula.tree) throw new Unknown(formula.text, UNREADABLE)
      const value = evaluation.run(formula.tree)
      return isMany(value, evaluation) && place.isArray ? evaluation.rows(value) : single(value, evaluation)
    } catch (error) {
      if (error instanceof Fail) return error
      // Long formulas fill the processor's stack before many of them wait for each other.
      if (error instanceof RangeError && this.#depth > 1) throw new TooDeep(formula)
      // Lists or texts that are longer than any may be, and functions that call themselves without end.
      const reason = error instanceof RangeError ? new Unknown(error.message, TOO_LONG) : error
      if (!(reason instanceof Unknown)) throw error
      formula.marks |= MARKS.kept
      formula.lack = reason.message
      return formula.stored ?? reason.shown
    }
  }
}

function placeAt(formula: Formula, { row, column }: CellPlace, area?: CellArea): void {
  const hasMoved = row !== formula.row || column !== formula.column
  formula.written ??= { row: formula.row, column: formula.column }
  formula.area = area ?? (hasMoved ? cellArea(row, column) : formula.area)
  formula.row = row
  formula.column = column
}

function nameKey(name: string, sheet?: number): string {
  return `${sheet ?? ''}!${name.toLowerCase()}`
}
