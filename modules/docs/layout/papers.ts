// The papers of the pages in sight. Each is drawn anew only when something on it has changed.

import type { EditorView } from 'prosemirror-view'
import { bodyOf, type PartKey } from '../model/stories'
import { pageCounts } from './next-frame'
import type { PageFrames } from './page-frames'
import { isInCells, type PagePlace } from './page-places'
import { pagesOf } from './pages'
import type { PlacedFrame, PlacedPages } from './placed-pages'
import type { Sections } from './sections'
import type { Stories } from './stories'
import type { RowHeading } from './tables/row-headings'

interface Paper {
  element: HTMLElement
  /** What is drawn on it is the same as long as all of this is. */
  of: readonly unknown[]
}

export class Papers {
  readonly #view: EditorView
  readonly #holder: HTMLElement
  readonly #sections: Sections
  readonly #stories: Stories
  readonly #papers = new Map<number, Paper>()
  readonly #grounds = document.createElement('div')

  constructor(view: EditorView, holder: HTMLElement, sections: Sections, stories: Stories) {
    this.#view = view
    this.#holder = holder
    this.#sections = sections
    this.#stories = stories
  }

  drop(): void {
    this.#papers.clear()
    this.#holder.replaceChildren()
  }

  /** What stands behind paragraphs (see grounds.ts). */
  setGrounds(grounds: readonly HTMLElement[]): void {
    this.#grounds.replaceChildren(...grounds)
  }

  /** What the paper shows of a header, a footer or a note. */
  copyOf(page: number, key: PartKey): HTMLElement | undefined {
    return this.#papers.get(page)?.element.querySelector<HTMLElement>(`[data-story="${key}"]`) ?? undefined
  }

  notesOn(page: number): HTMLElement[] {
    return [...(this.#papers.get(page)?.element.querySelectorAll<HTMLElement>('.notes [data-story]') ?? [])]
  }

  show(pages: PlacedPages, frames: PageFrames, isShown: (page: number) => boolean, zoom: number): void {
    for (const [page, { element }] of this.#papers) {
      if (isShown(page) && page < pages.frames.length) continue
      element.remove()
      this.#papers.delete(page)
    }
    for (const [page, frame] of pages.frames.entries()) {
      if (!isShown(page)) continue
      const { element } = this.#paperOf(page, pages, frames, zoom)
      element.style.top = `${frame.top}px`
      element.style.left = `${(this.#sections.maxWidth - frame.part.box.width) / 2}px`
    }
    // Behind the text, and before all papers.
    if (this.#holder.lastChild !== this.#grounds) this.#holder.append(this.#grounds)
  }

  #paperOf(page: number, pages: PlacedPages, frames: PageFrames, zoom: number): Paper {
    const doc = bodyOf(this.#view.state.doc)
    const { starts } = pagesOf(this.#view.state)
    const frame = pages.frames[page]!
    const end: PagePlace = { at: doc.content.size, isForced: true }
    const [start, next] = [starts[page] ?? end, starts[page + 1] ?? end]
    const foot = pages.footOf(page)
    const heading = pages.headingOf(page)
    const counts = pageCounts(pages.frames, frame)
    const of = [
      counts.all,
      frame.isAfterBlank,
      frame.number,
      frame.part.index,
      ...Object.values(frame.part.box),
      ...[start, next].map(place => (isInCells(doc, place) ? doc.resolve(place.at).index(0) : '')),
      foot.skipPx,
      foot.heightPx,
      foot.topPx,
      foot.belowPx,
      ...foot.notes.flatMap(note => [note.number, this.#stories.node(note.key)]),
      ...frames.headers(frame).flatMap(key => [key, key && this.#stories.node(key)]),
      ...frames.runningHeads(doc, frame, counts, start.at, next.at),
      heading,
    ]
    const old = this.#papers.get(page)
    if (old?.of.length === of.length && of.every((value, index) => value === old.of[index])) return old
    old?.element.remove()
    const paper = { element: frames.element(doc, frame, start, next, counts, foot), of }
    if (heading) paper.element.append(headingElement(heading, frame))
    this.#papers.set(page, paper)
    // In their order, also when one is made anew: the columns of a page lie on its paper.
    const [below] = [...this.#papers].filter(([other]) => other > page).toSorted(([one], [other]) => one - other)
    const after = below?.[1].element ?? this.#grounds
    this.#holder.insertBefore(paper.element, after.parentNode === this.#holder ? after : null)
    frames.finish(paper.element, zoom)
    return paper
  }
}

function headingElement({ element }: RowHeading, { part, top, textTop }: PlacedFrame): HTMLElement {
  const heading = element.cloneNode(true) as HTMLElement
  heading.style.left = `${part.box.left}px`
  heading.style.top = `${textTop - top}px`
  return heading
}
