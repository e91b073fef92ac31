// The one-byte letters of older Windows programs.

/** Node 20 takes them for Latin-1, and leaves control characters in place of these. */
const FROM_0X80 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

export function decodeWindows1252(bytes: Uint8Array): string {
  const text = new TextDecoder('windows-1252').decode(bytes)
  return text.replace(/[\x80-\x9f]/g, letter => FROM_0X80[letter.charCodeAt(0) - 0x80]!)
}

/** Nothing when the text has a letter that they lack. */
export function encodeWindows1252(text: string): Uint8Array | undefined {
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    const isSame = code < 0x80 || (code >= 0xa0 && code <= 0xff)
    const place = isSame ? 0 : FROM_0X80.indexOf(text[at]!)
    if (place < 0) return undefined
    bytes[at] = isSame ? code : 0x80 + place
  }
  return bytes
}
