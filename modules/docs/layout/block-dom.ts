// A block of the document with what its neighbours decide: the space above it, and the numbers of its lists. The editor gets this as
// decorations, the page layout and the printer as elements.

import { DOMSerializer, type Node } from 'prosemirror-model'
import { spaceBetween, type DocumentLook, type Neighbour } from '../look/paragraph-look'
import { paragraphAttrs } from '../model/schema'
import type { ListNumbers } from './list-numbers'
import { continueCells, listItemsLeft, type CellOffsets } from './split-rows'
import { mayBreak, tablePart } from './table-rows'

export class BlockDom {
  readonly #look: DocumentLook
  readonly #numbers: ListNumbers

  constructor(look: DocumentLook, numbers: ListNumbers) {
    this.#look = look
    this.#numbers = numbers
  }

  markers(doc: Node, index: number): readonly string[] {
    return this.#numbers.of(doc)[index] ?? []
  }

  /** The space above a block. Paragraphs in one box have it inside, with no line between them. */
  placeCss(doc: Node, index: number, isPageStart = false): string {
    const boxOf = (at: number): string | undefined =>
      at >= 0 && at < doc.childCount ? this.#neighbour(doc.child(at))?.look.box : undefined
    const box = boxOf(index)
    const space = isPageStart ? 0 : this.#spaceAbove(doc, index)
    const above =
      box && !isPageStart && boxOf(index - 1) === box ? `margin-top:0;border-top:0;padding-top:${space}pt` : `margin-top:${space}pt`
    return box && boxOf(index + 1) === box ? `${above};border-bottom:0;padding-bottom:0` : above
  }

  /** In points. */
  #spaceAbove(doc: Node, index: number): number {
    const above = index > 0 ? this.#neighbour(doc.child(index - 1)) : undefined
    const block = this.#neighbour(doc.child(index))
    return (block ? spaceBetween(above, block) : (above?.look.after ?? 0)) / 20
  }

  #neighbour(node: Node): Neighbour | undefined {
    if (node.type.name !== 'paragraph') return undefined
    const { styleId, list } = node.attrs
    return { look: this.#look.paragraph(paragraphAttrs(node)), styleId, isListItem: list !== null }
  }

  /**
   * Of a table only the rows from `from` up to `to`, below those that it repeats on every page. `cells` tell where the first of them goes
   * on when it began on an earlier page.
   */
  element(doc: Node, index: number, from = 0, to = Infinity, cells?: CellOffsets): HTMLElement {
    const block = doc.child(index)
    const isPart = block.type.name === 'table' && (from > 0 || to < block.childCount || cells !== undefined)
    const part = isPart ? tablePart(block, from, to, cells) : { table: block, repeated: 0 }
    const element = DOMSerializer.fromSchema(block.type.schema).serializeNode(part.table) as HTMLElement
    element.style.cssText += `;${this.placeCss(doc, index)}`
    if (element instanceof HTMLTableElement) {
      for (const [at, row] of [...element.rows].entries()) {
        if (at < part.repeated) row.dataset.repeated = ''
        else if (mayBreak(block, from + at - part.repeated)) row.style.breakInside = 'auto'
      }
    }
    this.#setMarkers(element, block, this.markers(doc, index), from, part.repeated, cells)
    if (cells && element instanceof HTMLTableElement) continueCells(element.rows[part.repeated]!, block.child(from), cells)
    for (const paragraph of element.matches('p') ? [element] : element.querySelectorAll('p')) {
      if (!paragraph.lastChild || paragraph.lastChild.nodeName === 'BR') paragraph.append(document.createElement('br'))
    }
    return element
  }

  #setMarkers(
    element: HTMLElement,
    block: Node,
    markers: readonly string[],
    from: number,
    repeated: number,
    cells: CellOffsets | undefined,
  ): void {
    if (markers.length === 0) return
    const itemsIn = (first: number, end: number): number =>
      block.children.slice(first, end).reduce((count, row) => count + listItemsIn(row), 0)
    const above = itemsIn(0, repeated)
    const rest = block.isTextblock ? markers : markers.toSpliced(above, itemsIn(repeated, from))
    const left = cells && listItemsLeft(block.child(from), cells)
    const shown = left ? rest.filter((_, item) => left[item - above] ?? true) : rest
    const items = element.matches('p') ? [element] : [...element.querySelectorAll<HTMLElement>('p[data-list]')]
    items.forEach((item, at) => (item.dataset.marker = shown[at]))
  }
}

function listItemsIn(row: Node): number {
  let count = 0
  row.descendants(node => {
    if (node.attrs.list) count++
    return !node.isTextblock
  })
  return count
}
