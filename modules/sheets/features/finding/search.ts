// Texts looked for in the cells of a sheet, or of all. Cells that nobody has scrolled to are read for it.

import { formatValue, readValue } from '../../../../main/xlsx/number-format'
import { LAST_COLUMN, LAST_ROW, type CellArea, type RichRun } from '../../../../main/xlsx/contract'
import { areaAround } from '../../../../main/xlsx/package'
import { Store, findPattern, type FindQuery, type FoundMatches, type LongTask, type Observed } from '../../../editor'
import type { Cell } from '../../book/book'
import { readRows } from '../../book/read-cells'
import { isDateFormat } from '../../book/styles'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { sourceText } from '../../entry/source-text'
import { formatAfterEntry, isCode, readTyped, type TypingRules } from '../../entry/typed-value'
import { editCells, type CellEdit } from '../../model/edits/cells'
import type { Place } from '../../model/steps'
import { filteredOut } from '../../book/filters-now'
import type { Sheet } from '../../model/workbook'
import { areaOf, contains, isOnlyCell } from '../../model/selection'

export interface CellQuery extends FindQuery {
  inAllSheets: boolean
}

interface Match extends Place {
  sheetId: string
}

interface FoundCell extends Place {
  cell: Cell
}

interface SearchState {
  /** Missing while they are looked for. */
  matches: readonly Match[] | undefined
}

