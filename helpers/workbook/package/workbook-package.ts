// A workbook's package: its parts by name, whatever the letter case and the program that wrote them.

import { readFile } from 'node:fs/promises'
import { CodedError, errorText, type ReadonlyBytes } from '../../../common'
import { isCompoundFile } from '../../../main/files/compound/signature'
import { ZipArchive, ZipError, decodeXmlText, isTextBomb, type ZipEntry } from '../../../main/files/zip'
import {
  mendMedia,
  mendedPart,
  parseRelationships,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
} from '../../../main/office-graphics/package'
import { MAX_PATCH_ENTRY_BYTES } from '../../../main/xlsx/contract'
import { readElement, type Element } from './element'

export class WorkbookError extends CodedError<'not-a-workbook' | 'password' | 'old-format' | 'damaged' | 'too-large'> {}

export interface Relationship {
  id: string
  /** The last word of its type, such as "worksheet". */
  kind: string
  /** The path of a part, or an address outside when `external`. */
  target: string
  external: boolean
}

export class WorkbookPackage {
  /** Other programs would refuse a part that has been read. */
  isMended = false
  /** A sheet that has been read had lost some of its tags, and maybe more. */
  lacksContent = false
  readonly #archive: ZipArchive
  /** By their names in small letters. */
  readonly #entries: ReadonlyMap<string, ZipEntry>

  constructor(archive: ZipArchive) {
    this.#archive = archive
    this.#entries = new Map(archive.entries().map(entry => [entry.path.toLowerCase(), entry]))
  }

  static async open(path: string): Promise<WorkbookPackage> {
    const bytes = await readFile(path)
    if (isCompoundFile(bytes)) throw compoundFileError(bytes)
    try {
      return new WorkbookPackage(ZipArchive.open(bytes))
    } catch (cause) {
      if (!(cause instanceof ZipError)) throw cause
      if (cause.code === 'not-a-zip') throw new WorkbookError('not-a-workbook', 'The file is not a workbook.', { cause })
      throw damaged(cause)
    }
  }

  get entryCount(): number {
    return this.#archive.entries().length
  }

  /** Undefined for a part that is not there. */
  sizeOf(path: string): number | undefined {
    return this.#entries.get(path.toLowerCase())?.size
  }

  /** The name as the archive has it. */
  nameOf(path: string): string | undefined {
    return this.#entries.get(path.toLowerCase())?.path
  }

  async bytes(path: string): Promise<ReadonlyBytes | undefined> {
    const entry = this.#entries.get(path.toLowerCase())
    if (!entry) return undefined
    const name = entry.path
    const isText = /\.(?:xml|rels|vml)$/i.test(name)
    if (entry.size > MAX_PATCH_ENTRY_BYTES || (isText && isTextBomb(entry)))
      throw new WorkbookError('too-large', `${name} is too large to be shown.`)
    try {
      return await this.#archive.bytes(name)
    } catch (cause) {
      throw cause instanceof ZipError ? damaged(cause) : cause
    }
  }

  /** What is left of damaged pictures is shown. Answers whether there are any. */
  async mendPictures(): Promise<boolean> {
    return (await mendMedia(this.#archive)).length > 0
  }

  async text(path: string): Promise<string | undefined> {
    const bytes = await this.bytes(path)
    if (!bytes) return undefined
    const stored = decodeXmlText(bytes)
    const { xml, lacksContent } = mendedPart(path, stored)
    this.isMended ||= xml !== stored
    this.lacksContent ||= lacksContent
    return xml
  }

  /** Undefined when the part is missing. A failure names the part. */
  async parsed<T>(path: string, parse: (xml: string) => T): Promise<T | undefined> {
    const xml = await this.text(path)
    if (xml === undefined) return undefined
    try {
      return parse(xml)
    } catch (cause) {
      throw damaged(cause, path)
    }
  }

  async element(path: string): Promise<Element | undefined> {
    return this.parsed(path, readElement)
  }

  /** The same for parts that a workbook can do without. */
  async optionalElement(path: string | undefined): Promise<Element | undefined> {
    return path === undefined ? undefined : this.element(path).catch(() => undefined)
  }

  async relationships(owner: string): Promise<Relationship[]> {
    const xml = await this.text(relsPathFor(this.nameOf(owner) ?? owner))
    if (xml === undefined) return []
    return parseRelationships(xml).map(({ id = '', type, target, external }) => ({
      id,
      kind: relationshipKind(type),
      target: external ? target : this.#resolve(owner, target),
      external,
    }))
  }

  /** Some programs count from the package's root without saying so. */
  #resolve(owner: string, target: string): string {
    const path = resolveRelTarget(owner, target.split('#')[0]!)
    return this.nameOf(path) ?? this.nameOf(target) ?? path
  }
}

/** Readers of one part say which. */
export function damaged(cause: unknown, path?: string): WorkbookError {
  return new WorkbookError('damaged', `The workbook is damaged: ${path === undefined ? '' : `${path}: `}${errorText(cause)}.`, { cause })
}

function compoundFileError(bytes: Uint8Array): WorkbookError {
  // Names of streams are UTF-16. "Workbook" and "Book" hold the two generations of the old format.
  const holds = (name: string): boolean => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(name, 0, 'utf16le')
  if (holds('EncryptedPackage')) return new WorkbookError('password', 'The workbook is protected with a password.')
  if (holds('Workbook') || holds('Book'))
    return new WorkbookError('old-format', 'The workbook has an old format and must be converted first.')
  return new WorkbookError('not-a-workbook', 'The file is not a workbook.')
}
