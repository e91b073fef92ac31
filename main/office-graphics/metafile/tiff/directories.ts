// The images of a TIFF: each has a directory of numbered fields, and names the next one.

/** The numbers of the fields, in the form that the decoder of pixels wants too. */
export type Fields = Readonly<Record<`t${number}`, readonly number[]>>

/** Sizes of the types of values, by their numbers. */
const SIZES: readonly number[] = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8]
/** More than any field that matters has: a picture of a million rows, each in a piece of its own. */
const MAX_VALUES = 1_000_000
/** A scanned document has fewer pages. */
const MAX_IMAGES = 2_000

/** The newer form has wider numbers. A list that comes back to where it was ends there. */
export function readDirectories(bytes: Uint8Array): Fields[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const isLittle = view.getUint16(0) === 0x4949
  const isWide = view.getUint16(2, isLittle) === 43
  const offset = (at: number): number => (isWide ? Number(view.getBigUint64(at, isLittle)) : view.getUint32(at, isLittle))
  const [countSize, entrySize, valueSize] = isWide ? ([8, 20, 8] as const) : ([2, 12, 4] as const)
  const directories: Fields[] = []
  const seen = new Set<number>()
  for (let at = offset(isWide ? 8 : 4); at > 0 && !seen.has(at) && directories.length < MAX_IMAGES;) {
    seen.add(at)
    const count = isWide ? offset(at) : view.getUint16(at, isLittle)
    const fields: Record<string, number[]> = {}
    for (let entry = 0; entry < count; entry++) {
      const start = at + countSize + entry * entrySize
      const [tag, type, values] = [view.getUint16(start, isLittle), view.getUint16(start + 2, isLittle), offset(start + 4)]
      const size = SIZES[type] ?? 0
      if (size === 0 || values > MAX_VALUES) continue
      const place = start + entrySize - valueSize
      const first = size * values > valueSize ? offset(place) : place
      if (first + size * values > bytes.length) continue
      fields[`t${tag}`] = Array.from({ length: values }, (_, index) => valueAt(view, first + index * size, type, isLittle))
    }
    directories.push(fields)
    at = offset(at + countSize + count * entrySize)
  }
  return directories
}

function valueAt(view: DataView, at: number, type: number, isLittle: boolean): number {
  switch (SIZES[type]) {
    case 1:
      return view.getUint8(at)
    case 2:
      return view.getUint16(at, isLittle)
    case 4:
      return view.getUint32(at, isLittle)
    default:
      // Fractions take as much room as long numbers, and none of them matters here.
      return Number(view.getBigUint64(at, isLittle))
  }
}
