// Small font files, made of what a test says about them: names, heights and the widths of a few characters.

export interface FakeFace {
  family?: string
  subfamily?: string
  /** The name of the whole design, where the family is a part of it. */
  designFamily?: string
  ps?: string
  /** Widths in units of the font, of which 1000 make the size. */
  widths?: Record<string, number>
  weight?: number
  /** In whole degrees; below 0 for letters that lean forward. */
  slant?: number
  heights?: { hhea?: [number, number, number]; typo?: [number, number, number]; win?: [number, number]; useTypo?: boolean }
  /** Further tables, or other bytes for one of the usual ones; nothing leaves it out. */
  tables?: Record<string, Buffer | undefined>
}

const UNITS_PER_EM = 1000

export function fakeFont(face: FakeFace = {}): Buffer {
  return writeFace(tablesOf(face), 0)
}

/** Faces in one file; their tables stand where the collection says. */
export function fakeCollection(faces: readonly FakeFace[]): Buffer {
  const start = 12 + 4 * faces.length
  const parts: Buffer[] = []
  const offsets: number[] = []
  for (const face of faces) {
    offsets.push(start + sizeOf(parts))
    parts.push(writeFace(tablesOf(face), start + sizeOf(parts)))
  }
  return Buffer.concat([Buffer.from('ttcf'), uint32(0x00010000, faces.length, ...offsets), ...parts])
}

/** A table "name" of records [platform, encoding, name id, text]. */
export function nameTable(records: readonly (readonly [number, number, number, string | Buffer])[]): Buffer {
  const strings = records.map(([platform, , , text]) =>
    typeof text !== 'string' ? text : platform === 1 ? Buffer.from(text, 'latin1') : Buffer.from(text, 'utf16le').swap16(),
  )
  const heads = records.map(([platform, encoding, id], at) =>
    uint16(platform, encoding, 0x409, id, strings[at]!.length, sizeOf(strings.slice(0, at))),
  )
  return Buffer.concat([uint16(0, records.length, 6 + 12 * records.length), ...heads, ...strings])
}

/** A table "cmap" with one subtable of the long form for each [platform, encoding, characters]; glyph 1 is the first character's. */
export function characterMap(subtables: readonly (readonly [number, number, string])[]): Buffer {
  const bodies = subtables.map(([, , characters]) => {
    const codePoints = Array.from(characters, (character, at) => [character.codePointAt(0)!, at + 1] as const)
    const groups = codePoints.toSorted(([a], [b]) => a - b).map(([codePoint, glyph]) => uint32(codePoint, codePoint, glyph))
    return Buffer.concat([uint16(12, 0), uint32(16 + 12 * groups.length, 0, groups.length), ...groups])
  })
  const start = 4 + 8 * subtables.length
  const heads = subtables.map(([platform, encoding], at) =>
    Buffer.concat([uint16(platform, encoding), uint32(start + sizeOf(bodies.slice(0, at)))]),
  )
  return Buffer.concat([uint16(0, subtables.length), ...heads, ...bodies])
}

function tablesOf({
  family = 'Test',
  subfamily = 'Regular',
  designFamily,
  ps,
  widths = { a: 500 },
  weight = 400,
  slant = 0,
  heights = {},
  tables,
}: FakeFace) {
  const { hhea = [800, -200, 0], typo = hhea, win = [hhea[0], -hhea[1]], useTypo = false } = heights
  const characters = Object.keys(widths)
  const advances = [UNITS_PER_EM / 2, ...Object.values(widths)]
  const names = nameTable([
    [3, 1, 1, family],
    [3, 1, 2, subfamily],
    [3, 1, 6, ps ?? `${family}-${subfamily}`.replaceAll(' ', '')],
    ...(designFamily === undefined ? [] : [[3, 1, 16, designFamily] as const]),
  ])
  const os2 = Buffer.alloc(78)
  os2.writeUInt16BE(weight, 4)
  os2.writeUInt16BE(useTypo ? 1 << 7 : 0, 62)
  for (const [at, value] of [...typo, ...win].entries()) os2.writeInt16BE(value, 68 + 2 * at)
  const all: Record<string, Buffer | undefined> = {
    'OS/2': os2,
    cmap: characterMap([[3, 10, characters.join('')]]),
    glyf: Buffer.alloc(4),
    head: Buffer.concat([uint32(0x00010000, 0, 0, 0x5f0f3cf5), uint16(0, UNITS_PER_EM), Buffer.alloc(24), uint16(0, 8, 2, 0, 0)]),
    hhea: Buffer.concat([uint32(0x00010000), uint16(...hhea), Buffer.alloc(24), uint16(advances.length)]),
    hmtx: Buffer.concat(advances.map(advance => uint16(advance, 0))),
    loca: Buffer.alloc(2 * (advances.length + 1)),
    maxp: Buffer.concat([uint32(0x00010000), uint16(advances.length), Buffer.alloc(26)]),
    name: names,
    post: Buffer.concat([uint32(0x00030000, slant << 16), Buffer.alloc(24)]),
    ...tables,
  }
  return Object.entries(all).flatMap(([tag, bytes]) => (bytes ? [{ tag, bytes }] : []))
}

/** `position` is where the face stands in its file. */
function writeFace(tables: readonly { tag: string; bytes: Buffer }[], position: number): Buffer {
  const start = position + 12 + 16 * tables.length
  const bodies = tables.map(({ bytes }) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]))
  const records = tables.map(({ tag, bytes }, at) =>
    Buffer.concat([Buffer.from(tag.padEnd(4)), uint32(0, start + sizeOf(bodies.slice(0, at)), bytes.length)]),
  )
  const flavour = tables.some(({ tag }) => tag === 'CFF ') ? 0x4f54544f : 0x00010000
  return Buffer.concat([uint32(flavour), uint16(tables.length, 0, 0, 0), ...records, ...bodies])
}

function sizeOf(parts: readonly Buffer[]): number {
  return parts.reduce((sum, part) => sum + part.length, 0)
}

/** Negative numbers are written as what stands for them. */
function uint16(...values: number[]): Buffer {
  return Buffer.concat(values.map(value => Buffer.from([(value >> 8) & 0xff, value & 0xff])))
}

function uint32(...values: number[]): Buffer {
  return Buffer.concat(values.map(value => Buffer.from([value >>> 24, (value >>> 16) & 0xff, (value >>> 8) & 0xff, value & 0xff])))
}
