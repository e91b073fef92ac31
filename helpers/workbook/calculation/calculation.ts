// A workbook filled into the engine, and calculated anew with other inputs. The filled engine is kept: filling takes longest.

import type { CellArea, CellScalar, SidecarRecalcResult, SidecarRequests, WorkbookCellRecord } from '../../../main/xlsx/contract'
import { formatValue } from '../../../main/xlsx/number-format'
import { readXmlAttribute } from '../../../main/xlsx/package'
import { allText, child, children, flagAttribute, flagOf, indexOf } from '../package'
import { overlap, readArea, readCells, rowsBetween, type CellContext, type Worksheet } from '../sheet'
import { OpenWorkbook, readTables } from '../workbook'
import { Engine, type EngineValue } from './engine'
import { isFixedReference } from './formula-names'
import { prepareFormula, withIntersections, withQualifiers, type FormulaContext } from './prepare-formula'

interface TypedInput {
  sheet: number
  row: number
  column: number
  input: string
}

interface FormulaCell {
  sheet: number
  row: number
  column: number
  /** As the engine takes it. */
  formula: string
  stored: CellScalar
  /** What an array formula fills, with the stored results. */
  array?: { area: CellArea; results: { row: number; column: number; value: CellScalar }[] }
  spills: boolean
}

