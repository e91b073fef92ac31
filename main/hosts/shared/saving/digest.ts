// SHA-256 of whole documents, in slices between which the program goes on.

import { createHash } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { forReading, type ReadonlyBytes } from '../../../../common'

/** Takes about 10 ms. */
const SLICE_BYTES = 4_000_000

/** In hexadecimal digits. */
export async function sha256Hex(bytes: ReadonlyBytes): Promise<string> {
  const hash = createHash('sha256')
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) {
    if (at > 0) await nextTurn()
    hash.update(forReading(bytes.subarray(at, at + SLICE_BYTES)))
  }
  return hash.digest('hex')
}
