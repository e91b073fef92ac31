// Bytes of a picture. All numbers are little-endian. Whoever reads past the end gets a RangeError, which ends the record being read.

export class Bytes {
  readonly array: Uint8Array
  readonly #view: DataView

  constructor(array: Uint8Array) {
    this.array = array
    this.#view = new DataView(array.buffer, array.byteOffset, array.byteLength)
  }

  get length(): number {
    return this.array.length
  }

  uint8(at: number): number {
    return this.#view.getUint8(at)
  }

  uint16(at: number): number {
    return this.#view.getUint16(at, true)
  }

  int16(at: number): number {
    return this.#view.getInt16(at, true)
  }

  uint32(at: number): number {
    return this.#view.getUint32(at, true)
  }

  int32(at: number): number {
    return this.#view.getInt32(at, true)
  }

  float32(at: number): number {
    return this.#view.getFloat32(at, true)
  }

  /** Without a length, up to the end. */
  part(from: number, length = this.length - from): Bytes {
    if (from < 0 || length < 0 || from + length > this.length) throw new RangeError(`${from} + ${length} of ${this.length}`)
    return new Bytes(this.array.subarray(from, from + length))
  }

  /** So many units of UTF-16, or fewer when one is zero. */
  text(at: number, units: number): string {
    const text = new TextDecoder('utf-16le').decode(this.part(at, units * 2).array)
    const end = text.indexOf('\0')
    return end < 0 ? text : text.slice(0, end)
  }

  /** A list of numbers, all of the same kind. */
  list(kind: 'uint8' | 'int16' | 'int32' | 'uint32' | 'float32', at: number, count: number): number[] {
    const size = SIZES[kind]
    if (count < 0 || at + count * size > this.length) throw new RangeError(`${count} numbers at ${at} of ${this.length}`)
    return Array.from({ length: count }, (_, index) => this[kind](at + index * size))
  }
}

const SIZES = { uint8: 1, int16: 2, int32: 4, uint32: 4, float32: 4 }

export function joined(parts: readonly Uint8Array[]): Bytes {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return new Bytes(whole)
}

/** A record that ends before its fields do draws nothing, and the picture goes on. */
export async function skipDamaged(read: () => unknown): Promise<void> {
  try {
    await read()
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
}
