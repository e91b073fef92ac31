// Colours and fonts that suit each other, for the whole deck.

import { THEME_SLOTS } from '../../../main/office-graphics/colors'
import type { SlidesKey } from '../strings'

export interface DeckTheme {
  name: string
  colors: Record<string, string>
  majorFont: string
  minorFont: string
}

/** By their names in the language of the page; files get the English ones. */
export const THEMES: ReadonlyMap<SlidesKey, DeckTheme> = new Map<SlidesKey, DeckTheme>([
  [
    'themeChambers',
    theme('Chambers', 'Georgia', 'Arial', '17212C FFFFFF 17324F EEF1F6 17324F 4A6C91 86A1BD C49A4A 7A8896 2F5D50 1F5BA8 6B5B95'),
  ],
  [
    'themeClaret',
    theme('Claret', 'Georgia', 'Calibri', '2B1B1E FFFFFF 5A1A2B F7F1EE 7A2038 B0566B D9A5A0 8C7B4F 5E6B73 3C5A4E 8A1C3C 6B5B95'),
  ],
  [
    'themePlain',
    theme('Plain', 'Calibri', 'Calibri', '000000 FFFFFF 44546A E7E6E6 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47 0563C1 954F72'),
  ],
  [
    'themeForest',
    theme('Forest', 'Cambria', 'Calibri', '1B2620 FFFFFF 23473A EFF4F0 2F6B52 6E9F7F B5C99A C98B3B 54707A 8A5A44 1D6F42 5F5B8C'),
  ],
])

/** By its colours, in the order in which the page knows those of the deck. Nothing for another one. */
export function themeWith(colours: readonly string[]): SlidesKey | undefined {
  const shown = colours.join().toUpperCase()
  const isShown = ({ colors: { lt1, dk1, lt2, dk2, ...rest } }: DeckTheme): boolean =>
    [lt1, dk1, lt2, dk2, ...Object.values(rest).slice(0, 6)].join() === shown
  return [...THEMES].find(([, own]) => isShown(own))?.[0]
}

function theme(name: string, majorFont: string, minorFont: string, colours: string): DeckTheme {
  const values = colours.split(' ')
  return { name, majorFont, minorFont, colors: Object.fromEntries(THEME_SLOTS.map((slot, index) => [slot, `#${values[index]}`])) }
}
