// Scripts whose letters change with their neighbours, so that their widths cannot be summed.

import { EMOJI_JOIN } from '../text-metrics'

export type ComplexScript = 'arabic' | 'hebrew' | 'thai' | 'devanagari' | 'emoji'

/** In the order in which they are looked for: a text belongs to the first of which it has a letter. */
const SCRIPTS: readonly { script: ComplexScript; letters: RegExp }[] = [
  { script: 'arabic', letters: /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/ },
  { script: 'hebrew', letters: /[\u0590-\u05ff\ufb1d-\ufb4f]/ },
  { script: 'thai', letters: /[\u0e00-\u0e7f]/ },
  { script: 'devanagari', letters: /[\u0900-\u097f]/ },
  { script: 'emoji', letters: EMOJI_JOIN },
]

/** A font that has this letter is taken to know the script. */
export const SCRIPT_SAMPLES: Record<ComplexScript, string> = {
  arabic: '\u0627',
  hebrew: '\u05d0',
  thai: '\u0e01',
  devanagari: '\u0915',
  emoji: '\u{1f600}',
}

/** For texts whose own font does not know their script: what the systems have for it, of which the first that is installed counts. */
export const SCRIPT_FAMILIES: Record<ComplexScript, readonly string[]> = {
  arabic: ['Geeza Pro', 'Tahoma', 'Noto Sans Arabic', 'Noto Naskh Arabic', 'DejaVu Sans'],
  hebrew: ['Tahoma', 'Noto Sans Hebrew', 'DejaVu Sans', 'Liberation Sans'],
  thai: ['Thonburi', 'Leelawadee UI', 'Noto Sans Thai', 'Loma', 'Garuda'],
  devanagari: ['Devanagari MT', 'Nirmala UI', 'Noto Sans Devanagari', 'Lohit Devanagari'],
  // Fonts for emoji have no letters, and the text around an emoji has some.
  emoji: [],
}

/** Settles most texts at once: this is asked for every word that is measured. */
const BEYOND_CYRILLIC = /[\u0590-\uffff]/

export function complexScriptOf(text: string): ComplexScript | undefined {
  if (!BEYOND_CYRILLIC.test(text)) return undefined
  return SCRIPTS.find(({ letters }) => letters.test(text))?.script
}
