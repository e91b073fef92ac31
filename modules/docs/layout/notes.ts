// Footnotes stand below the text of the page with their marks, endnotes below the last page's.

import type { Node } from 'prosemirror-model'
import { drawnParagraph } from '../look/drawn-text'
import type { DocumentLook } from '../look/paragraph-look'
import { numberedNotes, type NumberedNote } from './note-numbers'
import { type PagePlace, type PageStart, placeOfStart } from './page-places'
import type { Stories } from './stories'

export class Notes {
  readonly #stories: Stories
  readonly #look: DocumentLook
  readonly #probe: HTMLElement
  readonly #heights = new Map<string, { content: readonly (Node | undefined)[]; height: number }>()

  constructor(stories: Stories, look: DocumentLook, probe: HTMLElement) {
    this.#stories = stories
    this.#look = look
    this.#probe = probe
  }

  height(doc: Node, from: PageStart, to: PageStart, widthPx: number): number {
    if (numberedNotes(doc).length === 0) return 0
    const end = to.block >= doc.childCount ? { at: doc.content.size } : placeOfStart(doc, to)
    const notes = this.between(doc, placeOfStart(doc, from), end)
    if (notes.length === 0) return 0
    const key = `${widthPx}:${notes.map(({ key: note, number }) => `${note}.${number}`).join()}`
    const content = notes.map(note => this.#stories.node(note.key))
    const known = this.#heights.get(key)
    if (known?.content.every((node, index) => node === content[index])) return known.height
    const element = this.element(notes)!
    this.#probe.style.cssText = `width:${widthPx}px`
    this.#probe.replaceChildren(element)
    const { height } = element.getBoundingClientRect()
    this.#heights.set(key, { content, height })
    return height
  }

  /** The notes whose marks stand between two places; at the document's end also the endnotes. */
  between(doc: Node, from: Pick<PagePlace, 'at'>, to: Pick<PagePlace, 'at'>): NumberedNote[] {
    const notes = numberedNotes(doc).filter(({ key }) => this.#stories.node(key) !== undefined)
    const isEndnote = ({ key }: NumberedNote): boolean => key.startsWith('endnote')
    return [
      ...notes.filter(note => !isEndnote(note) && note.at >= from.at && note.at < to.at),
      ...(to.at >= doc.content.size ? notes.filter(isEndnote) : []),
    ]
  }

  element(notes: readonly NumberedNote[]): HTMLElement | undefined {
    if (notes.length === 0) return undefined
    const element = document.createElement('div')
    element.className = 'notes'
    element.append(drawnParagraph({ runs: [], spaceBefore: 0, spaceAfter: 0, lineRule: 'auto', lineSpacing: 1 }, this.#look))
    for (const { key, number } of notes) {
      const note = this.#stories.element(key)
      // A note may begin with a table.
      const first = note.querySelector<HTMLElement>(':scope > p') ?? note
      first.dataset.note = number
      element.append(note)
    }
    return element
  }
}
