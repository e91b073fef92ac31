// Work that is not saved yet, kept in the program's own folder: at most one copy for each document, offered when that is opened
// again. A copy goes only when the file on disk holds at least as much, or when the user gives the changes up. A document is named by
// the path of its file, one without a file by a name of its own. Each copy belongs to one owner, a page or a document that several
// pages show, and no other touches it. A list beside the folder tells from which file each copy was made, and from which version of it.

import { createHash } from 'node:crypto'
import { mkdir, readFile, stat, utimes } from 'node:fs/promises'
import { basename, join, parse, type ParsedPath } from 'node:path'
import { errorCode, type ReadonlyBytes } from '../../../../common'
import { removeInterruptedWrites, writeFileAtomic, Turns } from '../../../files'
import { readFileStatus, type DiskState } from '../saving'
import { CopyFolder, warnOfList, type CopyBase } from './copy-folder'
import { isDraftName } from './draft-names'
import { isDriveAway } from './moved-file'
import type { Origin } from './origins'
import { isSealedCopy, lockKey, openLock, openLocks, sealCopy, unsealCopy, type CopyKey, type KeyLock } from './sealed-copy'

/** Times of one moment differ by less after they have gone through the system's own numbers. */
const SAME_TIME_MS = 1

/** A copy of the same moment as its file holds nothing that is not in there: a save gives it that time. */
export function isOfOneMoment(copy: { mtimeMs: number }, file: { mtimeMs: number }): boolean {
  return Math.abs(copy.mtimeMs - file.mtimeMs) < SAME_TIME_MS
}

/** Work of one owner up to a moment: what a copy holds, what a save has written, or what the user gives up. */
export interface OwnWork {
  /** The owner's number. */
  by: number
  /** Counted in steps. */
  askedAt: number
}

/** What a copy is made from. */
export interface CopySource {
  /** The document's file. */
  path?: string | undefined
  /** As the document last read or wrote it. Missing when nobody knows what stands there. */
  diskState?: DiskState | undefined
  /** The key of a document with a password. */
  key?: CopyKey | undefined
  /** See `Origin`. */
  isUntitled?: boolean
  base?: CopyBase | undefined
}

export interface LeftCopy {
  /** The path of the document's file, as it was called then. */
  path: string
  versions: readonly DiskState[]
  /** Only its own page can read it: with the password, or with the document to which the changes belong. */
  needsPage: boolean
}

export interface FoundCopy {
  bytes: Uint8Array
  mtimeMs: number
  /** See `Origin`. */
  versions: readonly DiskState[]
  /** See `CopyBase`. */
  base?: Uint8Array | undefined
}

/** The user decides another time: nobody owns it, so no save covers it. Work that goes on meanwhile takes its place until that is done. */
const PUT_OFF: OwnWork = { by: -1, askedAt: Infinity }

export class RecoveryCopies {
  readonly #turns = new Turns()
  /** What the copies hold; nothing for those of an earlier run that nobody has been asked about. */
  readonly #held = new Map<string, OwnWork & { base?: ReadonlyBytes | undefined }>()
  /** What the user says of several documents at once: whether he wants their work back. Whoever opens one meanwhile waits for it. */
  readonly #answers = new Map<string, Promise<boolean>>()
  readonly #folder: CopyFolder
  #step = 0

  constructor(
    private readonly folder: string,
    /** Without the point. */
    private readonly extension: string,
    /** For documents that are kept as files of another kind. */
    private readonly extensionFor = (_document: string): string => extension,
    /** The copies hold changes alone. The document to which they belong lies beside them, and is written once for all of them. */
    private readonly baseExtension?: string,
  ) {
    this.#folder = new CopyFolder(folder, extension, baseExtension)
  }

  recoveryPathFor(document: string): string {
    const name = isDraftName(document) ? document : createHash('sha1').update(document).digest('hex').slice(0, 16)
    return join(this.folder, `${name}.${this.extensionFor(document)}`)
  }

