// The language of the frame document, which comes with everything that the main process wants to be shown.

import type { RuntimeTexts } from '../texts'

let texts: RuntimeTexts

export function setLanguage(given: RuntimeTexts): void {
  texts = given
  document.documentElement.lang = given.language
  document.documentElement.dir = given.direction
}

export function ownTexts(): RuntimeTexts {
  return texts
}

export function isRightToLeft(): boolean {
  return texts.direction === 'rtl'
}
