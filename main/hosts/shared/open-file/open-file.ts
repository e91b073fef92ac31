// All that belongs to the file of an open document: its name, also when that changes on the way, its state on the disk, the turn of its
// saves, its unsaved work and its password. A host says how bytes are made and read back, and no more.

import { rm } from 'node:fs/promises'
import { errorCode, type ReadonlyBytes } from '../../../../common'
import type { Page } from '../../../../runtime/types'
import { nameUntitled, pathExists, readPlainFile, removeInterruptedWrites, withNewFile, type Turns } from '../../../files'
import type { EditorShell } from '../../../shell'
import { DOCUMENT } from '../channels'
import {
  isSealedCopy,
  lockKey,
  newCopyKey,
  offerCopy,
  type CopyBase,
  type CopyKey,
  type CopySource,
  type Offer,
  type OwnWork,
  type RecoveryCopies,
} from '../recovery'
import {
  NO_FILE,
  diskChangedExternally,
  readFileStatus,
  replaceFile,
  stateOf,
  type DiskState,
  type KnownFile,
  type Replacement,
} from '../saving'
import { FilePassword } from './file-password'

/** What the open documents of one kind share. */
export interface FilesOfKind {
  readonly shell: EditorShell
  readonly recovery: RecoveryCopies
  /** Saves of one file follow each other. */
  readonly saves: Turns
  /** Blank files that the program has made and nobody has named yet. */
  readonly untitled: Set<string>
  /** It has a document open. */
  isOwnerThere(id: number): boolean
}

export interface FileOwner {
  /** The id of a page, or of a document that several pages show. */
  id: number
  pages: () => Iterable<Page>
}

export interface FileSave extends Pick<Replacement, 'whenChanged'> {
  /** Another place, which the user has chosen. */
  chosenPath?: string | undefined
  /** From `now()`: what came before is in these bytes. The time of the call when not given. */
  askedAt?: number
  /** Called again when others have changed the file meanwhile. `password`: null when the file is to have none. */
  makeBytes: (password: string | null) => Promise<ReadonlyBytes>
  readBack: Replacement['readBack']
  /** What is kept for as long as the file is written in place; the bytes themselves when not given. */
  copyOf?: (bytes: ReadonlyBytes) => ReadonlyBytes
  /** The file has these bytes. Called before the next save begins, and before anybody hears of this one. */
  written?: () => void
}

/** The file got another name while the document was on its way: a second one of the old name must not appear. */
class FileRenamed extends Error {}

export class OpenFile {
  readonly password = new FilePassword()
  #path: string | undefined
  /** As the document last read or wrote it. Until then, what lies there is the work of others. */
  #known: KnownFile = { diskState: NO_FILE }
  #isClosed = false
  /** The page hung when it was closed: what is kept of its work is offered when the document opens next. */
  #isLeft = false
  /** The user is being asked about what an earlier session has left: that is not this one's to give up. */
  #isOffering = false
  /** As the page told it last; nothing until it tells. */
  #isUnsaved: boolean | undefined
  #key: { password: string; made: Promise<CopyKey> } | undefined

  constructor(
    private readonly files: FilesOfKind,
    readonly owner: FileOwner,
    path: string | undefined,
    /** Names the document among the recovery copies until it has a file. */
    readonly draftName: string,
  ) {
    this.#path = path
  }

  /** Nothing until the first save of a document without a file. */
  get path(): string | undefined {
    return this.#path
  }

  /** The user has let the document go, saved or not: nothing is written for it any more. */
  get isClosed(): boolean {
    return this.#isClosed
  }

  /** Nothing until it is read or written. */
  get state(): DiskState | undefined {
    const { diskState } = this.#known
    return diskState === NO_FILE ? undefined : diskState
  }

