// Keys of the "agile" encryption, the one that office programs write since 2010: each key is the password, hashed many times, and a
// constant that tells what the key is for.

import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'

/** How one half of the encryption works: that of the document, or that of its key. */
export interface AgileCipher {
  /** As in the file: "SHA512", "SHA1" ... */
  hashAlgorithm: string
  hashSize: number
  keyBits: number
  blockSize: number
  saltValue: Buffer
}

/** What a key or an initial vector is for. */
export const PURPOSE = {
  verifierInput: Buffer.from('fea7d2763b4b9e79', 'hex'),
  verifierHash: Buffer.from('d7aa0f6d3061344e', 'hex'),
  documentKey: Buffer.from('146e0be7abacd0d6', 'hex'),
  hmacKey: Buffer.from('5fb2ad010cb9e1f6', 'hex'),
  hmacValue: Buffer.from('a0677f02b22c8433', 'hex'),
}

/** The slow part, the same for all keys of a password. */
export function hashPassword(password: string, spinCount: number, { hashAlgorithm, saltValue }: AgileCipher): Buffer {
  let hash = hashOf(hashAlgorithm, saltValue, Buffer.from(password, 'utf16le'))
  const round = Buffer.alloc(4 + hash.length)
  for (let count = 0; count < spinCount; count++) {
    round.writeUInt32LE(count)
    hash.copy(round, 4)
    hash = hashOf(hashAlgorithm, round)
  }
  return hash
}

export function keyFor(purpose: Buffer, passwordHash: Buffer, { hashAlgorithm, keyBits }: AgileCipher): Buffer {
  return toLength(hashOf(hashAlgorithm, passwordHash, purpose), keyBits / 8)
}

export function vectorFor(purpose: Buffer, { hashAlgorithm, saltValue, blockSize }: AgileCipher): Buffer {
  return toLength(hashOf(hashAlgorithm, saltValue, purpose), blockSize)
}

/** AES in blocks; the last one is filled up with zeros. */
export function encryptBytes(bytes: Uint8Array, key: Buffer, vector: Buffer): Buffer {
  const cipher = createCipheriv(`aes-${key.length * 8}-cbc`, key, vector).setAutoPadding(false)
  const missing = -bytes.length & 15
  return Buffer.concat([cipher.update(bytes), cipher.update(Buffer.alloc(missing)), cipher.final()])
}

export function decryptBytes(bytes: Uint8Array, key: Buffer, vector: Buffer): Buffer {
  const cipher = createDecipheriv(`aes-${key.length * 8}-cbc`, key, vector).setAutoPadding(false)
  return Buffer.concat([cipher.update(bytes), cipher.final()])
}

export function hashOf(algorithm: string, ...parts: readonly Uint8Array[]): Buffer {
  const hash = createHash(algorithm)
  for (const part of parts) hash.update(part)
  return hash.digest()
}

/** The format fills up with this byte. */
function toLength(bytes: Buffer, length: number): Buffer {
  return Buffer.concat([bytes, Buffer.alloc(Math.max(0, length - bytes.length), 0x36)]).subarray(0, length)
}
