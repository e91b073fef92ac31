// A block of the document with what its neighbours decide: the space above it, and the numbers of its lists. The editor gets this as
// decorations, the page layout and the printer as elements.

import { DOMSerializer, type Node } from 'prosemirror-model'
import type { DocumentLook } from '../look/paragraph-look'
import { spaceBetween, type Neighbour } from '../look/paragraph-look'
import { paragraphAttrs } from '../model/schema'
import type { ListNumbers } from './list-numbers'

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

  /** In points. */
  spaceAbove(doc: Node, index: number): number {
    const above = index > 0 ? this.#neighbour(doc.child(index - 1)) : undefined
    const block = this.#neighbour(doc.child(index))
    return (block ? spaceBetween(above, block) : (above?.look.after ?? 0)) / 20
  }

  #neighbour(node: Node): Neighbour | undefined {
    if (node.type.name !== 'paragraph') return undefined
    const { styleId, list } = node.attrs
    return { look: this.#look.paragraph(paragraphAttrs(node)), styleId, isListItem: list !== null }
  }

  element(doc: Node, index: number): HTMLElement {
    const block = doc.child(index)
    const element = DOMSerializer.fromSchema(block.type.schema).serializeNode(block) as HTMLElement
    element.style.marginTop = `${this.spaceAbove(doc, index)}pt`
    const markers = this.markers(doc, index)
    if (markers.length > 0) {
      const items = element.matches('p') ? [element] : [...element.querySelectorAll<HTMLElement>('p[data-list]')]
      items.forEach((item, at) => (item.dataset.marker = markers[at]))
    }
    for (const paragraph of element.matches('p') ? [element] : element.querySelectorAll('p')) {
      if (!paragraph.lastChild || paragraph.lastChild.nodeName === 'BR') paragraph.append(document.createElement('br'))
    }
    return element
  }
}
