// A workbook filled into the engine, and calculated anew with other inputs. The filled engine is kept.

import { normalizeLang } from '../../../common'
import type { CellRange, KeptResult, SidecarRecalcResult, SidecarRequests, WorkbookCellRecord } from '../../../main/xlsx/contract'
import { overlaps } from '../../../main/xlsx/package'
import { formatValue, usualMoney, valueWriting } from '../../../main/xlsx/number-format'
import { rawAttr } from '../../../main/office-graphics/markup'
import { flagOf } from '../package'
import { readArea, readCells, rowsBetween, type CellContext, type Worksheet } from '../sheet'
import { OpenWorkbook } from '../workbook'
import { enterFormula, type FormulaCell } from './cells'
import { Constants } from './constants'
import { Engine, type EngineValue } from './engine'
import { engineLanguage } from './engine-language'
import { withExactZero } from './formulas/exact-zero'
import { readFormulaContext } from './formula-context'
import { readReference } from './formulas/given'
import { CALLS_SHEET, OwnCalls } from './own-calls/own-calls'
import { cellAt, keyOf } from './places'
import { prepareFormula, type FormulaContext } from './prepare-formula'
import { toRelativeFormula } from './relative-formula'
import { StoredResults } from './stored-results'
import { TextCalls } from './own-calls/text-calls'
import { hasTextsOfThousands, isTextOfThousands, withTextsOfThousands } from './formulas/texts-of-thousands'
import { readTypedTime } from './typed-time'
import { usersOf } from './users-of-cells'

interface TypedInput {
  sheet: number
  row: number
  column: number
  input: string
  /** As the engine takes it, with its "=". */
  formula?: string
  /** What was typed as a date, a time or money shows as such, where the cell has no format yet. */
  format?: string
}

/** The name of a sheet on which formulas are tried. */
const TRIAL_SHEET = 'Trial of formulas'
const FORMULA_TEXT = /^=\s*FORMULATEXT\((.+)\)\s*$/is
const MOST_INPUTS = 2_000_000
/** Of a formula that is not tried and has no result in the file. */
const NO_RESULT = '#NUM!'

/** By their order in the workbook. */
export interface UntriedFormulas {
  some: readonly number[]
  /** And all from this one on. */
  from: number
}

interface OpenOptions {
  /** These break the engine down, so they keep their stored results. */
  untried?: UntriedFormulas
  /** A row that will be filled. */
  lastRow?: number
}

export class Calculation {
  readonly #workbook: OpenWorkbook
  readonly #engine: Engine
  readonly #formulaContext: FormulaContext
  readonly #context: CellContext
  readonly #locale: string
  readonly #results: StoredResults
  readonly #constants: Constants
  readonly #calls: OwnCalls
  readonly #texts: TextCalls
  /** For the workbook's own formulas: ten seconds. */
  readonly #patience = { left: 1_000_000 }
  readonly #untried: UntriedFormulas
  /** How many of them say the same. */
  readonly #harmful = new Map<string, number>()
  /** Those of the workbook, whether the engine has them or not. */
  formulaCount = 0
  /** The last row that inputs and results have filled. */
  lastRow = 0
  #formulas: readonly FormulaCell[] = []
  /** The same by their places, once somebody asks: most workbooks have a great many, and change few. */
  #formulasByPlace: ReadonlyMap<string, FormulaCell> | undefined
  #arrays: readonly FormulaCell[] = []
  /** Those whose results may take more cells than their own. */
  #spilling: readonly FormulaCell[] = []
  /** Cells that show results of a formula elsewhere. */
  #sharedResults: ReadonlySet<string> = new Set()
  #isNew = true
  #hasTextsOfThousands = false
  #usersOfKept: ReadonlySet<string> | undefined
  /** The inputs that lie over the workbook now. */
  #inputs = new Map<string, TypedInput>()

