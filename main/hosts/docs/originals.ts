// A copy of every file as it was when it was opened, each content once. The oldest go when there are too many, and those of a document that
// gets a password go then, since they could be read without that.

import { mkdir, readFile, readdir, rm, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { recordOf, textsOf } from '../../../common'
import { pathExists, readStateFile, writeFileAtomic, writeStateFile } from '../../files'
import { isEncryptedOfficeFile } from '../../files/office-encryption'
import { ZipArchive } from '../../files/zip'
import type { EditorShell } from '../../shell'

const ORIGINALS_MAX_BYTES = 500 * 1024 * 1024

export function originalsOf({ runtime }: EditorShell): Originals {
  return new Originals(join(runtime.program.folders.userData, 'originals'))
}

export class Originals {
  #isPruning = false

  constructor(private readonly folder: string) {}

  /** Never fails: a full disk must not keep the user from opening the document. `opened`: what a password has opened. */
  async archiveOriginal(path: string, hash: string, bytes: Uint8Array, opened?: Uint8Array): Promise<void> {
    const copy = join(this.folder, `${hash}.docx`)
    try {
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      const isKnown = await pathExists(copy)
      const { [path]: known = [], ...others } = this.#owned()
      if (!isEncryptedOfficeFile(bytes)) {
        if (!known.includes(hash)) this.#setOwned({ ...others, [path]: [...known, hash] })
      } else if (known.length > 0 || !isKnown) {
        // Another program may have given it the password, and somebody may have moved it.
        await this.forgetReadable(path, opened)
      }
      if (!isKnown) await writeFileAtomic(copy, bytes)
    } catch (error) {
      console.warn('[docs] no copy of the original could be kept:', error)
    }
    await this.pruneOriginals()
  }

  /** The document has a password now. Never fails. `opened`: what it holds. */
  async forgetReadable(path: string, opened?: Uint8Array): Promise<void> {
    try {
      // Before the list is read: a document that is opened meanwhile stands there before its copy is here.
      const copies = await this.#oldestFirst()
      const { [path]: own = [], ...others } = this.#owned()
      this.#setOwned(others)
      const ofOthers = new Set(Object.values(others).flat())
      const ownCopies = copies.filter(copy => own.includes(parse(copy.path).name))
      const begun = await Promise.all(ownCopies.map(async copy => begunAt(await readFile(copy.path))))
      const openedMoment = opened && (await begunAt(opened))
      for (const { path: place } of copies) {
        const bytes = await readFile(place)
        if (isEncryptedOfficeFile(bytes)) continue
        const { name } = parse(place)
        const moment = await begunAt(bytes)
        const isSame = moment !== undefined && [...begun, openedMoment].includes(moment)
        // Of some nobody knows whose they are: earlier versions have left them, or the list was lost.
        const mayBeOwn = begun.length > 0 && !ofOthers.has(name) && (moment === undefined || begun.includes(undefined))
        if ((own.includes(name) || isSame || mayBeOwn) && !(await isOfAny(name, others))) await rm(place)
      }
    } catch (error) {
      console.error('[docs] readable copies of a document with a password may be left:', error)
    }
  }

  /** Never fails. */
  renamed(oldPath: string, newPath: string): void {
    try {
      const { [oldPath]: copies, ...owned } = this.#owned()
      if (copies) this.#setOwned({ ...owned, [newPath]: [...(owned[newPath] ?? []), ...copies] })
    } catch (error) {
      console.warn('[docs] the copies of originals could not follow a document:', error)
    }
  }

  async pruneOriginals(): Promise<void> {
    if (this.#isPruning) return
    this.#isPruning = true
    try {
      const files = await this.#oldestFirst()
      let total = files.reduce((sum, { size }) => sum + size, 0)
      if (total <= ORIGINALS_MAX_BYTES) return
      const gone = new Set<string>()
      for (const { path, size } of files) {
        if (total <= ORIGINALS_MAX_BYTES) break
        await rm(path).then(
          () => {
            total -= size
            gone.add(parse(path).name)
          },
          () => undefined,
        )
      }
      const owned = Object.entries(this.#owned()).map(([path, names]) => [path, names.filter(name => !gone.has(name))] as const)
      this.#setOwned(Object.fromEntries(owned.filter(([, names]) => names.length > 0)))
    } catch (error) {
      console.warn('[docs] the copies of originals could not be pruned:', error)
    } finally {
      this.#isPruning = false
    }
  }

  /** The copies that can be read, by the paths of their documents. */
  #owned(): Record<string, string[]> {
    const stored = Object.entries(recordOf(readStateFile(this.#listPath)))
    return Object.fromEntries(stored.map(([path, names]) => [path, textsOf(names)]))
  }

  #setOwned(owned: Record<string, string[]>): void {
    writeStateFile(this.#listPath, owned)
  }

  get #listPath(): string {
    return `${this.folder}.json`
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

/** A document that was moved is still known by its old place. */
async function isOfAny(name: string, owned: Readonly<Record<string, readonly string[]>>): Promise<boolean> {
  const paths = Object.keys(owned).filter(path => owned[path]!.includes(name))
  return (await Promise.all(paths.map(pathExists))).includes(true)
}

/** When somebody began to write the document, which all its versions tell. Nothing where no program has noted it, or the copy is damaged. */
async function begunAt(copy: Uint8Array): Promise<string | undefined> {
  try {
    const properties = await ZipArchive.open(copy).text('docProps/core.xml')
    return /<dcterms:created\b[^>]*>([^<]+)</.exec(properties ?? '')?.[1]
  } catch {
    return undefined
  }
}
