// DEFLATE and CRC-32 from the runtime at hand: Node's zlib, or a browser's compression streams in a page.

import type * as Zlib from 'node:zlib'
import { forReading, type ReadonlyBytes } from '../../../common'

const zlib: typeof Zlib | undefined = globalThis.process?.getBuiltinModule?.('node:zlib')

/** Large contents are packed in pieces of this size, on several cores. */
const PIECE = 2 * 1024 * 1024
/** How far back the format can refer. */
const WINDOW = 32 * 1024

/** To hand over what is so small takes longer than to unpack it. */
const SMALL = 32 * 1024
/** So much is unpacked before others get their turn. */
const IN_A_TURN = 4 * 1024 * 1024
let unpackedInTurn = 0
/** Packed bytes that are lost at a damaged place, at least. */
const LEAST_LOST = 1024

/** Fails when the bytes hold more than `size`, so that a lying archive cannot fill the memory. */
export async function inflateRaw(packed: ReadonlyBytes, size: number): Promise<Uint8Array> {
  if (!zlib) return throughStream(packed, new DecompressionStream('deflate-raw'), size)
  // The runtime's own pieces are so small that handing them over takes most of the time.
  const options = { maxOutputLength: Math.max(1, size), chunkSize: Math.min(Math.max(size, 64), 1024 * 1024) }
  if (size <= SMALL && takesTurn(size)) return zlib.inflateRawSync(forReading(packed), options)
  return new Promise((resolve, reject) => {
    zlib.inflateRaw(forReading(packed), options, (error, bytes) => (error ? reject(error) : resolve(bytes)))
  })
}

/** What unpacks before a damaged place, up to `size` bytes. */
export async function inflateLeft(packed: ReadonlyBytes, size: number): Promise<Uint8Array> {
  const { readable, writable } = new DecompressionStream('deflate-raw')
  const pieces: Uint8Array[] = []
  let length = 0
  const read = async (): Promise<void> => {
    const reader = readable.getReader()
    while (length < size) {
      const { value, done } = await reader.read()
      if (done) return
      pieces.push(value)
      length += value.length
    }
    await reader.cancel()
  }
  const write = async (): Promise<void> => {
    const writer = writable.getWriter()
    // The piece with the fault gives nothing.
    for (let at = 0; at < packed.length; at += LEAST_LOST) await writer.write(forReading(packed.subarray(at, at + LEAST_LOST)))
    await writer.close()
  }
  await Promise.allSettled([read(), write()])
  return joined(pieces).subarray(0, size)
}

function takesTurn(size: number): boolean {
  if (unpackedInTurn === 0) setImmediate(() => (unpackedInTurn = 0))
  unpackedInTurn += size
  return unpackedInTurn <= IN_A_TURN
}

/** Looks through what the bytes unpack to, without ever holding more than a piece of it. */
export async function inflatedIncludes(packed: ReadonlyBytes, text: string): Promise<boolean> {
  if (!zlib) return new TextDecoder().decode(await inflateRaw(packed, Infinity)).includes(text)
  const unpacking = zlib.createInflateRaw()
  unpacking.end(forReading(packed))
  let tail = Buffer.alloc(0)
  for await (const piece of unpacking as AsyncIterable<Buffer>) {
    const bytes = Buffer.concat([tail, piece])
    if (bytes.includes(text)) return true
    // The text may begin in this piece and end in the next.
    tail = bytes.subarray(Math.max(0, bytes.length - Buffer.byteLength(text)))
  }
  return false
}

/** A page cannot choose the level: its browser does. */
export async function deflateRaw(bytes: ReadonlyBytes, level: number): Promise<Uint8Array> {
  if (!zlib) return throughStream(bytes, new CompressionStream('deflate-raw'), Infinity)
  if (bytes.length <= PIECE) return deflatePiece(zlib, bytes, { level })
  const pieces = Array.from({ length: Math.ceil(bytes.length / PIECE) }, (_, at) => at * PIECE)
  const packed = pieces.map(from => {
    const isLast = from + PIECE >= bytes.length
    return deflatePiece(zlib, bytes.subarray(from, from + PIECE), {
      level,
      // Each piece knows the end of the one before, and all but the last leave the stream open: together they are one.
      ...(from > 0 && { dictionary: forReading(bytes.subarray(from - WINDOW, from)) }),
      finishFlush: isLast ? zlib.constants.Z_FINISH : zlib.constants.Z_SYNC_FLUSH,
    })
  })
  return joined(await Promise.all(packed))
}

function deflatePiece({ deflateRaw: pack }: typeof Zlib, bytes: ReadonlyBytes, options: Zlib.ZlibOptions): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    pack(forReading(bytes), options, (error, packed) => (error ? reject(error) : resolve(packed)))
  })
}

export function crc32(bytes: ReadonlyBytes): number {
  if (zlib) return zlib.crc32(forReading(bytes))
  let crc = 0xffffffff
  for (const byte of bytes) crc = (crc >>> 8) ^ crcTable()[(crc ^ byte) & 255]!
  return (crc ^ 0xffffffff) >>> 0
}

async function throughStream(bytes: ReadonlyBytes, stream: GenericTransformStream, limit: number): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  let length = 0
  const reader = new Blob([forReading(bytes)])
    .stream()
    .pipeThrough(stream as CompressionStream)
    .getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) {
    length += read.value.length
    if (length > limit) {
      await reader.cancel()
      throw new RangeError(`more than ${limit} bytes`)
    }
    chunks.push(read.value)
  }
  return joined(chunks)
}

function joined(pieces: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const piece of pieces) {
    all.set(piece, at)
    at += piece.length
  }
  return all
}

let table: Uint32Array | undefined

function crcTable(): Uint32Array {
  return (table ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let crc = byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
    return crc
  }))
}
