// Footnotes stand at the foot of the page with their marks, endnotes behind the text, or below the footnotes of its last page. What has no
// room there goes on on the next page, or on pages of its own behind the last.

import type { Node } from 'prosemirror-model'
import type { StoryKey } from '../../../main/docx'
import { drawnParagraph } from '../look/drawn-text'
import type { DocumentLook } from '../look/document-look'
import { storyKind } from '../model/stories'
import { measured } from './measured'
import { linesOf } from './numbers/line-numbers'
import { notesBetween, numberCss, numberedNote, numberedNotes, type NumberedNote } from './numbers/note-numbers'
import { type FittedNotes, type NotesRest, type PagePlace, type PageStart, placeOfStart } from './page-places'
import { MOST_HANGING_PX } from './sheet'
import type { Stories } from './stories'

/** The notes of one page. */
export interface PageNotes {
  notes: readonly NumberedNote[]
  /** How much of the first stands on earlier pages. */
  skipPx: number
}

/** Endnotes alone follow the text at once, as its last part. */
export function areEndnotes({ notes }: PageNotes): boolean {
  return notes.length > 0 && notes.every(isEndnote)
}

function isEndnote({ key }: NumberedNote): boolean {
  return storyKind(key) === 'endnote'
}

/** Notes of which only so many are measured, when they alone are higher than any paper. */
const MANY_NOTES = 300
const HIGHEST_PX = 2500

interface Measured {
  content: readonly (Node | undefined)[]
  height: number
}

export class Notes {
  readonly #stories: Stories
  readonly #look: DocumentLook
  readonly #probe: HTMLElement
  readonly #heights = new Map<string, Measured>()

  constructor(stories: Stories, look: DocumentLook, probe: HTMLElement) {
    this.#stories = stories
    this.#look = look
    this.#probe = probe
  }

  /** What the notes of a page want. */
  height(doc: Node, from: PageStart, to: PageStart, widthPx: number, carried?: NotesRest): number {
    return numberedNotes(doc).length === 0 ? 0 : this.heightOf(this.between(doc, from, to, carried), widthPx)
  }

  between(doc: Node, from: PageStart, to: PageStart, carried?: NotesRest): PageNotes {
    const end = to.block >= doc.childCount ? { at: doc.content.size } : placeOfStart(doc, to)
    return this.of(doc, placeOfStart(doc, from), end, carried)
  }

