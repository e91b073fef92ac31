// A ZIP archive in memory. Entries keep their order; what nobody replaced is copied as it was stored.

import { CodedError, type ReadonlyBytes } from '../../../common'
import { decodeXmlText } from './xml-text'
import { crc32, deflateRaw, inflateLeft, inflateRaw, inflatedIncludes } from './deflate'

export type ZipErrorCode = 'not-a-zip' | 'damaged' | 'encrypted' | 'unsupported'

export class ZipError extends CodedError<ZipErrorCode> {}

export interface ZipEntry {
  /** The name as the central directory has it, with "/" between folders; a folder's own ends with one. */
  readonly path: string
  readonly isFolder: boolean
  /** The unpacked size that the archive declares, known without unpacking. Reading more than that fails. */
  readonly size: number
  readonly date: Date
  /** CRC-32 of the unpacked bytes. Like the stored bytes, it is known once the archive is written. */
  readonly crc: number
  readonly packed: ReadonlyBytes
}

/** Texts of real documents pack up to 40 times smaller. */
const MOST_PACKED = 200
const SMALLEST_BOMB = 32 * 1024 * 1024

/** A text that packs so well was made to fill the memory of whoever unpacks it. */
export function isTextBomb({ size, packed }: ZipEntry): boolean {
  return size > SMALLEST_BOMB && size > packed.length * MOST_PACKED
}

interface Stored extends ZipEntry {
  method: number
  isEncrypted: boolean
  /** Set for entries made here: packed only when the archive is written. */
  content?: ReadonlyBytes
}

const PACKED_AT_ONCE = 32

const LOCAL_HEADER = 0x04034b50
const DIRECTORY_HEADER = 0x02014b50
const DIRECTORY_END = 0x06054b50
const DIRECTORY_END_64 = 0x06064b50
const LOCATOR_64 = 0x07064b50
const STORE = 0
const DEFLATE = 8
const UTF8_NAMES = 0x0800
const NAMES = new TextDecoder()

export class ZipArchive {
  readonly #entries = new Map<string, Stored>()
  /** Entries of which only a part was left. */
  readonly mended = new Set<string>()

  /** Reads the directory only. Later entries of one name replace earlier ones. */
  static open(bytes: ReadonlyBytes): ZipArchive {
    const archive = new ZipArchive()
    for (const entry of readDirectory(bytes)) archive.#entries.set(entry.path, entry)
    return archive
  }

