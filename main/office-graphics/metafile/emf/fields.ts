// What many records of an EMF hold alike. Offsets count from the record's start.

import type { Bytes } from '../bytes'
import type { DeviceContext } from '../gdi/device-context'
import type { Dib } from '../gdi/bitmaps'
import type { Box } from '../matrix'

export type Handler = (dc: DeviceContext, record: Bytes) => void

export function pairAt(record: Bytes, at: number): [x: number, y: number] {
  return [record.int32(at), record.int32(at + 4)]
}

export function boxAt(record: Bytes, at: number): Box {
  return { left: record.int32(at), top: record.int32(at + 4), right: record.int32(at + 8), bottom: record.int32(at + 12) }
}

/** Four numbers tell where the header of a bitmap and its pixels lie; all are 0 when there is none. */
export function dibAt(record: Bytes, at: number): Dib | undefined {
  const [header, headerSize, bits, bitsSize] = record.list('uint32', at, 4) as [number, number, number, number]
  if (header === 0 || headerSize === 0 || bits === 0 || bitsSize === 0) return undefined
  return { header: record.part(header, headerSize), bits: record.part(bits, Math.min(bitsSize, record.length - bits)) }
}
