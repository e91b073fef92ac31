// The active cell as an element of its own, to which the field over it points. Screen readers speak where the keys are, but not all of
// them a new label of what has had the keys before.

import type { Place } from '../model/steps'

const GRID_ID = 'heard-grid'

export class HeardCell {
  readonly #grid = document.createElement('div')
  #count = 0

  constructor(root: HTMLElement, label: string) {
    this.#grid.id = GRID_ID
    this.#grid.className = 'heard-grid'
    this.#grid.role = 'grid'
    this.#grid.ariaLabel = label
    root.append(this.#grid)
  }

  /** Each new text comes with a cell of another name, so that it is spoken. A calculation may tell the old one many times. */
  tell(text: string, { row, column }: Place): void {
    if (this.#grid.textContent === text) return
    const line = document.createElement('div')
    line.role = 'row'
    line.ariaRowIndex = String(row + 1)
    const cell = document.createElement('div')
    cell.id = `${GRID_ID}-${++this.#count}`
    cell.role = 'gridcell'
    cell.ariaColIndex = String(column + 1)
    cell.ariaSelected = 'true'
    cell.textContent = text
    line.append(cell)
    this.#grid.replaceChildren(line)
  }

  /** The attributes of the field, while nothing is typed in it. */
  get attributes(): Record<string, string> {
    return { 'aria-controls': GRID_ID, 'aria-activedescendant': `${GRID_ID}-${this.#count}` }
  }

  close(): void {
    this.#grid.remove()
  }
}
