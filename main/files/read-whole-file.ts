import { open } from 'node:fs/promises'
import { CodedError } from '../../common'

/** As that of `readFile`. Whoever asks Node for more at once ends the whole program. */
const MOST_BYTES = 2 ** 31 - 1

/**
 * The same as `readFile`, which fetches half a megabyte at a time and takes more than twice as long for a file of ten. `isShared`: for
 * several threads, as `sharedBytes`.
 */
export async function readWholeFile(path: string, isShared = false): Promise<Uint8Array> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    if (size > MOST_BYTES) throw new CodedError('ERR_FS_FILE_TOO_LARGE', `${path} has ${size} bytes`)
    const bytes = isShared ? new Uint8Array(new SharedArrayBuffer(size)) : Buffer.allocUnsafeSlow(size)
    let length = 0
    // A file that has become shorter meanwhile ends early.
    for (let read = -1; length < size && read !== 0; length += read) read = (await file.read(bytes, length, size - length)).bytesRead
    return bytes.subarray(0, length)
  } finally {
    await file.close()
  }
}
