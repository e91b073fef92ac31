// Some programs draw an accent by itself, before or after its letter, and an i without its dot.

/** By their codes as letters of their own: the marks that they are on others. */
const MARKS = new Map([
  [0x60, '\u0300'],
  [0xa8, '\u0308'],
  [0xaf, '\u0304'],
  [0xb4, '\u0301'],
  [0xb8, '\u0327'],
  [0x2c6, '\u0302'],
  [0x2c7, '\u030C'],
  [0x2d8, '\u0306'],
  [0x2d9, '\u0307'],
  [0x2da, '\u030A'],
  [0x2db, '\u0328'],
  [0x2dc, '\u0303'],
  [0x2dd, '\u030B'],
])
const GRAVE = 0x60
const DIAERESIS = 0xa8
const DOTLESS = new Map([
  ['\u0131', 'i'],
  ['\u0237', 'j'],
])
const LETTER = /^\p{L}$/u

interface DrawnLetter {
  text: string
  left: number
  right: number
}

export function isOwnAccent(code: number): boolean {
  // Nearly all letters are told apart by this alone.
  return (code >= DIAERESIS || code === GRAVE) && MARKS.has(code)
}

/** The letter beside the accent, over or under which it stands: its place, and both as one. */
export function accentedLetter(at: number, letterAt: (at: number) => DrawnLetter | undefined): { at: number; text: string } | undefined {
  const accent = letterAt(at)!
  const mark = MARKS.get(accent.text.charCodeAt(0))!
  const center = (accent.left + accent.right) / 2
  for (const beside of [at + 1, at - 1]) {
    const letter = letterAt(beside)
    if (!letter || !LETTER.test(letter.text) || center <= letter.left || center >= letter.right) continue
    const text = ((DOTLESS.get(letter.text) ?? letter.text) + mark).normalize('NFC')
    if (Array.from(text).length === 1) return { at: beside, text }
  }
  return undefined
}
