// The numbers and bullets of all lists. They follow from the whole document, so they are computed once for each state of its lists.

import type { Node } from 'prosemirror-model'
import type { ListReference } from '../../../../main/docx'
import { computeListMarkers } from '../../../../main/office-graphics/lists'
import type { ShownDocument } from '../../records/messages'

/** For each block of the document the markers of its list paragraphs, those inside tables included. */
export type BlockMarkers = readonly (readonly string[])[]

export class ListNumbers {
  readonly #numbering: ShownDocument['numbering']
  #items: (readonly ListReference[])[] = []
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
    const items = doc.children.map(listsIn)
    if (items.length === this.#items.length && items.every((list, index) => list === this.#items[index])) return this.#markers
    this.#items = items
    const markers = computeListMarkers(items.flat(), this.#numbering)
    let at = 0
    return (this.#markers = items.map(list =>
      list.length === 0 ? [] : markers.slice(at, (at += list.length)).map(marker => marker ?? ''),
    ))
  }
}

const NONE: readonly ListReference[] = []
const known = new WeakMap<object, readonly ListReference[]>()

/** What the paragraphs in a block say of their lists. The same object as long as none says something else. */
export function listsIn(block: Node): readonly ListReference[] {
  // Typing makes a new paragraph each time; what its list says is one object all along.
  const key = block.isTextblock ? (block.attrs.list as ListReference | null) : block
  if (!key) return NONE
  const old = known.get(key)
  if (old) return old
  const lists: ListReference[] = block.attrs.list ? [block.attrs.list] : []
  block.descendants(node => {
    if (node.attrs.list) lists.push(node.attrs.list)
    return !node.isTextblock
  })
  const found = lists.length > 0 ? lists : NONE
  known.set(key, found)
  return found
}
