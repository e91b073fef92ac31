// The keys of the sheet while nothing is typed. Commands with Ctrl that the toolbar has too stand in the table of commands.

import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { filledCells } from '../book/filled-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Grid } from '../grid/grid'
import type { Place } from '../model/steps'
import { dataBlock, dataEdge, extendTo, freeCorner, neighbour, selectOnly, walk, type Direction, type Ground } from './moves'
import { areaOf, contains, isSameArea, lastRange, type Selection } from '../model/selection'
import type { Turns } from './turns'

const ARROWS: Record<string, Direction> = { ArrowUp: 'up', ArrowDown: 'down', ArrowLeft: 'left', ArrowRight: 'right' }

/**
 * Turns keys into selections. `press` acts on the editor itself, while the methods named after a
 * key just work out where it leads, so that an entry can ask them when it ends.
 */
export class SelectionKeys {
  readonly #editor: SheetsEditor
  readonly #grid: Grid
  /**
   * Takes the steps that have to read cells before they know where to go. The other keys act at
   * once.
   */
  readonly turns: Turns
  /** The column in which a row of Tabs began, and where the last one has led to: from there Enter goes back to it. */
  #tabs: { start: number; to: Selection } | undefined

  constructor(editor: SheetsEditor, grid: Grid, turns: Turns) {
    this.#editor = editor
    this.#grid = grid
    this.turns = turns
  }

  /**
   * Put together anew at each use, because the sheet shown, its lines and its merged cells can
   * change between two keys.
   */
  get ground(): Ground {
    const { sheet, book } = this.#editor
    return { ...this.#grid.linesOf(sheet), merged: book.feature(sheet, 'merges') }
  }

  /** True when the key meant something here. */
  press(event: KeyboardEvent): boolean {
    const { key, shiftKey, altKey } = event
    const isControl = event.ctrlKey || event.metaKey
    if (altKey) return false
    // Arrows come first because they depend on the sheet's direction. With Ctrl the data has to be
    // read, so that step takes its turn.
    const direction = this.#arrow(key)
    if (direction) {
      if (isControl) this.turns.take(() => this.#toEdge(direction, shiftKey))
      else this.#go(from => neighbour(from, direction, this.ground), shiftKey)
      return true
    }
    // An entry that is undefined means that the key has no meaning with these modifiers: `press`
    // then gives false and the event is left to others.
    const keys: Record<string, (() => void) | undefined> = {
      Home: () =>
        this.#go(from => ({ row: isControl ? this.#frozen.row : from.row, column: isControl ? this.#frozen.column : 0 }), shiftKey),
      End: isControl ? () => this.#go(() => this.#lastUsed(), shiftKey) : undefined,
      PageDown: isControl ? undefined : () => this.#turnPage(1, shiftKey),
      PageUp: isControl ? undefined : () => this.#turnPage(-1, shiftKey),
      Enter: isControl ? undefined : () => this.#editor.select(this.afterEnter(this.#editor.snapshot.selection, shiftKey)),
      Tab: isControl ? undefined : () => this.#editor.select(this.afterTab(this.#editor.snapshot.selection, shiftKey)),
      ' ': isControl || shiftKey ? () => this.#selectLines(isControl, shiftKey) : undefined,
      a: isControl && !shiftKey ? () => this.turns.take(() => this.#selectBlock()) : undefined,
    }
    // Asks for own keys, so that a name every object inherits is not taken for a command.
    const answer = Object.hasOwn(keys, key) ? keys[key] : undefined
    answer?.()
    return answer !== undefined
  }

  /** Where an entry leads that ends with Enter. */
  afterEnter(selection: Selection, isBackward: boolean): Selection {
    // Compared as objects, not by their cells: once anything else has been selected, the row of
    // Tabs is over. Tab from B2 to C2 and D2, then Enter, leads to B3 instead of D3.
    const start = this.#tabs?.to === selection ? this.#tabs.start : undefined
    this.#tabs = undefined
    const next = walk(selection, isBackward ? 'up' : 'down', this.ground)
    // Within a larger selection Enter walks from cell to cell, so it must not jump back and drop
    // the selection.
    const isAlone = next.ranges.length === 1 && lastRange(next).startRow === next.active.row
    return start === undefined || isBackward || !isAlone ? next : selectOnly({ row: next.active.row, column: start }, this.ground)
  }

  /**
   * The first Tab notes the column it starts from and the following ones keep it, backward ones
   * too. The returned object itself has to become the selection, or the next key will not
   * recognise it.
   */
  afterTab(selection: Selection, isBackward: boolean): Selection {
    const start = this.#tabs?.to === selection ? this.#tabs.start : selection.active.column
    const to = walk(selection, isBackward ? 'left' : 'right', this.ground)
    this.#tabs = { start, to }
    return to
  }

  /** The arrows end an entry that was begun by typing. */
  afterArrow(selection: Selection, key: string): Selection | undefined {
    const direction = this.#arrow(key)
    return direction && selectOnly(neighbour(selection.active, direction, this.ground), this.ground)
  }

  /**
   * Undefined for a key that is no arrow.
   */
  arrowFrom(place: Place, key: string): Place | undefined {
    const direction = this.#arrow(key)
    return direction && neighbour(place, direction, this.ground)
  }

  /** Where data begins or ends in that direction. Of a selection that is extended only the free corner goes there. */
  edgeFrom(selection: Selection, key: string, isExtending: boolean): Promise<Place> {
    // The key has to be an arrow: for another one there is no direction and the search has nothing
    // to go by.
    return this.#edgeFrom(selection, this.#arrow(key)!, isExtending)
  }

  async #edgeFrom(selection: Selection, direction: Direction, isExtending: boolean): Promise<Place> {
    const { book, sheet } = this.#editor
    const { active } = selection
    const from = isExtending ? freeCorner(selection, this.ground) : active
    const axis = direction === 'up' || direction === 'down' ? 'row' : 'column'
    // On the way the active cell's row or column counts, not that of the corner.
    const edge = await dataEdge({ ...active, [axis]: from[axis] }, direction, this.ground, book.usedArea(sheet), filledCells(book, sheet))
    // Just one coordinate comes from the search. With B2 active and the free corner at D5, going
    // down searches column B from row 5. If data ends in row 9 the corner goes to D9.
    return { ...from, [axis]: edge[axis] }
  }

  async #toEdge(direction: Direction, isExtending: boolean): Promise<void> {
    const { selection } = this.#editor.snapshot
    const corner = await this.#edgeFrom(selection, direction, isExtending)
    // Reading takes time. If something else has been selected meanwhile, the answer belongs to an
    // old selection and is dropped.
    if (this.#editor.snapshot.selection === selection) this.#go(() => corner, isExtending)
  }

  /**
   * Without extending, `to` starts from the active cell, otherwise from the free corner, and the
   * active cell stays.
   */
  #go(to: (from: Place) => Place, isExtending: boolean): void {
    const { selection } = this.#editor.snapshot
    if (!isExtending) return this.#editor.select(selectOnly(to(selection.active), this.ground))
    const corner = to(freeCorner(selection, this.ground))
    // The editor is told not to reveal anything, because the part to be seen is the corner that
    // moves, and the grid reveals that one itself.
    this.#editor.select(extendTo(selection, corner, this.ground), { isRevealed: false })
    this.#grid.reveal(corner)
  }

  /** The rows move by as much as the active cell, which so stays where it is on the screen. */
  #turnPage(step: 1 | -1, isExtending: boolean): void {
    const { zoom } = this.#editor.snapshot
    const { rows: lines } = this.ground
    const room = this.#grid.layout.options.height - this.#grid.layout.frozenY
    // A page is the room below the frozen rows less one row, so that a row of the old page stays
    // in sight, and at least 1. Line sizes are without zoom, the distance is with it: a room of
    // 600, rows of 20 and a zoom of 1.5 give 570.
    const distance = step * Math.max(1, room - lines.sizeOf(lines.nextShown(0)) * zoom)
    this.#grid.scrollBy(0, distance)
    // Divided by the zoom again to get back to line sizes: 570 becomes 380, which is 19 rows of
    // 20. Above the first row it stops at 0.
    this.#go(from => ({ ...from, row: lines.at(Math.max(0, lines.startOf(from.row) + distance / zoom)) }), isExtending)
  }

