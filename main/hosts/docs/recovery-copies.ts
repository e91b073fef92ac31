// Work that is not saved yet, kept in the program's own folder: at most one copy for each document, offered when that is opened
// again. A copy goes only when the file on disk holds at least as much, or when the user gives the changes up.

import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from '../../../common'
import { removeInterruptedWrites, writeFileAtomic } from '../../files'
import { Turns } from './turns'

export class RecoveryCopies {
  readonly #turns = new Turns()
  /** When the copies of this run were asked for, counted in steps. */
  readonly #writtenAt = new Map<string, number>()
  #step = 0

  constructor(private readonly folder: string) {}

  recoveryPathFor(documentPath: string): string {
    return join(this.folder, `${createHash('sha1').update(documentPath).digest('hex').slice(0, 16)}.docx`)
  }

  /**
   * Of two states the later asked for stays, however long each takes to make. False when `makeBytes` gives nothing, since the work
   * may not be kept any more.
   */
  write(documentPath: string, makeBytes: () => Promise<Uint8Array | undefined>, askedAt = this.now()): Promise<boolean> {
    const copy = this.recoveryPathFor(documentPath)
    return this.#turns.take(copy, async () => {
      if (!this.#isOlder(copy, askedAt)) return true
      const bytes = await makeBytes()
      if (!bytes) return false
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(copy, bytes)
      this.#writtenAt.set(copy, askedAt)
      return true
    })
  }

  /** Nothing when there is none. */
  async read(documentPath: string): Promise<{ bytes: Uint8Array; mtimeMs: number } | undefined> {
    const copy = this.recoveryPathFor(documentPath)
    void removeInterruptedWrites(copy)
    try {
      const { mtimeMs } = await stat(copy)
      return { bytes: await readFile(copy), mtimeMs }
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') console.warn('[docs] a recovery copy could not be read:', error)
      return undefined
    }
  }

  /** Steps tell what was asked for first. A save takes its own before it begins: work that comes later is spared by `clear…`. */
  now(): number {
    return ++this.#step
  }

  /**
   * Just before a save replaces the file: should the program end between that and the removal of the copy, the equal times tell that
   * nothing in it is unsaved.
   */
  async dateLikeFile(documentPath: string, mtimeMs: number, savedAt: number): Promise<void> {
    const copy = this.recoveryPathFor(documentPath)
    await this.#turns.take(copy, async () => {
      if (this.#isOlder(copy, savedAt)) await utimes(copy, mtimeMs / 1000, mtimeMs / 1000).catch(() => undefined)
    })
  }

  /** Never fails: a copy that stays is offered once too often, no more. */
  async clearRecoveryCopy(documentPath: string, savedAt = Infinity): Promise<void> {
    const copy = this.recoveryPathFor(documentPath)
    const clear = async (): Promise<void> => {
      if (this.#isOlder(copy, savedAt)) return rm(copy, { force: true })
      // Clearly later than the file that was just saved, beside which it would count as outdated.
      const later = new Date(Date.now() + 1_000)
      return utimes(copy, later, later)
    }
    await this.#turns.take(copy, clear).catch(error => console.warn('[docs] a recovery copy could not be removed:', error))
  }

  /** After the document's file was renamed. */
  async move(oldPath: string, newPath: string): Promise<void> {
    const [from, to] = [this.recoveryPathFor(oldPath), this.recoveryPathFor(newPath)]
    await this.#turns.take(from, () =>
      rename(from, to).catch(error => {
        if (errorCode(error) !== 'ENOENT') console.warn('[docs] a recovery copy could not follow its document:', error)
      }),
    )
  }

  #isOlder(copy: string, step: number): boolean {
    return (this.#writtenAt.get(copy) ?? 0) < step
  }
}
