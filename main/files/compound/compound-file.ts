// The container of office files from before 2007, and of younger ones with a password: a small file system in which each stream is a
// chain of sectors.
//
// Libraries follow such a chain wherever it leads, for ever where a damaged file has it go in a circle. So nobody but this reader
// opens a container that others wrote. A library that wants one gets a new one, with the streams it needs.

import CFB from 'cfb'
import { CodedError } from '../../../common'
import { isCompoundFile } from './signature'

const MINI_SECTOR_BYTES = 64
const ENTRY_BYTES = 128
/** The first entry of the directory. Its stream holds all small ones. */
const ROOT = 0
const HEADER_ENTRIES = { from: 76, to: 512 }
/** A number of four bytes: what follows the sector, or who its neighbour is. */
const LINK_BYTES = 4

interface Entry {
  name: string
  start: number
  size: number
}

export class CompoundFile {
  readonly #sectors: Sectors
  readonly #miniSectors: Sectors
  readonly #miniStreamFrom: number
  /** By their names in capital letters, as the format compares them. */
  readonly #entries = new Map<string, Entry>()

  /** Fails with "damaged". */
  constructor(bytes: Uint8Array) {
    const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    if (!isCompoundFile(file) || file.length < HEADER_ENTRIES.to) throw damaged('It is no compound file')
    const sectorBytes = 1 << file.readUInt16LE(30)
    if (sectorBytes !== 512 && sectorBytes !== 4096) throw damaged(`Its sectors have ${sectorBytes} bytes`)
    this.#miniStreamFrom = file.readUInt32LE(56)

    const content = file.subarray(sectorBytes)
    this.#sectors = new Sectors(content, sectorBytes, readLinks(file, content, sectorBytes))
    const directory = this.#sectors.read(file.readInt32LE(48))
    const miniStream = this.#sectors.read(readEntry(directory, ROOT).start)
    this.#miniSectors = new Sectors(miniStream, MINI_SECTOR_BYTES, this.#sectors.read(file.readInt32LE(60)))
    for (const entry of topEntries(directory)) this.#entries.set(entry.name.toUpperCase(), entry)
  }

  /** Whether there is a stream or folder of that name at the top. */
  has(name: string): boolean {
    return this.#entries.has(name.toUpperCase())
  }

  /** A stream at the top, whole. */
  stream(name: string): Buffer | undefined {
    const entry = this.#entries.get(name.toUpperCase())
    if (!entry) return undefined
    const content = (entry.size < this.#miniStreamFrom ? this.#miniSectors : this.#sectors).read(entry.start, entry.size)
    if (content.length < entry.size) throw damaged(`"${name}" is cut off`)
    return content
  }
}

/** `streams` by their paths, with a slash between folder and name. */
export function writeCompoundFile(streams: Readonly<Record<string, Uint8Array>>): Buffer {
  const container = CFB.utils.cfb_new()
  for (const [path, content] of Object.entries(streams)) CFB.utils.cfb_add(container, `/${path}`, content)
  return CFB.write(container, { type: 'buffer' }) as Buffer
}

/** Equal pieces of some bytes, and for each the number of the one that follows it. */
class Sectors {
  readonly #bytes: Buffer
  readonly #sectorBytes: number
  readonly #links: Buffer

  constructor(bytes: Buffer, sectorBytes: number, links: Buffer) {
    this.#bytes = bytes
    this.#sectorBytes = sectorBytes
    this.#links = links
  }

  /** Less than `size` where the chain ends before. */
  read(start: number, size = Infinity): Buffer {
    const chain = new Set<number>()
    // What is no sector, like any negative number, ends the chain.
    for (let at = start; at >= 0 && at * this.#sectorBytes < this.#bytes.length; at = this.#next(at)) {
      if (chain.size * this.#sectorBytes >= size) break
      if (chain.has(at)) throw damaged('Its sectors go in a circle')
      chain.add(at)
    }
    const parts = [...chain].map(at => this.#bytes.subarray(at * this.#sectorBytes, (at + 1) * this.#sectorBytes))
    return Buffer.concat(parts).subarray(0, size)
  }

  #next(sector: number): number {
    const at = sector * LINK_BYTES
    return at + LINK_BYTES <= this.#links.length ? this.#links.readInt32LE(at) : -1
  }
}

/** Lists of links fill sectors themselves. The header names the first of these; the last number of a list tells where it goes on. */
function readLinks(file: Buffer, content: Buffer, sectorBytes: number): Buffer {
  const sector = (at: number): Buffer => content.subarray(at * sectorBytes, (at + 1) * sectorBytes)
  const needed = Math.ceil((content.length / sectorBytes) * (LINK_BYTES / sectorBytes))
  const parts: Buffer[] = []
  let list = file.subarray(HEADER_ENTRIES.from, HEADER_ENTRIES.to)
  let next = file.readInt32LE(68)
  while (parts.length < needed) {
    for (let at = 0; at + LINK_BYTES <= list.length && parts.length < needed; at += LINK_BYTES) {
      const part = list.readInt32LE(at)
      if (part < 0 || sector(part).length === 0) return Buffer.concat(parts)
      parts.push(sector(part))
    }
    const more = next < 0 ? undefined : sector(next)
    if (more?.length !== sectorBytes) break
    list = more.subarray(0, -LINK_BYTES)
    next = more.readInt32LE(sectorBytes - LINK_BYTES)
  }
  return Buffer.concat(parts)
}

/** The entries of a folder form a tree. */
function topEntries(directory: Buffer): Entry[] {
  const found = new Map<number, Entry>()
  const waiting = [directory.readInt32LE(ROOT * ENTRY_BYTES + 76)]
  for (let at = waiting.pop(); at !== undefined; at = waiting.pop()) {
    if (at < 0 || (at + 1) * ENTRY_BYTES > directory.length || found.has(at)) continue
    found.set(at, readEntry(directory, at))
    waiting.push(directory.readInt32LE(at * ENTRY_BYTES + 72), directory.readInt32LE(at * ENTRY_BYTES + 68))
  }
  return [...found.values()]
}

function readEntry(directory: Buffer, at: number): Entry {
  const data = directory.subarray(at * ENTRY_BYTES, (at + 1) * ENTRY_BYTES)
  if (data.length < ENTRY_BYTES) throw damaged('Its directory is cut off')
  // The length counts the zero at the end.
  const nameBytes = Math.min(Math.max(data.readUInt16LE(64) - 2, 0), 62)
  return { name: data.toString('utf16le', 0, nameBytes), start: data.readInt32LE(116), size: data.readUInt32LE(120) }
}

function damaged(reason: string): CodedError {
  return new CodedError('damaged', reason)
}
