// The files of the copies: each in its place, with what was put off for it, the document to which its changes belong, and where it is from.

import { link, readFile, readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { errorCode, type ReadonlyBytes } from '../../../../common'
import { writeFileAtomic } from '../../../files'
import { readFileStatus } from '../saving'
import { Origins, type Origin } from './origins'

/** The document to which the changes belong that are kept of it. */
export interface CopyBase {
  bytes: ReadonlyBytes
  /** So the changes are worth something also on a disk that has no room for it. */
  isInFile: boolean
}

/**
 * Copies of one document; the last makes room for what is newer. A page that loads again and again could have one more put off each time.
 */
const MOST_PUT_OFF = 20

export class CopyFolder {
  readonly #origins: Origins

  constructor(
    private readonly folder: string,
    extension: string,
    private readonly baseExtension: string | undefined,
  ) {
    this.#origins = new Origins(`${folder}-${extension}.json`)
  }

  /** The names of all files. */
  list(): Promise<string[]> {
    return readdir(this.folder).catch(() => [])
  }

  originOf(copy: string): Origin | undefined {
    return this.#origins.get(basename(copy))
  }

  /** By the names of the files. */
  origins(): [copy: string, origin: Origin][] {
    return this.#origins.entries()
  }

  setOrigin(copy: string, origin: Origin | undefined): Promise<void> {
    return this.#origins.set(basename(copy), origin)
  }

  async remove(copy: string): Promise<void> {
    for (const file of this.#filesOf(copy)) await rm(file, { force: true })
    await this.setOrigin(copy, undefined).catch(warnOfList)
  }

  /** `path`: of its document, where that changes. */
  async move(from: string, to: string, path = this.originOf(from)?.path): Promise<void> {
    await stat(from)
    const origin = this.originOf(from)
    // With another name somebody has named it.
    await this.setOrigin(to, origin && { ...origin, path, isUntitled: path === origin.path ? origin.isUntitled : undefined })
    const places = this.#filesOf(to)
    for (const [index, file] of this.#filesOf(from).entries()) {
      if (await readFileStatus(file)) await rename(file, places[index]!)
      else await rm(places[index]!, { force: true })
      // Two names of one file both stay.
      await rm(file, { force: true })
    }
    await this.setOrigin(from, undefined)
  }

  /** What replaces it comes next. Until then it stays in its place as well: only there it is found when that fails. */
  async putAside(copy: string): Promise<void> {
    if (!(await readFileStatus(copy))) return
    const { name, ext } = parse(copy)
    const number = Math.min((await this.asides(copy)).length + 1, MOST_PUT_OFF)
    const aside = join(this.folder, `${name}.${number}${ext}`)
    await this.setOrigin(aside, this.originOf(copy))
    const asides = this.#filesOf(aside)
    for (const [index, file] of this.#filesOf(copy).entries()) {
      await rm(asides[index]!, { force: true })
      // Not every disk has links.
      if (await readFileStatus(file)) await link(file, asides[index]!).catch(() => rename(file, asides[index]!))
    }
  }

  /** What was put off for it, the newest last. */
  async asides(copy: string): Promise<string[]> {
    const { name, ext } = parse(copy)
    const numberOf = (file: string): number => Number(file.slice(name.length + 1, -ext.length))
    const own = (await this.list()).filter(file => file.startsWith(`${name}.`) && file.endsWith(ext) && numberOf(file) > 0)
    return own.sort((a, b) => numberOf(a) - numberOf(b)).map(file => join(this.folder, file))
  }

  async writeBase(copy: string, { bytes, isInFile }: CopyBase): Promise<void> {
    const place = this.#baseOf(copy)
    await writeFileAtomic(place, bytes).catch(async (error: unknown) => {
      if (!isInFile) throw error
      console.warn('[recovery] a document is not kept beside its changes:', error)
      await rm(place, { force: true, recursive: true })
    })
  }

  async readBase(copy: string): Promise<Uint8Array | undefined> {
    if (this.baseExtension === undefined) return undefined
    return readFile(this.#baseOf(copy)).catch((error: unknown) => {
      // On a full disk only the changes were kept.
      if (errorCode(error) !== 'ENOENT') console.warn('[recovery] the document beside its changes could not be read:', error)
      return undefined
    })
  }

  #baseOf(copy: string): string {
    return join(this.folder, `${parse(copy).name}.${this.baseExtension}`)
  }

  /** The copy, and what lies beside it. */
  #filesOf(copy: string): string[] {
    return this.baseExtension === undefined ? [copy] : [copy, this.#baseOf(copy)]
  }
}

/** Work that is brought back asks once too often then, no more. */
export function warnOfList(error: unknown): void {
  console.warn('[recovery] the list of recovery copies could not be written:', error)
}
