// The calculation engine, with the few things that are asked of it. Sheets count from 0 here; its rows and columns count from 1.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { Model, getAllTimezones, initSync } from '@ironcalc/wasm'
import type { CellArea, CellScalar } from '../../../main/xlsx/contract'
import { ERRORS, EngineCells } from './engine-cells'
import { withDecimalCommas } from './engine-language'
import { growStack } from './grow-stack'
import { cellAt, keyOf } from './places'

export type EngineValue = string | number | boolean

const EXTRA_STACK_MEBIBYTES = 256
/** A million filled cells take less than half. */
const MOST_MEBIBYTES = 1536
/**
 * In bytes. The engine's memory grows in small steps, and at each the garbage collector takes fright at its whole size. What was
 * taken once and given back is there without a step.
 */
const FIRST_MEMORY = 256 * 1024 * 1024
const ALIGNMENT = 8
/** No cell holds more. A few formulas that double a text would otherwise make one of hundreds of megabytes. */
const LONGEST_TEXT = 32_767
const TOO_LONG = '#VALUE!'
/** All fifteen digits that count. The engine itself shows nine decimals. */
const EXACT = '0.00000000000000E+0'
const NUMBER_WITH_COMMA = /^-?\d+,\d+(?:E[+-]\d+)?$/
const EXACT_NUMBER = /^-?\d\.\d{14}E[+-]\d+$/
const NUMBER = 1
const LOGICAL = 4
const ERROR = 16

let isLoaded = false

/** What threads share: the engine's code becomes fast while it runs, and stays so for the next one that has the same module. */
export function compileEngine(): WebAssembly.Module {
  const module = readFileSync(createRequire(import.meta.url).resolve('@ironcalc/wasm/wasm_bg.wasm'))
  return new WebAssembly.Module(growStack(module, EXTRA_STACK_MEBIBYTES, MOST_MEBIBYTES))
}

/** Without a module that is there already, the first engine compiles its own. */
export function loadEngine(module = compileEngine()): void {
  if (isLoaded) return
  const engine = initSync({ module })
  engine.__wbindgen_free(engine.__wbindgen_malloc(FIRST_MEMORY, ALIGNMENT), FIRST_MEMORY, ALIGNMENT)
  isLoaded = true
}

/**
 * It is filled first: with all that a workbook holds, at once. After that neither sheets nor names are added, since the engine then
 * writes and reads its formulas again and loses parentheses on the way: "(1+2)%" becomes "1+2%".
 */
export class Engine {
  #model: Model
  /** On their way into the engine. */
  #cells: EngineCells | undefined
  /** The engine before it has any cells, and a sheet on which formulas can be tried. */
  #empty: Uint8Array | undefined
  readonly #trialSheet: number
  readonly #hasCommas: boolean
  /** What its names stand for. */
  readonly namedCells: string[] = []
  /** How much it has to remember. */
  inputs = 0
  /** Told after each calculation, with what calculates again. */
  onCalculated: (again: () => void) => void = () => undefined
  /** Told of cells that get or lose something, once everything is there. */
  onChanged: (sheet: number, area: CellArea) => void = () => undefined
  /** Those that were entered as inputs: only their results can take more cells than one. */
  readonly #formulas = new Map<string, [sheet: number, row: number, column: number]>()

