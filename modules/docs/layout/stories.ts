// Headers, footers and notes, drawn as the body's text is.

import type { Node } from 'prosemirror-model'
import type { ShownDocument } from '../records/messages'
import type { DocumentLook } from '../look/document-look'
import { storyOf, type PartKey } from '../model/stories'
import { BlockDom } from './block-dom'
import { ListNumbers } from './numbers/list-numbers'

export class Stories {
  readonly #numbering: ShownDocument['numbering']
  readonly #look: DocumentLook
  readonly #doc: () => Node
  readonly #blocks = new Map<PartKey, BlockDom>()

  /** `doc` gives the document as it is now. */
  constructor({ numbering }: ShownDocument, look: DocumentLook, doc: () => Node) {
    this.#numbering = numbering
    this.#look = look
    this.#doc = doc
  }

  /** Another node when the story has changed. */
  node(key: PartKey): Node | undefined {
    return storyOf(this.#doc(), key)?.node
  }

  /** The definitions of lists have changed. */
  renew(): void {
    this.#blocks.clear()
  }

  /** Lists of a header or a note have nothing to do with those of the body. */
  blocks(key: PartKey): BlockDom {
    const known = this.#blocks.get(key) ?? new BlockDom(this.#look, new ListNumbers(this.#numbering))
    this.#blocks.set(key, known)
    return known
  }

  /** What stands in the place of the story while nobody edits it there. */
  element(key: PartKey): HTMLElement {
    const element = document.createElement('div')
    element.className = 'story-copy'
    element.dataset.story = key
    const node = this.node(key)
    if (node) element.append(...node.children.map((_, index) => this.blocks(key).element(node, index)))
    return element
  }

  /** What stands between two notes beyond the space above the second, in points. */
  spaceBehind(above: PartKey, key: PartKey): number {
    const [before, node] = [this.node(above), this.node(key)]
    return before && node ? this.blocks(key).spaceBehind(before, node) : 0
  }

  /** Below the last paragraph, in points. */
  spaceBelow(key: PartKey): number {
    const node = this.node(key)
    return node ? this.blocks(key).spaceBelow(node) : 0
  }
}
