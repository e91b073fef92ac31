/**
 * Bytes that belong to somebody else, such as those of an opened file, from which the next save starts: nobody writes into them. Whoever
 * needs others takes `new Uint8Array(bytes)`, always a copy; `slice` is missing because that of a Node buffer is none.
 */
export interface ReadonlyBytes extends ArrayBufferView, Iterable<number> {
  readonly [index: number]: number
  readonly length: number
  at(index: number): number | undefined
  indexOf(byte: number, from?: number): number
  lastIndexOf(byte: number, from?: number): number
  includes(byte: number, from?: number): boolean
  every(is: (byte: number, index: number) => boolean): boolean
  some(is: (byte: number, index: number) => boolean): boolean
  findIndex(is: (byte: number, index: number) => boolean): number
  subarray(from?: number, to?: number): ReadonlyBytes
  toString(): string
}

/** The same memory, for libraries that are known to read only and ask for an array that could be written to. */
export function forReading({ buffer, byteOffset, byteLength }: ReadonlyBytes): Uint8Array<ArrayBuffer> {
  return new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength)
}
