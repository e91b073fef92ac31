// Bytes to base64 text and back: by Node's buffers where they are, by what new browsers have, which is forty times as fast, or by what
// all have.

import type { ReadonlyBytes } from '../../../common'
/** TypeScript's library does not know these yet. */
interface NewBytes {
  toBase64?(): string
}
const NewBytes = Uint8Array as { fromBase64?(text: string): Uint8Array }

/** A call takes only some ten thousand arguments. A multiple of three, so that no piece but the last is padded. */
const CHUNK = 0x6000

export function toBase64(bytes: ReadonlyBytes): string {
  if (globalThis.Buffer) return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
  const known = (bytes as NewBytes).toBase64?.()
  if (known !== undefined) return known
  let text = ''
  for (let at = 0; at < bytes.length; at += CHUNK) text += btoa(String.fromCharCode(...bytes.subarray(at, at + CHUNK)))
  return text
}

/** White space is passed over. Text that is no base64 gives what can be read of it, or nothing. */
export function fromBase64(text: string): Uint8Array {
  if (globalThis.Buffer) return new Uint8Array(Buffer.from(text, 'base64'))
  try {
    if (NewBytes.fromBase64) return NewBytes.fromBase64(text)
    return Uint8Array.from(atob(text), character => character.charCodeAt(0))
  } catch {
    return new Uint8Array()
  }
}
