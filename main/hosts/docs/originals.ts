// A copy of every file as it was when it was opened, each content once. The oldest go when there are too many.

import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pathExists, writeFileAtomic } from '../../files'

const ORIGINALS_MAX_BYTES = 500 * 1024 * 1024

export class Originals {
  #isPruning = false

  constructor(
    private readonly folder: string,
    private readonly maxBytes = ORIGINALS_MAX_BYTES,
  ) {}

  /** Never fails: a full disk must not keep the user from opening the document. */
  async archiveOriginal(hash: string, bytes: Uint8Array): Promise<void> {
    const copy = join(this.folder, `${hash}.docx`)
    try {
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      if (!(await pathExists(copy))) await writeFileAtomic(copy, bytes)
    } catch (error) {
      console.warn('[docs] no copy of the original could be kept:', error)
    }
    await this.pruneOriginals()
  }

  async pruneOriginals(): Promise<void> {
    if (this.#isPruning) return
    this.#isPruning = true
    try {
      const files = await this.#oldestFirst()
      let total = files.reduce((sum, { size }) => sum + size, 0)
      for (const { path, size } of files) {
        if (total <= this.maxBytes) break
        await rm(path).then(
          () => (total -= size),
          () => undefined,
        )
      }
    } catch (error) {
      console.warn('[docs] the copies of originals could not be pruned:', error)
    } finally {
      this.#isPruning = false
    }
  }

  async #oldestFirst(): Promise<{ path: string; size: number; mtimeMs: number }[]> {
    const names = await readdir(this.folder)
    const files = await Promise.all(
      names.map(async name => {
        const path = join(this.folder, name)
        const status = await stat(path).catch(() => undefined)
        return status?.isFile() ? [{ path, size: status.size, mtimeMs: status.mtimeMs }] : []
      }),
    )
    return files.flat().toSorted((one, other) => one.mtimeMs - other.mtimeMs)
  }
}
