// A file that holds one secret, protected by the system for its present user. Where the system cannot protect it, the secret is kept
// for this run only and nothing is written.

import { mkdir, readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { errorText } from '../../common'
import { writeFileAtomic } from './atomic-write'
import { Turns } from './turns'

/** The runtime's secrets. */
export interface SecretKeeper {
  encrypt(secret: string): Promise<Uint8Array | undefined>
  decrypt(bytes: Uint8Array): Promise<string | undefined>
}

export class SecretFile {
  /** Read once in a run; what other programs do to the file is seen at the next start. */
  #secret: Promise<string | undefined> | undefined
  /** The system may ask the user before it encrypts. A removal meanwhile has to wait, or the secret would come back. */
  readonly #changes = new Turns()

  constructor(
    private readonly path: string,
    private readonly keeper: SecretKeeper,
  ) {}

  /** Older versions left some files in the clear. */
  read(): Promise<string | undefined> {
    this.#secret ??= readFile(this.path).then(
      async bytes => (await this.keeper.decrypt(bytes)) ?? bytes.toString('utf8'),
      () => undefined,
    )
    return this.#secret
  }

  /** False when the secret lasts for this run only. */
  write(secret: string): Promise<boolean> {
    this.#secret = Promise.resolve(secret)
    return this.#changes.take(this.path, async () => {
      const bytes = await this.keeper.encrypt(secret)
      // An older secret would come back with the next start.
      if (!bytes) await rm(this.path, { force: true })
      else {
        await mkdir(dirname(this.path), { recursive: true })
        await writeFileAtomic(this.path, bytes, { mode: 0o600 })
      }
      return bytes !== undefined
    })
  }

  /** For this run the secret is gone in any case. */
  remove(): Promise<void> {
    this.#secret = Promise.resolve(undefined)
    return this.#changes.take(this.path, async () => {
      try {
        await rm(this.path, { force: true })
      } catch (error) {
        console.error(`[secrets] ${this.path} cannot be removed and comes back with the next start:`, errorText(error))
      }
    })
  }
}
