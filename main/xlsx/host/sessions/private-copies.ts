// Copies of the user's workbooks, from which sessions read and saves begin. They go with their sessions, and with the program.

import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ownTemporaryFolder, removeOldFiles } from '../../../files'

const FOLDER = 'dovetrail-sheets-sessions'
/** What a killed program has left. Nobody has a workbook open for so long. */
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000

export class PrivateCopies {
  readonly #paths = new Set<string>()

  constructor(private readonly temporaryFolder: string) {
    void removeOldFiles(ownTemporaryFolder(temporaryFolder, FOLDER), MAX_AGE_MS)
  }

  /** Where the next one may be written. */
  newPlace(): string {
    const path = join(ownTemporaryFolder(this.temporaryFolder, FOLDER), `${randomUUID()}.xlsx`)
    this.#paths.add(path)
    return path
  }

  /** Never fails. */
  async remove(path: string): Promise<void> {
    this.#paths.delete(path)
    await rm(path, { force: true }).catch(error => console.warn('[sheets] a private copy could not be removed:', error))
  }

  async removeAll(): Promise<void> {
    await Promise.all([...this.#paths].map(path => this.remove(path)))
  }
}
