// The one-byte letters of older Windows programs.

/** Node 20 takes them for Latin-1, and leaves control characters in place of these. */
const FROM_0X80 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

export function decodeWindows1252(bytes: Uint8Array): string {
  const text = new TextDecoder('windows-1252').decode(bytes)
  return text.replace(/[\x80-\x9f]/g, letter => FROM_0X80[letter.charCodeAt(0) - 0x80]!)
}
