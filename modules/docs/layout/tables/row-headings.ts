// The rows that a table repeats above a row that goes on from an earlier page. In the editor that row is one piece, so they are drawn on
// the paper behind it, and its text begins below them.

import type { Node } from 'prosemirror-model'
import type { BlockDom } from '../block-dom'
import { measured } from '../measured'
import { isInCells, type PagePlace } from '../page-places'
import { headerRows } from './table-rows'

export interface RowHeading {
  element: HTMLElement
  heightPx: number
}

interface Known extends RowHeading {
  rows: readonly Node[]
  attrs: Node['attrs']
  widthPx: number
}

export class RowHeadings {
  readonly #blocks: BlockDom
  readonly #probe: HTMLElement
  /** By the first of the rows. */
  readonly #known = new WeakMap<Node, Known>()

  constructor(blocks: BlockDom, probe: HTMLElement) {
    this.#blocks = blocks
    this.#probe = probe
  }

  /** The same record as long as nothing has changed. */
  above(doc: Node, start: PagePlace, widthPx: number): RowHeading | undefined {
    if (!isInCells(doc, start)) return undefined
    const place = doc.resolve(start.at)
    const table = place.node(1)
    const rows = table.children.slice(0, Math.min(place.index(1), headerRows(table)))
    if (!rows[0]) return undefined
    const old = this.#known.get(rows[0])
    const isSame = old?.attrs === table.attrs && old.widthPx === widthPx && old.rows.length === rows.length
    if (isSame && rows.every((row, index) => row === old.rows[index])) return old
    const element = document.createElement('div')
    element.className = 'table-edge'
    const drawn = this.#blocks.element(doc, place.index(0), 0, rows.length)
    drawn.style.marginTop = '0'
    element.append(drawn)
    element.style.width = `${widthPx}px`
    const heightPx = measured(this.#probe, widthPx, element, () => drawn.getBoundingClientRect().height)
    const heading = { element, heightPx, rows, attrs: table.attrs, widthPx }
    this.#known.set(rows[0], heading)
    return heading
  }
}
