// Lines about a document with a password, which that opens and nothing else.

import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto'
import { parseRecord } from '../../common'

/** A key that is made of a password. */
export interface Seal {
  password: string
  key: Buffer
}

const CIPHER = 'aes-256-gcm'
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Two chats have different keys, also when their documents have one password. It takes about as long as trying one on a document. */
export function sealOf(password: string, chatId: string): Seal {
  return { password, key: scryptSync(password, chatId, 32) }
}

export function sealLine(line: string, { key }: Pick<Seal, 'key'>): string {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv(CIPHER, key, nonce)
  const sealed = Buffer.concat([cipher.update(line), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64')
}

/** Nothing when it has another seal, or is damaged. */
export function openLine(line: string, { key }: Pick<Seal, 'key'>): string | undefined {
  const bytes = Buffer.from(line, 'base64')
  const [begin, end] = [NONCE_BYTES, NONCE_BYTES + TAG_BYTES]
  try {
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, begin)).setAuthTag(bytes.subarray(begin, end))
    return decipher.update(bytes.subarray(end), undefined, 'utf8') + decipher.final('utf8')
  } catch {
    return undefined
  }
}

export function isSealed(line: string): boolean {
  return /^[a-z\d+/]+=*$/i.test(line)
}

/** A line that gives the old key to whoever has the next one; to everybody when there is no next one. */
export function keyLine({ key }: Seal, next: Seal | undefined): string {
  const text = key.toString('base64')
  return JSON.stringify(next ? { sealedKey: sealLine(text, next) } : { key: text })
}

export function isKeyLine(line: string): boolean {
  return /^\{"(?:sealedKey|key)":/.test(line)
}

/** All that open lines of this chat for who has this seal. */
export function keysIn(lines: readonly string[], seal: Seal | undefined): Pick<Seal, 'key'>[] {
  const given = lines.filter(isKeyLine).flatMap(line => {
    const { key, sealedKey } = parseRecord(line)
    const text = typeof sealedKey === 'string' && seal ? openLine(sealedKey, seal) : key
    return typeof text === 'string' ? [{ key: Buffer.from(text, 'base64') }] : []
  })
  return seal ? [seal, ...given] : given
}
