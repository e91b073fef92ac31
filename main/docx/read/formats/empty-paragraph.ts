// Size and font that an empty paragraph takes up: those of its mark, else of the last run that sets any.

import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import { filled, positive, valOf } from './property-values'

export function emptyParaSizeHalfPoints(paragraph: XNode, pPr: XNode | undefined): number | undefined {
  return positive(integerOf(ofMarkOrLastRun(paragraph, pPr, rPr => filled(valOf(rPr, 'w:sz')))))
}

/** Fonts of the theme are not looked up. */
export function emptyParaMarkFont(paragraph: XNode, pPr: XNode | undefined): string | undefined {
  return ofMarkOrLastRun(paragraph, pPr, rPr => {
    const fonts = attrsOf(findChild(rPr, 'w:rFonts') ?? {})
    return filled(fonts['w:ascii'] || fonts['w:hAnsi'] || fonts['w:eastAsia'])
  })
}

function ofMarkOrLastRun(paragraph: XNode, pPr: XNode | undefined, read: (rPr: XNode) => string | undefined): string | undefined {
  const ofMark = read(findChild(pPr ?? {}, 'w:rPr') ?? {})
  if (ofMark !== undefined) return ofMark
  const ofRuns = findChildren(paragraph, 'w:r').flatMap(run => read(findChild(run, 'w:rPr') ?? {}) ?? [])
  return ofRuns.at(-1)
}