  /** `language`: how it reads texts that become numbers. Everything else is in English, whatever it speaks. */
  constructor(sheetNames: readonly string[], language = 'en') {
    if (!isLoaded) loadEngine()
    const here = Intl.DateTimeFormat().resolvedOptions().timeZone
    this.#model = new Model('workbook', language, getAllTimezones().includes(here) ? here : 'UTC', 'en')
    this.#hasCommas = !language.startsWith('en')
    this.#model.pauseEvaluation()
    for (let count = 1; count < sheetNames.length; count++) this.#model.newSheet()
    this.#trialSheet = sheetNames.length - 1
    this.#cells = new EngineCells(this.#model.toBytes(), sheetNames.length)
    // The name of one may be what another is called at first.
    for (const sheet of sheetNames.keys()) this.#model.renameSheet(sheet, `Without name ${sheet}`)
    // References to a sheet whose name the engine refuses fail later on.
    for (const [sheet, name] of sheetNames.entries()) succeeds(() => this.#model.renameSheet(sheet, name))
  }

  /** False for a name that stands for more than cells. */
  defineName(name: string, formula: string): boolean {
    const isDefined = succeeds(() => this.#model.newDefinedName(name, null, formula))
    if (isDefined) this.namedCells.push(formula)
    return isDefined
  }

  hideRow(sheet: number, row: number): void {
    this.#model.setRowsHidden(sheet, row + 1, row + 1, true)
  }

  setConstant(sheet: number, row: number, column: number, value: NonNullable<CellScalar>): void {
    if (this.#cells) this.#cells.addConstant(sheet, row, column, value)
    else this.setInput(sheet, row, column, constantInput(value))
  }

  /** While the engine is filled. False for a formula that must be entered as an input, once everything else is there. */
  addFormula(sheet: number, row: number, column: number, formula: string): boolean {
    this.#empty ??= this.#model.toBytes()
    return this.#cells!.addFormula(sheet, row, column, formula, () => {
      this.#model.setUserInput(this.#trialSheet, 1, 1, this.#written(formula))
      return this.#model.getCellArrayStructure(this.#trialSheet, 1, 1) === 'SingleCell'
    })
  }

  /** Everything is there, and inputs can follow. */
  endFilling(): void {
    const filled = this.#cells!.putInto(this.#empty ?? this.#model.toBytes())
    this.#model.free()
    this.#model = Model.from_bytes(filled, 'en')
    this.#model.pauseEvaluation()
    this.#cells = undefined
    this.#empty = undefined
  }

  /** As typed: formulas begin with "=", and an apostrophe makes a text of anything. */
  setInput(sheet: number, row: number, column: number, input: string): void {
    this.#model.setUserInput(sheet, row + 1, column + 1, this.#written(input))
    this.#noteInput(sheet, cellAt(row, column), input.startsWith('='))
  }

  #written(input: string): string {
    return this.#hasCommas ? withDecimalCommas(input) : input
  }

  /** An array formula that fills a range. */
  setArray(sheet: number, row: number, column: number, rows: number, columns: number, formula: string): void {
    this.#model.setUserArrayFormula(sheet, row + 1, column + 1, columns, rows, this.#written(formula))
    this.#noteInput(sheet, cellAt(row, column), true)
  }

  /** An array formula can only be cleared with all that it fills. */
  clear(sheet: number, { startRow, startColumn, endRow, endColumn }: CellArea): void {
    this.#model.rangeClearAll(sheet, startRow + 1, startColumn + 1, endRow + 1, endColumn + 1)
    this.#noteInput(sheet, { startRow, startColumn, endRow, endColumn }, false)
  }