/** Typing goes on before the search begins. */
const PATIENCE_MS = 200
/** Cells that are replaced between two words about how many they are. */
const TOLD_CELLS = 1000
/** Formats that show no letters but that of powers of ten. */
const PLAIN_NUMBER = /^(?:General|[#0?,.%() -]+)$/
const WHOLE_SHEET: CellArea = { startRow: 0, startColumn: 0, endRow: LAST_ROW, endColumn: LAST_COLUMN }

export class CellSearch implements Observed<SearchState> {
  readonly #store = new Store<SearchState>({ matches: [] })
  readonly #editor: SheetsEditor
  readonly #rules: () => TypingRules
  /** Several cells that were selected when the search began: it stays among them. */
  readonly #scope: readonly CellArea[]
  readonly #scopeSheet: string
  readonly #endWatch: () => void
  #query: CellQuery | undefined
  #pattern: RegExp | undefined
  /** Besides that of powers of ten. */
  #hasLetters = false
  /** A date is found however its cell writes it. */
  #day: number | undefined
  #places: ReadonlySet<string> = new Set()
  #run = 0
  #isSearching = false
  /** How many matches further to go once the search is done: Enter comes sooner. */
  #wanted = 0
  #waiting: (() => void)[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(editor: SheetsEditor, rules: () => TypingRules) {
    this.#editor = editor
    this.#rules = rules
    const { selection, sheetId } = editor.snapshot
    this.#scopeSheet = sheetId
    this.#scope = isOnlyCell(selection, editor.book.feature(editor.sheet, 'merges')) ? [WHOLE_SHEET] : selection.ranges
    this.#endWatch = editor.store.watch(
      ({ workbook, sheetId: shown }) => ({ workbook, shown }),
      () => this.#searchSoon(),
    )
  }

  get snapshot(): SearchState {
    return this.#store.snapshot
  }

  subscribe(listener: () => void): () => void {
    return this.#store.subscribe(listener)
  }

  /** Who has asked for a match still gets there. */
  close(): void {
    this.#endWatch()
    if (this.#wanted !== 0) return
    clearTimeout(this.#timer)
    this.#run++
  }

  find(query: CellQuery): void {
    this.#query = query
    this.#pattern = query.text === '' ? undefined : findPattern(query)
    this.#hasLetters = /\p{L}/u.test(query.text.replaceAll(/e/gi, ''))
    const read = readValue(query.text, this.#rules())
    this.#day = read?.kind === 'date' ? Math.floor(read.value) : undefined
    this.#store.change({ matches: undefined })
    this.#searchSoon()
  }

  /** Undefined while they are counted. */
  found(): FoundMatches | undefined {
    const { matches } = this.snapshot
    return matches && { current: matches.findIndex(match => this.#isActive(match)) + 1, total: matches.length }
  }

  isMatch(sheetId: string, place: Place): boolean {
    return this.#places.has(keyOf({ sheetId, ...place }))
  }

  /** The next one after the active cell, or before it. Resolves when it is selected. */
  go(step: 1 | -1): Promise<void> {
    if (!this.#isSearching) {
      this.#step(step)
      return Promise.resolve()
    }
    this.#wanted += step
    if (this.#timer !== undefined) this.#searchNow()
    return new Promise(done => this.#waiting.push(done))
  }

  #step(step: 1 | -1): void {
    const { matches = [] } = this.snapshot
    if (matches.length === 0) return
    const sheets = this.#editor.snapshot.workbook.sheets.map(({ id }) => id)
    const { sheetId, selection } = this.#editor.snapshot
    const here = { ...selection.active, sheetId }
    const order = (a: Match, b: Match): number =>
      sheets.indexOf(a.sheetId) - sheets.indexOf(b.sheetId) || a.row - b.row || a.column - b.column
    const next = step > 0 ? matches.find(match => order(match, here) > 0) : matches.findLast(match => order(match, here) < 0)
    this.#show(next ?? (step > 0 ? matches[0]! : matches.at(-1)!))
  }

  replace(replacement: string): void {
    const { matches = [] } = this.snapshot
    const current = matches.find(match => this.#isActive(match))
    const { book, sheet } = this.#editor
    if (current) this.#write([[sheet.id, [{ ...current, cell: book.cell(sheet, current) }]]], replacement)
    this.#step(1)
  }

  /** Reads the cells anew: most of those that were found are far from any screen. */
  async replaceAll(replacement: string, task: LongTask): Promise<number> {
    const pattern = this.#pattern
    if (!pattern) return 0
    const total = this.snapshot.matches?.length ?? 0
    let done = 0
    task.tell(0, total)
    const { workbook } = this.#editor.snapshot
    const found: [string, FoundCell[]][] = []
    for (const sheet of this.#sheets()) {
      const cells: FoundCell[] = []
      for await (const cell of this.#cellsIn(sheet, pattern)) {
        if (task.signal.aborted) return 0
        cells.push(cell)
        if (++done % TOLD_CELLS === 0) task.tell(done, total)
      }
      found.push([sheet.id, cells])
    }
    // Who has changed something meanwhile would lose it.
    return this.#editor.snapshot.workbook === workbook ? this.#write(found, replacement) : this.replaceAll(replacement, task)
  }

  #isActive({ sheetId, row, column }: Match): boolean {
    const { snapshot } = this.#editor
    const { active } = snapshot.selection
    return sheetId === snapshot.sheetId && row === active.row && column === active.column
  }

  #show({ sheetId, row, column }: Match): void {
    const selection = { active: { row, column }, ranges: [areaOf({ row, column }, { row, column })] }
    if (sheetId !== this.#editor.snapshot.sheetId) this.#editor.showSheet(sheetId, selection)
    this.#editor.select(selection)
  }

  /** Results of formulas are found, but only what was entered can be written anew. Answers how many cells were. */
  #write(found: readonly [sheetId: string, cells: readonly FoundCell[]][], replacement: string): number {
    const pattern = this.#pattern
    if (!pattern) return 0
    const { book } = this.#editor
    const rules = this.#rules()
    const steps = book.workbook.steps.length
    const editsIn = (sheetId: string, cells: readonly FoundCell[]): CellEdit[] => {
      const sheet = book.sheet(sheetId)
      return cells.flatMap(({ row, column, cell }) => {
        // A text may become a number, as amounts do without their currency.
        const isText = typeof cell.value === 'string' && !cell.formula
        const old = isText ? String(cell.value) : sourceText(cell, { row, column }, book, sheet, rules)
        const text = old.replaceAll(pattern, () => replacement)
        if (text === old) return []
        const { numberFormat: code } = cell.style
        const typed = readTyped(isText && staysText(text, rules) ? `'${text}` : text, rules, code)
        const { value, formula } = typed
        if (formula !== undefined) return { row, column, content: { value: null, formula: { text: formula, steps } } }
        const rich = cell.rich && !cell.formula && typeof value === 'string' ? replacedRuns(cell.rich, pattern, replacement) : undefined
        const numberFormat = formatAfterEntry(typed, code)
        const style = numberFormat === undefined ? undefined : { numberFormat }
        return { row, column, content: { value, ...(rich && { rich }) }, ...(style && { style }) }
      })
    }
    const edits = found.map(([sheetId, cells]) => [sheetId, editsIn(sheetId, cells)] as const).filter(([, { length }]) => length > 0)
    this.#editor.edit(workbook => edits.reduce((now, [sheetId, ofSheet]) => editCells(now, sheetId, ofSheet), workbook))
    return edits.reduce((count, [, { length }]) => count + length, 0)
  }

  #searchSoon(): void {
    clearTimeout(this.#timer)
    this.#isSearching = true
    this.#run++
    this.#timer = setTimeout(() => this.#searchNow(), PATIENCE_MS)
  }

  #searchNow(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    void this.#search(this.#run)
  }

  async #search(run: number): Promise<void> {
    const pattern = this.#pattern
    if (!pattern) return this.#keep([])
    const matches: Match[] = []
    for (const sheet of this.#sheets()) {
      for await (const { row, column } of this.#cellsIn(sheet, pattern)) {
        if (run !== this.#run) return
        matches.push({ sheetId: sheet.id, row, column })
      }
    }
    if (run === this.#run) this.#keep(matches)
  }

  #sheets(): readonly Sheet[] {
    const { book, sheet } = this.#editor
    return this.#query?.inAllSheets ? book.workbook.sheets.filter(({ isHidden }) => !isHidden) : [sheet]
  }

  #keep(matches: readonly Match[]): void {
    this.#places = new Set(matches.map(keyOf))
    this.#store.change({ matches })
    this.#isSearching = false
    const wanted = this.#wanted
    this.#wanted = 0
    for (let left = Math.abs(wanted); left > 0; left--) this.#step(wanted > 0 ? 1 : -1)
    for (const done of this.#waiting.splice(0)) done()
  }

  async *#cellsIn(sheet: Sheet, pattern: RegExp): AsyncGenerator<FoundCell> {
    const { book } = this.#editor
    const scope = sheet.id === this.#scopeSheet && !this.#query!.inAllSheets ? this.#scope : [WHOLE_SHEET]
    const isHidden = filteredOut(book, sheet)
    const rules = this.#rules()
    for await (const { row, cells } of readRows(this.#editor, sheet, areaAround(scope))) {
      if (isHidden?.(row)) continue
      for (const { column, cell } of cells) {
        if (scope.some(area => contains(area, { row, column })) && this.#holds(cell, { row, column }, sheet, pattern, rules))
          yield { row, column, cell }
      }
    }
  }

  #holds(cell: Cell, place: Place, sheet: Sheet, pattern: RegExp, rules: TypingRules): boolean {
    const { value, formula, style } = cell
    if (value === null && !formula) return false
    // Most lists are numbers for the most part, which take longest to be written.
    if (typeof value === 'number' && !formula && this.#hasLetters && PLAIN_NUMBER.test(style.numberFormat ?? 'General')) return false
    if (typeof value === 'number' && Math.floor(value) === this.#day && isDateFormat(style.numberFormat)) return true
    const { book, format } = this.#editor
    const isFound = (text: string): boolean => {
      pattern.lastIndex = 0
      return pattern.test(text)
    }
    const shown = formatValue(value, style.numberFormat, format)
    // Most cells are entered as they are shown.
    return isFound(shown) || ((formula !== undefined || shown !== value) && isFound(sourceText(cell, place, book, sheet, rules)))
  }
}

/** New words look like the first letter of those that they take the place of. */
function replacedRuns(runs: readonly RichRun[], pattern: RegExp, replacement: string): RichRun[] {
  const text = runs.map(run => run.text).join('')
  const matches = Array.from(text.matchAll(pattern), ({ index, 0: found }) => ({ from: index, to: index + found.length }))
  let end = 0
  return runs.flatMap(run => {
    const start = end
    end += run.text.length
    let [left, at] = ['', start]
    for (const { from, to } of matches.filter(match => match.from < end && match.to > start)) {
      left += text.slice(at, Math.max(at, from)) + (from >= start ? replacement : '')
      at = Math.min(to, end)
    }
    left += text.slice(at, end)
    return left === '' ? [] : { ...run, text: left }
  })
}

function keyOf({ sheetId, row, column }: Match): string {
  return `${row},${column},${sheetId}`
}

/** "A-1/2" and "A-007" without their letters are still the numbers of files, and no day of January. */
function staysText(text: string, rules: TypingRules): boolean {
  return /^['=]/.test(text) || isCode(text, rules) || readValue(text.trim(), rules)?.kind === 'day'
}
