// The device token signs this computer in to the legal service. It belongs to the server that issued it, and counts only while that
// server is the one in use.

import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { activeBrand, parseRecord, textOf } from '../../common'
import { SecretFile, type SecretKeeper } from '../files'

export interface StoredToken {
  token: string
  /** Nothing for a token of an older version, which counts for every server. */
  server: string | null
}

/** The service puts it at the head of every token that it issues. */
const TOKEN_PREFIX = 'kestro_device_'

export class TokenStore {
  /** "signed-out": nobody is signed in any more, whoever ended it. */
  readonly authEvents = new EventEmitter<{ 'signed-out': [] }>()
  readonly #file: SecretFile
  /** Undefined until the file has been read. */
  #record: StoredToken | null | undefined
  #hasWarned = false

  constructor(userDataFolder: string, keeper: SecretKeeper) {
    this.#file = new SecretFile(join(userDataFolder, 'kestro-auth.bin'), keeper)
  }

  /** Nothing before the first question for it. */
  get current(): string | undefined {
    return this.#record?.token
  }

  async loadStoredToken(): Promise<StoredToken | null> {
    if (this.#record === undefined) {
      const text = await this.#file.read()
      // A sign-in may have ended meanwhile.
      if (this.#record === undefined) this.#record = parseStored(text ?? '')
    }
    return this.#record
  }

  /** The token to send to the server in use. */
  async loadToken(): Promise<string | undefined> {
    const stored = await this.loadStoredToken()
    return stored && (stored.server === null || stored.server === normalizeServer(activeBrand().apiBaseUrl)) ? stored.token : undefined
  }

  /** Fails when the file cannot be written; then the token before it is still the one that counts. */
  async saveToken(token: string, server: string): Promise<void> {
    const before = await this.loadStoredToken()
    const record = { token, server: normalizeServer(server) }
    this.#record = record
    try {
      const isKept = await this.#file.write(JSON.stringify(record))
      if (!isKept && !this.#hasWarned) {
        this.#hasWarned = true
        console.warn('[kestro-auth] this system keeps no secrets: the sign-in lasts until the program ends')
      }
    } catch (error) {
      if (this.#record === record) this.#record = before
      throw error
    }
  }

  /** Ends the sign-in that this token stands for, and no newer one: answers to old requests may come late. */
  async endSession(token: string): Promise<void> {
    await this.loadStoredToken()
    if (this.#record?.token !== token) return
    this.#record = null
    this.authEvents.emit('signed-out')
    await this.#file.remove()
  }
}

function normalizeServer(address: string): string {
  return address.trim().replace(/\/+$/, '').toLowerCase()
}

/** Older versions stored the bare token. */
function parseStored(text: string): StoredToken | null {
  if (text.startsWith(TOKEN_PREFIX)) return { token: text, server: null }
  const { token, server } = parseRecord(text)
  if (!textOf(token).startsWith(TOKEN_PREFIX)) return null
  return { token: textOf(token), server: typeof server === 'string' ? normalizeServer(server) : null }
}
