// The open workbook with everything that is done to it: who changes it goes through `edit`, so that all can be undone and is calculated.

import type { SheetsApi } from '../../../bridge'
import type { CellArea, WorkbookFile, WorkbookRefusal } from '../../../main/xlsx/contract'
import type { FormatSettings } from '../../../main/xlsx/number-format'
import { Store, type Observed } from '../../editor'
import { Book } from '../book/book'
import { Calculation, type SheetArea } from '../book/calculation'
import { isSameFrame } from '../book/changed-inputs'
import { OpenedFile, openedWorkbook } from '../book/opened-file'
import { Results } from '../book/results'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { FIRST_CELL, withWholeCell, type Selection } from '../model/selection'
import { History } from './history'
import { selectionBefore, withLaterEntries } from './later-entries'
import { withSettledFormulas } from './settled-formulas'

export interface EditorState {
  workbook: Workbook
  sheetId: string
  selection: Selection
  /** Id of the selected chart, picture or shape. */
  drawing: string | undefined
  zoom: number
  canUndo: boolean
  canRedo: boolean
  isCalculating: boolean
  /** Cells in sight are long in coming. */
  isReading: boolean
  /** Counts what arrives of cells, rules and results: what is drawn from them is drawn again. */
  arrivals: number
}

export interface EditorOptions {
  api: SheetsApi
  record: WorkbookFile
  /** In the language that the program speaks by now. */
  format: () => FormatSettings
  showError: (message: string) => void
  /** In the language that the program speaks by now. */
  refusalText: (refusal: WorkbookRefusal) => string
}

interface View {
  workbook: Workbook
  sheetId: string
  selection: Selection
}

export class SheetsEditor implements Observed<EditorState> {
  readonly api: SheetsApi
  readonly file: OpenedFile
  readonly book: Book
  readonly calculation: Calculation
  readonly store: Store<EditorState>
  /** As the file has it. */
  readonly opened: Workbook
  readonly #options: EditorOptions
  readonly #history = new History<View>()
  readonly #selections = new Map<string, Selection>()
  #whole: object | undefined
  /** Brings a place into sight; set by the grid. */
  reveal: (place: Place) => void = () => undefined
  /** What follows from a change and belongs to the same step; set by the grid, which can measure texts. */
  complete: (before: Workbook, after: Workbook) => Workbook = (_, after) => after

  constructor(options: EditorOptions) {
    const { api, record, showError, refusalText } = options
    this.#options = options
    this.api = api
    const arrived = (): void => this.store.change({ arrivals: this.snapshot.arrivals + 1 })
    const failed = (error: unknown): void => console.error('[sheets]', error)
    const lasting = (isReading: boolean): void => this.store.change({ isReading })
    this.file = new OpenedFile({ api, record, arrived, lasting, failed })
    const workbook = openedWorkbook(record)
    this.opened = workbook
    this.book = new Book(this.file, new Results(), workbook)
    const shown = workbook.sheets[record.activeTab]
    const first = (shown?.isHidden ? workbook.sheets.find(({ isHidden }) => !isHidden) : shown) ?? workbook.sheets[0]!
    this.store = new Store<EditorState>({
      workbook,
      sheetId: first.id,
      selection: FIRST_CELL,
      drawing: undefined,
      zoom: 1,
      canUndo: false,
      canRedo: false,
      isCalculating: false,
      isReading: false,
      arrivals: 0,
    })
    this.calculation = new Calculation({
      api,
      book: this.book,
      calculated: arrived,
      working: isCalculating => this.store.change({ isCalculating }),
      madeSince: known => {
        const { past } = this.#history
        const first = past.findLastIndex(({ before }) => isSameFrame(known, before.workbook))
        const changes = past.slice(first).filter(({ before, after }) => !isSameFrame(before.workbook, after.workbook))
        return first === -1 ? [] : changes.map(({ after }) => after.workbook)
      },
      refused: (refusedWorkbook, refusal) => {
        if (this.snapshot.workbook === refusedWorkbook) this.#takeBack()
        showError(refusalText(refusal))
      },
      failed,
    })
    void this.#load(first.id)
  }

  get snapshot(): EditorState {
    return this.store.snapshot
  }

  subscribe(listener: () => void): () => void {
    return this.store.subscribe(listener)
  }

  get sheet(): Sheet {
    return this.book.sheet(this.snapshot.sheetId)
  }

  get format(): FormatSettings {
    return this.#options.format()
  }

  showError(message: string): void {
    this.#options.showError(message)
  }

  /** One step that can be undone. `view` tells what is selected afterwards, where that changes. */
  edit(change: (workbook: Workbook) => Workbook, view: Partial<Omit<View, 'workbook'>> = {}): void {
    const { workbook, sheetId, selection } = this.snapshot
    const before = { workbook, sheetId, selection }
    const changed = change(workbook)
    if (changed === workbook) return
    this.book.workbook = this.complete(workbook, changed)
    const after = { ...before, ...view, workbook: withSettledFormulas(this.book, workbook, this.format) }
    this.#history.add(before, after, this.#whole)
    this.#show(after)
  }

