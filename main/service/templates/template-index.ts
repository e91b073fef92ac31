// The list of the templates in a folder, "index.json" beside their files. What a newer version of the program has written there, and this
// one does not understand, stays: only the list knows which files are the user's.

import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { CodedError, listOf, recordOf, textOf, type JsonRecord } from '../../../common'
import { FILE_TEMPLATE_CATEGORIES, FILE_TEMPLATE_KINDS, fileTemplateId } from '../../../common/service-input'
import { readStateFile, writeStateFile } from '../../files'
import type { FileTemplateMeta } from '../records/file-templates'

/** There are templates, but nobody knows what they are called. They wait for a list that can be read. */
class LostIndexError extends CodedError<'lost'> {}

const INDEX_VERSION = 1
const TEMPLATE_FILE = /^[\da-f-]{36}\.docx$/i

export class TemplateIndex {
  readonly #path: string
  readonly #stored: JsonRecord
  /** As they were read, with those that are not understood. */
  #rows: JsonRecord[]
  #defaultId: string | null
  readonly #isRead: boolean
  readonly #isLost: boolean

  /** Read anew for every request: an account may be used by two runs of the program. */
  constructor(readonly folder: string) {
    this.#path = join(folder, 'index.json')
    this.#stored = recordOf(readStateFile(this.#path))
    this.#isRead = Array.isArray(this.#stored.templates)
    this.#isLost = !this.#isRead && this.#files().length > 0
    this.#rows = listOf(this.#stored.templates).filter(row => !readMeta(row) || this.hasFile(idOf(row)))
    const defaultId = fileTemplateId(this.#stored.defaultId)
    this.#defaultId = this.#rows.some(row => idOf(row) === defaultId) ? defaultId : null
  }

  get templates(): FileTemplateMeta[] {
    return this.#rows.flatMap(row => readMeta(row) ?? [])
  }

  get defaultId(): string | null {
    return this.find(this.#defaultId ?? '') ? this.#defaultId : null
  }

  set defaultId(id: string | null) {
    this.#defaultId = id
  }

  find(id: string): FileTemplateMeta | undefined {
    return this.templates.find(template => template.id === id)
  }

  /** At its place, or at the end. */
  put(template: FileTemplateMeta): void {
    const at = this.#rows.findIndex(row => idOf(row) === template.id)
    this.#rows.splice(at < 0 ? this.#rows.length : at, 1, { ...this.#rows[at], ...template })
  }

  remove(id: string): void {
    this.#rows = this.#rows.filter(row => idOf(row) !== id)
    if (this.#defaultId === id) this.#defaultId = null
  }

  filePath(id: string): string {
    return join(this.folder, `${id}.docx`)
  }

  hasFile(id: string): boolean {
    return existsSync(this.filePath(id))
  }

  /** Fails when writing would forget templates that are there. */
  demandWritable(): void {
    if (this.#isLost) throw new LostIndexError('lost', `${this.#path} cannot be read`)
  }

  write(): void {
    this.demandWritable()
    writeStateFile(this.#path, { version: INDEX_VERSION, ...this.#stored, templates: this.#rows, defaultId: this.#defaultId })
    this.#sweep(this.#rows)
  }

  /** Files that were written before the list could be, or could not be removed with their template. */
  sweep(): void {
    if (this.#isRead) this.#sweep(listOf(this.#stored.templates))
  }

  #sweep(rows: readonly JsonRecord[]): void {
    const named = new Set(rows.map(idOf))
    for (const name of this.#files()) if (!named.has(name.slice(0, -5).toLowerCase())) rmSync(join(this.folder, name), { force: true })
  }

  #files(): string[] {
    return existsSync(this.folder) ? readdirSync(this.folder).filter(isTemplateFile) : []
  }
}

export function isTemplateFile(name: string): boolean {
  return TEMPLATE_FILE.test(name)
}

function idOf(row: JsonRecord): string {
  return textOf(row.id).toLowerCase()
}

function readMeta(row: JsonRecord): FileTemplateMeta | undefined {
  const id = idOf(row)
  const category = FILE_TEMPLATE_CATEGORIES.find(known => known === row.category)
  if (!isTemplateFile(`${id}.docx`) || typeof row.title !== 'string' || !category) return undefined
  return {
    id,
    title: row.title,
    description: textOf(row.description),
    category,
    kind: FILE_TEMPLATE_KINDS.find(known => known === row.kind) ?? null,
    sourceName: textOf(row.sourceName),
    size: typeof row.size === 'number' && row.size >= 0 ? row.size : 0,
    addedAt: textOf(row.addedAt),
    updatedAt: textOf(row.updatedAt),
  }
}
