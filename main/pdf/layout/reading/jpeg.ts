// What the head of a JPEG file tells.

const START = 0xffd8
/** Start of frame: all but the tables of Huffman and arithmetic codes, and one that is reserved. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
const isWithoutLength = (marker: number) => marker === 0xd8 || (marker >= 0xd0 && marker <= 0xd7)
const isEnd = (marker: number) => marker === 0xda || marker === 0xd9

/** The number of colour components: 1 for grey, 3 for colour, 4 for print colours; 0 when the file does not tell. */
export function jpegComponents(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 4 || view.getUint16(0) !== START) return 0
  for (let at = 2; at + 4 <= bytes.length;) {
    const marker = view.getUint8(at + 1)
    if (view.getUint8(at) !== 0xff || isEnd(marker)) return 0
    if (isWithoutLength(marker)) {
      at += 2
      continue
    }
    if (isFrame(marker)) return bytes[at + 9] ?? 0
    const length = view.getUint16(at + 2)
    if (length < 2) return 0
    at += 2 + length
  }
  return 0
}
