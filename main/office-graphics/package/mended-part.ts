// What is mended in a part as it is read, and what of it is told.

import { mendedLetters, mendedTags } from '../xml'

/** Slides and sheets. The text of a document is looked through only once its first pages are shown. */
const CONTENT = /^(?:ppt\/slides|xl\/worksheets)\/[^/]+\.xml$/i

/** Larger sheets would open noticeably later for it. */
const MOST_LETTERS = 10_000_000

const [SLASH, EXCLAMATION, QUESTION, GREATER] = [47, 33, 63, 62]

export interface MendedPart {
  /** The same text where there was nothing to do. */
  xml: string
  /** Some of its tags were lost, and maybe more: whoever works with it is told. */
  lacksContent: boolean
}

export function mendedPart(path: string, stored: string, holdsContent = CONTENT.test(path)): MendedPart {
  const lettered = mendedLetters(stored)
  const isWhole = !holdsContent || lettered.length > MOST_LETTERS || hasAllEnds(lettered)
  const xml = isWhole ? lettered : mendedTags(lettered)
  return { xml, lacksContent: xml !== lettered }
}

/** Whether every element ends where it should, which takes a fifth of the time of a whole look. */
function hasAllEnds(xml: string): boolean {
  const names: number[] = []
  for (let at = xml.indexOf('<'); at >= 0; at = xml.indexOf('<', at + 1)) {
    const sign = xml.charCodeAt(at + 1)
    if (sign === SLASH) {
      let name = names.pop()
      if (name === undefined) return false
      for (let end = at + 2; xml.charCodeAt(end) !== GREATER; end++) if (xml.charCodeAt(end) !== xml.charCodeAt(name++)) return false
    } else if (sign === EXCLAMATION) return false
    else if (sign !== QUESTION) {
      const end = xml.indexOf('>', at)
      if (end < 0) return false
      if (xml.charCodeAt(end - 1) !== SLASH) names.push(at + 1)
      at = end
    }
  }
  return names.length === 0
}
