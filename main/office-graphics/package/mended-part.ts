// What is mended in a part as it is read, and what of it is told.

import { mendedLetters, mendedTags } from '../xml'

/** Slides and sheets. The text of a document is looked through once its first pages are shown. */
const CONTENT = /^(?:ppt\/slides|xl\/worksheets)\/[^/]+\.xml$/i

/** Larger sheets would open noticeably later for it. */
const MOST_LETTERS = 10_000_000

export interface MendedPart {
  /** The same text where there was nothing to do. */
  xml: string
  /** Some of its tags were lost, and maybe more: whoever works with it is told. */
  lacksContent: boolean
}

export function mendedPart(path: string, stored: string): MendedPart {
  const lettered = mendedLetters(stored)
  const xml = CONTENT.test(path) && lettered.length <= MOST_LETTERS ? mendedTags(lettered) : lettered
  return { xml, lacksContent: xml !== lettered }
}
