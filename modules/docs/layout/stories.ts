// Headers, footers and notes, drawn as the body's text is.

import type { Node } from 'prosemirror-model'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../common'
import type { StoryKey } from '../../../main/docx'
import type { ShownDocument } from '../engine/messages'
import type { DocumentLook } from '../look/paragraph-look'
import { readDocument } from '../model/read-document'
import type { DocsSchema } from '../model/schema'
import { BlockDom } from './block-dom'
import { ListNumbers } from './list-numbers'

export interface PageNumbers {
  page: string
  pages: string
}

export class Stories {
  readonly #shown: ShownDocument
  readonly #schema: DocsSchema
  readonly #look: DocumentLook
  readonly #read = new Map<StoryKey, { doc: Node; blocks: BlockDom } | undefined>()

  constructor(shown: ShownDocument, schema: DocsSchema, look: DocumentLook) {
    this.#shown = shown
    this.#schema = schema
    this.#look = look
  }

  has(key: StoryKey): boolean {
    return this.#shown.stories.has(key)
  }

  elements(key: StoryKey, numbers?: PageNumbers): HTMLElement[] {
    const story = this.#read.get(key) ?? this.#open(key)
    if (!story) return []
    const elements = story.doc.children.map((_, index) => story.blocks.element(story.doc, index))
    if (numbers) for (const element of elements) setNumbers(element, numbers)
    return elements
  }

  /** Below the last paragraph, in points. */
  spaceBelow(key: StoryKey): number {
    const story = this.#read.get(key) ?? this.#open(key)
    return story?.blocks.spaceBelow(story.doc) ?? 0
  }

  #open(key: StoryKey): { doc: Node; blocks: BlockDom } | undefined {
    const blocks = this.#shown.stories.get(key)
    // Lists of a header or a note have nothing to do with those of the body.
    const story = blocks && {
      doc: readDocument({ blocks }, this.#schema).doc,
      blocks: new BlockDom(this.#look, new ListNumbers(this.#shown.numbering)),
    }
    this.#read.set(key, story)
    return story
  }
}

function setNumbers(element: HTMLElement, { page, pages }: PageNumbers): void {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (!text.data.includes(PAGE_MARK) && !text.data.includes(TOTAL_PAGES_MARK)) continue
    text.data = text.data.replaceAll(PAGE_MARK, page).replaceAll(TOTAL_PAGES_MARK, pages)
  }
}
