// A workbook filled into the engine, and calculated anew with other inputs. The filled engine is kept: filling takes longest.

import type { KeptResult, SidecarRecalcResult, SidecarRequests, WorkbookCellRecord } from '../../../main/xlsx/contract'
import { formatValue } from '../../../main/xlsx/number-format'
import { rawAttr } from '../../../main/office-graphics/markup'
import { allText, child, children, flagOf, indexOf } from '../package'
import { overlap, readArea, readCells, rowsBetween, type CellContext, type Worksheet } from '../sheet'
import { OpenWorkbook, readTables } from '../workbook'
import { cellAt, constantInput, enterFormula, keyOf, type FormulaCell } from './cells'
import { Engine } from './engine'
import { isFixedReference } from './formula-names'
import { prepareFormula, type FormulaContext } from './prepare-formula'
import { StoredResults } from './stored-results'
import { readTypedTime } from './typed-time'

interface TypedInput {
  sheet: number
  row: number
  column: number
  input: string
  /** What was typed as a date, a time or money shows as such, where the cell has no format yet. */
  format?: string
}

/** The name of a sheet on which formulas are tried. */
const TRIAL_SHEET = 'Trial of formulas'
const MOST_INPUTS = 2_000_000

export class Calculation {
  readonly #workbook: OpenWorkbook
  readonly #engine: Engine
  readonly #formulaContext: FormulaContext
  readonly #context: CellContext
  readonly #locale: string
  readonly #results: StoredResults
  #formulas: readonly FormulaCell[] = []
  /** The same by their places, once somebody asks: most workbooks have a great many, and change few. */
  #formulasByPlace: ReadonlyMap<string, FormulaCell> | undefined
  #arrays: readonly FormulaCell[] = []
  #isNew = true
  /** The inputs that lie over the workbook now. */
  #inputs = new Map<string, TypedInput>()

  private constructor(workbook: OpenWorkbook, engine: Engine, formulas: FormulaContext, context: CellContext, locale: string) {
    this.#workbook = workbook
    this.#engine = engine
    this.#formulaContext = formulas
    this.#context = context
    this.#locale = locale
    const { date1904, asksForCalculation } = workbook
    this.#results = new StoredResults(engine, { sheets: formulas.sheets, date1904, asksForCalculation })
  }

  static async open(request: SidecarRequests['open']): Promise<Calculation> {
    const workbook = await OpenWorkbook.open(request)
    const sheets = workbook.sheets.map(({ name }) => name)
    const engine = new Engine([...sheets, TRIAL_SHEET])
    const formulas = { sheets, tables: await tablesOf(workbook), names: defineNames(workbook, engine) }
    const calculation = new Calculation(workbook, engine, formulas, await workbook.cellContext(), request.locale)
    await calculation.#fill(request.keptResults ?? [])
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
    const changed: TypedInput[] = []
    for (const [key, typed] of inputs) {
      const known = this.#inputs.get(key)
      if (known?.input === typed.input) typed.format = known.format
      else changed.push(typed)
    }
    for (const [, cell] of gone) await this.#restore(cell.sheet, cell.row, cell.column)
    for (const typed of changed) this.#type(typed)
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
          const isStored = this.#results.isKept(sheet, row, column) && !inputs.has(key)
          isKept ||= isStored
          cells.push({
            sheet: name,
            row,
            column,
            ...this.#show(sheet, row, column, formats.get(key) ?? inputs.get(key)?.format),
            isFormula: isStored || content.startsWith('='),
          })
        }
      }
    }
    const keptResults = this.#isNew ? this.#keptResults() : []
    this.#isNew = false
    return { cells, ...(isKept && { cached: true }), ...(keptResults.length > 0 && { keptResults }) }
  }

  #keptResults(): KeptResult[] {
    return Array.from(this.#results.kept, key => {
      const [sheet = 0, row = 0, column = 0] = key.split(',').map(Number)
      return { sheet: this.#formulaContext.sheets[sheet]!, row, column }
    })
  }

  #show(sheet: number, row: number, column: number, code: string | undefined): { formatted: string; number?: number } {
    const value = this.#engine.valueOf(sheet, row, column)
    const formatted = formatValue(value, code, { date1904: this.#workbook.date1904, locale: this.#locale })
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
    const sheet = this.#formulaContext.sheets.indexOf(name)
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

  #type(typed: TypedInput): void {
    const { sheet, row, column, input } = typed
    this.#breakArray(sheet, row, column)
    this.#engine.clear(sheet, cellAt(row, column))
    if (input === '') return
    const time = readTypedTime(input)
    const isFormula = input.startsWith('=')
    const formula = isFormula && prepareFormula(input.slice(1), this.#formulaContext, this.#formulaContext.sheets[sheet]!, row, column)
    this.#engine.setInput(sheet, row, column, formula || String(time?.days ?? input))
    typed.format = time?.format ?? this.#engine.formatOf(sheet, row, column)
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
        if (cell.column === column && cell.value !== null) this.#engine.setInput(sheet, row, column, constantInput(cell.value))
      }
    }
  }

  async #fill(keptResults: readonly KeptResult[]): Promise<void> {
    const formulas: FormulaCell[] = []
    for (const [sheet, place] of this.#workbook.sheets.entries()) this.#fillSheet(await this.#workbook.worksheet(place), sheet, formulas)
    this.#engine.forget()
    for (const cell of formulas) enterFormula(this.#engine, cell)
    this.#formulas = formulas
    this.#arrays = formulas.filter(({ array, spills }) => array && !spills)
    this.#engine.evaluate()
    const { sheets } = this.#formulaContext
    this.#results.settle(formulas, new Set(keptResults.map(({ sheet, row, column }) => keyOf(sheets.indexOf(sheet), row, column))))
  }

  /** Puts the constants of a sheet into the engine and adds its formulas to the list. */
  #fillSheet(worksheet: Worksheet, sheet: number, formulas: FormulaCell[]): void {
    let filled: NonNullable<FormulaCell['array']>[] = []
    let spill: string | undefined
    const context = { ...this.#context, onSpill: (_row: number, _column: number, range: string) => void (spill = range) }
    for (const sheetRow of worksheet.rows) {
      const { row, element } = sheetRow
      if (flagOf(rawAttr(worksheet.xml.slice(element.from, element.contentFrom), 'hidden'))) this.#engine.hideRow(sheet, row)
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
    return prepareFormula(formula, this.#formulaContext, this.#formulaContext.sheets[sheet]!, row, column)
  }

  /** An input into the middle of an array formula: its other cells keep their results. */
  #breakArray(sheet: number, row: number, column: number): void {
    const around = this.#arrays.find(cell => cell.sheet === sheet && overlap(cell.array!.area, cellAt(row, column)))
    if (around && !this.#results.isKept(sheet, around.row, around.column)) this.#results.keep(around)
  }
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
