// The themes that slides follow, of which pages offer the colours.

import { ACCENT_SLOTS } from '../../office-graphics/colors'
import type { OpenedDeck, PackageArchive, Slide, Theme } from '../../pptx/model'
import { parseTheme } from '../../pptx/reader'

const COLOURS = ['lt1', 'dk1', 'lt2', 'dk2', ...ACCENT_SLOTS] as const

/** The theme of the first slide. */
export function themeOf({ deck, archive }: OpenedDeck): Theme | undefined {
  return deck.slides[0] && themeOfSlide(archive, deck.slides[0].path)
}

function themeOfSlide(archive: PackageArchive, slidePath: string): Theme | undefined {
  const { themePath } = archive.resolveSlideChain(slidePath)
  return themePath === undefined ? undefined : archive.derive(themePath, parseTheme)
}

export function themeColours(opened: OpenedDeck): string[] {
  return coloursOf(themeOf(opened))
}

/** Nothing for a slide with the theme of the first one. */
export function ownThemeColours(opened: OpenedDeck, slide: Slide): string[] | undefined {
  const theme = themeOfSlide(opened.archive, slide.path)
  return theme === themeOf(opened) ? undefined : coloursOf(theme)
}

function coloursOf(theme: Theme | undefined): string[] {
  return COLOURS.flatMap(slot => theme?.colors[slot] ?? [])
}
