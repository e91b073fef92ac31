// Work that is not saved yet, kept in the program's own folder: at most one copy for each document, offered when that is opened
// again. A copy goes only when the file on disk holds at least as much, or when the user gives the changes up. A document is named by
// the path of its file, one without a file by a name of its own. Each copy belongs to one owner, a page or a document that several
// pages show, and no other touches it.

import { createHash } from 'node:crypto'
import { mkdir, readFile, readdir, rename, rm, stat, utimes } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { errorCode, type ReadonlyBytes } from '../../../../common'
import { removeInterruptedWrites, writeFileAtomic, Turns } from '../../../files'
import { isDraftName } from './draft-names'

/** Times of one moment differ by less after they have gone through the system's own numbers. */
export const SAME_TIME_MS = 1

/** Work of one owner up to a moment: what a copy holds, what a save has written, or what the user gives up. */
export interface OwnWork {
  /** The owner's number. */
  by: number
  /** Counted in steps. */
  askedAt: number
}

/** Of one document; the last makes room for what is newer. A page that loads again and again could have one more put off each time. */
const MOST_PUT_OFF = 20

/** The user decides another time: nobody owns it, so no save covers it. Work that goes on meanwhile takes its place until that is done. */
const PUT_OFF: OwnWork = { by: -1, askedAt: Infinity }

export class RecoveryCopies {
  readonly #turns = new Turns()
  /** What the copies hold; nothing for those of an earlier run that nobody has been asked about. */
  readonly #held = new Map<string, OwnWork>()
  /** What the user says of several documents at once: whether he wants their work back. Whoever opens one meanwhile waits for it. */
  readonly #answers = new Map<string, Promise<boolean>>()
  #step = 0

  constructor(
    private readonly folder: string,
    /** Without the point. */
    private readonly extension: string,
    /** For documents that are kept as files of another kind. */
    private readonly extensionFor = (_document: string): string => extension,
  ) {}

  recoveryPathFor(document: string): string {
    const name = isDraftName(document) ? document : createHash('sha1').update(document).digest('hex').slice(0, 16)
    return join(this.folder, `${name}.${this.extensionFor(document)}`)
  }

