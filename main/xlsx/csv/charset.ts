// The letters of a text file that does not say how it was written.

import { decodeWindows1252, encodeWindows1252 } from '../../../common'

export interface CsvText {
  text: string
  /** A label of the WHATWG Encoding Standard, or "ascii": such a text is the same in all others. */
  charset: string
  /** The file begins with a byte order mark, which the text has not. */
  hasMark: boolean
}

const MARKS: readonly [charset: string, mark: readonly number[]][] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
]
/** The first of equal readings is taken. */
const LEGACY_CHARSETS = ['gb18030', 'shift_jis', 'big5', 'euc-kr', 'windows-1252']
/** An accented letter of Latin-1 within a word: there are none in a text that was written in another charset. */
const ACCENT_IN_WORD = /(?<=[A-Za-z])[À-ÖØ-öø-ÿ]|[À-ÖØ-öø-ÿ](?=[A-Za-z])/g

/** Letters of Cyrillic, Hebrew, Arabic and Thai: pairs of them also make Chinese characters. */
const OWN_LETTER = /[\u0400-\u0e7f]/g
const POINTS_FOR_OWN_LETTER = 2
// oxlint-disable-next-line no-control-regex
const IS_ASCII = /^[\u0000-\u007f]*$/

/** `preferred` is the charset of older programs in the user's language. */
export function decodeCsvBuffer(bytes: Uint8Array, preferred?: string): CsvText {
  for (const [charset, mark] of MARKS) {
    if (mark.every((byte, at) => bytes[at] === byte)) return { text: decode(bytes.subarray(mark.length), charset), charset, hasMark: true }
  }
  const strict = decodeStrictly(bytes)
  if (strict !== undefined) return { text: strict, charset: IS_ASCII.test(strict) ? 'ascii' : 'utf-8', hasMark: false }
  let best = reading(bytes, 'utf-8', preferred)
  for (const charset of [...(preferred ? [preferred] : []), ...LEGACY_CHARSETS]) {
    const other = reading(bytes, charset, preferred)
    if (other.score > best.score) best = other
  }
  const { text, charset } = best
  return { text, charset, hasMark: false }
}

/** In the file's own charset. What that cannot hold is written as UTF-8 with its mark, by which every program knows it. */
export function encodeCsv(text: string, { charset, hasMark }: Omit<CsvText, 'text'>): Uint8Array {
  const [, mark] = (hasMark && MARKS.find(([marked]) => marked === charset)) || ['', []]
  const bytes = charset === 'windows-1252' ? encodeWindows1252(text) : encodeUnicode(text, charset)
  return bytes ? Buffer.concat([Buffer.from(mark), bytes]) : markedUtf8(text)
}

export function markedUtf8(text: string): Uint8Array {
  return Buffer.from(`\uFEFF${text}`)
}

function encodeUnicode(text: string, charset: string): Uint8Array | undefined {
  if (charset === 'utf-8' || (charset === 'ascii' && IS_ASCII.test(text))) return Buffer.from(text)
  if (charset === 'utf-16le') return Buffer.from(text, 'utf16le')
  return charset === 'utf-16be' ? Buffer.from(text, 'utf16le').swap16() : undefined
}

function reading(bytes: Uint8Array, charset: string, preferred: string | undefined): { text: string; charset: string; score: number } {
  const text = decode(bytes, charset)
  const count = (letters: RegExp): number => (charset === preferred ? (text.match(letters)?.length ?? 0) : 0)
  return { text, charset, score: score(text) + count(ACCENT_IN_WORD) + POINTS_FOR_OWN_LETTER * count(OWN_LETTER) }
}

/** How much a text looks like one that somebody has written. */
function score(text: string): number {
  let points = 0
  for (const letter of text) points += pointsOf(letter.codePointAt(0)!)
  return points
}

function pointsOf(code: number): number {
  if (code === 0xfffd) return -20
  if (code < 0x20 && code !== 0x09 && code !== 0x0a && code !== 0x0d) return -10
  if (code < 0x7f) return 1
  if (code >= 0xff61 && code <= 0xff9f) return -2
  const isEastAsian = (code >= 0x3000 && code <= 0x9fff) || (code >= 0xac00 && code <= 0xd7af) || (code >= 0xff00 && code <= 0xffef)
  return isEastAsian ? 2 : 0
}

function decode(bytes: Uint8Array, charset: string): string {
  return charset === 'windows-1252' ? decodeWindows1252(bytes) : new TextDecoder(charset).decode(bytes)
}

function decodeStrictly(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}
