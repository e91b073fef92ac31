// Texts in bytes, read by the character set of their font.

import type { Bytes } from '../bytes'

const ENCODINGS = new Map([
  [77, 'macintosh'],
  [128, 'shift_jis'],
  [129, 'euc-kr'],
  [134, 'gb18030'],
  [136, 'big5'],
  [161, 'windows-1253'],
  [162, 'windows-1254'],
  [163, 'windows-1258'],
  [177, 'windows-1255'],
  [178, 'windows-1256'],
  [186, 'windows-1257'],
  [204, 'windows-1251'],
  [222, 'windows-874'],
  [238, 'windows-1250'],
])

export function decodeBytes(bytes: Bytes, charset: number): string {
  return new TextDecoder(ENCODINGS.get(charset) ?? 'windows-1252').decode(bytes.array).replace(/\0[^]*/, '')
}

/** Widths belong to bytes: a letter of two bytes is as wide as both. */
export function advancesOfLetters(bytes: Bytes, charset: number, advances: readonly number[]): number[] {
  const letters: number[] = []
  for (let at = 0; at < advances.length;) {
    const length = isLead(charset, bytes.uint8(at)) ? 2 : 1
    letters.push(advances[at]! + (length === 2 ? (advances[at + 1] ?? 0) : 0))
    at += length
  }
  return letters
}

function isLead(charset: number, byte: number): boolean {
  if (charset === 128) return (byte >= 0x81 && byte <= 0x9f) || (byte >= 0xe0 && byte <= 0xfc)
  return (charset === 129 || charset === 134 || charset === 136) && byte >= 0x81 && byte < 0xff
}
