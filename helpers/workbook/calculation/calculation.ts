// A workbook with what has been typed into it, calculated.

import {
  FORMS,
  FUNCTIONS,
  Fail,
  MARKS,
  MovedCells,
  NotLoaded,
  type Calculator,
  type CellPlace,
  type Formula,
  type Scalar,
  type Shifts,
} from '../../../main/xlsx/calculation'
import { LAST_COLUMN, type CellArea, type CellRange, type SidecarRecalcResult, type SidecarRequests } from '../../../main/xlsx/contract'
import { formatValue, valueWriting, type ValueWriting } from '../../../main/xlsx/number-format'
import { readCells, readWhatIfTables, rowsBetween, type WhatIfTable } from '../sheet'
import { OpenWorkbook } from '../workbook'
import { loadSheet, openCalculator } from './open-calculator'
import { isSameResult } from './same-result'
import { calculateWhatIf, movedWhatIf } from './what-if'
import { readTyped, type TypedContent } from './typed-content'

/**
 * `input` stays as the raw text, because that is what the next request is compared with. `before`
 * is what the cell gets back when the input goes.
 */
interface Typed extends CellPlace, TypedContent {
  input: string
  /** What the workbook has in the cell. */
  before: { value: Scalar; formula?: Formula; area?: CellArea }
}

export interface Difference {
  sheet: string
  row: number
  column: number
  formula: string
  found: string
  stored: string
  /** What nobody knows here: the stored result stays. */
  lack?: string
}

/**
 * Makes one number of a place, `row * COLUMNS + column`. `#formatsIn` and `#cellsIn` must build it
 * in the same way.
 */
const COLUMNS = LAST_COLUMN + 1
/**
 * Finds names followed by a bracket, also inside quoted texts. A false find costs one calculation
 * and no more, since `#keptResults` looks at the marks afterwards.
 */