  private constructor(
    workbook: OpenWorkbook,
    engine: Engine,
    formulas: FormulaContext,
    context: CellContext,
    locale: string,
    untried: UntriedFormulas,
  ) {
    this.#workbook = workbook
    this.#untried = untried
    this.#engine = engine
    this.#calls = new OwnCalls(engine, formulas.sheets.length + 1)
    this.#texts = new TextCalls(this.#calls, formulas.writing)
    engine.onCalculated = again => this.#calls.settle(again)
    this.#formulaContext = { ...formulas, calls: this.#calls, texts: this.#texts }
    this.#context = context
    this.#locale = locale
    this.#constants = new Constants(engine)
    const { date1904, asksForCalculation } = workbook
    this.#results = new StoredResults(engine, {
      sheets: formulas.sheets,
      date1904,
      asksForCalculation,
      sourceOf: formula => this.#calls.sourceOf(formula),
    })
  }

  static async open(
    request: SidecarRequests['open'],
    { untried = { some: [], from: Infinity }, lastRow = 0 }: OpenOptions = {},
  ): Promise<Calculation> {
    const workbook = await OpenWorkbook.open(request)
    const writing = valueWriting(request.locale, request.shortDateFormat, workbook.date1904)
    const engine = new Engine([...workbook.sheets.map(({ name }) => name), TRIAL_SHEET, CALLS_SHEET], engineLanguage(writing))
    const money = usualMoney(normalizeLang(request.locale), request.region)
    const formulas = { ...(await readFormulaContext(workbook, engine, writing, lastRow)), money }
    const calculation = new Calculation(workbook, engine, formulas, await workbook.cellContext(), request.locale, untried)
    calculation.#hasTextsOfThousands = await hasTextsOfThousands(workbook, writing)
    await calculation.#fill(request.keptResults ?? [])
    return calculation
  }

  async recalculate({ edits, reads, onlyCalculated }: Omit<SidecarRequests['recalc_cells'], 'path'>): Promise<SidecarRecalcResult> {
    await this.#takeInputs(edits)
    const cells: SidecarRecalcResult['cells'] = []
    let isKept = false
    for (const { sheet: name, range } of reads) {
      const sheet = this.#sheetIndex(name)
      const rows = await this.#cellsInFile(sheet, range)
      for (let row = range.startRow; row <= range.endRow; row++) {
        const inFile = rows.get(row)
        for (let column = range.startColumn; column <= range.endColumn; column++) {
          const stored = inFile?.get(column)
          const key = keyOf(sheet, row, column)
          const typed = this.#inputs.get(key)
          const code = (stored?.styleIndex === undefined ? undefined : this.#numberFormat(stored.styleIndex)) ?? typed?.format
          if (!typed && stored && this.#isConstant(stored, key)) {
            if (!onlyCalculated) cells.push({ sheet: name, row, column, ...this.#show(stored.value, code), isFormula: false })
            continue
          }
          const isStored = !typed && this.#results.isKept(sheet, row, column)
          const content = !typed && stored?.formula !== undefined ? `=${stored.formula}` : this.#engine.contentOf(sheet, row, column)
          if (content === '') continue
          isKept ||= isStored
          const isFormula = isStored || content.startsWith('=')
          const value = (await this.#formulaShownBy(typed?.input ?? content, sheet)) ?? this.#engine.valueOf(sheet, row, column)
          const shown = this.#show(isFormula && typeof value === 'string' ? withFifteenDigits(value) : value, code)
          const size = isStored ? spilledSize(stored?.spillRef) : isFormula ? this.#engine.spillSize(sheet, row, column) : undefined
          const isUnsure = isFormula && !isStored && this.#unsure.has(key)
          cells.push({ sheet: name, row, column, ...shown, isFormula, ...(size && { size }), ...(isUnsure && { isUnsure }) })
        }
      }
    }
    const keptResults = this.#isNew ? this.#keptResults() : []
    this.#isNew = false
    return { cells, ...(isKept && { cached: true }), ...(keptResults.length > 0 && { keptResults }) }
  }

  /** FORMULATEXT of one cell: the engine would tell the formula as it was written for it. Undefined for anything else. */
  async #formulaShownBy(content: string, home: number): Promise<string | undefined> {
    const argument = FORMULA_TEXT.exec(content)?.[1]
    const reference = argument === undefined ? undefined : readReference(argument)
    const [{ row, column } = {}, end] = reference?.corners ?? []
    if (row === undefined || column === undefined || end) return undefined
    const sheet = reference!.sheet === undefined ? home : this.#formulaContext.sheets.indexOf(reference!.sheet)
    const typed = this.#inputs.get(keyOf(sheet, row, column))
    if (typed || sheet < 0) return typed?.formula && typed.input
    const formula = (await this.#cellsInFile(sheet, cellAt(row, column))).get(row)?.get(column)?.formula
    return formula === undefined ? undefined : `=${formula}`
  }

  /** Each request has all inputs that lie over the workbook: those of the last one that are gone are taken back. */
  async #takeInputs(edits: SidecarRequests['recalc_cells']['edits']): Promise<void> {
    const inputs = new Map<string, TypedInput>()
    for (const { sheet: name, row, column, input } of edits) {
      const sheet = this.#sheetIndex(name)
      inputs.set(keyOf(sheet, row, column), { sheet, row, column, input })
    }
    const gone = [...this.#inputs].filter(([key]) => !inputs.has(key))
    const changed: TypedInput[] = []
    for (const [key, typed] of inputs) {
      const known = this.#inputs.get(key)
      if (known?.input === typed.input) Object.assign(typed, { format: known.format, formula: known.formula })
      else changed.push(typed)
    }
    for (const [, cell] of gone) await this.#restore(cell.sheet, cell.row, cell.column)
    this.#inputs = inputs
    for (const typed of changed) this.#type(typed)
    if (gone.length + changed.length > 0) {
      this.#usersOfKept = undefined
      const { cells, sources } = this.#calls.takeNew()
      for (const cell of cells) enterFormula(this.#engine, cell)
      const formulas = [...changed, ...cells].flatMap(({ formula }) => formula ?? [])
      if (this.#constants.enterFor([...formulas, ...sources])) this.#typeAgain()
      this.#engine.evaluate()
      while (this.#enterAroundSpills()) {
        this.#typeAgain()
        this.#engine.evaluate()
      }
    }
  }

  /** Formulas that use one which keeps its stored result. */
  get #unsure(): ReadonlySet<string> {
    if (this.#usersOfKept) return this.#usersOfKept
    const kept = new Set(this.#results.kept)
    const own = kept.size === 0 ? [] : this.#formulas.filter(({ sheet, row, column }) => !this.#inputs.has(keyOf(sheet, row, column)))
    const formulas = [...own, ...this.#inputs.values()].map(cell => ({ ...cell, formula: this.#calls.sourceOf(cell.formula ?? '') }))
    return (this.#usersOfKept = usersOf(kept, formulas, this.#formulaContext.sheets))
  }

  #keptResults(): KeptResult[] {
    return Array.from(this.#results.kept, key => {
      const [sheet = 0, row = 0, column = 0] = key.split(',').map(Number)
      return { sheet: this.#formulaContext.sheets[sheet]!, row, column }
    })
  }

  #show(value: EngineValue | null, code: string | undefined): { formatted: string; number?: number; text?: string } {
    const formatted = formatValue(value, code, { date1904: this.#workbook.date1904, locale: this.#locale })
    return { formatted, ...(typeof value === 'number' && { number: value }), ...(typeof value === 'string' && { text: value }) }
  }

  /** What the file itself tells need not be asked for. */
  #isConstant({ formula, value }: WorkbookCellRecord, key: string): boolean {
    return formula === undefined && value !== null && !this.#sharedResults.has(key)
  }

  /** Whether the engine remembers so much that a fresh one takes less time than its memory is worth. */
  get isWornOut(): boolean {
    return this.#engine.inputs > MOST_INPUTS || this.#calls.isWornOut(this.#inputs.size)
  }

  /** Whether something stands below the rows that formulas with whole columns look at. */
  get isOutgrown(): boolean {
    const { isAsked, count } = this.#formulaContext.usedRows
    return isAsked && this.lastRow >= count
  }

  close(): void {
    this.#engine.close()
  }

  #sheetIndex(name: string): number {
    const sheet = this.#formulaContext.sheets.indexOf(name)
    if (sheet < 0) throw new Error(`The workbook has no sheet "${name}".`)
    return sheet
  }

  /** By row and column. */
  async #cellsInFile(sheet: number, range: CellRange): Promise<Map<number, Map<number, WorkbookCellRecord>>> {
    const worksheet = await this.#workbook.worksheet(this.#workbook.sheets[sheet]!)
    const rows = new Map<number, Map<number, WorkbookCellRecord>>()
    for (const sheetRow of rowsBetween(worksheet, range.startRow, range.endRow)) {
      const cells = new Map<number, WorkbookCellRecord>()
      for (const cell of readCells(worksheet, sheetRow, this.#context, range)) cells.set(cell.column, cell)
      rows.set(sheetRow.row, cells)
    }
    return rows
  }

  #numberFormat(styleIndex: number): string | undefined {
    return this.#workbook.stylesheet.styles[styleIndex]?.numberFormat
  }

  #type(typed: TypedInput): void {
    const { sheet, row, column, input } = typed
    this.#breakArray(sheet, row, column)
    this.#engine.clear(sheet, cellAt(row, column))
    if (input === '') return
    this.lastRow = Math.max(this.lastRow, row)
    this.#hasTextsOfThousands ||= this.#formulaContext.writing.separators.decimal === ',' && isTextOfThousands(input)
    const time = readTypedTime(input)
    const formula = input.startsWith('=') ? this.#prepare(input.slice(1), sheet, row, column) : undefined
    this.#engine.setInput(sheet, row, column, formula ?? String(time?.days ?? input))
    typed.format = time?.format ?? this.#engine.formatOf(sheet, row, column)
    if (formula === undefined) return
    // Only now: the engine tells sums of dates and money from others by how they are written.
    typed.formula = this.#finish(formula)
    if (typed.formula !== formula) this.#engine.setInput(sheet, row, column, typed.formula)
  }

  /** Constants that were entered late lie over what was typed before. */
  #typeAgain(): void {
    for (const typed of this.#inputs.values()) this.#type(typed)
  }

  /** Constants stop the results that would spill over them. Answers whether some were missing. */
  #enterAroundSpills(): boolean {
    const typed = [...this.#inputs.values()].filter(({ formula }) => formula !== undefined)
    const columns = [...this.#spilling, ...typed].flatMap(({ sheet, row, column }) => {
      const [height, width] = this.#engine.spillSize(sheet, row, column) ?? [0, 0]
      this.lastRow = Math.max(this.lastRow, row + height - 1)
      return Array.from({ length: width }, (_, at) => column + at)
    })
    return this.#constants.enterColumns(columns)
  }

  /** Gives a cell back what the workbook has in it. */
  async #restore(sheet: number, row: number, column: number): Promise<void> {
    const key = keyOf(sheet, row, column)
    this.#engine.clear(sheet, cellAt(row, column))
    this.#formulasByPlace ??= new Map(this.#formulas.map(cell => [keyOf(cell.sheet, cell.row, cell.column), cell]))
    const formula = this.#formulasByPlace.get(key)
    if (formula && !this.#results.isKept(sheet, row, column)) return enterFormula(this.#engine, formula)
    const worksheet = await this.#workbook.worksheet(this.#workbook.sheets[sheet]!)
    for (const sheetRow of rowsBetween(worksheet, row, row)) {
      for (const cell of readCells(worksheet, sheetRow, this.#context)) {
        if (cell.column === column && cell.value !== null) this.#engine.setConstant(sheet, row, column, cell.value)
      }
    }
  }

  async #fill(keptResults: readonly KeptResult[]): Promise<void> {
    const formulas: FormulaCell[] = []
    const { sheets } = this.#formulaContext
    const knownToFail = new Set(keptResults.map(({ sheet, row, column }) => keyOf(sheets.indexOf(sheet), row, column)))
    for (const [sheet, place] of this.#workbook.sheets.entries())
      this.#fillSheet(await this.#workbook.worksheet(place), sheet, formulas, knownToFail)
    const { cells, sources } = this.#calls.takeNew()
    const entered = [...formulas, ...cells]
    this.#constants.enterFor([...this.#engine.namedCells, ...entered.map(({ formula }) => formula), ...sources])
    const others = entered.filter(cell => cell.array || !this.#engine.addFormula(cell.sheet, cell.row, cell.column, cell.formula))
    this.#engine.endFilling()
    this.#calls.endFilling()
    for (const cell of others) enterFormula(this.#engine, cell)
    this.#formulas = formulas
    const arrays = formulas.filter(({ array }) => array)
    this.#arrays = arrays.filter(({ spills }) => !spills)
    this.#spilling = arrays.filter(({ spills }) => spills)
    this.#sharedResults = new Set(arrays.flatMap(({ sheet, array }) => array!.results.map(({ row, column }) => keyOf(sheet, row, column))))
    this.#engine.evaluate()
    while (this.#enterAroundSpills()) this.#engine.evaluate()
    this.#chooseLanguage(formulas)
    this.#results.settle(formulas)
  }

  /** Texts name months in the language of whoever stored them. */
  #chooseLanguage(formulas: readonly FormulaCell[]): void {
    const texts = formulas.filter(({ formula, stored }) => typeof stored === 'string' && /\bTEXT\(/i.test(this.#calls.sourceOf(formula)))
    const countWrong = (): number =>
      texts.filter(({ sheet, row, column, stored }) => this.#engine.shownText(sheet, row, column) !== stored).length
    const wrong = countWrong()
    if (wrong === 0 || this.#locale.startsWith('en')) return
    this.#texts.language = 'en'
    this.#engine.evaluate()
    if (countWrong() < wrong) return
    this.#texts.language = this.#locale
    this.#engine.evaluate()
  }

  /** Adds the constants of a sheet to those that are to be entered, and its formulas to the list. */
  #fillSheet(worksheet: Worksheet, sheet: number, formulas: FormulaCell[], knownToFail: ReadonlySet<string>): void {
    let filled: NonNullable<FormulaCell['array']>[] = []
    for (const sheetRow of worksheet.rows) {
      const { row, element } = sheetRow
      if (flagOf(rawAttr(worksheet.xml.slice(element.from, element.contentFrom), 'hidden'))) this.#engine.hideRow(sheet, row)
      filled = filled.filter(({ area }) => area.endRow >= row)
      for (const cell of readCells(worksheet, sheetRow, this.#context)) {
        const { column, value, arrayRef, spillRef } = cell
        const place = cell.formula === undefined ? undefined : this.formulaCount++
        const range = arrayRef ?? spillRef
        const around = filled.find(({ area }) => row >= area.startRow && column >= area.startColumn && column <= area.endColumn)
        if (around) around.results.push({ row, column, value })
        else if (cell.formula === undefined) {
          if (value !== null) this.#constants.add(sheet, row, column, value)
        } else if (this.#isUntried(place!, cell.formula, row, column) || (value !== null && knownToFail.has(keyOf(sheet, row, column)))) {
          this.#results.keepUntried(sheet, row, column, value ?? NO_RESULT)
        } else {
          const area = range === undefined ? undefined : readArea(range)
          const array = area && { area, results: [{ row, column, value }] }
          if (array) filled.push(array)
          formulas.push({
            sheet,
            row,
            column,
            formula: this.#finish(this.#prepare(cell.formula, sheet, row, column, { isSingle: !array, patience: this.#patience })),
            stored: value,
            array,
            spills: spillRef !== undefined,
          })
        }
      }
    }
  }

  /** Where two that say the same break the engine down, those below them are not tried either: there may be thousands. */
  #isUntried(place: number, formula: string, row: number, column: number): boolean {
    const { some, from } = this.#untried
    if (place >= from || some.length === 0) return place >= from
    const text = toRelativeFormula(formula, row, column) ?? formula
    const alike = this.#harmful.get(text) ?? 0
    if (!some.includes(place)) return alike > 1
    this.#harmful.set(text, alike + 1)
    return true
  }

  /** What would hide from the engine or from others how a formula is built comes last. */
  #finish(formula: string): string {
    const exact = withExactZero(formula)
    return this.#hasTextsOfThousands ? withTextsOfThousands(exact) : exact
  }

  #prepare(formula: string, sheet: number, row: number, column: number, options?: Parameters<typeof prepareFormula>[5]): string {
    return prepareFormula(formula, this.#formulaContext, this.#formulaContext.sheets[sheet]!, row, column, options)
  }

  /** An input into the middle of an array formula: its other cells keep their results. */
  #breakArray(sheet: number, row: number, column: number): void {
    const around = this.#arrays.find(cell => cell.sheet === sheet && overlaps(cell.array!.area, cellAt(row, column)))
    if (around && !this.#results.isKept(sheet, around.row, around.column)) this.#results.keep(around)
  }
}

function spilledSize(range = ''): [rows: number, columns: number] | undefined {
  const area = range.includes(':') ? readArea(range) : undefined
  return area && [area.endRow - area.startRow + 1, area.endColumn - area.startColumn + 1]
}

/** The engine writes two digits more into texts: 0.1+0.2 is "0.30000000000000004" there. */
function withFifteenDigits(text: string): string {
  return text.replace(/(\d+)([.,])(\d{10,})/g, (number, whole: string, sign: string, decimals: string) =>
    (whole + decimals).replace(/^0+/, '').length > 15
      ? String(Number(Number(`${whole}.${decimals}`).toPrecision(15))).replace('.', sign)
      : number,
  )
}
