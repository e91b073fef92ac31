// The encryption of office programs from 2007: the key is the password, hashed 50,000 times, and each block of 16 bytes is encrypted for
// itself.

import { createDecipheriv } from 'node:crypto'
import { CodedError } from '../../../common'
import type { EncryptedStreams } from './agile-document'
import { hashOf } from './agile-key'

const SPIN_COUNT = 50_000
const BLOCK_BYTES = 16
const SIZE_BYTES = 8
/** Where the length of the header stands, and behind it the header itself. */
const [HEADER_SIZE, HEADER] = [8, 12]
const KEY_BITS = 16
/** The length of a SHA-1 hash. */
const HASH_BYTES = 20
const HASHED_BYTES = 64

/** Fails with the code "wrong-password" or "damaged". */
export function decryptStandard({ info, document }: EncryptedStreams, password: string): Buffer {
  const keyBytes = info.readUInt32LE(HEADER + KEY_BITS) / 8
  if (![16, 24, 32].includes(keyBytes)) throw new CodedError('damaged', `a key of ${keyBytes} bytes`)
  const verifier = info.subarray(HEADER + info.readUInt32LE(HEADER_SIZE))
  const [salt, sealed, sealedHash] = [verifier.subarray(4, 20), verifier.subarray(20, 36), verifier.subarray(40, 72)]
  const key = keyOf(password, salt).subarray(0, keyBytes)
  const open = (bytes: Uint8Array): Buffer => {
    const cipher = createDecipheriv(`aes-${keyBytes * 8}-ecb`, key, null).setAutoPadding(false)
    return Buffer.concat([cipher.update(bytes), cipher.final()])
  }
  if (!hashOf('sha1', open(sealed)).equals(open(sealedHash).subarray(0, HASH_BYTES))) throw new CodedError('wrong-password')
  const blocks = document.subarray(SIZE_BYTES, document.length - ((document.length - SIZE_BYTES) % BLOCK_BYTES))
  return open(blocks).subarray(0, Number(document.readBigUInt64LE()))
}

function keyOf(password: string, salt: Uint8Array): Buffer {
  let hash = hashOf('sha1', salt, Buffer.from(password, 'utf16le'))
  const round = Buffer.alloc(4)
  for (let count = 0; count < SPIN_COUNT; count++) {
    round.writeUInt32LE(count)
    hash = hashOf('sha1', round, hash)
  }
  hash = hashOf('sha1', hash, Buffer.alloc(4))
  const filled = (byte: number): Buffer => Buffer.alloc(HASHED_BYTES, byte).map((one, at) => one ^ (hash[at] ?? 0)) as Buffer
  return Buffer.concat([hashOf('sha1', filled(0x36)), hashOf('sha1', filled(0x5c))])
}
