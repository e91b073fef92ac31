// Keeps the results of formulas up to date. The engine calculates over what it has of the workbook: the file, or a draft where it cannot
// follow what has changed. Only what lies over that is sent each time, and only what is shown is read.

import type { SheetsApi } from '../../../bridge'
import type {
  CellArea,
  CellScalar,
  WorkbookRecalcResult,
  WorkbookRefusal,
  WorkbookSaveRequest,
  WorkbookShownRows,
} from '../../../main/xlsx/contract'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { toA1Address } from '../../../main/xlsx/package'
import type { Place } from '../model/steps'
import { saveRequest } from '../model/save-request'
import type { Sheet, Workbook } from '../model/workbook'
import { containsArea, isSameArea } from '../model/selection'
import { isResultInFile, type Book } from './book'
import type { ResultSize } from './results'
import { readFormulaCells } from './formula-cells'
import { rowsShownSince } from './shown-rows'
import { contentInFile, inputsOver, isSameFrame, shiftsSince, showsSameRows, type Input } from './changed-inputs'

export type CalculationApi = Pick<
  SheetsApi,
  'recalculate' | 'readFormulaCells' | 'findRefusal' | 'openDraft' | 'closeWorkbook' | 'stopCalculating'
>

export interface SheetArea {
  sheetId: string
  area: CellArea
}

/** A formula of nobody's cell, without "=". */
export interface Question {
  sheetId: string
  /** As which cell it asks: `ROW()` is there. */
  row?: number
  formula: string
}

export interface CalculationOptions {
  api: CalculationApi
  book: Book
  /** Results are there and can be shown. */
  calculated: () => void
  /** False when all results are right. */
  working: (isWorking: boolean) => void
  /** The workbooks after each change of rows, columns, sheets and the like that the user has made since then. */
  madeSince: (workbook: Workbook) => readonly Workbook[]
  /** No save could write this workbook. */
  refused: (workbook: Workbook, refusal: WorkbookRefusal) => void
  failed: (error: unknown) => void
}

/** What the engine has. */
interface Base {
  sessionId: string
  workbook: Workbook
  /** From the page's sheets to those of the session. */
  sheetIds: ReadonlyMap<string, string>
}

interface Asked extends Question {
  answer: (value: CellScalar) => void
}

type ResultAt = (
  sheetId: string,
  place: Place,
) => { value: CellScalar; size: ResultSize | undefined; isFormula: boolean; isUnsure: true | undefined } | undefined
type KeptCells = NonNullable<WorkbookRecalcResult['kept']>