/** Results that tell of the engine, not of the workbook. */
const ENGINE_FAILURES = ['#NAME?', '#ERROR!', '#N/IMPL!', '#SPILL!', '#CIRC!']
/** These give other results each time, and so may whatever uses them. */
const VOLATILE = /\b(?:RAND|RANDBETWEEN|RANDARRAY|NOW|TODAY|CELL|INFO)\(/i
const OTHER_WORKBOOK = /\[[^\]]*\][^!"]*!/
const ERRORS = ['#N/A', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#NULL!', '#SPILL!', '#CALC!']
/** The engine counts days from 1900 only. */
const DATE_FUNCTIONS =
  /\b(?:DATE|DATEVALUE|DAY|DAYS360|EDATE|EOMONTH|ISOWEEKNUM|MONTH|NETWORKDAYS|NOW|TODAY|WEEKDAY|WEEKNUM|WORKDAY|YEAR|YEARFRAC|TEXT\([^"]*"[^"]*[dmy])(?:\.INTL)?\(?/i
/** The name of a sheet on which formulas are tried. */
const TRIAL_SHEET = 'Trial of formulas'
/** Some programs store a zero for each formula. When so many are wrong, it is the workbook and not the engine. */
const MOST_WRONG = 1 / 3
const MOST_INPUTS = 2_000_000
const TIME = /^(\d{1,2}):(\d{2})(?::(\d{2}))?\s*([AP]M)?$/i

export class Calculation {
  readonly #workbook: OpenWorkbook
  readonly #engine: Engine
  readonly #formulas: FormulaContext
  readonly #context: CellContext
  readonly #locale: string
  /** Formula cells that show their stored result, because the engine cannot calculate them. */
  readonly #kept = new Set<string>()
  readonly #formulaCells = new Map<string, FormulaCell>()
  #arrays: readonly FormulaCell[] = []
  /** False when the workbook asks to be calculated before anybody believes it, or when its results are plainly old. */
  #hasTrueResults: boolean
  /** The inputs that lie over the workbook now. */
  #inputs = new Map<string, TypedInput>()

  private constructor(workbook: OpenWorkbook, engine: Engine, formulas: FormulaContext, context: CellContext, locale: string) {
    this.#workbook = workbook
    this.#engine = engine
    this.#formulas = formulas
    this.#context = context
    this.#locale = locale
    const settings = child(workbook.part, 'calcPr')
    this.#hasTrueResults = !flagAttribute(settings, 'fullCalcOnLoad') && !flagAttribute(settings, 'forceFullCalc')
  }

  static async open(request: SidecarRequests['open']): Promise<Calculation> {
    const workbook = await OpenWorkbook.open(request)
    const sheets = workbook.sheets.map(({ name }) => name)
    const engine = new Engine([...sheets, TRIAL_SHEET])
    const formulas = { sheets, tables: await tablesOf(workbook), names: defineNames(workbook, engine) }
    const calculation = new Calculation(workbook, engine, formulas, await workbook.cellContext(), request.locale)
    await calculation.#fill()
    return calculation
  }

  /** Each request has all inputs that lie over the workbook: those of the last one that are gone are taken back. */
  async recalculate({ edits, reads }: Pick<SidecarRequests['recalc_cells'], 'edits' | 'reads'>): Promise<SidecarRecalcResult> {
    const inputs = new Map<string, TypedInput>()
    for (const { sheet: name, row, column, input } of edits) {
      const sheet = this.#sheetIndex(name)
      inputs.set(keyOf(sheet, row, column), { sheet, row, column, input })
    }
    const gone = [...this.#inputs].filter(([key]) => !inputs.has(key))
    const changed = [...inputs].filter(([key, { input }]) => this.#inputs.get(key)?.input !== input)
    for (const [, cell] of gone) await this.#restore(cell.sheet, cell.row, cell.column)
    for (const [, { sheet, row, column, input }] of changed) {
      this.#breakArray(sheet, row, column)
      this.#engine.clear(sheet, cellAt(row, column))
      if (input !== '') this.#engine.setInput(sheet, row, column, this.#typed(input, sheet, row, column))
    }
    this.#inputs = inputs
    if (gone.length + changed.length > 0) this.#engine.evaluate()

    const cells: SidecarRecalcResult['cells'] = []
    let isKept = false
    for (const { sheet: name, range } of reads) {
      const sheet = this.#sheetIndex(name)
      const formats = await this.#numberFormats(sheet, range)
      for (let row = range.startRow; row <= range.endRow; row++) {
        for (let column = range.startColumn; column <= range.endColumn; column++) {
          const content = this.#engine.contentOf(sheet, row, column)
          if (content === '') continue
          const key = keyOf(sheet, row, column)
          const isStored = this.#kept.has(key) && !inputs.has(key)
          isKept ||= isStored
          cells.push({
            sheet: name,
            row,
            column,
            ...this.#show(sheet, row, column, formats.get(key), inputs.has(key)),
            isFormula: isStored || content.startsWith('='),
          })
        }
      }
    }
    return { cells, ...(isKept && { cached: true }) }
  }

  #show(sheet: number, row: number, column: number, code: string | undefined, isTyped: boolean): { formatted: string; number?: number } {
    const shown = isTyped && code === undefined ? this.#engine.shownText(sheet, row, column) : undefined
    const value = this.#engine.valueOf(sheet, row, column)
    // What was typed as a date or as money shows as such, where the cell has no format yet.
    const isFormatted = shown !== undefined && /[^\d.E+-]/.test(shown)
    const settings = { date1904: this.#workbook.date1904, locale: this.#locale }
    const formatted = isFormatted ? shown : formatValue(value, code, settings)
    return { formatted, ...(typeof value === 'number' && { number: value }) }
  }

  /** Whether the engine remembers so much that a fresh one takes less time than its memory is worth. */
  get isWornOut(): boolean {
    return this.#engine.inputs > MOST_INPUTS
  }

  close(): void {
    this.#engine.close()
  }

  #sheetIndex(name: string): number {
    const sheet = this.#formulas.sheets.indexOf(name)
    if (sheet < 0) throw new Error(`The workbook has no sheet "${name}".`)
    return sheet
  }

  async #numberFormats(sheet: number, range: { startRow: number; endRow: number }): Promise<Map<string, string | undefined>> {
    const worksheet = await this.#workbook.worksheet(this.#workbook.sheets[sheet]!)
    const formats = new Map<string, string | undefined>()
    for (const row of rowsBetween(worksheet, range.startRow, range.endRow)) {
      for (const { column, styleIndex } of readCells(worksheet, row, this.#context)) {
        if (styleIndex !== undefined) formats.set(keyOf(sheet, row.row, column), this.#workbook.stylesheet.styles[styleIndex]?.numberFormat)
      }
    }
    return formats
  }

  #typed(input: string, sheet: number, row: number, column: number): string {
    if (input.startsWith('=')) return prepareFormula(input.slice(1), this.#formulas, this.#formulas.sheets[sheet]!, row, column)
    const time = TIME.exec(input.trim())
    if (!time) return input
    const [, hours, minutes, seconds = '0', half] = time
    const hour = half ? (Number(hours) % 12) + (half.toUpperCase() === 'PM' ? 12 : 0) : Number(hours)
    return String((hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400)
  }

  /** Gives a cell back what the workbook has in it. */
  async #restore(sheet: number, row: number, column: number): Promise<void> {
    const key = keyOf(sheet, row, column)
    this.#engine.clear(sheet, cellAt(row, column))
    const formula = this.#formulaCells.get(key)
    if (formula && !this.#kept.has(key)) return this.#enter(formula)
    const worksheet = await this.#workbook.worksheet(this.#workbook.sheets[sheet]!)
    for (const sheetRow of rowsBetween(worksheet, row, row)) {
      for (const cell of readCells(worksheet, sheetRow, this.#context)) {
        if (cell.column === column && cell.value !== null) this.#engine.setInput(sheet, row, column, constantInput(cell.value))
      }
    }
  }

  async #fill(): Promise<void> {
    const formulas: FormulaCell[] = []
    for (const [sheet, place] of this.#workbook.sheets.entries()) this.#fillSheet(await this.#workbook.worksheet(place), sheet, formulas)
    this.#engine.forget()
    for (const cell of formulas) {
      this.#formulaCells.set(keyOf(cell.sheet, cell.row, cell.column), cell)
      this.#enter(cell)
    }
    this.#arrays = formulas.filter(({ array, spills }) => array && !spills)
    this.#engine.evaluate()
    this.#settle(formulas)
  }

  /** Puts the constants of a sheet into the engine and adds its formulas to the list. */
  #fillSheet(worksheet: Worksheet, sheet: number, formulas: FormulaCell[]): void {
    let filled: NonNullable<FormulaCell['array']>[] = []
    let spill: string | undefined
    const context = { ...this.#context, onSpill: (_row: number, _column: number, range: string) => void (spill = range) }
    for (const sheetRow of worksheet.rows) {
      const { row, element } = sheetRow
      if (flagOf(readXmlAttribute(worksheet.xml.slice(element.from, element.contentFrom), 'hidden'))) this.#engine.hideRow(sheet, row)
      filled = filled.filter(({ area }) => area.endRow >= row)
      for (const cell of readCells(worksheet, sheetRow, context)) {
        const { column, value, arrayRef } = cell
        const range = arrayRef ?? spill
        const spills = spill !== undefined
        spill = undefined
        const around = filled.find(({ area }) => row >= area.startRow && column >= area.startColumn && column <= area.endColumn)
        if (around) around.results.push({ row, column, value })
        else if (cell.formula === undefined) {
          if (value !== null) this.#engine.setConstant(sheet, row, column, constantInput(value))
        } else {
          const area = readArea(range)
          const array = area && { area, results: [{ row, column, value }] }
          if (array) filled.push(array)
          formulas.push({ sheet, row, column, formula: this.#prepare(cell, sheet), stored: value, array, spills })
        }
      }
    }
  }

  #prepare({ formula = '', row, column }: WorkbookCellRecord, sheet: number): string {
    return prepareFormula(formula, this.#formulas, this.#formulas.sheets[sheet]!, row, column)
  }

  #enter({ sheet, row, column, formula, array, spills }: FormulaCell): void {
    if (!array || spills) return this.#engine.setInput(sheet, row, column, formula)
    const { startRow, endRow, startColumn, endColumn } = array.area
    this.#engine.setArray(sheet, row, column, endRow - startRow + 1, endColumn - startColumn + 1, formula)
  }

  /**
   * What the engine does not calculate as the workbook has it stored keeps its stored result, and whatever uses it is calculated
   * from that. Each formula is tried alone, with the stored results of all others, so that one that fails spoils no other.
   */
  #settle(formulas: readonly FormulaCell[]): void {
    this.#takeSingleCells(formulas)
    const suspects = formulas.filter(cell => this.#isWrong(cell, cell.sheet))
    if (suspects.length === 0) return
    for (const cell of suspects) this.#keep(cell)
    let right = this.#tryOut(suspects)
    const found = new Set(right)
    const wrong = suspects.filter(cell => !found.has(cell))
    if (wrong.length > formulas.length * MOST_WRONG && wrong.every(({ stored }) => stored === 0)) {
      this.#hasTrueResults = false
      right = this.#tryOut(suspects)
    }
    for (const cell of right) this.#release(cell)
    this.#engine.evaluate()
    const circular = right.filter(({ sheet, row, column }) => ENGINE_FAILURES.includes(this.#engine.shownText(sheet, row, column)))
    for (const cell of circular) this.#keep(cell)
    if (circular.length > 0) this.#engine.evaluate()
  }

  /** Older formulas want one cell of a range, that of their own row or column, where the engine takes the whole range. */
  #takeSingleCells(formulas: readonly FormulaCell[]): void {
    let spilled = formulas.filter(cell => !cell.array)
    for (const alsoInFunctions of [false, true]) {
      spilled = spilled.filter(({ sheet, row, column }) => this.#engine.spills(sheet, row, column))
      if (spilled.length === 0) return
      for (const cell of spilled) {
        cell.formula = withIntersections(cell.formula, cell.row, cell.column, alsoInFunctions)
        this.#enter(cell)
      }
      this.#engine.evaluate()
    }
  }

  /** Those that are right when everything else is as stored. They are tried at their own places, so one sheet after the other. */
  #tryOut(suspects: readonly FormulaCell[]): FormulaCell[] {
    const trial = this.#formulas.sheets.length
    return this.#formulas.sheets.flatMap((name, sheet) => {
      const tried = suspects.filter(cell => cell.sheet === sheet)
      if (tried.length === 0) return []
      for (const { row, column, formula, array } of tried) {
        const elsewhere = `=${withQualifiers(formula.slice(1), name)}`
        if (array) this.#engine.setArray(trial, row, column, 1, 1, elsewhere)
        else this.#engine.setInput(trial, row, column, elsewhere)
      }
      this.#engine.evaluate()
      const right = tried.filter(cell => VOLATILE.test(cell.formula) || !this.#isWrong(cell, trial))
      for (const { row, column } of tried) this.#engine.clear(trial, cellAt(row, column))
      return right
    })
  }

  /** An input into the middle of an array formula: its other cells keep their results. */
  #breakArray(sheet: number, row: number, column: number): void {
    const around = this.#arrays.find(cell => cell.sheet === sheet && overlap(cell.array!.area, cellAt(row, column)))
    if (around && !this.#kept.has(keyOf(sheet, around.row, around.column))) this.#keep(around)
  }

  /** `sheet` is where the formula was calculated. */
  #isWrong(cell: FormulaCell, sheet: number): boolean {
    const { row, column, stored } = cell
    if (stored === null) return false
    if (this.#isBeyondEngine(cell)) return true
    const shown = this.#engine.shownText(sheet, row, column)
    if (ENGINE_FAILURES.includes(shown)) return shown !== stored
    // Most results can be told by the text that is there, which spares asking for all their digits.
    return this.#hasTrueResults && !isSame(Number(shown || NaN), stored) && !isSame(this.#engine.valueOf(sheet, row, column), stored)
  }

  #isBeyondEngine({ formula }: FormulaCell): boolean {
    return OTHER_WORKBOOK.test(formula) || (this.#workbook.date1904 && DATE_FUNCTIONS.test(formula))
  }

  /** Shows the stored results instead of the formula. */
  #keep({ sheet, row, column, stored, array }: FormulaCell): void {
    this.#kept.add(keyOf(sheet, row, column))
    this.#engine.clear(sheet, array?.area ?? cellAt(row, column))
    for (const cell of array?.results ?? [{ row, column, value: stored }]) {
      if (cell.value !== null) this.#engine.setInput(sheet, cell.row, cell.column, constantInput(cell.value))
    }
  }

  #release(cell: FormulaCell): void {
    this.#kept.delete(keyOf(cell.sheet, cell.row, cell.column))
    if (cell.array) this.#engine.clear(cell.sheet, cell.array.area)
    this.#enter(cell)
  }
}

function isSame(value: EngineValue, stored: CellScalar): boolean {
  if (typeof value === 'number' && typeof stored === 'number') {
    return Math.abs(value - stored) <= Math.max(Math.abs(value), Math.abs(stored)) * 1e-9 + 1e-12
  }
  if (typeof value !== 'string' || typeof stored !== 'string' || value === stored) return value === stored
  // The engine writes numbers into texts with one more digit.
  const rounded = (text: string): string => text.replace(/\d+\.\d{12,}/g, number => Number(number).toPrecision(12))
  return rounded(value) === rounded(stored)
}

function defineNames(workbook: OpenWorkbook, engine: Engine): FormulaContext['names'] {
  return children(child(workbook.part, 'definedNames'), 'definedName').flatMap(element => {
    const [name, formula] = [element.attributes['name'], allText(element)]
    if (!name || !formula) return []
    const sheet = indexOf(element.attributes['localSheetId'])
    if (sheet === undefined && isFixedReference(formula) && engine.defineName(name, formula)) return []
    const sheetName = sheet === undefined ? undefined : workbook.sheets[sheet]?.name
    return [{ name, formula, ...(sheetName !== undefined && { sheet: sheetName }) }]
  })
}

async function tablesOf(workbook: OpenWorkbook): Promise<FormulaContext['tables']> {
  const tables: FormulaContext['tables'][number][] = []
  for (const { name: sheet, path } of workbook.sheets) {
    const found = await readTables(workbook.pack, await workbook.pack.relationships(path), workbook.stylesheet)
    for (const { name, range, headerRowCount, totalsRowCount = 0, columns = [] } of found) {
      if (name) tables.push({ name, sheet, range, headerRows: headerRowCount, totalsRows: totalsRowCount, columns })
    }
  }
  return tables
}

/** An apostrophe keeps a text from being read as a number, a date or a formula. */
function constantInput(value: CellScalar): string {
  if (typeof value !== 'string') return typeof value === 'boolean' ? String(value).toUpperCase() : String(value)
  return ERRORS.includes(value) ? value : `'${value}`
}

function cellAt(row: number, column: number): CellArea {
  return { startRow: row, startColumn: column, endRow: row, endColumn: column }
}

function keyOf(sheet: number, row: number, column: number): string {
  return `${sheet},${row},${column}`
}