  #noteInput(sheet: number, area: CellArea, isFormula: boolean): void {
    const { startRow, startColumn } = area
    const key = keyOf(sheet, startRow, startColumn)
    if (isFormula) this.#formulas.set(key, [sheet, startRow, startColumn])
    else this.#formulas.delete(key)
    this.inputs++
    this.onChanged(sheet, area)
  }

  evaluate(): void {
    this.#model.evaluate()
    this.onCalculated(() => this.#model.evaluate())
  }

  /** A formula with its "=", a constant, or nothing. */
  contentOf(sheet: number, row: number, column: number): string {
    return this.#model.getCellContent(sheet, row + 1, column + 1)
  }

  /** Whether the results of a formula take more cells than its own, or would if others were free, or are more than a function takes. */
  wantsOneValue(sheet: number, row: number, column: number): boolean {
    const anchor = this.#arrayAnchor(sheet, row, column)
    if (anchor && anchor[0] * anchor[1] > 1) return true
    const isError = this.#typeOf(sheet, row, column) === ERROR
    return isError && ['#SPILL!', '#N/IMPL!'].includes(this.shownText(sheet, row, column))
  }

  /** How many rows and columns the results of a formula take that has more than one. */
  spillSize(sheet: number, row: number, column: number): [rows: number, columns: number] | undefined {
    const [width, height] = this.#arrayAnchor(sheet, row, column) ?? [1, 1]
    return width * height > 1 ? [height, width] : undefined
  }

  /** Everything that results of formulas fill beside their own cells. */
  spilledAreas(): { sheet: number; area: CellArea }[] {
    return Array.from(this.#formulas.values(), ([sheet, row, column]) => {
      const [width, height] = this.#arrayAnchor(sheet, row, column) ?? [1, 1]
      return { sheet, area: { startRow: row, startColumn: column, endRow: row + height - 1, endColumn: column + width - 1 } }
    }).filter(({ area }) => area.endRow > area.startRow || area.endColumn > area.startColumn)
  }

  #arrayAnchor(sheet: number, row: number, column: number): [width: number, height: number] | undefined {
    const structure = this.#model.getCellArrayStructure(sheet, row + 1, column + 1) as { DynamicAnchor?: [number, number] } | string
    return typeof structure === 'object' ? (structure.DynamicAnchor ?? [1, 1]) : undefined
  }

  /** The number format that a cell got from what was put into it. Asking for its exact value takes that away. */
  formatOf(sheet: number, row: number, column: number): string | undefined {
    const code = this.#model.getCellStyle(sheet, row + 1, column + 1).style.num_fmt
    return code === 'general' || code === EXACT ? undefined : code
  }

  /** As the engine shows it: results of dates and money have a format of their own. */
  shownText(sheet: number, row: number, column: number): string {
    const shown = this.#model.getFormattedCellValue(sheet, row + 1, column + 1)
    return this.#hasCommas && NUMBER_WITH_COMMA.test(shown) && this.#typeOf(sheet, row, column) === NUMBER ? shown.replace(',', '.') : shown
  }

  #typeOf(sheet: number, row: number, column: number): number {
    return this.#model.getCellType(sheet, row + 1, column + 1)
  }

  /** The rows of a column that have something. */
  filledRows(sheet: number, column: number): number[] {
    return Array.from(this.#model.getRowsWithData(sheet, column + 1), row => row - 1)
  }

  /** Undefined for an empty cell. Constants are told sooner than results are. */
  readCell(sheet: number, row: number, column: number): { value: EngineValue | undefined; isFormula: boolean } {
    const content = this.contentOf(sheet, row, column)
    const isFormula = content.startsWith('=')
    if (isFormula || this.#typeOf(sheet, row, column) !== NUMBER) return { value: this.valueOf(sheet, row, column), isFormula }
    return { value: content === '' ? undefined : Number(content.replace(',', '.')), isFormula }
  }

  valueOf(sheet: number, row: number, column: number): EngineValue {
    const type = this.#typeOf(sheet, row, column)
    const shown = this.shownText(sheet, row, column)
    if (type === LOGICAL) return shown === 'TRUE'
    if (type !== NUMBER) return shown.length > LONGEST_TEXT ? TOO_LONG : shown
    if (EXACT_NUMBER.test(shown)) return Number(shown)
    this.#model.updateRangeStyle({ sheet, row: row + 1, column: column + 1, width: 1, height: 1 }, 'num_fmt', EXACT)
    return Number(this.shownText(sheet, row, column))
  }

  close(): void {
    this.#model.free()
  }
}

/** An apostrophe keeps a text from being read as a number, a date or a formula. */
function constantInput(value: NonNullable<CellScalar>): string {
  if (typeof value !== 'string') return String(value).toUpperCase()
  return ERRORS.has(value) ? value : `'${value}`
}

function succeeds(change: () => void): boolean {
  try {
    change()
    return true
  } catch (error) {
    // The engine reports refusals as plain errors; a broken-down engine does not, and must not go on.
    if (error instanceof WebAssembly.RuntimeError || error instanceof RangeError) throw error
    return false
  }
}