  /** In archive order, folders included. */
  entries(): ZipEntry[] {
    return [...this.#entries.values()]
  }

  has(path: string): boolean {
    return this.#entries.has(path)
  }

  async bytes(path: string): Promise<ReadonlyBytes | undefined> {
    const entry = this.#entries.get(path)
    return entry && (entry.content ?? unpack(entry))
  }

  async text(path: string): Promise<string | undefined> {
    const bytes = await this.bytes(path)
    return bytes && decodeXmlText(bytes)
  }

  /** Puts what is left of a damaged entry in its place. Answers whether it was damaged. */
  async mend(path: string): Promise<boolean> {
    const entry = this.#entries.get(path)
    try {
      if (entry && !entry.content) await unpack(entry)
      return false
    } catch (error) {
      if (!(error instanceof ZipError && error.code === 'damaged')) throw error
    }
    const { method, packed, size } = entry!
    this.mended.add(path)
    this.setStored(path, method === STORE ? packed.subarray(0, size) : await inflateLeft(packed, size))
    return true
  }

  /** For entries that are too large to be unpacked into the memory. */
  async includes(path: string, text: string): Promise<boolean> {
    const entry = this.#entries.get(path)
    if (!entry || entry.isEncrypted) return false
    if (entry.method === DEFLATE && !entry.content) return inflatedIncludes(entry.packed, text)
    return new TextDecoder().decode(entry.packed).includes(text)
  }

  /** Adds an entry at the end, or replaces one in its place. Without a date, a replaced entry keeps its own. */
  set(path: string, content: ReadonlyBytes | string, date?: Date): void {
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
    this.#entries.set(path, {
      path,
      isFolder: path.endsWith('/'),
      size: bytes.length,
      date: date ?? this.#entries.get(path)?.date ?? dateOf(0, 0),
      method: DEFLATE,
      crc: 0,
      packed: bytes,
      isEncrypted: false,
      content: bytes,
    })
  }

  /** The same for what is packed in itself, such as films and pictures: to pack it again takes long and saves nothing. */
  setStored(path: string, content: ReadonlyBytes): void {
    this.set(path, content)
    this.#entries.set(path, { ...this.#entries.get(path)!, method: STORE })
  }

  /** Takes an entry over from another archive, packed as it is. */
  copy(path: string, from: ZipArchive): void {
    const entry = from.#entries.get(path)
    if (entry) this.#entries.set(path, entry)
  }

  remove(path: string): void {
    this.#entries.delete(path)
  }

  /** Level 0 stores, 6 is the usual choice. Entries that were not replaced keep their stored bytes whatever the level. */
  async write(level = 6): Promise<Uint8Array> {
    const entries = [...this.#entries.values()]
    const packed: Awaited<ReturnType<typeof pack>>[] = []
    // Each entry that is being packed takes memory for its dictionary, however small it is.
    for (let at = 0; at < entries.length; at += PACKED_AT_ONCE) {
      packed.push(...(await Promise.all(entries.slice(at, at + PACKED_AT_ONCE).map(entry => pack(entry, level)))))
    }
    return writeArchive(packed)
  }

  /** At once and without packing, for an archive that becomes an entry of another one, which packs it. */
  writeStored(): Uint8Array {
    return writeArchive(Array.from(this.#entries.values(), stored))
  }
}

async function unpack(entry: Stored): Promise<ReadonlyBytes> {
  if (entry.isEncrypted) throw new ZipError('encrypted', entry.path)
  if (entry.method !== STORE && entry.method !== DEFLATE) throw new ZipError('unsupported', `${entry.path}: method ${entry.method}`)
  let bytes = entry.packed
  if (entry.method === DEFLATE) {
    try {
      bytes = await inflateRaw(entry.packed, entry.size)
    } catch (cause) {
      throw new ZipError('damaged', `${entry.path} does not unpack to its declared size`, { cause })
    }
  }
  if (bytes.length !== entry.size || crc32(bytes) !== entry.crc) throw new ZipError('damaged', entry.path)
  return bytes
}

async function pack(entry: Stored, level: number): Promise<Stored> {
  const { content } = entry
  if (!content || content.length === 0 || level === 0 || entry.method === STORE) return stored(entry)
  const packed = await deflateRaw(content, level)
  return packed.length < content.length ? { ...entry, crc: crc32(content), method: DEFLATE, packed } : stored(entry)
}

function stored(entry: Stored): Stored {
  const { content } = entry
  return content ? { ...entry, crc: crc32(content), method: STORE, packed: content } : entry
}

function readDirectory(bytes: ReadonlyBytes): Stored[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const end = findDirectoryEnd(view)
  if (end === undefined) throw new ZipError('not-a-zip')
  try {
    let { count, at } = directoryPlace(view, end)
    const entries: Stored[] = []
    for (; count > 0; count--) {
      if (view.getUint32(at, true) !== DIRECTORY_HEADER) throw new ZipError('damaged', 'the directory ends early')
      const nameLength = view.getUint16(at + 28, true)
      const extraLength = view.getUint16(at + 30, true)
      entries.push(readEntry(bytes, view, at, nameLength, extraLength))
      at += 46 + nameLength + extraLength + view.getUint16(at + 32, true)
    }
    return entries
  } catch (error) {
    if (error instanceof RangeError) throw new ZipError('damaged', 'a record points outside the archive', { cause: error })
    throw error
  }
}

/** Searched from the back: a comment of up to 65,535 bytes may follow. */
function findDirectoryEnd(view: DataView): number | undefined {
  for (let at = view.byteLength - 22; at >= Math.max(0, view.byteLength - 22 - 65_535); at--) {
    if (view.getUint32(at, true) === DIRECTORY_END) return at
  }
  return undefined
}

function directoryPlace(view: DataView, end: number): { count: number; at: number } {
  const count = view.getUint16(end + 10, true)
  const at = view.getUint32(end + 16, true)
  if (count !== 0xffff && at !== 0xffffffff) return { count, at }
  if (end < 20 || view.getUint32(end - 20, true) !== LOCATOR_64) return { count, at }
  const end64 = Number(view.getBigUint64(end - 12, true))
  if (view.getUint32(end64, true) !== DIRECTORY_END_64) throw new ZipError('damaged', 'no 64-bit directory')
  return { count: Number(view.getBigUint64(end64 + 32, true)), at: Number(view.getBigUint64(end64 + 48, true)) }
}

function readEntry(bytes: ReadonlyBytes, view: DataView, at: number, nameLength: number, extraLength: number): Stored {
  // Some programs write backslashes, which the format does not know.
  const path = NAMES.decode(bytes.subarray(at + 46, at + 46 + nameLength)).replaceAll('\\', '/')
  const wide = wideFields(view, at + 46 + nameLength, extraLength)
  const field = (offset: number): number => {
    const value = view.getUint32(at + offset, true)
    return value === 0xffffffff ? (wide.shift() ?? value) : value
  }
  const size = field(24)
  const packedSize = field(20)
  const local = field(42)
  if (view.getUint32(local, true) !== LOCAL_HEADER) throw new ZipError('damaged', `${path} has no content`)
  const start = local + 30 + view.getUint16(local + 26, true) + view.getUint16(local + 28, true)
  if (start + packedSize > bytes.length) throw new ZipError('damaged', `${path} is cut off`)
  return {
    path,
    isFolder: path.endsWith('/'),
    size,
    date: dateOf(view.getUint16(at + 14, true), view.getUint16(at + 12, true)),
    method: view.getUint16(at + 10, true),
    crc: view.getUint32(at + 16, true),
    packed: bytes.subarray(start, start + packedSize),
    isEncrypted: (view.getUint16(at + 8, true) & 1) !== 0,
  }
}

/** The 64-bit values that stand in for fields filled with ones, in the order: size, packed size, place. */
function wideFields(view: DataView, from: number, length: number): number[] {
  for (let at = from; at + 4 <= from + length; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== 1) continue
    return Array.from({ length: view.getUint16(at + 2, true) >> 3 }, (_, index) => Number(view.getBigUint64(at + 4 + index * 8, true)))
  }
  return []
}

function writeArchive(entries: readonly Stored[]): Uint8Array {
  if (entries.length > 0xfffe) throw new ZipError('unsupported', 'too many entries')
  const names = entries.map(entry => new TextEncoder().encode(entry.path))
  const namesLength = names.reduce((sum, name) => sum + name.length, 0)
  const contentLength = entries.reduce((sum, entry) => sum + entry.packed.length, 0)
  const length = contentLength + namesLength * 2 + entries.length * (30 + 46) + 22
  if (length > 0xfffffffe) throw new ZipError('unsupported', 'larger than 4 GB')

  const bytes = new Uint8Array(length)
  const view = new DataView(bytes.buffer)
  const places: number[] = []
  let at = 0
  entries.forEach((entry, index) => {
    places.push(at)
    view.setUint32(at, LOCAL_HEADER, true)
    writeCommonFields(view, at + 4, entry, names[index]!)
    bytes.set(names[index]!, at + 30)
    bytes.set(entry.packed as ArrayLike<number>, at + 30 + names[index]!.length)
    at += 30 + names[index]!.length + entry.packed.length
  })
  const directory = at
  entries.forEach((entry, index) => {
    view.setUint32(at, DIRECTORY_HEADER, true)
    view.setUint16(at + 4, 20, true)
    writeCommonFields(view, at + 6, entry, names[index]!)
    view.setUint32(at + 38, entry.isFolder ? 0x10 : 0, true)
    view.setUint32(at + 42, places[index]!, true)
    bytes.set(names[index]!, at + 46)
    at += 46 + names[index]!.length
  })
  view.setUint32(at, DIRECTORY_END, true)
  view.setUint16(at + 8, entries.length, true)
  view.setUint16(at + 10, entries.length, true)
  view.setUint32(at + 12, at - directory, true)
  view.setUint32(at + 16, directory, true)
  return bytes
}

/** The run of fields that local and directory headers share, from "version needed" to the length of the name. */
function writeCommonFields(view: DataView, at: number, entry: Stored, name: Uint8Array): void {
  const hasPlainName = name.every(byte => byte < 128)
  view.setUint16(at, 20, true)
  view.setUint16(at + 2, (hasPlainName ? 0 : UTF8_NAMES) | (entry.isEncrypted ? 1 : 0), true)
  view.setUint16(at + 4, entry.method, true)
  view.setUint16(at + 6, timeField(entry.date), true)
  view.setUint16(at + 8, dateField(entry.date), true)
  view.setUint32(at + 10, entry.crc, true)
  view.setUint32(at + 14, entry.packed.length, true)
  view.setUint32(at + 18, entry.size, true)
  view.setUint16(at + 22, name.length, true)
}

/** Archives keep local time in steps of two seconds, from 1980 on. */
function dateOf(date: number, time: number): Date {
  return new Date(1980 + (date >> 9), ((date >> 5) & 15 || 1) - 1, date & 31 || 1, time >> 11, (time >> 5) & 63, (time & 31) * 2)
}

function dateField(date: Date): number {
  return (Math.min(127, Math.max(0, date.getFullYear() - 1980)) << 9) | ((date.getMonth() + 1) << 5) | date.getDate()
}

function timeField(date: Date): number {
  return (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1)
}