  /** The names of the documents without a file that an earlier run has left. One that was saved just before the program ended has one. */
  async leftDrafts(): Promise<string[]> {
    const drafts = (await this.#files()).map(file => parse(file).name)
    const unsaved: string[] = []
    for (const draft of drafts.filter(isDraftName)) {
      if (await this.#isOfThisRun(draft)) continue
      if (await this.#wasSaved(draft)) await this.clearRecoveryCopy(draft)
      else unsaved.push(draft)
    }
    return unsaved
  }

  /** Of every document, open or not. */
  async readAll(): Promise<Uint8Array[]> {
    const copies = (await this.#files()).map(file => readFile(join(this.folder, file)))
    return (await Promise.allSettled(copies)).flatMap(copy => (copy.status === 'fulfilled' ? [copy.value] : []))
  }

  /**
   * Of two states the later asked for stays, however long each takes to make. False when `makeBytes` gives nothing, since the work
   * may not be kept any more.
   */
  write(document: string, makeBytes: () => Promise<ReadonlyBytes | undefined>, by: number, askedAt = this.now()): Promise<boolean> {
    const copy = this.recoveryPathFor(document)
    return this.#turns.take(copy, async () => {
      const held = this.#held.get(copy)
      const isPutOff = held === PUT_OFF
      if (!isPutOff && (held?.askedAt ?? 0) > askedAt) return true
      const bytes = await makeBytes()
      if (!bytes) return false
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      if (isPutOff) await this.#putAside(copy)
      await writeFileAtomic(copy, bytes)
      this.#held.set(copy, { by, askedAt })
      return true
    })
  }

  /**
   * While a file is written in place. Should the program end meanwhile, the file holds half of the work, and as it is of the same moment
   * the copy would count as saved.
   */
  async keepSafe(document: string, makeBytes: () => Promise<ReadonlyBytes | undefined>, by: number, askedAt: number): Promise<void> {
    if (await this.write(document, makeBytes, by, askedAt)) await dateLater(this.recoveryPathFor(document))
  }

  /** The number of the owner. */
  ownerOf(document: string): number | undefined {
    return this.#held.get(this.recoveryPathFor(document))?.by
  }

  askedWithOthers(document: string, isWanted: Promise<boolean>): void {
    this.#answers.set(this.recoveryPathFor(document), isWanted)
  }

  /** Whether the user has said already that he wants the work back. It counts once. */
  async takeAnswer(document: string): Promise<boolean> {
    const copy = this.recoveryPathFor(document)
    const isWanted = await this.#answers.get(copy)
    this.#answers.delete(copy)
    return isWanted === true
  }

  handTo(owner: number, document: string): void {
    this.#held.set(this.recoveryPathFor(document), { by: owner, askedAt: this.now() })
  }

  /** The user decides another time. */
  putOff(document: string): void {
    this.#held.set(this.recoveryPathFor(document), PUT_OFF)
  }

  /** Nothing when there is none. */
  async read(document: string): Promise<{ bytes: Uint8Array; mtimeMs: number } | undefined> {
    const copy = this.recoveryPathFor(document)
    void removeInterruptedWrites(copy)
    try {
      const { mtimeMs } = await stat(copy)
      return { bytes: await readFile(copy), mtimeMs }
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') console.warn('[recovery] a recovery copy could not be read:', error)
      return undefined
    }
  }

  /** False also when there is none. */
  async isNewerThan(path: string): Promise<boolean> {
    const [copy, file] = await Promise.allSettled([stat(this.recoveryPathFor(path)), stat(path)])
    return copy.status === 'fulfilled' && file.status === 'fulfilled' && copy.value.mtimeMs - file.value.mtimeMs >= SAME_TIME_MS
  }

  /** Steps tell what was asked for first. A save takes its own before it begins: work that comes later is spared by `clear…`. */
  now(): number {
    return ++this.#step
  }

  /**
   * Just before a save replaces the file: should the program end between that and the removal of the copy, the equal times tell that
   * nothing in it is unsaved.
   */
  async dateLikeFile(document: string, mtimeMs: number, save: OwnWork): Promise<void> {
    const copy = this.recoveryPathFor(document)
    await this.#turns.take(copy, async () => {
      if (this.#isCovered(copy, save)) await utimes(copy, mtimeMs / 1000, mtimeMs / 1000).catch(() => undefined)
    })
  }

  /** The same for the first save of a document without a file, whose copy cannot be found by that file. */
  async dateLikeFirstFile(draft: string, path: string, mtimeMs: number, save: OwnWork): Promise<void> {
    if (this.#held.has(this.recoveryPathFor(draft))) await writeFileAtomic(this.#firstFileNote(draft), path)
    await this.dateLikeFile(draft, mtimeMs, save)
  }

  /** In every case, or when `done` covers it. Never fails: a copy that stays is offered once too often, no more. */
  async clearRecoveryCopy(document: string, done?: OwnWork): Promise<void> {
    const copy = this.recoveryPathFor(document)
    const clear = async (): Promise<void> => {
      if (!done || this.#isCovered(copy, done)) {
        await rm(copy, { force: true })
        if (isDraftName(document)) await rm(this.#firstFileNote(document), { force: true })
        this.#held.delete(copy)
        return this.#bringBack(copy)
      }
      if (this.#held.get(copy)!.by !== done.by) return undefined
      // Beside the file that was just saved it would count as outdated.
      return dateLater(copy)
    }
    await this.#turns.take(copy, clear).catch(error => console.warn('[recovery] a recovery copy could not be removed:', error))
  }

  /** All that is kept of the document, with what was put off. It stays as old as it is. Never fails: what cannot be changed is left. */
  rewrite(document: string, change: (copy: Uint8Array) => Promise<ReadonlyBytes>): Promise<void> {
    const copy = this.recoveryPathFor(document)
    return this.#turns.take(copy, async () => {
      for (const path of [copy, ...(await this.#asides(copy)).map(file => join(this.folder, file))]) {
        try {
          const { atime, mtime } = await stat(path)
          await writeFileAtomic(path, await change(await readFile(path)))
          await utimes(path, atime, mtime)
        } catch (error) {
          if (errorCode(error) !== 'ENOENT') console.warn('[recovery] a recovery copy could not be changed:', error)
        }
      }
    })
  }

  /** After the document's file was renamed, or got its first name. */
  async move(oldName: string, newName: string): Promise<void> {
    const [from, to] = [this.recoveryPathFor(oldName), this.recoveryPathFor(newName)]
    await this.#turns.take(from, async () => {
      try {
        for (const file of await this.#asides(from))
          await rename(join(this.folder, file), join(this.folder, parse(to).name + file.slice(parse(from).name.length)))
        await rename(from, to)
        const held = this.#held.get(from)
        if (held) this.#held.set(to, held)
        this.#held.delete(from)
        if (isDraftName(oldName)) await rm(this.#firstFileNote(oldName), { force: true })
      } catch (error) {
        if (errorCode(error) !== 'ENOENT') console.warn('[recovery] a recovery copy could not follow its document:', error)
      }
    })
  }

  /** Resolves when everything that was asked for is on disk. */
  end(): Promise<void> {
    return this.#turns.end()
  }

  /** The copies alone, without the notes beside them. */
  async #files(): Promise<string[]> {
    const files = await readdir(this.folder).catch(() => [])
    return files.filter(file => parse(file).ext === `.${this.extension}`)
  }

  async #putAside(copy: string): Promise<void> {
    const { name, ext } = parse(copy)
    const number = Math.min((await this.#asides(copy)).length + 1, MOST_PUT_OFF)
    await rename(copy, join(this.folder, `${name}.${number}${ext}`)).catch((error: unknown) => {
      if (errorCode(error) !== 'ENOENT') throw error
    })
  }

  /** What was put off last comes first. */
  async #bringBack(copy: string): Promise<void> {
    const last = (await this.#asides(copy)).at(-1)
    if (last === undefined) return
    await rename(join(this.folder, last), copy)
    this.#held.set(copy, PUT_OFF)
  }

  async #asides(copy: string): Promise<string[]> {
    const { name, ext } = parse(copy)
    const numberOf = (file: string): number => Number(file.slice(name.length + 1, -ext.length))
    const files = await readdir(this.folder).catch(() => [])
    const own = files.filter(file => file.startsWith(`${name}.`) && file.endsWith(ext) && numberOf(file) > 0)
    return own.sort((a, b) => numberOf(a) - numberOf(b))
  }

  /** Also when it is just being written. */
  #isOfThisRun(draft: string): Promise<boolean> {
    const copy = this.recoveryPathFor(draft)
    return this.#turns.take(copy, async () => this.#held.has(copy))
  }

  /** Names the file that was to be the document's first. */
  #firstFileNote(draft: string): string {
    return join(this.folder, `${draft}.saved`)
  }

  async #wasSaved(draft: string): Promise<boolean> {
    try {
      const path = await readFile(this.#firstFileNote(draft), 'utf8')
      const [copy, file] = await Promise.all([stat(this.recoveryPathFor(draft)), stat(path)])
      return Math.abs(copy.mtimeMs - file.mtimeMs) < SAME_TIME_MS
    } catch {
      // Without the note, or without the file, the copy is all there is.
      return false
    }
  }

  /** What was kept safe for the save itself bears its own step. */
  #isCovered(copy: string, { by, askedAt }: OwnWork): boolean {
    const held = this.#held.get(copy)
    return !held || (held.by === by && held.askedAt <= askedAt)
  }
}

/** Clearly later than a file that is written now. */
async function dateLater(copy: string): Promise<void> {
  const later = new Date(Date.now() + 1_000)
  await utimes(copy, later, later)
}