  /** The names of the documents without a file that an earlier run has left. One that was saved just before the program ended has one. */
  async leftDrafts(): Promise<string[]> {
    const files = await this.#folder.list()
    const drafts = files.filter(file => isDraftName(parse(file).name) && basename(this.recoveryPathFor(parse(file).name)) === file)
    const unsaved: string[] = []
    for (const draft of drafts.map(file => parse(file).name)) {
      if (await this.#isOfThisRun(draft)) continue
      if (await this.#wasSaved(draft)) await this.clearRecoveryCopy(draft)
      else unsaved.push(draft)
    }
    return unsaved
  }

  /** The files whose unsaved work an earlier run has left, wherever they are now. */
  async leftInFiles(): Promise<LeftCopy[]> {
    const files = new Set(await this.#folder.list())
    return this.#folder.origins().flatMap(([name, { path, versions, locks }]) => {
      const isLeft = path !== undefined && files.has(name) && basename(this.recoveryPathFor(path)) === name
      return isLeft && !this.#held.has(join(this.folder, name))
        ? [{ path, versions, needsPage: this.baseExtension !== undefined || locks !== undefined }]
        : []
    })
  }

  /** Somebody has moved or renamed a file while the program did not run: its unsaved work follows. */
  async followMoved(path: string, { hash }: DiskState): Promise<void> {
    if (await this.has(path)) return
    const [now, isLike] = [parse(path), (old: ParsedPath) => old.ext === now.ext && (old.base === now.base || old.dir === now.dir)]
    for (const left of await this.leftInFiles()) {
      const isSame = isLike(parse(left.path)) && left.versions.some(version => version.hash === hash)
      // A copy of a file whose drive is away is another one.
      if (isSame && !(await readFileStatus(left.path)) && !(await isDriveAway(left))) return this.move(left.path, path)
    }
  }

  /** The copies of every document, open or not. */
  async readAll(): Promise<Uint8Array[]> {
    const copies = (await this.#folder.list())
      .filter(file => parse(file).ext === `.${this.extension}`)
      .map(file => readFile(join(this.folder, file)))
    return (await Promise.allSettled(copies)).flatMap(copy => (copy.status === 'fulfilled' ? [copy.value] : []))
  }

  /**
   * Writes a copy. Of two states the later asked for stays, however long each takes to make. False when `makeBytes` gives nothing, since
   * the work may not be kept any more.
   */
  write(
    document: string,
    makeBytes: () => Promise<ReadonlyBytes | undefined>,
    by: number,
    askedAt = this.now(),
    source: () => Promise<CopySource> = async () => ({}),
  ): Promise<boolean> {
    const copy = this.recoveryPathFor(document)
    return this.#turns.take(copy, async () => {
      const held = this.#held.get(copy)
      // One of an earlier run that nobody has been asked about waits as well.
      const isPutOff = !held || held === PUT_OFF
      if (!isPutOff && held.askedAt > askedAt) return true
      const bytes = await makeBytes()
      if (!bytes) return false
      const { path, diskState, key, isUntitled, base } = await source()
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      const origin: Origin = { path, versions: diskState ? [diskState] : [], locks: key?.locks, isUntitled: isUntitled || undefined }
      const old = this.#folder.originOf(copy)
      // The copy that is there is made from what it was made from, until the new one has taken its place.
      await this.#folder.setOrigin(copy, old ? { ...old, locks: joinLocks(old.locks, key?.locks) } : origin)
      const beforeReplace = async (): Promise<void> => {
        if (isPutOff) await this.#folder.putAside(copy)
        if (base && (isPutOff || base.bytes !== held.base)) await this.#folder.writeBase(copy, base)
      }
      await writeFileAtomic(copy, key ? sealCopy(bytes, key.key) : bytes, { beforeReplace })
      const written = diskState && (await readFileStatus(copy))
      // Disks tell times only by some milliseconds.
      if (written && isOfOneMoment(written, diskState)) await dateLater(copy)
      await this.#folder.setOrigin(copy, origin)
      this.#held.set(copy, { by, askedAt, base: base?.bytes })
      return true
    })
  }