  #lastUsed(): Place {
    const { endRow, endColumn } = this.#editor.book.usedArea(this.#editor.sheet)
    return { row: endRow, column: endColumn }
  }

  /** The first cell that scrolls. */
  get #frozen(): Place {
    const { frozenRows, frozenColumns } = this.#editor.book.feature(this.#editor.sheet, 'view')
    return { row: frozenRows, column: frozenColumns }
  }

  get #isMirrored(): boolean {
    return this.#grid.layout.options.isMirrored
  }

  /**
   * In a mirrored sheet columns run from right to left, so the left arrow leads to the next
   * column. Up and down stay. All methods that take a key go through here.
   */
  #arrow(key: string): Direction | undefined {
    const direction = Object.hasOwn(ARROWS, key) ? ARROWS[key] : undefined
    if (!this.#isMirrored) return direction
    return direction === 'left' ? 'right' : direction === 'right' ? 'left' : direction
  }

  /**
   * Widens the last range and leaves the others and the active cell alone. Ctrl takes whole
   * columns, Shift whole rows, and both together the whole sheet.
   */
  #selectLines(areColumns: boolean, areRows: boolean): void {
    const { active, ranges } = this.#editor.snapshot.selection
    const range = lastRange({ active, ranges })
    const area = {
      ...range,
      ...(areColumns && { startRow: 0, endRow: LAST_ROW }),
      ...(areRows && { startColumn: 0, endColumn: LAST_COLUMN }),
    }
    this.#editor.select({ active, ranges: [...ranges.slice(0, -1), area] }, { isRevealed: false })
  }

  /** First the cells around the active one that belong together, or its table, then everything. */
  async #selectBlock(): Promise<void> {
    const { book, sheet, snapshot } = this.#editor
    const { active, ranges } = snapshot.selection
    const all = areaOf({ row: 0, column: 0 }, { row: LAST_ROW, column: LAST_COLUMN })
    // A table goes before the block of data: its area is known without reading cells, and
    // neighbouring data does not enlarge it.
    const table = book.feature(sheet, 'tables').find(({ range }) => contains(range, active))
    const block = table?.range ?? (await dataBlock(active, book.usedArea(sheet), filledCells(book, sheet)))
    // The block was worked out for the selection of that moment. If another has been made since,
    // it must not be overwritten.
    if (this.#editor.snapshot.selection !== snapshot.selection) return
    // When the block is already the whole selection, the same key goes on to the entire sheet. The
    // active cell stays, so the view need not move.
    const isBlockSelected = ranges.length === 1 && isSameArea(ranges[0]!, block)
    this.#editor.select({ active, ranges: [isBlockSelected ? all : block] }, { isRevealed: false })
  }
}
