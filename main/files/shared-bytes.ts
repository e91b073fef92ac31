import type { ReadonlyBytes } from '../../common'

/** Threads hold these at once, without copies for each: what they are sent for is read only. */
export function sharedBytes(bytes: ReadonlyBytes): Uint8Array {
  if (bytes.buffer instanceof SharedArrayBuffer) return new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const copy = new Uint8Array(new SharedArrayBuffer(bytes.length))
  copy.set(new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength))
  return copy
}