  /**
   * While a file is written in place. Should the program end meanwhile, the file holds half of the work, and as it is of the same moment
   * the copy would count as saved.
   */
  async keepSafe(
    document: string,
    makeBytes: () => Promise<ReadonlyBytes | undefined>,
    by: number,
    askedAt: number,
    source?: () => Promise<CopySource>,
  ): Promise<void> {
    if (await this.write(document, makeBytes, by, askedAt, source)) await dateLater(this.recoveryPathFor(document))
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

  /** Nothing when there is none. One that the password does not open comes as it is. */
  async read(document: string, password: string | null = null): Promise<FoundCopy | undefined> {
    const copy = this.recoveryPathFor(document)
    void removeInterruptedWrites(copy)
    try {
      const { mtimeMs } = await stat(copy)
      const bytes = await readFile(copy)
      const { versions = [], locks = [] } = this.#folder.originOf(copy) ?? {}
      const opened = isSealedCopy(bytes) ? await unsealCopy(bytes, locks, password) : undefined
      return { bytes: opened ?? bytes, mtimeMs, versions, base: await this.#folder.readBase(copy) }
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') console.warn('[recovery] a recovery copy could not be read:', error)
      return undefined
    }
  }

  /** See `Origin`. */
  isOfUntitled(document: string): boolean {
    return this.#folder.originOf(this.recoveryPathFor(document))?.isUntitled === true
  }

  async has(document: string): Promise<boolean> {
    return (await readFileStatus(this.recoveryPathFor(document))) !== undefined
  }

  /** Whether there is a copy that the file does not hold. Which of them is newer tells nothing: others may have written the file since. */
  async holdsMoreThan(path: string): Promise<boolean> {
    const [copy, file] = await Promise.all([this.recoveryPathFor(path), path].map(readFileStatus))
    return copy !== undefined && file !== undefined && !isOfOneMoment(copy, file)
  }

  /** Steps tell what was asked for first. A save takes its own before it begins: work that comes later is spared by `clear…`. */
  now(): number {
    return ++this.#step
  }

  /**
   * Just before a save replaces the file: should the program end between that and the removal of the copy, the equal times tell that
   * nothing in it is unsaved. Work that came later goes on from the new file. Never fails: what the user saves may have room where the
   * program's own folder has none.
   */
  async fileIsReplaced(document: string, coming: DiskState, save: OwnWork): Promise<void> {
    const copy = this.recoveryPathFor(document)
    await this.#turns.take(copy, async () => {
      const time = coming.mtimeMs / 1000
      if (this.#isCovered(copy, save)) return utimes(copy, time, time).catch(() => undefined)
      const origin = this.#folder.originOf(copy)
      if (!origin || this.#held.get(copy)?.by !== save.by) return undefined
      return this.#folder.setOrigin(copy, { ...origin, versions: [...origin.versions, coming] }).catch(warnOfList)
    })
  }

  /** The same for the first save of a document without a file, whose copy cannot be found by that file. */
  async firstFileComes(draft: string, path: string, coming: DiskState, save: OwnWork): Promise<void> {
    const copy = this.recoveryPathFor(draft)
    await this.#turns.take(copy, async () => {
      const origin = this.#folder.originOf(copy)
      if (origin) await this.#folder.setOrigin(copy, { ...origin, path }).catch(warnOfList)
    })
    await this.fileIsReplaced(draft, coming, save)
  }

  /** In every case, or when `done` covers it. Never fails: a copy that stays is offered once too often, no more. */
  async clearRecoveryCopy(document: string, done?: OwnWork): Promise<void> {
    const copy = this.recoveryPathFor(document)
    const clear = async (): Promise<void> => {
      if (!done || this.#isCovered(copy, done)) return this.#remove(copy)
      if (this.#held.get(copy)?.by !== done.by) return undefined
      // Beside the file that was just saved it would count as outdated.
      return dateLater(copy)
    }
    await this.#turns.take(copy, clear).catch(error => console.warn('[recovery] a recovery copy could not be removed:', error))
  }

  /** Whatever its owner keeps of the document, also what is only being written. */
  async giveUp(document: string, by: number): Promise<void> {
    const copy = this.recoveryPathFor(document)
    const clear = async (): Promise<void> => (this.#held.get(copy)?.by === by ? this.#remove(copy) : undefined)
    await this.#turns.take(copy, clear).catch(error => console.warn('[recovery] a recovery copy could not be removed:', error))
  }

  async #remove(copy: string): Promise<void> {
    await this.#folder.remove(copy)
    this.#held.delete(copy)
    await this.#bringBack(copy)
  }

  /**
   * Told before the document's file gets another password: from now on both open all that is kept of it, with what was put off. Null: it
   * will have none.
   */
  async admitPassword(document: string, old: string | null, password: string | null): Promise<void> {
    await this.#eachCopy(document, async copy => {
      const origin = this.#folder.originOf(copy)
      const key = origin?.locks && (await openLocks(origin.locks, old))
      if (key) await this.#folder.setOrigin(copy, { ...origin, locks: [...origin.locks!, await lockKey(key, password)] })
    })
  }

