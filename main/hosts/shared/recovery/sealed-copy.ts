// Recovery copies of a document with a password. Each is sealed with a key of its own, which the password unlocks: while that is being
// changed, the old one and the new one do, and whatever happens then, the password that the file has opens the copy.

import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { forReading, type ReadonlyBytes } from '../../../../common'

/** In base64. Without a salt it is the key itself: the document has no password any more. */
export interface KeyLock {
  salt?: string
  key: string
}

export interface CopyKey {
  key: Buffer
  locks: readonly KeyLock[]
}

const CIPHER = 'aes-256-gcm'
const MARK = Buffer.from('sealed copy\n')
const NONCE_BYTES = 12
const TAG_BYTES = 16

const derive = promisify<string, Buffer, number, Buffer>(scrypt)

export async function newCopyKey(password: string): Promise<CopyKey> {
  const key = randomBytes(32)
  return { key, locks: [await lockKey(key, password)] }
}

export async function lockKey(key: Buffer, password: string | null): Promise<KeyLock> {
  if (password === null) return { key: key.toString('base64') }
  const salt = randomBytes(16)
  return { salt: salt.toString('base64'), key: encrypt(key, await derive(password, salt, 32)).toString('base64') }
}

/** Nothing when the password is another one. */
export async function openLock({ salt, key }: KeyLock, password: string | null): Promise<Buffer | undefined> {
  const bytes = Buffer.from(key, 'base64')
  if (salt === undefined) return bytes
  return password === null ? undefined : decrypt(bytes, await derive(password, Buffer.from(salt, 'base64'), 32))
}

export async function openLocks(locks: readonly KeyLock[], password: string | null): Promise<Buffer | undefined> {
  for (const lock of locks) {
    const key = await openLock(lock, password)
    if (key) return key
  }
  return undefined
}

export function sealCopy(bytes: ReadonlyBytes, key: Buffer): Buffer {
  return Buffer.concat([MARK, encrypt(forReading(bytes), key)])
}

export function isSealedCopy(copy: Uint8Array): boolean {
  return MARK.equals(copy.subarray(0, MARK.length))
}

/** Nothing when it is damaged, or when none of these locks leads to its key: a program that was killed may have left some of another copy. */
export async function unsealCopy(copy: Uint8Array, locks: readonly KeyLock[], password: string | null): Promise<Uint8Array | undefined> {
  for (const lock of locks) {
    const key = await openLock(lock, password)
    const bytes = key && decrypt(copy.subarray(MARK.length), key)
    if (bytes) return new Uint8Array(bytes)
  }
  return undefined
}

function encrypt(bytes: Uint8Array, key: Buffer): Buffer {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv(CIPHER, key, nonce)
  const sealed = [cipher.update(bytes), cipher.final()]
  return Buffer.concat([nonce, cipher.getAuthTag(), ...sealed])
}

function decrypt(bytes: Uint8Array, key: Buffer): Buffer | undefined {
  const [begin, end] = [NONCE_BYTES, NONCE_BYTES + TAG_BYTES]
  try {
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, begin)).setAuthTag(bytes.subarray(begin, end))
    return Buffer.concat([decipher.update(bytes.subarray(end)), decipher.final()])
  } catch {
    return undefined
  }
}
