// A PDF that opens with its password only, in the oldest and simplest way of the format.

import { createHash } from 'node:crypto'
import { pdfBytes } from './pdf'

const PADDING = Buffer.from('28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a', 'hex')
/**
 * 40 bits, the key length of this first version of the encryption.
 */
const KEY_BYTES = 5
const EVERYTHING = -4
const PRINTING = 4
const ID = Buffer.alloc(16)
/** The number of the only page's drawing, as `pdfBytes` gives it. */
const DRAWING = 7

export function protectedPdf(content: string, password: string, { mayPrint = true } = {}): Uint8Array {
  // Taking 4 from -4 gives -8, which clears just the bit for printing and leaves the higher ones
  // set.
  const allowed = mayPrint ? EVERYTHING : EVERYTHING - PRINTING
  // Exactly 32 bytes: a password of 3 letters is followed by the first 29 bytes of the padding,
  // and a longer one is cut.
  const padded = Buffer.concat([Buffer.from(password, 'latin1'), PADDING]).subarray(0, PADDING.length)
  // The one password serves as the owner's and the user's, so it is encrypted with a key made from
  // itself.
  const owner = rc4(md5(padded).subarray(0, KEY_BYTES), padded)
  const permissions = Buffer.alloc(4)
  permissions.writeInt32LE(allowed)
  // A reader repeats this sum from /O, /P and /ID, so the same values must stand in the file.
  const key = md5(padded, owner, permissions, ID).subarray(0, KEY_BYTES)
  // The object's number in three bytes, lowest first, then its generation in two.
  const drawingKey = md5(key, Buffer.from([DRAWING, 0, 0, 0, 0])).subarray(0, KEY_BYTES + 5)
  const file = pdfBytes([rc4(drawingKey, Buffer.from(content, 'latin1')).toString('latin1')])
  const hex = (bytes: Buffer) => `<${bytes.toString('hex')}>`
  // /U lets a reader test a password: its key must turn the padding into these bytes.
  const lock = `/Filter/Standard/V 1/R 2/P ${allowed}/O${hex(owner)}/U${hex(rc4(key, PADDING))}`
  const text = Buffer.from(file).toString('latin1')
  // Relies on `pdfBytes` writing exactly this root entry. Latin-1 keeps one character per byte, so
  // the encrypted drawing survives the detour through text.
  return Uint8Array.from(Buffer.from(text.replace('/Root 1 0 R', `/Root 1 0 R/Encrypt<<${lock}>>/ID[${hex(ID)}${hex(ID)}]`), 'latin1'))
}

function md5(...parts: readonly Buffer[]): Buffer {
  return createHash('md5').update(Buffer.concat(parts)).digest()
}

/**
 * The state is built anew for each call, so equal keys give equal streams, and a second run with
 * the key decrypts.
 */
function rc4(key: Buffer, data: Buffer): Buffer {
  const state = Array.from({ length: 256 }, (_, index) => index)
  const swap = (a: number, b: number): void => void ([state[a], state[b]] = [state[b]!, state[a]!])
  for (let i = 0, j = 0; i < 256; i++) {
    j = (j + state[i]! + key[i % key.length]!) & 255
    swap(i, j)
  }
  let i = 0
  let j = 0
  return Buffer.from(
    data.map(byte => {
      i = (i + 1) & 255
      j = (j + state[i]!) & 255
      swap(i, j)
      return byte ^ state[(state[i]! + state[j]!) & 255]!
    }),
  )
}