  /** The workbook as a change would make it that is not made yet. */
  preview(change: (workbook: Workbook) => Workbook): Workbook {
    const { workbook } = this.snapshot
    try {
      this.book.workbook = change(workbook)
      return withSettledFormulas(this.book, workbook, this.format)
    } finally {
      this.book.workbook = workbook
    }
  }

  /** Whatever is edited meanwhile is a part of `whole`, until `join` makes one step of it. */
  async editAsPart<Result>(whole: object, work: () => Promise<Result>): Promise<Result> {
    this.#whole = whole
    return work().finally(() => (this.#whole = undefined))
  }

  join(whole: object): void {
    this.#history.join(whole)
  }

  /** What shows only later to belong to the last change. */
  amend(workbook: Workbook): void {
    if (workbook === this.snapshot.workbook) return
    const { sheetId, selection } = this.snapshot
    const after = { workbook, sheetId, selection }
    this.#history.amend(after)
    this.#show(after)
  }

  undo(): void {
    const step = this.#history.undo()
    if (step) this.#show({ ...step.before, sheetId: step.before.sheetId }, true)
  }

  redo(): void {
    const step = this.#history.redo()
    if (step) this.#show(step.after, true)
  }

  select(wanted: Selection, { isRevealed = true } = {}): void {
    const selection = this.#selected(this.snapshot.sheetId, wanted)
    this.store.change({ selection, drawing: undefined })
    if (isRevealed) this.reveal(selection.active)
  }

  selectDrawing(drawing: string | undefined): void {
    this.store.change({ drawing })
  }

  showSheet(sheetId: string, selection = this.#selections.get(sheetId) ?? FIRST_CELL): void {
    this.store.change({ sheetId, selection: this.#selected(sheetId, selection), drawing: undefined })
    const { source } = this.sheet
    if (source !== undefined) void this.#load(source)
  }

  setZoom(zoom: number): void {
    this.store.change({ zoom })
  }

  /** What is on the screen, and so has to be right. */
  shown(areas: readonly CellArea[]): void {
    const { sheetId } = this.snapshot
    this.calculation.update(areas.map((area): SheetArea => ({ sheetId, area })))
  }

  close(): void {
    this.calculation.close()
  }

  /** Only then is known which cells are merged with others. */
  async #load(source: string): Promise<void> {
    await this.file.load(source)
    const { selection, sheetId } = this.snapshot
    const selected = this.#selected(sheetId, selection)
    if (selected !== selection) this.store.change({ selection: selected })
  }

  #selected(sheetId: string, wanted: Selection): Selection {
    const selection = withWholeCell(wanted, this.book.feature(this.book.sheet(sheetId), 'merges'))
    this.#selections.set(sheetId, selection)
    return selection
  }

  #show(view: View, isRevealed = false): void {
    const { workbook, sheetId } = view
    this.book.workbook = workbook
    const selection = this.#selected(sheetId, view.selection)
    const { canUndo, canRedo } = this.#history
    const drawing = this.book.feature(this.book.sheet(sheetId), 'drawings').find(({ id }) => id === this.snapshot.drawing)?.id
    this.store.change({ workbook, sheetId, selection, drawing, canUndo, canRedo })
    if (isRevealed) this.reveal(selection.active)
    this.calculation.update()
  }

  /** What no save could write must not stay: every later save would fail. What was entered since then stays. */
  #takeBack(): void {
    const { writable } = this.calculation
    const [refused, ...later] = this.#history.dropFrom(
      ({ before, after }) => isSameFrame(writable, before.workbook) && !isSameFrame(writable, after.workbook),
      ({ before, after }) => !isSameFrame(before.workbook, after.workbook),
      () => true,
    )
    if (!refused) return
    const kept = refused.before.workbook.steps.length
    let view = refused.before
    for (const { before, after, whole } of later) {
      const entered = withLaterEntries(view.workbook, before.workbook, after.workbook, kept)
      if (!entered) continue
      this.book.workbook = entered
      const workbook = withSettledFormulas(this.book, view.workbook, this.format)
      const selection = selectionBefore(after.selection, after.sheetId, after.workbook.steps, kept)
      const next = { ...after, workbook, selection }
      this.#history.add(view, next, whole)
      view = next
    }
    const { workbook, sheetId, selection } = this.snapshot
    const isElsewhere = selection !== (later.at(-1) ?? refused).after.selection && view.workbook.sheets.some(({ id }) => id === sheetId)
    this.#show(isElsewhere ? { ...view, sheetId, selection: selectionBefore(selection, sheetId, workbook.steps, kept) } : view, true)
  }
}
