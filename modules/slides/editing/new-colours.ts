// The colours of new shapes and lines: those of the slide's theme, so that they look as if they had always been there.

import { hexRgb, rgbHex, tintRgb } from '../../../main/office-graphics/colors'
import type { DeckEditor } from '../deck/deck-editor'
import { themeColoursHere } from '../deck/deck-view'

/** For a deck without a theme. */
const INK = '#17212C'
const PAPER = '#D9E2EF'
/** The rest is white, so that dark text can be read on it. */
const ACCENT_SHARE = 0.18

export function newColours({ snapshot }: Pick<DeckEditor, 'snapshot'>): { text: string; fill: string } {
  const [, dark, , , accent] = themeColoursHere(snapshot)
  const rgb = hexRgb(accent?.slice(1))
  return { text: dark ?? INK, fill: rgb ? `#${rgbHex(tintRgb(rgb, ACCENT_SHARE))}` : PAPER }
}