const CALLED = /([\p{L}_][\p{L}\p{N}_.]*)\(/gu
const OF_TEXTS = /"|&|TEXT|VALUE|FIXED|DOLLAR/i
const OTHER_WORKBOOK = /\[[^\]]*\][^!"]*!/

type ShownRows = NonNullable<SidecarRequests['recalc_cells']['shownRows']>
type Answered = SidecarRecalcResult['cells'][number]

/**
 * A workbook held open with the inputs that lie over it. Formulas are worked out when somebody
 * asks for their values; a question that meets cells not yet loaded fails with `NotLoaded`, and
 * `#ask` loads them and repeats it. Shifts, shown rows and inputs are kept from one request to the
 * next, and just the differences are applied. They change across several awaits, so one request
 * has to end before the next begins.
 */
export class Calculation {
  readonly #workbook: OpenWorkbook
  readonly #request: SidecarRequests['open']
  #calculator!: Calculator
  /**
   * The shifts that the loaded cells already follow. `#moved` is made from the same list, and both
   * must change together.
   */
  #shifts: Shifts = []
  #moved = new MovedCells([])
  /**
   * Set when the file turned out to be written in English for a user who writes otherwise. It is
   * handed over at each later loading, so the choice is made once.
   */
  #writingOfFile: ValueWriting | undefined
  /** What lies over the workbook now. */
  readonly #typed = new Map<string, Typed>()
  #tables: (WhatIfTable & { sheet: number })[] = []
  /** Where other rows are hidden than in the file, and how the file has them. */
  #shownRows: ShownRows = []
  /**
   * Holds the sets as the file has them, so that `#showRowsAsInFile` can put them back.
   */
  readonly #rowsInFile = new Map<number, Pick<Calculator['sheets'][number], 'hiddenRows' | 'isFiltered'>>()
  #hasToldKept = false

  private constructor(workbook: OpenWorkbook, request: SidecarRequests['open']) {
    this.#workbook = workbook
    this.#request = request
  }

  static async open(request: SidecarRequests['open']): Promise<Calculation> {
    const calculation = new Calculation(await OpenWorkbook.open(request), request)
    await calculation.#load()
    // The language is chosen by comparing results with the stored ones, so the places of all
    // results must be settled first.
    await calculation.#settle()
    await calculation.#chooseLanguage(request)
    return calculation
  }

  /** `since`: what has moved since the cells were last loaded, if they need not come from the file again. */
  async #load(since?: MovedCells): Promise<void> {
    const [workbook, moved] = [this.#workbook, this.#moved]
    const before = since && { calculator: this.#calculator, moved: since }
    this.#calculator = await openCalculator(workbook, this.#request, { moved, writingOfFile: this.#writingOfFile, before })
    this.#tables = []
    for (const [sheet, place] of workbook.sheets.entries())
      for (const table of readWhatIfTables((await workbook.worksheet(place)).xml)) {
        // The place of a table is moved like that of a cell. One for which nothing comes back is
        // not filled any more.
        const movedTable = movedWhatIf(table, place.name, moved)
        if (movedTable) this.#tables.push({ sheet, ...movedTable })
      }
  }

  /** Rows and columns are others than before. All is calculated anew in its place: only what is asked for, and so quickly. */
  async #follow(shifts: Shifts): Promise<void> {
    // An empty list means that nothing has moved. Undefined means that the cells have to be read
    // from the file again.
    const since = shiftsBetween(this.#shifts, shifts)
    if (since?.length === 0) return
    // Inputs are kept by their old places, so they must come off before the cells move, and what
    // is carried over must not contain them. `#take` then finds `#typed` empty and types all
    // inputs of the request at their new places.
    this.#takeBack([...this.#typed.values()])
    this.#typed.clear()
    this.#showRowsAsInFile()
    this.#shifts = shifts
    this.#moved = new MovedCells(shifts)
    await this.#load(since && new MovedCells(since))
    await this.#settle()
  }

  /** Finds the places of results that may take any number of cells, and fills what-if tables. */
  async #settle(): Promise<void> {
    await this.#ask(() => this.#calculator.settle())
    // The tables come last, since their values are results of formulas that must have their places
    // by then.
    for (const { sheet, ...table } of this.#tables) await this.#ask(() => calculateWhatIf(this.#calculator, sheet, table))
  }

  /** Which formulas count them is not known, so all are calculated anew when somebody asks. */
  async #showRows(shownRows: ShownRows): Promise<void> {
    if (JSON.stringify(shownRows) === JSON.stringify(this.#shownRows)) return
    // Starts from the rows of the file each time, so a list replaces the one before and does not
    // add to it.
    this.#showRowsAsInFile()
    for (const { sheet: name, rows, isFiltered } of shownRows) {
      const sheet = this.#sheetNamed(name)
      const page = this.#calculator.sheets[sheet]!
      if (!page.isLoaded) await loadSheet(this.#calculator, this.#workbook, sheet, this.#moved)
      // A copy, because the set of the page is kept as the state of the file. Ranges apply in
      // turn: if row 3 is hidden in the file, the range 2 to 4 with `isHidden` false shows it
      // again.
      const hiddenRows = new Set(page.hiddenRows)
      for (const { start, end, isHidden } of rows) {
        if (isHidden) for (let row = start; row <= end; row++) hiddenRows.add(row)
        else for (const row of hiddenRows) if (row >= start && row <= end) hiddenRows.delete(row)
      }
      this.#rowsInFile.set(sheet, { hiddenRows: page.hiddenRows, isFiltered: page.isFiltered })
      Object.assign(page, { hiddenRows, isFiltered })
    }
    this.#shownRows = shownRows
    this.#calculator.renew(this.#calculator.formulas())
    await this.#settle()
  }

  #showRowsAsInFile(): void {
    for (const [sheet, inFile] of this.#rowsInFile) Object.assign(this.#calculator.sheets[sheet]!, inFile)
    this.#rowsInFile.clear()
    this.#shownRows = []
  }

  #isInTable(sheet: number, row: number, column: number): boolean {
    return this.#tables.some(
      ({ sheet: own, area }) =>
        own === sheet && row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn,
    )
  }

  async recalculate({
    edits,
    reads,
    shifts = [],
    shownRows = [],
    onlyCalculated,
  }: Omit<SidecarRequests['recalc_cells'], 'path'>): Promise<SidecarRecalcResult> {
    // The order counts: shown rows and inputs name places as they are after the shifts, and the
    // inputs must all be in before the first cell is read.
    await this.#follow(shifts)
    await this.#showRows(shownRows)
    await this.#take(edits)
    const cells: Answered[] = []
    for (const { sheet: name, range } of reads) {
      const sheet = this.#sheetNamed(name)
      // The formats are awaited beforehand, since a question given to `#ask` has to run without a
      // break.
      const formats = await this.#formatsIn(sheet, range)
      // `#cellsIn` may run several times before it succeeds and begins a new list each time, so no
      // cell is answered twice. The cells are pushed singly, because spreading a very long list
      // into one call can exceed the stack.
      for (const cell of await this.#ask(() => this.#cellsIn(sheet, range, formats, onlyCalculated === true))) cells.push(cell)
    }
    const isKept = cells.some(({ sheet, row, column }) => {
      const source = this.#calculator.source(this.#sheetNamed(sheet), row, column)
      return source !== undefined && (source.marks & MARKS.kept) !== 0
    })
    // The full list of kept results goes out with the first answer and is not repeated.
    const keptResults = this.#hasToldKept ? [] : await this.#keptResults()
    this.#hasToldKept = true
    return { cells, ...(isKept && { cached: true }), ...(keptResults.length > 0 && { keptResults }) }
  }

  #cellsIn(sheet: number, range: CellRange, formats: ReadonlyMap<number, string>, onlyCalculated: boolean): Answered[] {
    const { name, columns } = this.#calculator.sheets[sheet]!
    const cells: Answered[] = []
    for (let row = range.startRow; row <= range.endRow; row++) {
      for (let column = range.startColumn; column <= range.endColumn; column++) {
        // Without inputs no key is built, which saves a string for each cell of a large range.
        const typed = this.#typed.size === 0 ? undefined : this.#typed.get(keyOf(sheet, row, column))
        const isCalculated = typed !== undefined || columns[column]?.sources.has(row) || this.#isInTable(sheet, row, column)
        if (onlyCalculated && !isCalculated) continue
        const value = this.#calculator.value(sheet, row, column)
        if (value === null) continue
        // The format of the file comes first, and the one an input brings along fills the gap. So
        // 1/2/2024 shows as a date in a plain cell, but 0.06 in a percentage cell stays 6.00%.
        const code = formats.get(row * COLUMNS + column) ?? typed?.format
        const source = this.#calculator.source(sheet, row, column)
        cells.push({ sheet: name, row, column, ...this.#show(value, code), ...factsOf(source, row, column) })
      }
    }
    return cells
  }

  /** Formulas whose results are others than the file has, or that nobody knows here. */
  async *differences(isMeant: (formula: Formula) => boolean = () => true): AsyncGenerator<Difference> {
    for (const formula of this.#calculator.formulas()) {
      if (!isMeant(formula)) continue
      const { sheet, row, column, text, stored } = formula
      if (stored === undefined) continue
      const found = await this.#ask(() => this.#calculator.value(sheet, row, column))
      const lack = (formula.marks & MARKS.kept) === 0 ? undefined : formula.lack!
      // Results that change by themselves prove nothing and are left out. A kept result is
      // reported even though it equals the stored one, because nobody has checked it.
      if ((formula.marks & MARKS.volatile) !== 0 || (lack === undefined && isSameResult(found, stored))) continue
      const place = { sheet: this.#calculator.sheets[sheet]!.name, row, column }
      yield { ...place, formula: text, found: textOf(found), stored: textOf(stored), ...(lack !== undefined && { lack }) }
    }
  }

  get formulaCount(): number {
    return [...this.#calculator.formulas()].length
  }

  /** Texts in formulas name months, and write dates and numbers, in the language of whoever made the file. */
  async #chooseLanguage({ locale, shortDateFormat }: SidecarRequests['open']): Promise<void> {
    const { date1904 } = this.#workbook
    const [own, english] = [valueWriting(locale, shortDateFormat, date1904), valueWriting('en', 'm/d/yyyy', date1904)]
    // With English words and the same order of day and month, both readings agree and there is
    // nothing to choose.
    if (locale === 'en' && own.dateOrder === english.dateOrder) return
    const different = await this.#countDifferent()
    if (different === 0) return
    this.#calculator.readFileAs(english)
    // English has to explain strictly more of the stored results. On a tie the writing of the user
    // stays, since the results do not tell the two apart.
    if ((await this.#countDifferent()) >= different) this.#calculator.readFileAs(own)
    else this.#writingOfFile = english
  }

  /** Of the formulas that read or write texts. */
  async #countDifferent(): Promise<number> {
    let count = 0
    // A formula with `lack` keeps its stored result in either language, so it says nothing about
    // the choice.
    for await (const { lack } of this.differences(({ text }) => OF_TEXTS.test(text))) if (lack === undefined) count++
    return count
  }

  /** Only formulas that name something unknown are calculated to find them. */
  async #keptResults(): Promise<NonNullable<SidecarRecalcResult['keptResults']>> {
    const kept: NonNullable<SidecarRecalcResult['keptResults']> = []
    for (const formula of this.#calculator.formulas()) {
      if (!namesUnknown(formula.text)) continue
      const { sheet, row, column } = formula
      // The value itself is not used. Asking for it makes the calculator work the formula out, and
      // the mark is read after that.
      await this.#ask(() => this.#calculator.value(sheet, row, column))
      if ((formula.marks & MARKS.kept) !== 0) kept.push({ sheet: this.#calculator.sheets[sheet]!.name, row, column })
    }
    return kept
  }

  /** Each request has all inputs that lie over the workbook: those of the last one that are gone are taken back. */
  async #take(edits: SidecarRequests['recalc_cells']['edits']): Promise<void> {
    const inputs = new Map(edits.map(({ sheet, ...edit }) => [keyOf(this.#sheetNamed(sheet), edit.row, edit.column), { sheet, ...edit }]))
    // An input whose text has changed counts as gone and as changed. It is taken back first, so
    // that `before` again holds the content of the file: with 2 in the file, then 3 and then 4
    // typed, `before` stays 2 and not 3.
    const gone = [...this.#typed].filter(([key, { input }]) => inputs.get(key)?.input !== input)
    const changed = [...inputs].filter(([key, { input }]) => this.#typed.get(key)?.input !== input)
    if (gone.length + changed.length === 0) return
    for (const [key] of gone) this.#typed.delete(key)
    this.#takeBack(gone.map(([, typed]) => typed))
    for (const [key, { sheet: name, row, column, input }] of changed) {
      const sheet = this.#sheetNamed(name)
      // What the cell holds must be known before it is covered, otherwise it could not be put
      // back.
      if (!this.#calculator.sheets[sheet]!.isLoaded) await loadSheet(this.#calculator, this.#workbook, sheet, this.#moved)
      this.#typed.set(key, this.#type({ sheet, row, column }, input))
    }
    await this.#settle()
  }

  #type(place: CellPlace, input: string): Typed {
    const { sheet, row, column } = place
    // The source may be a formula in another cell that fills this one. Such a cell is noted
    // without a value, and `#takeBack` has it filled again; a formula of its own is noted with its
    // area.
    const source = this.#calculator.source(sheet, row, column)
    const value = source ? null : this.#calculator.value(sheet, row, column)
    const content = readTyped(input, this.#workbook.date1904)
    const isOwn = source?.row === row && source.column === column
    const before = { value, ...(isOwn && { formula: source, area: source.area }) }
    this.#calculator.clear(place)
    // A typed formula may fill several cells, unlike an old one of the file, which keeps its own
    // kind when it comes back.
    if (content.formula === undefined) this.#calculator.setValue(place, content.value)
    else this.#calculator.addFormula(place, { text: content.formula, kind: 'spill', isTyped: true })
    this.#calculator.renew([place])
    return { ...place, ...content, input, before }
  }

  /** All are emptied first: an array formula fills only cells that have nothing else. */
  #takeBack(cells: readonly Typed[]): void {
    for (const cell of cells) this.#calculator.clear(cell)
    // Plain values go in before the formulas, so that a formula entered next meets the cells that
    // are really taken. Cells that were empty or part of a larger result are filled last, when
    // these results have their places again.
    for (const cell of cells) if (!cell.before.formula) this.#calculator.setValue(cell, cell.before.value)
    for (const { before } of cells) if (before.formula) this.#calculator.enter(Object.assign(before.formula, { area: before.area }))
    for (const cell of cells) if (!cell.before.formula && cell.before.value === null) this.#calculator.fillAgain(cell)
    this.#calculator.renew(cells)
  }

  /** Loads the cells that turn out to be needed. */
  async #ask<Found>(question: () => Found): Promise<Found> {
    // Each round loads the sheet that was missing, and the question begins again from its start.
    // It must therefore bear being run more than once.
    for (;;) {
      try {
        return question()
      } catch (error) {
        if (!(error instanceof NotLoaded)) throw error
        await loadSheet(this.#calculator, this.#workbook, error.sheet, this.#moved)
      }
    }
  }

  /**
   * The number that is handed on is rounded as well as the text: 0.1 + 0.2 leaves here as 0.3. An
   * error goes out as text with its code.
   */
  #show(value: Scalar, code: string | undefined): Pick<Answered, 'formatted' | 'number' | 'text'> {
    // Fifteen digits count.
    const plain = value instanceof Fail ? value.code : typeof value === 'number' ? Number(value.toPrecision(15)) : value!
    const formatted = formatValue(plain, code, { date1904: this.#workbook.date1904, locale: this.#request.locale })
    return { formatted, ...(typeof plain === 'number' && { number: plain }), ...(typeof plain === 'string' && { text: plain }) }
  }

  /** The number formats of cells that have one, by their places. */
  async #formatsIn(sheet: number, range: CellRange): Promise<ReadonlyMap<number, string>> {
    const { styles } = this.#workbook.stylesheet
    const place = this.#workbook.sheets[sheet]!
    const moved = this.#moved
    const worksheet = await this.#workbook.worksheet(place)
    const context = await this.#workbook.cellContext()
    const formats = new Map<number, string>()
    const hasMoved = moved.hasMoved(place.name)
    // After a shift the places of the file no longer match those asked for, so all rows are read
    // and each is moved before it is compared. Without one, the rows and columns asked for are
    // enough.
    const lines = hasMoved ? worksheet.rows : rowsBetween(worksheet, range.startRow, range.endRow)
    for (const line of lines) {
      const row = moved.row(place.name, line.row)
      if (row === undefined || row < range.startRow || row > range.endRow) continue
      for (const cell of readCells(worksheet, line, context, hasMoved ? undefined : range)) {
        const column = moved.column(place.name, cell.column)
        const code = cell.styleIndex === undefined ? undefined : styles[cell.styleIndex]?.numberFormat
        if (code !== undefined && column !== undefined) formats.set(row * COLUMNS + column, code)
      }
    }
    return formats
  }

  #sheetNamed(name: string): number {
    const [sheet] = this.#calculator.sheetsNamed(name.toLowerCase())
    if (sheet === undefined) throw new Error(`The workbook has no sheet "${name}".`)
    return sheet
  }
}

/** What leads from one state of the rows and columns to the other. Undefined where removed cells come back: only the file has these. */
function shiftsBetween(before: Shifts, now: Shifts): Shifts | undefined {
  // Finds where the two lists part. If `now` just continues `before`, nothing parts, and what was
  // added is the whole answer.
  const same = before.findIndex((shift, at) => JSON.stringify(shift) !== JSON.stringify(now[at]))
  const kept = same < 0 ? before.length : same
  const back: Shifts = []
  // Undoes from the latest shift backwards, since each one counts from the state that the earlier
  // ones left. An insertion is undone by removing the same rows or columns.
  for (const { sheet, op } of before.slice(kept).toReversed()) {
    if (op.kind !== 'insert-rows' && op.kind !== 'insert-cols') return undefined
    back.push({ sheet, op: { ...op, kind: op.kind === 'insert-rows' ? 'remove-rows' : 'remove-cols' } })
  }
  return [...back, ...now.slice(kept)]
}

/** Functions of macros and of other programs, facts about these, and cells of other workbooks. */
function namesUnknown(formula: string): boolean {
  if (OTHER_WORKBOOK.test(formula)) return true
  for (const [, name] of formula.matchAll(CALLED)) {
    const upper = name!.toUpperCase()
    // `CELL` is known but can ask for things that another program decides, so its formulas are
    // looked at too. Whether a result was really kept is settled by the mark.
    if ((!FUNCTIONS.has(upper) && !FORMS.has(upper)) || upper === 'CELL') return true
  }
  return false
}

function keyOf(sheet: number, row: number, column: number): string {
  return `${sheet},${row},${column}`
}

function textOf(value: Scalar): string {
  return value instanceof Fail ? value.code : String(value)
}

function factsOf(source: Formula | undefined, row: number, column: number): Pick<Answered, 'isFormula' | 'size' | 'isUnsure'> {
  // A cell that a formula elsewhere fills is not a formula itself; the facts go to the cell where
  // it stands.
  if (!source || source.row !== row || source.column !== column) return { isFormula: false }
  const { area, kind, marks } = source
  // Both ends of an area belong to it, hence the 1: from row 2 to row 4 are three rows. The size
  // is told only for a spilled result of more than one cell.
  const [rows, columns] = [area.endRow - area.startRow + 1, area.endColumn - area.startColumn + 1]
  return {
    isFormula: true,
    ...(kind === 'spill' && rows * columns > 1 && { size: [rows, columns] as [number, number] }),
    ...((marks & MARKS.unsure) !== 0 && { isUnsure: true as const }),
  }
}
