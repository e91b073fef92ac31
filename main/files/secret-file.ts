// A file that holds one secret, protected by the system for its present user. Where the system cannot protect it, the secret is kept
// for this run only and nothing is written.

import { chmod, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { writeFileAtomic } from './atomic-write'

/** The runtime's secrets. */
export interface SecretKeeper {
  encrypt(secret: string): Promise<Uint8Array | undefined>
  decrypt(bytes: Uint8Array): Promise<string | undefined>
}

export class SecretFile {
  /** Read once in a run; what other programs do to the file is seen at the next start. */
  #secret: Promise<string | undefined> | undefined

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
  async write(secret: string): Promise<boolean> {
    this.#secret = Promise.resolve(secret)
    const bytes = await this.keeper.encrypt(secret)
    // An older secret would come back with the next start.
    if (!bytes) await rm(this.path, { force: true })
    else {
      await mkdir(dirname(this.path), { recursive: true })
      // The new file takes the rights of the old one, so there must be an old one that only the user can read.
      await writeFile(this.path, '', { flag: 'a', mode: 0o600 })
      await chmod(this.path, 0o600)
      await writeFileAtomic(this.path, bytes)
    }
    return bytes !== undefined
  }

  async remove(): Promise<void> {
    this.#secret = Promise.resolve(undefined)
    await rm(this.path, { force: true }).catch(() => undefined)
  }
}
