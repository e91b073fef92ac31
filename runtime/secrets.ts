// Small secrets are encrypted with a random key that the system's keyring keeps for the present user.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from './types'

/** Where the key is kept; both operations fail where the system has no usable keyring. */
export interface KeyStore {
  read(): Promise<string | null>
  write(key: string): Promise<void>
}

const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

export function createSecrets(store: KeyStore): Secrets {
  let pending: Promise<Buffer | undefined> | undefined

  // Asked once for all who wait, since the system may ask the user; asked again after a failure, since he may unlock it later.
  const key = (): Promise<Buffer | undefined> => {
    pending ??= keyFrom(store).then(
      found => found,
      () => (pending = undefined),
    )
    return pending
  }

  return {
    async encrypt(secret) {
      const secretKey = await key()
      if (!secretKey) return undefined
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, secretKey, nonce)
      const body = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), body])
    },

    async decrypt(bytes) {
      const secretKey = await key()
      if (!secretKey || bytes.length < NONCE_BYTES + TAG_BYTES) return undefined
      const cipher = createDecipheriv(CIPHER, secretKey, bytes.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES })
      cipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      try {
        return Buffer.concat([cipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), cipher.final()]).toString('utf8')
      } catch {
        return undefined
      }
    },
  }
}

/** The keyring's entry bears the program's name, so that its user knows whose it is. */
export function systemKeyring(programName: () => string): KeyStore {
  const entry = async () => {
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // The other store of Linux, the kernel's, forgets everything at the next start of the machine.
    return new AsyncEntry(programName(), 'secrets', { linux: { store: 'secret-service' } })
  }
  return {
    read: async () => (await entry()).getPassword(),
    write: async key => (await entry()).setPassword(key),
  }
}

async function keyFrom(store: KeyStore): Promise<Buffer> {
  const kept = Buffer.from((await store.read()) ?? '', 'base64')
  if (kept.length === KEY_BYTES) return kept
  const made = randomBytes(KEY_BYTES)
  await store.write(made.toString('base64'))
  return made
}
