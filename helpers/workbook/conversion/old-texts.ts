// Texts whose letters have fonts of their own. All texts of an old workbook stand in one list, which goes on in another record wherever one is
// full, also within a text.

/** From that letter on. Those before the first run have the font of their cell. */
export interface OldRun {
  from: number
  font: number
}

const [TEXTS, CONTINUED, END] = [0xfc, 0x3c, 0x0a]
/** Before the first text stands how many there are. */
const HEAD_BYTES = 8

/** By the places of the texts in the list. */
export function readRuns(stream: Buffer): Map<number, readonly OldRun[]> {
  const found = new Map<number, readonly OldRun[]>()
  const texts = new TextList(partsOf(stream))
  texts.skip(HEAD_BYTES)
  for (let index = 0; !texts.isAtEnd; index++) {
    const runs = texts.next()
    if (runs.length > 0) found.set(index, runs)
  }
  return found
}

function partsOf(stream: Buffer): Buffer[] {
  const parts: Buffer[] = []
  for (let at = 0; at + 4 <= stream.length; at += 4 + stream.readUInt16LE(at + 2)) {
    const type = stream.readUInt16LE(at)
    if (type === END || (parts.length > 0 && type !== CONTINUED)) return parts
    if (type === TEXTS || parts.length > 0) parts.push(stream.subarray(at + 4, at + 4 + stream.readUInt16LE(at + 2)))
  }
  return parts
}

class TextList {
  readonly #parts: readonly Buffer[]
  #part = 0
  #at = 0

  constructor(parts: readonly Buffer[]) {
    this.#parts = parts
  }

  get isAtEnd(): boolean {
    this.#turn()
    return this.#part >= this.#parts.length
  }

  next(): OldRun[] {
    const letters = this.#number(2)
    const look = this.#number(1)
    const runs = (look & 8) === 0 ? 0 : this.#number(2)
    const extra = (look & 4) === 0 ? 0 : this.#number(4)
    this.#skipLetters(letters, look)
    const found = Array.from({ length: runs }, () => ({ from: this.#number(2), font: this.#number(2) }))
    this.skip(extra)
    return found
  }

  skip(bytes: number): void {
    for (let left = bytes; left > 0 && !this.isAtEnd;) {
      const step = Math.min(left, this.#room)
      this.#at += step
      left -= step
    }
  }

  /** A text that goes on in another record says there anew whether its letters take two bytes. */
  #skipLetters(count: number, look: number): void {
    let [left, width] = [count, 1 + (look & 1)]
    while (left > 0) {
      const step = Math.min(left, Math.floor(this.#room / width))
      this.#at += step * width
      left -= step
      if (left === 0) return
      this.#at = Infinity
      if (this.isAtEnd) return
      width = 1 + (this.#number(1) & 1)
    }
  }

  #number(bytes: 1 | 2 | 4): number {
    if (this.isAtEnd || this.#room < bytes) {
      this.#part = this.#parts.length
      return 0
    }
    this.#at += bytes
    return this.#parts[this.#part]!.readUIntLE(this.#at - bytes, bytes)
  }

  get #room(): number {
    return Math.max(0, (this.#parts[this.#part]?.length ?? 0) - this.#at)
  }

  #turn(): void {
    while (this.#part < this.#parts.length && this.#room === 0) {
      this.#part++
      this.#at = 0
    }
  }
}
