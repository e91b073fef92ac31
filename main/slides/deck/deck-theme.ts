// The theme that a deck shows first, of which its pages offer the colours.

import { ACCENT_SLOTS } from '../../office-graphics/colors'
import type { OpenedDeck, Theme } from '../../pptx/model'
import { parseTheme } from '../../pptx/reader'

const COLOURS = ['lt1', 'dk1', 'lt2', 'dk2', ...ACCENT_SLOTS] as const

/** That of the first slide. */
export function themeOf({ deck, archive }: OpenedDeck): Theme | undefined {
  const path = deck.slides[0] && archive.resolveSlideChain(deck.slides[0].path).themePath
  return path === undefined ? undefined : archive.derive(path, parseTheme)
}

export function themeColours(opened: OpenedDeck): string[] {
  const theme = themeOf(opened)
  return COLOURS.flatMap(slot => theme?.colors[slot] ?? [])
}
