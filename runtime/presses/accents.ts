// An accent and its letter are two keys. While keys are kept the keyboard may go on to another document between them, and the browser
// forgets the accent then. So they are kept one by one, and put together here.

import type { EarlyKey } from './press'

/** What the keys for accents write until their letter comes, and what they add to it. */
const ACCENTS: Readonly<Record<string, string>> = {
  '`': '\u0300',
  '´': '\u0301',
  '΄': '\u0301',
  '^': '\u0302',
  '~': '\u0303',
  '¯': '\u0304',
  '˘': '\u0306',
  '˙': '\u0307',
  '¨': '\u0308',
  '°': '\u030A',
  '˚': '\u030A',
  '˝': '\u030B',
  ˇ: '\u030C',
  '¸': '\u0327',
  '˛': '\u0328',
}

export function isAccent(text: string): boolean {
  return text in ACCENTS
}

/** The key that writes this letter with the accent. A space gives the accent alone; what takes none leaves it out. */
export function withAccent(accent: string, key: EarlyKey): EarlyKey {
  if (!isAccent(accent) || !('key' in key) || key.text === undefined) return key
  const text = accented(accent, key.text)
  return { ...key, key: text, text }
}

export function accented(accent: string, letter: string): string {
  const text = letter === ' ' ? accent : (letter + ACCENTS[accent]).normalize('NFC')
  return text.length === 1 ? text : letter
}
