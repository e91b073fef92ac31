// Texts that their files do not hold yet. They lie in the program's own folder while the user writes, and while a file can only be
// written in place, because its folder allows no new ones or another program holds it open. If the program ends meanwhile, the next
// opening finds them. A document is named by the path of its file, one without a file by a name of its own.

import { createHash } from 'node:crypto'
import { mkdir, readFile, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode, errorText, parseRecord } from '../../../common'
import { Turns, writeFileAtomic } from '../../files'
import { isDraftName, type DiskState } from '../shared'

export interface UnsavedText {
  text: string
  /** Of the file when its text was opened or saved last; missing for one that was being written. */
  diskState?: DiskState
}

export class UnsavedTexts {
  readonly #turns = new Turns()

  constructor(private readonly folder: string) {}

  keep(document: string, unsaved: UnsavedText): Promise<void> {
    return this.#turns.take(document, async () => {
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(this.#placeOf(document), JSON.stringify(unsaved))
    })
  }

  /** `beforeReplace` may still keep the file from being replaced, by a failure. */
  async writeFile(path: string, text: string, beforeReplace: () => void): Promise<void> {
    await writeFileAtomic(path, text, { keepSafe: () => this.keep(path, { text }), beforeReplace: async () => beforeReplace() })
  }

  async find(document: string): Promise<UnsavedText | undefined> {
    try {
      const { text, diskState } = parseRecord(await readFile(this.#placeOf(document), 'utf8'))
      return typeof text === 'string' ? { text, ...(diskState !== undefined && { diskState: diskState as DiskState }) } : undefined
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') console.warn('[markdown] an unsaved text could not be read:', errorText(error))
      return undefined
    }
  }

  /** The document has been saved since, or its changes were given up. Never fails: a text that stays is shown once too often, no more. */
  async forget(document: string): Promise<void> {
    await this.#turns
      .take(document, () => rm(this.#placeOf(document), { force: true }))
      .catch((error: unknown) => console.warn('[markdown] an unsaved text could not be removed:', errorText(error)))
  }

  /** The names of those without a file that were kept last before this time. */
  async newDocuments(before: number): Promise<string[]> {
    const files = await readdir(this.folder).catch(() => [])
    const names = files.map(file => file.replace(/\.json$/, '')).filter(isDraftName)
    const times = await Promise.all(names.map(async name => (await stat(this.#placeOf(name))).mtimeMs))
    return names.filter((_, index) => times[index]! < before)
  }

  /** Resolves when everything that was asked for is on disk. */
  end(): Promise<void> {
    return this.#turns.end()
  }

  #placeOf(document: string): string {
    const name = isDraftName(document) ? document : createHash('sha256').update(document).digest('hex')
    return join(this.folder, `${name}.json`)
  }
}
