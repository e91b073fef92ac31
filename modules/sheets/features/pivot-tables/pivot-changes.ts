// What the panel of a pivot table shows. It is ahead of the sheet, since people click faster than a long list is counted: each change goes
// on from the last one, and the table follows.

import { Store, type Observed } from '../../../editor'
import type { Desk } from '../../desk/desk'
import { designFault, withFieldsOf, type PivotDesign } from '../../model/features/pivots/design'
import { openPivot, pivotFailed, showPivot, type OpenPivot } from './open-pivot'
import type { SheetPivot } from '../../model/features/pivot-tables'

interface PanelState {
  /** Missing while it is read; "fixed" cannot be changed here. */
  open: OpenPivot | 'fixed' | undefined
}

/** So that what was clicked is seen before a long list is counted. */
const PAINTING_MS = 30

export class PivotChanges implements Observed<PanelState> {
  readonly #store = new Store<PanelState>({ open: undefined })
  readonly #desk: Desk
  readonly #path: string
  /** On the sheet. */
  #shown: OpenPivot | undefined
  #made: SheetPivot['made'] | null = null
  #running: Promise<void> | undefined

  constructor(desk: Desk, path: string) {
    this.#desk = desk
    this.#path = path
  }

  get snapshot(): PanelState {
    return this.#store.snapshot
  }

  subscribe(listener: () => void): () => void {
    return this.#store.subscribe(listener)
  }

  /** Reads the table unless it is as this panel has left it: others change it too, such as undoing. */
  async follow(pivot: SheetPivot): Promise<void> {
    if (!this.#running && pivot.made !== this.#made) await this.#read(pivot)
  }

  async #read(pivot: SheetPivot): Promise<void> {
    this.#made = pivot.made
    try {
      const open = (await openPivot(this.#desk, pivot)) ?? 'fixed'
      if (this.#made !== pivot.made) return
      this.#shown = open === 'fixed' ? undefined : open
      this.#store.change({ open })
    } catch (error) {
      this.#store.change({ open: 'fixed' })
      pivotFailed(this.#desk, error)
    }
  }

  /** Done once the table on the sheet is as the panel says. One that lacks something waits for the rest. */
  async change(design: PivotDesign, more: Partial<OpenPivot> = {}): Promise<void> {
    const { open } = this.snapshot
    if (open === undefined || open === 'fixed') return
    this.#store.change({ open: { ...open, ...more, design } })
    this.#running ??= this.#show().finally(() => (this.#running = undefined))
    await this.#running
  }

  async #show(): Promise<void> {
    for (let last: OpenPivot | undefined; this.snapshot.open !== last;) {
      await new Promise(painted => setTimeout(painted, PAINTING_MS))
      const [open, was, pivot] = [this.snapshot.open as OpenPivot, this.#shown, this.#pivot]
      last = open
      if (!was || !pivot) return
      if (pivot.made !== this.#made) return this.#read(pivot)
      if (designFault(open.design)) continue
      const isOnlyFilled = open.isOurs && open.design === was.design && open.source === was.source
      if (await showPivot(this.#desk, pivot, { ...open, was: withFieldsOf(was.design, open.table.fieldNames), isOnlyFilled })) {
        this.#shown = open
        this.#made = this.#pivot?.made
      } else if (this.snapshot.open === open) {
        last = { ...open, ...was }
        this.#store.change({ open: last })
      }
    }
  }

  get #pivot(): SheetPivot | undefined {
    const { book, sheet } = this.#desk.editor
    return book.feature(sheet, 'pivotTables').find(({ record }) => record.path === this.#path)
  }
}
