// Which glyph a face has for a character, read from its table "cmap".

export interface CharacterMap {
  format: number
  /** The chosen subtable, to the end of the whole table. */
  bytes: Buffer
}

interface Subtable {
  platform: number
  encoding: number
  off: number
  format: number
}

export interface CharacterMapOptions {
  /** Also takes the map of a symbol font, whose characters have code points of their own. */
  withSymbols?: boolean
}

/** The map that tells the most characters, for measuring. */
export function parseCmap(table: Buffer, { withSymbols = false }: CharacterMapOptions = {}): CharacterMap | undefined {
  let best: { rank: number; subtable: Subtable } | undefined
  for (const subtable of subtablesOf(table)) {
    const rank = rankOf(subtable, withSymbols)
    if (rank > (best?.rank ?? 0)) best = { rank, subtable }
  }
  return best && { format: best.subtable.format, bytes: table.subarray(best.subtable.off) }
}

/** The map that tells whether a face covers a text: long ones first, in the order of the table. */
export function cmapSubtable(table: Buffer): CharacterMap | undefined {
  const usable = subtablesOf(table).filter(
    ({ platform, encoding }) => platform === 0 || (platform === 3 && (encoding === 1 || encoding === 10)),
  )
  const chosen = usable.find(({ format }) => format === 12) ?? usable[0]
  return chosen && { format: chosen.format, bytes: table.subarray(chosen.off) }
}

/** The glyph of a code point; 0 when the face has none. */
export function glyphOf({ format, bytes }: CharacterMap, codePoint: number): number {
  try {
    return format === 12 ? glyphInGroups(bytes, codePoint) : glyphInSegments(bytes, codePoint)
  } catch (error) {
    if (error instanceof RangeError) return 0
    throw error
  }
}

function subtablesOf(table: Buffer): Subtable[] {
  if (table.length < 4) return []
  const found: Subtable[] = []
  const count = table.readUInt16BE(2)
  for (let at = 4; at < 4 + 8 * count && at + 8 <= table.length; at += 8) {
    const off = table.readUInt32BE(at + 4)
    const format = off + 4 <= table.length ? table.readUInt16BE(off) : 0
    if (format === 4 || format === 12) found.push({ platform: table.readUInt16BE(at), encoding: table.readUInt16BE(at + 2), off, format })
  }
  return found
}

function rankOf({ platform, encoding }: Subtable, withSymbols: boolean): number {
  if (platform === 3) return { 10: 5, 1: 3, 0: withSymbols ? 1 : 0 }[encoding] ?? 0
  if (platform === 0) return encoding >= 4 ? 4 : 2
  return 0
}

function glyphInGroups(map: Buffer, codePoint: number): number {
  let low = 0
  let high = map.readUInt32BE(12) - 1
  while (low <= high) {
    const middle = (low + high) >>> 1
    const group = 16 + 12 * middle
    if (codePoint > map.readUInt32BE(group + 4)) low = middle + 1
    else if (codePoint < map.readUInt32BE(group)) high = middle - 1
    else return map.readUInt32BE(group + 8) + codePoint - map.readUInt32BE(group)
  }
  return 0
}

function glyphInSegments(map: Buffer, codePoint: number): number {
  if (codePoint > 0xffff) return 0
  const size = map.readUInt16BE(6)
  let low = 0
  let high = (size >> 1) - 1
  while (low <= high) {
    const middle = (low + high) >>> 1
    const segment = 14 + 2 * middle
    const start = map.readUInt16BE(segment + size + 2)
    if (codePoint > map.readUInt16BE(segment)) low = middle + 1
    else if (codePoint < start) high = middle - 1
    else {
      const delta = map.readUInt16BE(segment + 2 * size + 2)
      const rangeAt = segment + 3 * size + 2
      const range = map.readUInt16BE(rangeAt)
      if (range === 0) return (codePoint + delta) & 0xffff
      const glyph = map.readUInt16BE(rangeAt + range + 2 * (codePoint - start))
      return glyph === 0 ? 0 : (glyph + delta) & 0xffff
    }
  }
  return 0
}