  /** Others have written the file since the document read or wrote it. */
  isOld(): Promise<boolean> {
    return this.inTurn(async () => {
      const { state } = this
      // One that has gone with its drive has nothing newer.
      return state !== undefined && (await diskChangedExternally(this.#path!, state).catch(() => false))
    })
  }

  /** The page shows the file as it was then. */
  shows(state: DiskState): void {
    this.#known = { diskState: state }
  }

  /** Nothing when it is missing. It counts as known when the document `shows` it. */
  async read(
    readBytes: (path: string) => Promise<Uint8Array> = readPlainFile,
  ): Promise<{ bytes: Uint8Array; state: DiskState } | undefined> {
    const path = this.#path!
    this.#isUnsaved = undefined
    // Looked at first: a change that comes in between is noticed at the next save.
    const status = await readFileStatus(path)
    const bytes = await readBytes(path).catch((error: unknown) => {
      if (errorCode(error) === 'ENOENT') return undefined
      throw error
    })
    if (!status || !bytes) return undefined
    void removeInterruptedWrites(path)
    return { bytes, state: await stateOf(path, status, bytes) }
  }

  // ---- Unsaved work

  /** Also while a page loads anew after a crash, nobody knows of anything. */
  get isUnsaved(): boolean {
    return this.#isUnsaved === true
  }

  tellUnsaved(isUnsaved: boolean): void {
    this.#isUnsaved = isUnsaved
    // A save that is under way may need the copy.
    if (!isUnsaved) void this.inTurn(async () => (this.#isUnsaved ? undefined : this.giveUp()))
  }

  /** What an earlier session, or a crashed page, has left, if the user wants it back. `found`: the file, whose state the document shows. */
  async recover<Work>(
    found: DiskState | undefined,
    { isDamaged = false, ...offer }: Pick<Offer<Work>, 'password' | 'read' | 'ask'> & { isDamaged?: boolean },
  ): Promise<Work | undefined> {
    const { recovery, untitled } = this.files
    if (this.#path !== undefined && found) await recovery.followMoved(this.#path, found)
    if (this.#path !== undefined && recovery.isOfUntitled(this.#path)) untitled.add(this.#path)
    const file = isDamaged ? undefined : found
    this.#isOffering = true
    const restored = await offerCopy(recovery, { document: this.#copyName, owner: this.owner.id, file, ...offer }).finally(
      () => (this.#isOffering = false),
    )
    if (found) this.shows(restored?.madeFrom ? { ...restored.madeFrom, drive: found.drive } : found)
    return restored?.work
  }

  /** Reads the copy of a document without a file. It is the user's already: he has asked for it when the program started. */
  async readDraft(): Promise<Uint8Array | undefined> {
    const { recovery } = this.files
    this.#isUnsaved = undefined
    const copy = this.#path === undefined ? await recovery.read(this.draftName) : undefined
    if (copy) recovery.handTo(this.owner.id, this.draftName)
    return copy?.bytes
  }

  /** Whether the password opens what an earlier session has left of the document; nothing when it has left nothing. */
  async unlocksWork(password: string | undefined): Promise<boolean | undefined> {
    const copy = await this.files.recovery.read(this.#copyName, password)
    return copy && !isSealedCopy(copy.bytes)
  }

  /** Keeps unsaved work for the case of a crash. False when that fails, when it is saved or undone by now, or when nobody could open what is kept. */
  async keep(makeBytes: () => Promise<ReadonlyBytes | undefined>, base?: CopyBase): Promise<boolean> {
    const name = this.#copyName
    // Apart from its file nobody could be asked for the password.
    const mayKeep = (): boolean =>
      !this.#isClosed &&
      this.#isUnsaved !== false &&
      !this.password.isFirstAwaited &&
      (this.password.ofFile === null || name === this.#path)
    const make = async (): Promise<ReadonlyBytes | undefined> => {
      const bytes = mayKeep() ? await makeBytes() : undefined
      return mayKeep() ? bytes : undefined
    }
    try {
      return await this.files.recovery.write(name, make, this.owner.id, undefined, async () => ({ ...(await this.#source()), base }))
    } catch (error) {
      console.warn('[recovery] unsaved work could not be kept:', error)
      return false
    }
  }

  /** The user gives all unsaved work up. */
  async giveUp(): Promise<void> {
    this.#isLeft = false
    // What an earlier session has left belongs to nobody until it is offered.
    if (!this.#isOffering) for (const name of this.#names()) await this.files.recovery.giveUp(name, this.owner.id)
  }

  /** The user closes a page that hangs. */
  leave(): void {
    this.#isLeft = true
  }

  get isLeft(): boolean {
    return this.#isLeft
  }

  /** The user lets the document go, saved or given up. A page that has died, or hangs, leaves its work for the next opening. */
  async close(): Promise<void> {
    this.#isClosed = true
    const hasPage = [...this.owner.pages()].some(page => !page.isDestroyed)
    if (hasPage && !this.#isLeft) await this.giveUp()
  }

  // ---- Its name

  /** There is no such file any more: the document begins anew without one, with its unsaved work. */
  async lose(): Promise<void> {
    const path = this.#path!
    this.#path = undefined
    await this.files.recovery.move(path, this.draftName)
  }

  /** `page` shows it, and hears of it. */
  renamed(page: Page, oldPath: string, newPath: string): void {
    const { recovery, untitled } = this.files
    untitled.delete(oldPath)
    if (this.#path === oldPath) {
      this.#path = newPath
      void recovery.move(oldPath, newPath)
    }
    page.push(DOCUMENT.events.renamed, { oldPath, newPath })
  }

  /** A blank document whose file was made before it had a name takes one from its first words. False when it keeps the name that it has. */
  async nameAfter(words: string): Promise<boolean> {
    const { shell, recovery, untitled } = this.files
    const oldPath = this.#path
    if (oldPath === undefined || !untitled.has(oldPath)) return false
    return this.inTurn(async () => {
      // A save that was under way, or the user, may have named it.
      const newPath = this.#path === oldPath && !this.#isClosed ? await rename(oldPath, words) : undefined
      if (newPath === undefined) return false
      untitled.delete(oldPath)
      this.#path = newPath
      await recovery.move(oldPath, newPath)
      for (const page of this.owner.pages()) {
        page.push(DOCUMENT.events.renamed, { oldPath, newPath })
        shell.documents.renamed(page, oldPath, newPath)
      }
      return true
    })
  }

  // ---- Saves

  now(): number {
    return this.files.recovery.now()
  }

  /** After the document's own saves, also when it got another name, and after those of others who have the same file. */
  inTurn<Result>(job: () => Promise<Result>, path?: string): Promise<Result> {
    const { saves } = this.files
    return saves.take(this.draftName, () => {
      const place = path ?? this.#path
      return place === undefined ? job() : saves.take(place, job)
    })
  }

  /** In place, or where the user has chosen. False when another program's change stays. */
  save(save: FileSave): Promise<boolean> {
    const asked = { ...save, askedAt: save.askedAt ?? this.now() }
    return this.inTurn(() => this.write(asked), save.chosenPath)
  }

  /**
   * Saves a document without a file, under the first free name. However often a page asks, its document gets one file. `isUntitled`: the
   * name is nobody's choice.
   */
  saveNew(
    { folder, name, secondNumber, isUntitled }: { folder: string; name: string; secondNumber?: number; isUntitled?: boolean },
    save: FileSave,
  ): Promise<boolean> {
    const asked = { ...save, askedAt: save.askedAt ?? this.now() }
    const write = async (path: string): Promise<boolean> => {
      const isSaved = await this.write({ ...asked, chosenPath: path })
      // The user has given the document up while it was written.
      if (this.#isClosed) await rm(path, { force: true })
      return isSaved
    }
    return this.inTurn(async () => {
      if (this.#path !== undefined) return this.write(asked)
      const isSaved = await withNewFile(folder, name, write, secondNumber)
      if (isUntitled) this.files.untitled.add(this.#path!)
      return isSaved
    })
  }

  /** The same for who has the turn already. */
  async write(save: FileSave): Promise<boolean> {
    const { chosenPath, askedAt = this.now() } = save
    const { recovery, shell, untitled } = this.files
    const oldPath = this.#path
    const known: KnownFile = chosenPath === undefined ? this.#known : {}
    const isCreated = chosenPath !== undefined && !(await pathExists(chosenPath))
    const work = { by: this.owner.id, askedAt }
    const password = await this.#replace(save, known, work)
    if (!password) return false
    if (chosenPath !== undefined) {
      // From here on it follows a rename.
      this.#path = chosenPath
      if (oldPath !== undefined) untitled.delete(oldPath)
    }
    this.#known = known
    const path = this.#path!
    const isOtherPassword = password.password !== this.password.ofFile || (chosenPath !== undefined && password.password !== null)
    password.saved()
    save.written?.()
    if (isCreated) shell.documents.fileCreated(path)
    for (const name of new Set([this.draftName, oldPath ?? path, path])) await recovery.clearRecoveryCopy(name, work)
    // What came later belongs to the new file.
    if (chosenPath !== undefined) await recovery.takeAlong(oldPath ?? this.draftName, path, this.owner.id)
    if (isOtherPassword) await this.#settlePassword()
    // The document may have got another name by now.
    if (!this.#isClosed) for (const page of this.owner.pages()) shell.documents.saved(page, this.#path!)
    return true
  }

  /** Answers the password that the file has now; nothing when another program's change stays. */
  async #replace(
    { chosenPath, makeBytes, readBack, whenChanged, copyOf = bytes => bytes }: FileSave,
    known: KnownFile,
    work: OwnWork,
  ): Promise<ReturnType<FilePassword['take']> | undefined> {
    const { recovery } = this.files
    for (;;) {
      const path = chosenPath ?? this.#path!
      let password = this.password.take()
      let made: ReadonlyBytes | undefined
      let isAdmitted = false
      try {
        const isReplaced = await replaceFile(path, known, {
          whenChanged,
          readBack,
          makeBytes: async () => {
            password = this.password.take()
            return (made = await makeBytes(password.password))
          },
          beforeReplace: async coming => {
            if (this.#path === undefined) await recovery.firstFileComes(this.draftName, path, coming, work)
            for (const name of new Set([...this.#names(), path])) await recovery.fileIsReplaced(name, coming, work)
            if (chosenPath === undefined && password.password !== this.password.ofFile) {
              isAdmitted = true
              await this.#admitPassword(password.password)
            }
            if (this.#isClosed) throw new Error('The document was given up while it was saved.')
            if (chosenPath === undefined && this.#path !== path) throw new FileRenamed()
          },
          keepSafe: () =>
            recovery.keepSafe(
              path,
              async () => made && copyOf(made),
              work.by,
              work.askedAt,
              async () => ({ path }),
            ),
        })
        return isReplaced ? password : undefined
      } catch (error) {
        if (isAdmitted) await this.#settlePassword()
        if (!(error instanceof FileRenamed)) throw error
      }
    }
  }

  // ---- The password

  /** Should the program end while the file is replaced, both open what is kept of it. */
  async #admitPassword(password: string | null): Promise<void> {
    const { recovery, shell } = this.files
    const { ofFile } = this.password
    if (ofFile === null) return
    shell.documents.willBeProtectedBy(this.#path!, password)
    const { key, locks } = (await this.#copyKey())!
    this.#key = { password: ofFile, made: Promise.resolve({ key, locks: [...locks, await lockKey(key, password)] }) }
    for (const name of this.#names()) await recovery.admitPassword(name, ofFile, password)
  }

  async #settlePassword(): Promise<void> {
    const { recovery, shell } = this.files
    const { ofFile } = this.password
    shell.documents.protectedBy(this.#path!, ofFile)
    this.#key = undefined
    const key = await this.#copyKey()
    for (const name of this.#names()) await recovery.settlePassword(name, ofFile, key)
  }

  async #copyKey(): Promise<CopyKey | undefined> {
    const { ofFile } = this.password
    if (ofFile === null) return undefined
    if (this.#key?.password !== ofFile) this.#key = { password: ofFile, made: newCopyKey(ofFile) }
    return this.#key.made
  }

  async #source(): Promise<CopySource> {
    const path = this.#path
    const ofFile = path === undefined ? {} : { diskState: this.#known.diskState, isUntitled: this.files.untitled.has(path) }
    return { path, ...ofFile, key: await this.#copyKey() }
  }

  #names(): readonly string[] {
    return this.#path === undefined ? [this.draftName] : [this.draftName, this.#path]
  }

  /** Where another page keeps its work on the same file already, this one keeps its own like that of a new document. */
  get #copyName(): string {
    const { recovery } = this.files
    if (this.#path === undefined || recovery.ownerOf(this.draftName) !== undefined) return this.draftName
    const holder = recovery.ownerOf(this.#path)
    const isTaken = holder !== undefined && holder !== this.owner.id && this.files.isOwnerThere(holder)
    return isTaken ? this.draftName : this.#path
  }
}

async function rename(path: string, words: string): Promise<string | undefined> {
  return nameUntitled(path, words).catch(error => {
    console.warn('[hosts] a new document could not be named:', error)
    return undefined
  })
}
