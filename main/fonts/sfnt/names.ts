// What a face calls itself, in every language that its table of names knows.

import { readTable, readTableDir, type ReadAt } from './tables'

export interface FaceNames {
  /** PostScript names. */
  ps: string[]
  families: string[]
  subfamilies: string[]
}

const MAX_NAME_TABLE = 2 ** 20
/** Many names can be made of the same bytes: without bounds, a few kilobytes become gigabytes. */
const MAX_RECORDS = 1_000
const MAX_NAMES = 100
const MAX_NAME_BYTES = 256
const MAX_OS2_TABLE = 2 ** 10
const BOLD_FROM = 600
const HEAVY_NAMES = /bold|black|heavy|w[6-9]\b/i
const KINDS: Record<number, keyof FaceNames> = { 6: 'ps', 1: 'families', 16: 'families', 2: 'subfamilies', 17: 'subfamilies' }

/** Nothing when the face cannot be used; throws when the file ends before it. */
export function readFaceNames(readAt: ReadAt, faceOffset: number): FaceNames | undefined {
  const tables = readTableDir(readAt, faceOffset)
  const table = tables && readTable(readAt, tables, 'name', MAX_NAME_TABLE)
  if (!tables || !table || table.length < 6) return undefined
  const names = parseNames(table)
  // Some name their weight in words that nobody else uses, such as "Demi".
  const weight = readTable(readAt, tables, 'OS/2', MAX_OS2_TABLE)?.subarray(4, 6)
  const isNamed = HEAVY_NAMES.test([...names.families, ...names.subfamilies].join(' '))
  if (weight?.length === 2 && weight.readUInt16BE() >= BOLD_FROM && !isNamed) names.subfamilies.push('Bold')
  return names
}

function parseNames(table: Buffer): FaceNames {
  const names = { ps: new Set<string>(), families: new Set<string>(), subfamilies: new Set<string>() }
  const count = table.readUInt16BE(2)
  const strings = table.readUInt16BE(4)
  let left = MAX_RECORDS
  for (let record = 6; record < 6 + 12 * count && record + 12 <= table.length && left > 0; record += 12) {
    const list = KINDS[table.readUInt16BE(record + 6)]
    const length = table.readUInt16BE(record + 8)
    const from = strings + table.readUInt16BE(record + 10)
    if (!list || length === 0 || length > MAX_NAME_BYTES || from + length > table.length) continue
    left--
    const text = decode(table.subarray(from, from + length), table.readUInt16BE(record), table.readUInt16BE(record + 2))
    if (text !== '' && names[list].size < MAX_NAMES) names[list].add(text)
  }
  return { ps: [...names.ps], families: [...names.families], subfamilies: [...names.subfamilies] }
}

/** Empty for what cannot be read. */
function decode(bytes: Buffer, platform: number, encoding: number): string {
  if (platform === 1 && encoding === 0) return bytes.toString('latin1')
  const isUtf16 = (platform === 0 || platform === 3) && bytes.length % 2 === 0
  // `swap16` works in place, and the bytes belong to the caller.
  return isUtf16 ? Buffer.from(bytes).swap16().toString('utf16le') : ''
}
