// The numbers and bullets of all lists. They follow from the whole document, so they are computed once for each state of its lists.

import type { Node } from 'prosemirror-model'
import { computeListMarkers, type ListMarkerItem } from '../../../main/office-graphics/lists'
import type { ShownDocument } from '../engine/messages'

/** For each block of the document the markers of its list paragraphs, those inside tables included. */
export type BlockMarkers = readonly (readonly string[])[]

const NO_ITEMS: readonly ListMarkerItem[] = []

export class ListNumbers {
  readonly #numbering: ShownDocument['numbering']
  readonly #itemsOf = new WeakMap<Node, readonly ListMarkerItem[]>()
  #items: (readonly ListMarkerItem[])[] = []
  #markers: BlockMarkers = []
  #doc: Node | undefined

  constructor(numbering: ShownDocument['numbering']) {
    this.#numbering = numbering
  }

  /** Definitions have changed. */
  renew(): void {
    this.#doc = undefined
    this.#items = []
  }

  /** The same object as long as no list has changed. */
  of(doc: Node): BlockMarkers {
    if (doc === this.#doc) return this.#markers
    this.#doc = doc
    const items = doc.children.map(block => this.#read(block))
    if (items.length === this.#items.length && items.every((list, index) => list === this.#items[index])) return this.#markers
    this.#items = items
    const markers = computeListMarkers(items.flat(), this.#numbering)
    let at = 0
    return (this.#markers = items.map(list =>
      list.length === 0 ? [] : markers.slice(at, (at += list.length)).map(marker => marker ?? ''),
    ))
  }

  #read(block: Node): readonly ListMarkerItem[] {
    const { list } = block.attrs
    // Typing makes a new paragraph each time; what its list says is one object all along.
    const key = block.type.name === 'paragraph' ? list : block
    if (!key) return NO_ITEMS
    const known = this.#itemsOf.get(key)
    if (known) return known
    const items: ListMarkerItem[] = list ? [list] : []
    block.descendants(node => {
      if (node.attrs.list) items.push(node.attrs.list)
      return !node.isTextblock
    })
    this.#itemsOf.set(key, items.length > 0 ? items : NO_ITEMS)
    return items.length > 0 ? items : NO_ITEMS
  }
}
