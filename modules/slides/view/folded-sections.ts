// Sections of which the list shows only the names.

import { useState } from 'react'
import { useStore } from '../../editor'
import type { DeckEditor } from '../deck/deck-editor'

export interface ListedSlides {
  /** The slides, without those of folded sections. */
  slides: readonly string[]
  /** Their numbers in the deck. */
  numbers: ReadonlyMap<string, number>
  /** Sections by the slide before which their names stand. Those at the end stand before none. */
  sections: ReadonlyMap<string | undefined, readonly string[]>
  folded: ReadonlySet<string>
  fold: (sectionId: string, isFolded: boolean) => void
}

/** A section opens when one of its slides is shown. */
export function useListedSlides({ store }: DeckEditor): ListedSlides {
  const all = useStore(store, ({ deck }) => deck.slides.map(({ id }) => id))
  const sections = useStore(store, ({ deck }) => deck.sections.map(({ id }) => id))
  const sectionOf = useStore(store, ({ deck }) =>
    deck.slides.map(slide => deck.sections.find(({ slideIds }) => slideIds.includes(slide.id))?.id),
  )
  const slideId = useStore(store, snapshot => snapshot.slideId)
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const [shown, setShown] = useState(slideId)
  const fold = (id: string, isFolded: boolean): void =>
    setFolded(old => new Set(isFolded ? [...old, id] : [...old].filter(other => other !== id)))
  if (shown !== slideId) {
    setShown(slideId)
    const section = sectionOf[all.indexOf(slideId ?? '')]
    if (section !== undefined && folded.has(section)) fold(section, false)
  }
  const slides = all.filter((_, index) => !folded.has(sectionOf[index] ?? ''))
  const places = new Map<string | undefined, string[]>()
  let next: string | undefined
  for (const id of sections.toReversed()) {
    next = slides.find(slide => sectionOf[all.indexOf(slide)] === id) ?? next
    places.set(next, [id, ...(places.get(next) ?? [])])
  }
  return { slides, numbers: new Map(all.map((id, index) => [id, index + 1])), sections: places, folded, fold }
}
