// Pictures that nobody shows any more go here instead of into nothing: the user may undo what took them out of a text, or paste the
// text into another document. They come back when something shows them again, until the program ends.

import { copyFile, mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { errorCode } from '../../../../common'
import { copyToFreeName } from '../../../files'
import { addOwnedRecord } from './create-asset'
import { assetsDirFor, sha256File } from './manifest'
import { namesIn } from './references'

export class DiscardedImages {
  /** Where each file is now, by the path that it had. */
  readonly #places = new Map<string, string>()
  #count = 0
  /** What an earlier run has left after a crash goes before the first file comes. */
  #emptied?: Promise<void>

  constructor(private readonly folder: string) {}

  async discard(path: string): Promise<void> {
    this.#emptied ??= this.#empty()
    await this.#emptied
    await mkdir(this.folder, { recursive: true, mode: 0o700 })
    const place = join(this.folder, String(++this.#count))
    await copyFile(path, place)
    await rm(path)
    this.#places.set(path, place)
  }

  /** The document was saved elsewhere without these pictures of its old folder. */
  leaveBehind(oldDocumentPath: string, documentPath: string, names: readonly string[]): void {
    const [from, to] = [assetsDirFor(oldDocumentPath), assetsDirFor(documentPath)]
    for (const name of names) this.#places.set(join(to, name), join(from, name))
  }

  /** Brings back those of which the document's text speaks again. */
  async restore(documentPath: string, text: string): Promise<void> {
    const folder = assetsDirFor(documentPath)
    const names = [...this.#places.keys()].filter(path => dirname(path) === folder).map(path => basename(path))
    for (const name of namesIn(text, new Set(names))) {
      const path = join(folder, name)
      const place = this.#places.get(path)!
      try {
        // What was left behind may have been taken away there.
        await copyToFreeName(this.#places.get(place) ?? place, path)
      } catch (error) {
        // Another picture has the name by now, or the user has removed this one.
        if (errorCode(error) === 'EEXIST' || errorCode(error) === 'ENOENT') continue
        throw error
      }
      this.#places.delete(path)
      await addOwnedRecord(documentPath, { name, sha256: await sha256File(path) })
    }
  }

  async clear(): Promise<void> {
    this.#places.clear()
    await this.#empty()
  }

  #empty(): Promise<void> {
    return rm(this.folder, { recursive: true, force: true })
  }
}
