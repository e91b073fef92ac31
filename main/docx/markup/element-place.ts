// Where an element stands in a text, told by its tags.

import type { TagCursor } from './tag-cursor'

export interface ElementPlace {
  name: string
  start: number
  /** Just after the start tag. */
  openEnd: number
  /** Where the end tag begins; for an empty tag, and for an element that never ends, the same as `openEnd`. */
  closeStart: number
  end: number
}

/** Of the element whose start tag or empty tag the cursor has reached. */
export function placeOf({ name, start, end }: TagCursor): ElementPlace {
  return { name, start, openEnd: end, closeStart: end, end }
}

/** The cursor has reached the element's end tag. */
export function closePlace(place: ElementPlace, { start, end }: TagCursor): void {
  place.closeStart = start
  place.end = end
}
