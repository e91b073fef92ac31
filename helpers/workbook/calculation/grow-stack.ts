// The engine calls itself once for each cell of a chain. As it comes, its stack ends after about a thousand, and the engine with it.

const MEMORY_SECTION = 5
const GLOBAL_SECTION = 6
const PAGES_PER_MEBIBYTE = 16
const PAGE = 65_536

/**
 * Gives a module built by Rust more stack: its memory starts larger, and the stack pointer at the new top. Its memory ends at
 * `mostMebibytes`, not at the four gigabytes that it could have.
 */
export function growStack(module: Uint8Array, extraMebibytes: number, mostMebibytes: number): Uint8Array<ArrayBuffer> {
  const out: Uint8Array[] = [module.subarray(0, 8)]
  const extraPages = extraMebibytes * PAGES_PER_MEBIBYTE
  let stackTop = 0
  for (let at = 8; at < module.length;) {
    const id = module[at]!
    const [length, start] = readLeb(module, at + 1)
    const end = start + length
    let body = module.subarray(start, end)
    if (id === MEMORY_SECTION) {
      // One memory: whether it has a largest size, then its first size in pages.
      const [pages] = readLeb(module, start + 2)
      stackTop = (pages + extraPages) * PAGE
      body = Buffer.from([1, 1, ...leb(pages + extraPages), ...leb(mostMebibytes * PAGES_PER_MEBIBYTE)])
    } else if (id === GLOBAL_SECTION) {
      // The first global is the stack pointer: a 32-bit number that can change, set by a constant.
      const [, first] = readLeb(module, start)
      if (module[first] !== 0x7f || module[first + 1] !== 1 || module[first + 2] !== 0x41) throw new Error('global 0 is no stack pointer')
      const [, rest] = readLeb(module, first + 3)
      body = Buffer.from([...module.subarray(start, first + 3), ...leb(stackTop), ...module.subarray(rest, end)])
    }
    out.push(Buffer.from([id, ...leb(body.length)]), body)
    at = end
  }
  return new Uint8Array(Buffer.concat(out))
}

function readLeb(bytes: Uint8Array, at: number): [value: number, next: number] {
  let value = 0
  for (let shift = 0; ; shift += 7) {
    const byte = bytes[at++]!
    value += (byte & 127) * 2 ** shift
    if (byte < 128) return [value, at]
  }
}

/** Also right as a signed number: a last group with bit 6 set gets one more byte. */
function leb(value: number): number[] {
  const bytes: number[] = []
  let left = value
  for (; left > 63; left = Math.floor(left / 128)) bytes.push((left & 127) | 128)
  return [...bytes, left]
}
