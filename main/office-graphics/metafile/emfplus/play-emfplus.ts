// EMF+ records, which travel in comments of an EMF. One player takes them all, since a drawing goes on from comment to comment.

import { joined, skipDamaged, type Bytes } from '../bytes'
import { MAX_RECORDS } from '../metafile'
import { readObject } from './objects'
import type { PlusContext } from './plus-context'
import { PLUS_RECORDS } from './records'

const HEADER = 0x4001
const END = 0x4002
/** From here to the next comment, the records of the EMF itself draw. */
const LEAVE_DRAWING = 0x4004
const OBJECT = 0x4008
const GOES_ON = 0x8000
const HEADER_SIZE = 12

export class PlusPlayer {
  /** Whether the other records of the picture are to be drawn. */
  leavesDrawing = true
  readonly #dc: PlusContext
  #count = 0
  /** An object that is still to be completed. */
  #partial: { size: number; parts: Bytes[] } | undefined

  constructor(dc: PlusContext) {
    this.#dc = dc
  }

  async play(records: Bytes): Promise<void> {
    for (let at = 0; at + HEADER_SIZE <= records.length && this.#count < MAX_RECORDS; this.#count++) {
      const [type, flags, size] = [records.uint16(at), records.uint16(at + 2), records.uint32(at + 4)]
      if (size < HEADER_SIZE || at + size > records.length) return
      const data = records.part(at + HEADER_SIZE, Math.min(size - HEADER_SIZE, records.uint32(at + 8)))
      at += size
      this.leavesDrawing = type === LEAVE_DRAWING || (type === END && this.leavesDrawing)
      if (type === HEADER) this.#dc.dotsPerInch = data.uint32(8) || 96
      else await skipDamaged(() => (type === OBJECT ? this.#readObject(flags, data) : PLUS_RECORDS[type]?.(this.#dc, data, flags)))
    }
  }

  /** Each part of a large object begins with the size of the whole. */
  #readObject(flags: number, data: Bytes): void {
    if ((flags & GOES_ON) !== 0) this.#partial ??= { size: data.uint32(0), parts: [] }
    const partial = this.#partial
    if (!partial) return this.#define(flags, data)
    partial.parts.push(data.uint32(0) === partial.size ? data.part(4) : data)
    const parts = partial.parts.map(({ array }) => array)
    if (parts.reduce((length, part) => length + part.length, 0) < partial.size) return
    this.#partial = undefined
    this.#define(flags, joined(parts))
  }

  #define(flags: number, data: Bytes): void {
    const object = readObject((flags >> 8) & 127, data)
    if (object) this.#dc.objects.set(flags & 255, object)
  }
}
