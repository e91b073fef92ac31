// The cells that a model names, as it knows them. It hears nothing of rows that the user inserts while it thinks, and several calls at once
// are often given as if none of them moved anything.

import { overlaps } from '../../../main/xlsx/package'
import type { RunningAnswer } from '../../assistant'
import type { SheetCells } from '../formula/cell-ranges'
import { containsArea } from '../model/selection'
import { followerOf, type Step } from '../model/steps'

/** The calls that a model gives at once. */
interface Turn {
  running: RunningAnswer
  /** What the user has moved since the model was told of the workbook. */
  missed: readonly Step[]
  /** He has taken back what had moved rows, or columns. */
  isUndone: boolean
  before: readonly Step[]
  inserted: SheetCells[]
  sorted: SheetCells[]
}

export class KnownPlaces {
  #told: readonly Step[]
  #turn: Turn | undefined
  #shownSheet: string
  #changedSheet: string

  constructor(
    private readonly steps: () => readonly Step[],
    shownSheet: string,
  ) {
    this.#told = steps()
    this.#shownSheet = shownSheet
    this.#changedSheet = shownSheet
  }

  /** The model takes cells without the name of a sheet for cells of this one, wherever the user looks by now. */
  tellShown(sheetId: string): void {
    this.#shownSheet = sheetId
    this.#changedSheet = sheetId
  }

  get shownSheet(): string {
    return this.#shownSheet
  }

  /** Since then. Whoever has just changed another sheet may go on there without naming it again. */
  get changedSheet(): string {
    return this.#changedSheet
  }

  noteChanged(sheetId: string): void {
    this.#changedSheet = sheetId
  }

  /** The model hears how the workbook is now. */
  tell(): void {
    this.#told = this.steps()
  }

  begin(running: RunningAnswer): void {
    if (this.#turn?.running === running) return
    const now = this.steps()
    const same = this.#told.findIndex((step, at) => step !== now[at])
    const isUndone = same >= 0 && this.#told.slice(same).some(({ kind }) => kind === 'shift')
    this.#turn = { running, missed: now.slice(same < 0 ? this.#told.length : same), isUndone, before: now, inserted: [], sorted: [] }
  }

  noteInserted(lines: SheetCells): void {
    this.#turn?.inserted.push(lines)
  }

  noteSorted(rows: SheetCells): void {
    this.#turn?.sorted.push(rows)
  }

  /** `areLines`: whole rows or columns go or move, and with them what nobody has looked at. */
  refuseMoved(cells: SheetCells, areLines = false): void {
    const { missed, isUndone, before, inserted, sorted } = this.#turn!
    if (isUndone || isMoved(missed, cells)) {
      throw new Error(
        'The user has inserted or deleted rows or columns meanwhile. Nothing was changed. Read the cells again: they may be others',
      )
    }
    const isNew = inserted.some(({ sheetId, area }) => sheetId === cells.sheetId && containsArea(area, cells.area))
    if (areLines && !isNew && isMoved(this.steps().slice(before.length), cells)) {
      throw new Error(
        'An earlier call has moved these rows or columns. Nothing was changed. Name them as they are now, and of several at once the last ones first',
      )
    }
    // A formula for the whole column may follow at once.
    const isPart = sorted.some(({ sheetId, area }) => {
      const isWhole = cells.area.startRow <= area.startRow && cells.area.endRow >= area.endRow
      // A new column stands right behind.
      return sheetId === cells.sheetId && overlaps({ ...area, endColumn: area.endColumn + 1 }, cells.area) && !isWhole
    })
    if (isPart) throw new Error('These rows have just been sorted. Nothing was changed. Read them again, and name them as they are now')
  }
}

function isMoved(steps: readonly Step[], { sheetId, area }: SheetCells): boolean {
  const first = { row: area.startRow, column: area.startColumn }
  const now = steps.length > 0 ? followerOf(steps, sheetId).place(first) : first
  return now?.row !== first.row || now.column !== first.column
}
