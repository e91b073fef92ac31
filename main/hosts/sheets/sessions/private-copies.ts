// Copies of the user's workbooks, from which sessions read and saves begin. They go with their sessions, and with the program.

import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ownTemporaryFolder, removeOldFiles } from '../../../files'

const FOLDER = 'dovetrail-sheets-sessions'
/** What a killed program has left. Nobody has a workbook open for so long. */
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000
/** Copies for one page, which has a workbook and a draft of it, and others for as long as it saves. */
const MOST_COPIES = 30

export class PrivateCopies {
  /** With the pages for which they are. */
  readonly #paths = new Map<string, number>()

  constructor(private readonly temporaryFolder: string) {
    void removeOldFiles(ownTemporaryFolder(temporaryFolder, FOLDER), MAX_AGE_MS)
  }

  /** Where the next one may be written. Fails when the page forgets to close what it opens. */
  newPlace(pageId: number): string {
    if ([...this.#paths.values()].filter(id => id === pageId).length >= MOST_COPIES) throw new Error('Too many open workbooks.')
    const path = join(ownTemporaryFolder(this.temporaryFolder, FOLDER), `${randomUUID()}.xlsx`)
    this.#paths.set(path, pageId)
    return path
  }

  /** Never fails. */
  async remove(path: string): Promise<void> {
    this.#paths.delete(path)
    await rm(path, { force: true }).catch(error => console.warn('[sheets] a private copy could not be removed:', error))
  }

  async removeAll(): Promise<void> {
    await Promise.all([...this.#paths.keys()].map(path => this.remove(path)))
  }
}
