// What the page knows of the deck, and shows of it.

import type { DeckState, MasterPartEntry, ShownSlide } from '../../../main/hosts/slides/channels'

export interface DeckView {
  deck: DeckState
  /** While masters and layouts are edited, these stand in the place of the slides, with their paths as ids. */
  parts: readonly MasterPartEntry[] | undefined
  /** The slide that was shown before them. */
  slideBefore: string | undefined
  /** The slide on the canvas; missing in a deck without slides. */
  slideId: string | undefined
  /** Those that are selected in the list. */
  slideIds: readonly string[]
  /** As they were painted last. */
  drawings: ReadonlyMap<string, ShownSlide>
  /** Elements by the names that outlive edits. */
  selected: readonly string[]
  /** Why the last change was refused. Empty when the host has no words for users. */
  refusal: string | undefined
  /** Slides and elements that are on their way, and will be shown or selected when they are there. */
  coming: number
}

export function firstView(deck: DeckState): DeckView {
  const slideId = deck.slides[0]?.id
  return {
    deck,
    parts: undefined,
    slideBefore: undefined,
    slideId,
    slideIds: slideId === undefined ? [] : [slideId],
    drawings: new Map(),
    selected: [],
    refusal: undefined,
    coming: 0,
  }
}

/** The colours of the slide that is shown. */
export function themeColoursHere({ deck, slideId }: DeckView): readonly string[] {
  return deck.slides.find(({ id }) => id === slideId)?.themeColours ?? deck.themeColours
}

/** Layouts and masters change with the whole deck. */
export function versionOf({ slides }: DeckState, id: string): number | undefined {
  return id.endsWith('.xml') ? Math.max(0, ...slides.map(({ version }) => version)) : slides.find(slide => slide.id === id)?.version
}
