// Scripts whose letters change with their neighbours, so that their widths cannot be summed.

import type { Platform } from '../../../common'

export type ComplexScript = 'arabic' | 'hebrew' | 'thai' | 'devanagari' | 'emoji'

/** In the order in which they are looked for: a text belongs to the first of which it has a letter. */
const SCRIPTS: readonly { script: ComplexScript; letters: RegExp }[] = [
  { script: 'arabic', letters: /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/ },
  { script: 'hebrew', letters: /[\u0590-\u05ff\ufb1d-\ufb4f]/ },
  { script: 'thai', letters: /[\u0e00-\u0e7f]/ },
  { script: 'devanagari', letters: /[\u0900-\u097f]/ },
  // Several characters make one picture.
  { script: 'emoji', letters: /\u200d|\ufe0f|\p{Regional_Indicator}|\p{Emoji_Modifier}/u },
]

/** A font that has this letter is taken to know the script. */
export const SCRIPT_SAMPLES: Record<ComplexScript, string> = {
  arabic: '\u0627',
  hebrew: '\u05d0',
  thai: '\u0e01',
  devanagari: '\u0915',
  emoji: '\u{1f600}',
}

export interface ScriptFont {
  script: ComplexScript
  path: string
  family: string
}

/** For texts whose own font does not know their script. */
export const SCRIPT_FONTS: Record<Platform, readonly ScriptFont[]> = {
  mac: [
    { script: 'arabic', path: '/System/Library/Fonts/GeezaPro.ttc', family: 'Geeza Pro' },
    { script: 'hebrew', path: '/System/Library/Fonts/Supplemental/Tahoma.ttf', family: 'Tahoma' },
    { script: 'thai', path: '/System/Library/Fonts/Supplemental/Thonburi.ttc', family: 'Thonburi' },
    { script: 'devanagari', path: '/System/Library/Fonts/Supplemental/DevanagariMT.ttc', family: 'Devanagari MT' },
  ],
  windows: [
    { script: 'arabic', path: 'C:\\Windows\\Fonts\\tahoma.ttf', family: 'Tahoma' },
    { script: 'hebrew', path: 'C:\\Windows\\Fonts\\tahoma.ttf', family: 'Tahoma' },
    { script: 'thai', path: 'C:\\Windows\\Fonts\\leelawui.ttf', family: 'Leelawadee UI' },
    { script: 'devanagari', path: 'C:\\Windows\\Fonts\\Nirmala.ttf', family: 'Nirmala UI' },
  ],
  linux: [],
}

export function complexScriptOf(text: string): ComplexScript | undefined {
  return SCRIPTS.find(({ letters }) => letters.test(text))?.script
}
