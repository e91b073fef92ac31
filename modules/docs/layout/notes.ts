// Footnotes stand below the text of the page with their marks, endnotes below the last page's.

import type { Node } from 'prosemirror-model'
import type { StoryKey } from '../../../main/docx'
import type { ShownDocument } from '../engine/messages'
import { drawnParagraph } from '../look/drawn-text'
import type { DocumentLook } from '../look/paragraph-look'
import type { PieceFields } from '../model/runs'
import type { Stories } from './stories'
import { type PagePlace, type PageStart, placeOfStart } from './page-places'

interface Note {
  key: StoryKey
  number: string
}

export class Notes {
  readonly #stories: Stories
  readonly #look: DocumentLook
  readonly #probe: HTMLElement
  readonly #heights = new Map<string, number>()
  readonly #hasNotes: boolean

  constructor(shown: ShownDocument, stories: Stories, look: DocumentLook, probe: HTMLElement) {
    this.#stories = stories
    this.#look = look
    this.#probe = probe
    this.#hasNotes = shown.footnotes.length + shown.endnotes.length > 0
  }

  height(doc: Node, from: PageStart, to: PageStart, widthPx: number): number {
    if (!this.#hasNotes) return 0
    const end = to.block >= doc.childCount ? { at: doc.content.size } : placeOfStart(doc, to)
    const notes = this.between(doc, placeOfStart(doc, from), end)
    if (notes.length === 0) return 0
    const key = `${widthPx}:${notes.map(({ key: note, number }) => `${note}.${number}`).join()}`
    const known = this.#heights.get(key)
    if (known !== undefined) return known
    const element = this.element(notes)!
    this.#probe.style.cssText = `width:${widthPx}px`
    this.#probe.replaceChildren(element)
    const { height } = element.getBoundingClientRect()
    this.#heights.set(key, height)
    return height
  }

  /** The notes whose marks stand between two places; at the document's end also the endnotes. */
  between(doc: Node, from: Pick<PagePlace, 'at'>, to: Pick<PagePlace, 'at'>): Note[] {
    if (!this.#hasNotes) return []
    const notes: Note[] = []
    const add = ({ attrs }: Node, kind: 'footnote' | 'endnote'): void => {
      // Also beside a text box, where the page only shows the text.
      for (const { noteRef, text } of [attrs.fields ?? {}, ...(attrs.block?.strayRuns ?? [])] as PieceFields[]) {
        if (noteRef?.kind !== kind) continue
        const key: StoryKey = `${kind}:${noteRef.id}`
        if (this.#stories.has(key)) notes.push({ key, number: text })
      }
    }
    doc.nodesBetween(from.at, Math.min(to.at, doc.content.size), (node, at) => {
      if (at >= from.at && at < to.at) add(node, 'footnote')
    })
    if (to.at >= doc.content.size) doc.descendants(node => add(node, 'endnote'))
    return notes
  }

  element(notes: readonly Note[]): HTMLElement | undefined {
    if (notes.length === 0) return undefined
    const element = document.createElement('div')
    element.className = 'notes'
    element.append(drawnParagraph({ runs: [], spaceBefore: 0, spaceAfter: 0, lineRule: 'auto', lineSpacing: 1 }, this.#look))
    for (const { key, number } of notes) {
      const blocks = this.#stories.elements(key)
      const mark = document.createElement('span')
      mark.className = 'note-mark'
      mark.textContent = number
      const first = blocks.find(block => block.matches('p'))
      if (first) first.prepend(mark)
      else element.append(mark)
      element.append(...blocks)
    }
    return element
  }
}