  /** From now on this password alone opens what is kept of the document. Never fails: what cannot be changed is left. */
  async settlePassword(document: string, password: string | null, key: CopyKey | undefined): Promise<void> {
    const settle = async (copy: string): Promise<void> => {
      const origin = this.#folder.originOf(copy) ?? { versions: [] }
      const bytes = await readFile(copy)
      if (isSealedCopy(bytes)) {
        const locks: KeyLock[] = []
        for (const lock of origin.locks ?? []) if (await openLock(lock, password)) locks.push(lock)
        if (locks.length > 0) await this.#folder.setOrigin(copy, { ...origin, locks: locks.slice(-1) })
      } else if (key) {
        await this.#folder.setOrigin(copy, { ...origin, locks: key.locks })
        const { atime, mtime } = await stat(copy)
        await writeFileAtomic(copy, sealCopy(bytes, key.key))
        await utimes(copy, atime, mtime)
      }
    }
    await this.#eachCopy(document, copy =>
      settle(copy).catch(error => console.warn('[recovery] a recovery copy keeps its old password:', error)),
    )
  }

  /** After the document's file was renamed, or got its first name. */
  async move(oldName: string, newName: string): Promise<void> {
    const [from, to] = [this.recoveryPathFor(oldName), this.recoveryPathFor(newName)]
    // Work that comes meanwhile under the new name is newer.
    await this.#turns.takeAll([from, to], async () => {
      try {
        const path = isDraftName(newName) ? undefined : newName
        for (const copy of [...(await this.#folder.asides(from)), from]) {
          if (!(await readFileStatus(copy))) continue
          // Another document had the name, and may have left unsaved work.
          await this.#folder.putAside(to)
          await this.#folder.move(copy, to, path)
          this.#held.delete(to)
        }
        const held = this.#held.get(from)
        if (held) this.#held.set(to, held)
        this.#held.delete(from)
      } catch (error) {
        console.warn('[recovery] a recovery copy could not follow its document:', error)
      }
    })
  }

  /** The document lies in another file now. What was put off stays with the old one, for which it was made. */
  async takeAlong(oldName: string, newName: string, by: number): Promise<void> {
    if (oldName === newName || this.ownerOf(oldName) !== by) return
    const [from, to] = [this.recoveryPathFor(oldName), this.recoveryPathFor(newName)]
    const take = async (): Promise<void> => {
      if (this.#held.get(to)?.by !== by) await this.#folder.putAside(to)
      await this.#folder.move(from, to, newName)
      this.#held.set(to, this.#held.get(from)!)
      this.#held.delete(from)
      await this.#bringBack(from)
    }
    await this.#turns
      .takeAll([from, to], take)
      .catch(error => console.warn('[recovery] a recovery copy could not follow its document:', error))
  }

  /** Resolves when everything that was asked for is on disk. */
  end(): Promise<void> {
    return this.#turns.end()
  }

  /** What was put off last comes first. */
  async #bringBack(copy: string): Promise<void> {
    const last = (await this.#folder.asides(copy)).at(-1)
    if (last === undefined) return
    await this.#folder.move(last, copy)
    this.#held.set(copy, PUT_OFF)
  }

  /** In the document's turn. */
  #eachCopy(document: string, work: (copy: string) => Promise<void>): Promise<void> {
    const copy = this.recoveryPathFor(document)
    return this.#turns.take(copy, async () => {
      for (const path of [copy, ...(await this.#folder.asides(copy))]) if (await readFileStatus(path)) await work(path)
    })
  }

  /** Also when it is just being written. */
  #isOfThisRun(draft: string): Promise<boolean> {
    const copy = this.recoveryPathFor(draft)
    return this.#turns.take(copy, async () => this.#held.has(copy))
  }

  async #wasSaved(draft: string): Promise<boolean> {
    const place = this.recoveryPathFor(draft)
    const path = this.#folder.originOf(place)?.path
    const [copy, file] = await Promise.all([place, path].map(async one => one && readFileStatus(one)))
    // Without a file the copy is all there is.
    return Boolean(copy && file && isOfOneMoment(copy, file))
  }

  /** What was kept safe for the save itself bears its own step. */
  #isCovered(copy: string, { by, askedAt }: OwnWork): boolean {
    const held = this.#held.get(copy)
    return held !== undefined && held.by === by && held.askedAt <= askedAt
  }
}

function joinLocks(old: readonly KeyLock[] = [], added: readonly KeyLock[] = []): readonly KeyLock[] | undefined {
  const locks = [...old, ...added.filter(lock => !old.includes(lock))]
  return locks.length > 0 ? locks : undefined
}

/** Clearly later than a file that is written now. */
async function dateLater(copy: string): Promise<void> {
  const later = new Date(Date.now() + 1_000)
  await utimes(copy, later, later)
}
