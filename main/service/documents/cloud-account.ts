// What one account has on this computer. Work that was begun for it may end when another account is signed in: it still finds its own
// folder, and its further requests fail, since they would go out in the other user's name.

import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { activeBrand, defaultApiBaseUrl, errorCode, type ReadonlyBytes } from '../../../common'
import { Turns, writeFileAtomicSync } from '../../files'
import { readJson } from '../../web'
import type { CallOptions, KestroClient } from '../client'
import { KestroNotSignedInError } from '../errors'
import { canonicalKestroPath } from '../paths'
import { COPIES_FOLDER } from '../records/cloud-documents'
import { BegunFiles } from './begun-files'
import { KnownCopies } from './known-copies'

export type UserId = string | number
/** Files that a document needs beside it, such as the pictures of a note: at the service it has none. */
export interface FilesBeside {
  /** The document with all that it needs, which is what is sent. */
  takeInside: (path: string, bytes: ReadonlyBytes) => Promise<ReadonlyBytes>
  /** After its download. */
  putBeside: (path: string) => Promise<void>
}

export class CloudAccount {
  readonly copies: KnownCopies
  readonly begun: BegunFiles
  /** Work on one document, and on one file that is sent, goes one after the other. */
  readonly turns = new Turns()

  constructor(
    readonly folder: string,
    private readonly client: KestroClient,
    /** The token of the sign-in that the account is served in; nothing while another one is, or none. */
    private readonly token: () => string | undefined,
    readonly filesBeside: FilesBeside,
  ) {
    this.copies = new KnownCopies(folder)
    this.begun = new BegunFiles(folder)
  }

  isBound(): boolean {
    return this.token() !== undefined
  }

  /** The answer to a success; its body is the caller's to read or to cancel. */
  async success(path: string, request?: RequestInit, options?: CallOptions): Promise<Response> {
    return this.client.kestroSuccess(path, request, { ...options, token: this.#ownToken() })
  }

  async delete(path: string): Promise<void> {
    await this.client.kestroDelete(path, { token: this.#ownToken() })
  }

  async json(path: string, request?: RequestInit, options?: CallOptions): Promise<unknown> {
    return readJson(await this.success(path, request, options))
  }

  #ownToken(): string {
    const token = this.token()
    if (!token) throw new KestroNotSignedInError()
    return token
  }
}

/** Pages name copies by their real path, and what is kept here must be found by it. */
export function cloudFolder(userDataFolder: string): string {
  return join(canonicalKestroPath(userDataFolder)!, COPIES_FOLDER)
}

/** The folder's name does not tell others on this computer who the user is. Users of two servers may have the same number. */
export function accountFolder(userDataFolder: string, userId: UserId): string {
  const root = cloudFolder(userDataFolder)
  const { apiBaseUrl } = activeBrand()
  const owner = apiBaseUrl === defaultApiBaseUrl() ? `${userId}` : `${userId}@${apiBaseUrl}`
  const digest = createHash('sha256')
    .update(`${saltIn(root)}:${owner}`)
    .digest('hex')
  return join(root, digest.slice(0, 16))
}

/** With another salt nobody would find his documents again, so only a missing one is made. */
function saltIn(root: string): string {
  const path = join(root, '.salt')
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    const salt = randomBytes(16).toString('hex')
    mkdirSync(root, { recursive: true })
    writeFileAtomicSync(path, salt, 0o600)
    return salt
  }
}