  /** More than any page has, when there are a great many. */
  heightOf(page: PageNotes, widthPx: number): number {
    const { notes, skipPx } = page
    if (notes.length === 0) return 0
    const first = this.#firstOf(page, widthPx)
    if (first !== page) return this.heightOf(first, widthPx)
    const key = `${widthPx}:${skipPx}:${notes.map(({ key: note, number }) => `${note}.${number}`).join()}`
    const content = notes.map(note => this.#stories.node(note.key))
    const known = this.#heights.get(key)
    if (known?.content.every((node, index) => node === content[index])) return known.height
    const element = this.element(page)!
    const { height } = measured(this.#probe, widthPx, element, () => element.getBoundingClientRect())
    this.#heights.set(key, { content, height })
    return height
  }

  /** Whether some lines of what `more` has beyond `page` have room. */
  canBegin(page: PageNotes, more: PageNotes, widthPx: number, mostPx: number): boolean {
    const { heightPx, rest } = this.fit(more, widthPx, mostPx)
    const whole = more.notes.length - (rest?.keys.length ?? 0)
    const isBegun = whole > page.notes.length || (whole === page.notes.length && rest !== undefined && rest.skipPx > 0)
    return isBegun && heightPx <= mostPx
  }

  /** Below text that reaches down to `usedPx`; what the spacing of its last line adds needs no room. */
  fitBelow(page: PageNotes, widthPx: number, heightPx: number, usedPx: number): FittedNotes {
    const height = this.heightOf(page, widthPx)
    const mostPx = Math.max(0, heightPx - usedPx)
    return this.fit(page, widthPx, height <= mostPx + MOST_HANGING_PX + 1 ? height : mostPx)
  }

  /** As much as has room, cut between two lines. */
  fit(page: PageNotes, widthPx: number, mostPx: number): FittedNotes {
    const height = this.heightOf(page, widthPx)
    if (height <= mostPx) return { heightPx: height }
    const element = this.element(this.#firstOf(page, widthPx))!
    return measured(this.#probe, widthPx, element, () => fitting(page, element, height, mostPx))
  }

  /** Those that go on from the page before, and those whose marks stand between two places; at the document's end also the endnotes. */
  of(doc: Node, from: Pick<PagePlace, 'at'>, to: Pick<PagePlace, 'at'>, carried?: NotesRest): PageNotes {
    const isEnd = from.at < doc.content.size && to.at >= doc.content.size
    const wanted = [
      ...(carried?.keys ?? []).flatMap(key => numberedNote(doc, key) ?? []),
      ...notesBetween(doc, from.at, to.at).filter(note => !isEndnote(note)),
      ...(isEnd ? numberedNotes(doc).filter(isEndnote) : []),
    ].filter(({ key }) => this.#stories.node(key) !== undefined)
    // In some files thousands of marks name one note.
    const keys = new Set<StoryKey>()
    return { skipPx: carried?.skipPx ?? 0, notes: wanted.filter(({ key }) => !keys.has(key) && keys.add(key)) }
  }

  element({ notes, skipPx }: PageNotes): HTMLElement | undefined {
    if (notes.length === 0) return undefined
    const element = document.createElement('div')
    element.className = 'notes'
    element.toggleAttribute('data-goes-on', skipPx > 0)
    element.append(drawnParagraph({ runs: [], spaceBefore: 0, spaceAfter: 0, lineRule: 'auto', lineSpacing: 1 }, this.#look))
    for (const [index, { key, number, hasOwnMark }] of notes.entries()) {
      const note = this.#stories.element(key)
      if (index > 0) note.style.marginTop = `${this.#stories.spaceBehind(notes[index - 1]!.key, key)}pt`
      // A note may begin with a table.
      const first = note.querySelector<HTMLElement>(':scope > p') ?? note
      if (!hasOwnMark) {
        first.dataset.note = number
        first.style.cssText += numberCss(number)
      }
      element.append(note)
    }
    if (skipPx > 0) {
      const begun = element.children[1] as HTMLElement
      const rest = document.createElement('div')
      rest.className = 'note-rest'
      begun.replaceWith(rest)
      begun.style.marginTop = `${-skipPx}px`
      rest.append(begun)
    }
    return element
  }

  #firstOf(page: PageNotes, widthPx: number): PageNotes {
    if (page.notes.length <= MANY_NOTES) return page
    const first = { ...page, notes: page.notes.slice(0, MANY_NOTES) }
    return this.heightOf(first, widthPx) > HIGHEST_PX ? first : page
  }
}

/** What has room of notes that are laid out and higher than `mostPx`, and what is left of them. */
function fitting(page: PageNotes, element: HTMLElement, height: number, mostPx: number): FittedNotes {
  const { top } = element.getBoundingClientRect()
  const copies = [...element.querySelectorAll('.story-copy')]
  const ends = [...element.querySelectorAll<HTMLElement>('.story-copy p')]
    .flatMap(endsOfLines)
    .flatMap(bottom => (bottom > top ? [bottom - top] : []))
  const whole = ends.filter(end => end <= mostPx)
  const separator = element.firstElementChild!.getBoundingClientRect().bottom - top
  // One line at least, however little room there is.
  const cut = Math.max(...whole, Math.min(...ends.filter(end => end > separator + 1)))
  const at = copies.findIndex(copy => copy.getBoundingClientRect().bottom - top > cut + 0.5)
  if (at < 0) return { heightPx: height }
  const skipPx = Math.max(0, cut - (copies[at]!.getBoundingClientRect().top - top))
  return { heightPx: cut, rest: { keys: page.notes.slice(at).map(({ key }) => key), skipPx, leftPx: height - cut } }
}

/** Where a page may end in a note. */
function endsOfLines(paragraph: HTMLElement): number[] {
  const { bottom: last } = paragraph.getBoundingClientRect()
  const { breakInside, lineHeight } = getComputedStyle(paragraph)
  if (breakInside === 'avoid') return [last]
  const lines = linesOf([paragraph]).slice(0, -1)
  // Letters are higher or less high than their line.
  return [...lines.map(({ top, bottom }) => (top + bottom + Number.parseFloat(lineHeight)) / 2), last]
}