const MAX_INPUTS = 9_000
/** A request may read five times as many, whose answer would hold the main process up for a tenth of a second. */
const MAX_CELLS_READ = 20_000
const MAX_ASKED = 800
const PAINTING_MS = 30
const NEAR_ROWS = 100
const COUNTS_SHOWN = /\b(?:SUBTOTAL|AGGREGATE)\(/i

export class Calculation {
  readonly #options: CalculationOptions
  readonly #file: Base
  #draft: Base | undefined
  #shown: readonly SheetArea[] = []
  #asked: Asked[] = []
  #wanted: { areas: readonly SheetArea[]; done: (isRight: boolean) => void }[] = []
  /** What was shown and how the workbook was when everything was last right. */
  #settled: { workbook: Workbook; shown: readonly SheetArea[] } | undefined
  /** Whose results are those of this workbook, and still kept. */
  #right: { workbook: Workbook; clearings: number; areas: SheetArea[] } | undefined
  /** Formulas whose results in the file stay, because nobody here knows better. Undefined until something has been calculated. */
  #kept: KeptCells | undefined
  /** Whether hidden rows make a difference, as far as it is known. */
  #countsShown = true
  #fileCountsShown: Promise<boolean> | undefined
  /** Results are there only where formulas are or have been. */
  #hadFormulas = false
  /** Whether the workbook gives the same results as the file. */
  #like: { workbook: Workbook; isLike: boolean } | undefined
  #isPrepared = false
  #isRunning = false
  #isStopped = false
  #isClosed = false
  /** By the user. */
  #stoppedAt: Workbook | undefined
  /** The workbook whose frame a save could write, as is known. */
  #writable: Workbook
  #trying: Promise<void> | undefined

  constructor(options: CalculationOptions) {
    this.#options = options
    const { file, workbook } = options.book
    this.#writable = workbook
    this.#file = { sessionId: file.sessionId, workbook, sheetIds: new Map(workbook.sheets.map(({ id }) => [id, id])) }
  }

  /** The workbook has changed, or other cells are shown. */
  update(shown: readonly SheetArea[] = this.#shown): void {
    const areSame = shown.length === this.#shown.length && shown.every((one, at) => isSame(one, this.#shown[at]!))
    // What is drawn again is no change.
    if (areSame && this.#stoppedAt === this.#options.book.workbook) return
    if (!areSame) this.#shown = shown
    this.#isStopped = false
    this.#stoppedAt = undefined
    void this.#run()
  }

  /** Somebody begins to type. In a large workbook the engine takes longest to get the file, so it does that meanwhile. */
  prepare(): void {
    if (this.#isPrepared || this.#kept) return
    this.#isPrepared = true
    // What fails here fails again, and is told, when there is something to calculate.
    this.#calculateFile().catch(() => undefined)
  }

  /** The result of a formula that stands in no cell. */
  ask(question: Question): Promise<CellScalar> {
    return new Promise(answer => {
      this.#asked.push({ ...question, answer })
      void this.#run()
    })
  }

  /** For whoever reads more than is shown: answers when the results of these areas are right, or false when they will not be. */
  settle(areas: readonly SheetArea[]): Promise<boolean> {
    const areRight = areas.length > 0 && areas.every(area => this.isRight(area))
    if (this.isAsInFile || areRight) return Promise.resolve(true)
    return new Promise(done => {
      this.#wanted.push({ areas, done })
      void this.#run()
    })
  }

  /** Whether its results are there and right, so that nobody has to wait for them. */
  isRight({ sheetId, area }: SheetArea): boolean {
    if (this.isAsInFile) return true
    const { workbook, results } = this.#options.book
    if (this.#right?.workbook !== workbook || this.#right.clearings !== results.clearings) return false
    return this.#right.areas.some(one => one.sheetId === sheetId && containsArea(one.area, area))
  }

  /** The user does not want to wait. Old results stay until the next change. */
  stop(): void {
    this.#isStopped = true
    this.#stoppedAt = this.#options.book.workbook
    this.#options.api.stopCalculating()
  }

  close(): void {
    this.#isClosed = true
    this.#isStopped = true
    this.#giveUp()
  }

  /** The latest of which it is known that a save could write it. */
  get writable(): Workbook {
    return this.#writable ?? this.#file.workbook
  }

  /** Answers when a save could write the workbook: what none could has been taken back. */
  async accepted(): Promise<void> {
    do {
      await this.settle([])
      await this.#trying
    } while (!this.#isStopped && !this.#isWritable)
  }

  /** The file's own results are right until something changes, unless it doubts them itself. */
  get isAsInFile(): boolean {
    const { workbook, file } = this.#options.book
    return !this.#settled && !file.record.asksForCalculation && this.#isLikeFile(workbook)
  }

  /** Tells the cells that show the file's result although something has changed. Undefined while there are none. */
  keptIn({ id, rows, columns, cells }: Sheet): ((place: Place) => boolean) | undefined {
    if (this.isAsInFile || !this.#kept) return undefined
    const kept = new Set(this.#kept.flatMap(cell => (cell.sheetId === id ? `${cell.row},${cell.column}` : [])))
    if (kept.size === 0) return undefined
    return place => {
      const [row, column] = [rows.idAt(place.row), columns.idAt(place.column)]
      return kept.has(`${row},${column}`) && !cells.get(row, column)?.content
    }
  }

  /** Whether the cell uses one that shows the file's result, and so may be wrong. */
  isUnsure(sheet: Sheet, { row, column }: Place): boolean {
    return !this.isAsInFile && this.#options.book.results.isUnsureAt(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
  }

  /** Formats, sizes and the like change no result. */
  #isLikeFile(workbook: Workbook): boolean {
    const { workbook: inFile } = this.#file
    if (this.#like?.workbook !== workbook) {
      const isLike =
        workbook === inFile || (isSameFrame(inFile, workbook) && inputsOver(inFile, workbook, this.#options.book).next().done === true)
      this.#like = { workbook, isLike }
    }
    return this.#like.isLike && (!this.#countsShown || showsSameRows(inFile, workbook))
  }

  async #run(): Promise<void> {
    if (this.#isRunning) return
    this.#isRunning = true
    const { book, working, failed } = this.#options
    // What is done in one go is calculated in one go.
    await Promise.resolve()
    try {
      while (!this.#isStopped && this.#hasWork()) {
        working(true)
        const { workbook } = book
        if (!showsSameRows(this.#file.workbook, workbook)) this.#countsShown = await this.#countsShownRows(workbook)
        // Who has changed something meanwhile wants results of that.
        if (book.workbook !== workbook) continue
        if (this.isAsInFile) for (const { done } of this.#wanted.splice(0)) done(true)
        if (!this.#hasWork()) break
        const [shown, wanted] = [this.#shown, this.#wanted]
        if (this.#asked.length === 0 && !this.mayHaveResults) {
          this.#tryToSave()
          for (const { done } of this.#wanted.splice(0)) done(true)
          this.#settled = { workbook, shown }
          continue
        }
        const base = await this.#baseFor(workbook)
        // Making a draft takes a while, and whoever has asked since then wants results of what he has changed.
        if (book.workbook !== workbook) continue
        if (!base) break
        this.#tryToSave()
        const asked = this.#asked.splice(0, MAX_ASKED)
        this.#wanted = []
        // Who only asks something makes nothing new of what is shown.
        const isShownRight = this.isAsInFile || (this.#settled?.workbook === workbook && this.#settled.shown === shown)
        const told = { ...base, shownRows: this.#rowsShownSince(base) ?? [] }
        await this.#calculate(told, workbook, isShownRight ? [] : shown, asked)
        for (const { areas, done } of wanted) {
          for (const area of areas.flatMap(inPieces)) await this.#calculate(told, workbook, [area], [])
          done(true)
        }
        if (!isShownRight) this.#settled = { workbook, shown }
      }
    } catch (error) {
      // What the user has stopped is no failure.
      if (!this.#isStopped) failed(error)
      this.#isStopped = true
    } finally {
      this.#isRunning = false
      this.#giveUp()
      working(false)
    }
  }

  /** Who still waits goes on with what there is. */
  #giveUp(): void {
    for (const { answer } of this.#asked.splice(0)) answer(null)
    for (const { done } of this.#wanted.splice(0)) done(false)
  }

  #hasWork(): boolean {
    if (this.#asked.length + this.#wanted.length > 0) return true
    if (this.isAsInFile) return false
    return this.#settled?.workbook !== this.#options.book.workbook || this.#settled.shown !== this.#shown
  }

  async #calculate(
    { sessionId, workbook: base, sheetIds, shownRows }: Base & { shownRows: WorkbookShownRows[] },
    workbook: Workbook,
    areas: readonly SheetArea[],
    asked: readonly Asked[],
  ) {
    const { api, book, calculated } = this.#options
    const idOf = (sheetId: string): string => sheetIds.get(sheetId)!
    const { places, areas: answers } = placesFor(asked)
    const edits = [
      ...Array.from(inputsOver(base, workbook, book), input => ({ ...input!, sheetId: idOf(input!.sheetId) })),
      ...asked.map(({ sheetId, formula }, at) => ({ sheetId: idOf(sheetId), ...places[at]!, input: `=${formula}` })),
    ]
    const shifts = shiftsSince(base, workbook)!.map(shift => ({ ...shift, sheetId: idOf(shift.sheetId) }))
    const read = areas.filter(({ sheetId }) => sheetIds.has(sheetId))
    const reads = [
      ...read.map(({ sheetId, area }) => ({ sheetId: idOf(sheetId), range: area })),
      ...answers.map(({ sheetId, area }) => ({ sheetId: idOf(sheetId), range: area })),
    ]
    const { cells, kept = [] } = await api.recalculate({
      sessionId,
      edits,
      reads,
      onlyCalculated: true,
      ...(shifts.length > 0 && { shifts }),
      ...(shownRows.length > 0 && { shownRows }),
    })
    this.#kept ??= kept.flatMap(({ sheetId, row, column }) => {
      const sheet = workbook.sheets.find(({ id }) => idOf(id) === sheetId)
      return sheet ? { sheetId: sheet.id, row: sheet.rows.idAt(row), column: sheet.columns.idAt(column) } : []
    })
    const found = new Map(cells.map(cell => [`${cell.sheetId} ${toA1Address(cell.row, cell.column)}`, cell]))
    const resultAt: ResultAt = (sheetId, { row, column }) => {
      const cell = found.get(`${idOf(sheetId)} ${toA1Address(row, column)}`)
      return cell && { value: valueOf(cell), size: cell.size, isFormula: cell.isFormula, isUnsure: cell.isUnsure }
    }
    for (const { sheetId, area } of read) {
      const sheet = workbook.sheets.find(({ id }) => id === sheetId)
      if (sheet) this.#keepResults(sheet, area, resultAt)
    }
    const { clearings } = book.results
    if (this.#right?.workbook !== workbook || this.#right.clearings !== clearings) this.#right = { workbook, clearings, areas: [] }
    this.#right.areas.push(...read)
    for (const [at, { sheetId, answer }] of asked.entries()) answer(resultAt(sheetId, places[at]!)?.value ?? null)
    if (read.length > 0) calculated()
  }

  /** Keeps the results of formulas, and of cells that have something else by now than the page knows of: results may spill. */
  #keepResults(sheet: Sheet, area: CellArea, resultAt: ResultAt): void {
    const { book } = this.#options
    for (let row = area.startRow; row <= area.endRow; row++) {
      const rowId = sheet.rows.idAt(row)
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const columnId = sheet.columns.idAt(column)
        const { value, size, isFormula, isUnsure } = resultAt(sheet.id, { row, column }) ?? {}
        const entered = sheet.cells.get(rowId, columnId)?.content
        if (!entered && isResultInFile(book, sheet, rowId, columnId)) {
          // What spilled here once may be gone by now.
          book.results.set(sheet, rowId, columnId, value ?? null, { hasSpilled: value !== undefined })
          continue
        }
        const own = entered ?? contentInFile(book, sheet, rowId, columnId)
        // Nobody knows what the file has in a cell that was not read yet, but its constants are not answered.
        const hasSpilled = own ? !own.formula && own.value === null : isFormula === false
        book.results.set(sheet, rowId, columnId, own && !own.formula && own.value === value ? undefined : value, {
          size,
          hasSpilled,
          isUnsure,
        })
      }
    }
  }

  async #calculateFile(): Promise<KeptCells> {
    const { sessionId } = this.#file
    return (this.#kept ??= (await this.#options.api.recalculate({ sessionId, edits: [], reads: [] })).kept ?? [])
  }

  /** Lists without a formula are sorted, changed and added up without the engine. */
  get mayHaveResults(): boolean {
    const { file, workbook } = this.#options.book
    const mayHave = ({ id }: { id: string }): boolean => {
      const { isLoaded = false, hasFormulas } = file.sheet(id) ?? {}
      return !isLoaded || hasFormulas === true
    }
    this.#hadFormulas ||= file.sheets.some(mayHave) || hasFormula(workbook, /./s)
    return this.#hadFormulas
  }

  /** Whether hidden rows make a difference to any formula. */
  async #countsShownRows(workbook: Workbook): Promise<boolean> {
    const { api, book } = this.#options
    this.#fileCountsShown ??= Promise.all(
      book.file.sheets.map(async ({ id }) => {
        const cells = await readFormulaCells(api, { sessionId: this.#file.sessionId, sheetId: id })
        return cells.some(({ formula = '' }) => COUNTS_SHOWN.test(formula))
      }),
    ).then(answers => answers.includes(true))
    return hasFormula(workbook, COUNTS_SHOWN) || this.#fileCountsShown
  }

  /** What no save could write must not stay. Of other sheets, rows, columns, tables and names that is only known when one has been tried. */
  #tryToSave(): void {
    if (this.#trying || this.#isWritable) return
    this.#trying = this.#findRefusals().finally(() => (this.#trying = undefined))
  }

  get #isWritable(): boolean {
    const { workbook } = this.#options.book
    return [this.#file.workbook, this.#writable].some(known => isSameFrame(known, workbook))
  }

  /** A sheet may have got its old name back, and then there is nothing to write. */
  #requestFor(workbook: Workbook): WorkbookSaveRequest {
    return { ...saveRequest(workbook, this.#options.book.file), restoreWriteBack: true }
  }

  /** Why no save could write the workbook as it would be after a change. */
  refusalOf(workbook: Workbook): Promise<WorkbookRefusal | null> {
    return this.#options.api.findRefusal(this.#requestFor(workbook))
  }

  async #findRefusals(): Promise<void> {
    const { api, book, refused } = this.#options
    while (!this.#isClosed && !this.#isWritable) {
      await new Promise(painted => setTimeout(painted, PAINTING_MS))
      const { workbook } = book
      const refusal = await api.findRefusal(this.#requestFor(workbook)).catch((error: unknown): WorkbookRefusal => {
        if (!this.#isClosed) console.error('[sheets] no save could be tried:', error)
        return { code: 'not-taken' }
      })
      if (this.#isClosed) return
      if (refusal) await this.#findWritable()
      else this.#writable = workbook
      if (refusal && book.workbook === workbook) {
        refused(workbook, refusal)
        // Nobody can take it back: it is told once.
        if (book.workbook === workbook) this.#writable = workbook
      }
    }
  }

  /** Of several quick changes only one may be what no save takes: those before it are sound. */
  async #findWritable(): Promise<void> {
    for (const workbook of this.#options.madeSince(this.writable).slice(0, -1)) {
      if (await this.refusalOf(workbook).catch(() => true)) return
      this.#writable = workbook
    }
  }

  /** What the engine must be told of hidden rows. Undefined where it needs a draft. */
  #rowsShownSince(base: Base): WorkbookShownRows[] | undefined {
    const { book } = this.#options
    if (!this.#countsShown || showsSameRows(base.workbook, book.workbook)) return []
    return base === this.#file ? rowsShownSince(base.workbook, book) : undefined
  }

  /** Undefined when the workbook can be neither calculated nor saved. */
  async #baseFor(workbook: Workbook): Promise<Base | undefined> {
    const { api, book } = this.#options
    const refuse = async (refusal: WorkbookRefusal): Promise<undefined> => {
      await this.#findWritable()
      // Who has gone on meanwhile is told of what he has by then.
      if (book.workbook === workbook) this.#options.refused(workbook, refusal)
    }
    for (const base of [this.#draft, this.#file]) {
      if (!base || !shiftsSince(base.workbook, workbook)) continue
      if (!this.#rowsShownSince(base)) continue
      if (areFew(inputsOver(base.workbook, workbook, book))) return base
    }
    const old = this.#draft
    this.#draft = undefined
    if (old) void api.closeWorkbook(old.sessionId)
    // A great change takes a while to be told: it is painted first.
    await new Promise(painted => setTimeout(painted, PAINTING_MS))
    try {
      const draft = await api.openDraft(this.#requestFor(workbook))
      if ('refused' in draft) return await refuse(draft.refused)
      this.#writable = workbook
      const { sessionId, sheets } = draft
      // Both list the sheets in the order of their tabs.
      this.#draft = { sessionId, workbook, sheetIds: new Map(workbook.sheets.map(({ id }, at) => [id, sheets[at]!.id])) }
      return this.#draft
    } catch (error) {
      console.error('[sheets] no draft could be opened:', error)
      return refuse({ code: 'not-taken' })
    }
  }
}

/** Among those that were entered. */
function hasFormula({ sheets }: Workbook, pattern: RegExp): boolean {
  for (const { cells } of sheets) {
    for (const { value } of cells) if (value.content?.formula && pattern.test(value.content.formula.text)) return true
  }
  return false
}

function areFew(inputs: Iterable<Input | undefined>): boolean {
  let count = 0
  for (const input of inputs) if (!input || ++count > MAX_INPUTS) return false
  return true
}

function valueOf({ number, text, formatted }: WorkbookRecalcResult['cells'][number]): CellScalar {
  return number ?? text ?? formatted === 'TRUE'
}

function isSame(one: SheetArea, other: SheetArea): boolean {
  return one.sheetId === other.sheetId && isSameArea(one.area, other.area)
}

/** Cells at the end of the sheet in which nobody has anything, and the areas that hold them: a request reads few of these. */
function placesFor(asked: readonly Question[]): { places: Place[]; areas: SheetArea[] } {
  const taken = new Map<string, number>()
  const places = asked.map(({ sheetId, row = LAST_ROW }): Place => {
    const count = taken.get(`${sheetId} ${row}`) ?? 0
    taken.set(`${sheetId} ${row}`, count + 1)
    return { row, column: LAST_COLUMN - count }
  })
  const areas: SheetArea[] = []
  const inOrder = places.map((place, at) => ({ ...place, sheetId: asked[at]!.sheetId })).toSorted((a, b) => a.row - b.row)
  for (const { sheetId, row, column } of inOrder) {
    const near = areas.find(one => one.sheetId === sheetId && row - one.area.endRow <= NEAR_ROWS)
    if (near) {
      near.area.endRow = row
      near.area.startColumn = Math.min(near.area.startColumn, column)
    } else areas.push({ sheetId, area: { startRow: row, endRow: row, startColumn: column, endColumn: LAST_COLUMN } })
  }
  return { places, areas }
}

function inPieces({ sheetId, area }: SheetArea): SheetArea[] {
  const rows = Math.max(1, Math.floor(MAX_CELLS_READ / (area.endColumn - area.startColumn + 1)))
  const pieces: SheetArea[] = []
  for (let startRow = area.startRow; startRow <= area.endRow; startRow += rows) {
    pieces.push({ sheetId, area: { ...area, startRow, endRow: Math.min(area.endRow, startRow + rows - 1) } })
  }
  return pieces
}
