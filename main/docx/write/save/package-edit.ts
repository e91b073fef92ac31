// The package while one save changes it: parts, and with them the relationships and content types that make them count.

import type { ReadonlyBytes } from '../../../../common'
import type { ZipArchive } from '../../../files/zip'
import {
  CONTENT_TYPES_PATH,
  PackageEditor,
  R_NS,
  applyPlan,
  archiveSource,
  relativeTarget,
  resolveRelTarget,
  type NewRelationship,
  type PartContent,
  type Relationship,
} from '../../../office-graphics/package'
import { tableOf } from '../../model'

const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'

/** Most packages declare the first two, but not all. */
const DEFAULT_TYPES = tableOf({
  xml: 'application/xml',
  rels: 'application/vnd.openxmlformats-package.relationships+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  emf: 'image/x-emf',
  wmf: 'image/x-wmf',
  emz: 'image/x-emz',
  wmz: 'image/x-wmz',
  tiff: 'image/tiff',
})

/** The order of new parts in the archive. */
const NEW_PART_ORDER = [
  /^word\/media\//,
  /^word\/(?:header|footer)\d+\.xml$/,
  /^word\/_rels\//,
  /^word\/comments\.xml$/,
  /^word\/commentsExtended\.xml$/,
  /^word\/numbering\.xml$/,
  /^word\/styles\.xml$/,
  /^word\/settings\.xml$/,
  /^word\/charts\/[^/]*\.xml$/,
  /^word\/charts\//,
  /^word\/(?:foot|end)notes\.xml$/,
  /^customXml\//,
]

/** The new relationships of one part, in this save. */
interface NewRelationships {
  lastId: number
  added: NewRelationship[]
  /** Ids by outside addresses; those that the package has are not used again. */
  links: Map<string, string>
}

/** Relationships and the types of new parts are gathered and written at the end: a save may bring thousands of links and pictures. */
export class PackageEdit {
  readonly #zip: ZipArchive
  readonly #editor: PackageEditor
  readonly #stored: readonly Relationship[]
  /** By the parts that they belong to. */
  readonly #relationships = new Map<string, NewRelationships>()
  readonly #own: NewRelationships
  readonly #extensions: Record<string, string> = {}
  readonly #partTypes: Record<string, string> = {}

  static async open(zip: ZipArchive, mainPath: string): Promise<PackageEdit> {
    const editor = new PackageEditor(archiveSource(zip), 'document')
    return new PackageEdit(zip, editor, mainPath, await editor.relationshipsOf(mainPath), await editor.maxRelationshipId(mainPath))
  }

  private constructor(
    zip: ZipArchive,
    editor: PackageEditor,
    readonly mainPath: string,
    stored: readonly Relationship[],
    lastId: number,
  ) {
    this.#zip = zip
    this.#editor = editor
    this.#stored = stored
    this.#own = { lastId, added: [], links: new Map() }
    this.#relationships.set(mainPath, this.#own)
  }

  paths(): string[] {
    return this.#editor.paths()
  }

  has(path: string): boolean {
    return this.#editor.has(path)
  }

  /** The smallest number whose names are all free. */
  freeNumber(namesOf: (number: number) => readonly string[]): number {
    return this.#editor.freeNumber(namesOf)
  }

  /** As this save has left it so far. */
  async text(path: string): Promise<string | undefined> {
    return this.#editor.has(path) ? this.#editor.readText(path) : undefined
  }

  /** As the package had it. */
  bytes(path: string): Promise<ReadonlyBytes | undefined> {
    return this.#zip.bytes(path)
  }

  /**
   * Replaces a part in its place. A new one needs a content type, a word for those of the text or the whole, unless it takes that
   * of all files with its extension.
   */
  put(path: string, content: PartContent, contentType?: string): void {
    // An old part may lack its type, too; one that the package declares stays.
    if (contentType) this.#partTypes[path] = contentType.includes('/') ? contentType : `${WORD_TYPE}${contentType}+xml`
    else if (!this.#editor.has(path)) this.#extensions[extensionOf(path)] = DEFAULT_TYPES[extensionOf(path)]!
    this.#editor.write(path, content)
  }

  /** Replaces a part that the package has, unless this save wrote it. */
  replaceUntouched(path: string, content: PartContent): void {
    if (this.#editor.has(path) && !this.#editor.isWritten(path)) this.#editor.write(path, content)
  }

  /** Where a relationship of the document, old or new, leads to; nothing for one that leads out of the package, or is not there. */
  relatedPart(id: string | undefined): string | undefined {
    if (id === undefined) return undefined
    const added = this.#own.added.find(relationship => relationship.id === id)
    const { target, external } = this.#stored.findLast(relationship => relationship.id === id) ?? {
      target: added?.target,
      external: added?.isExternal,
    }
    return target && !external ? resolveRelTarget(this.mainPath, target) : undefined
  }

  /** Parts that the document had relationships of these types to. */
  relatedParts(...types: string[]): string[] {
    return this.#stored.flatMap(({ id, type }) => (types.some(name => type === `${R_NS}/${name}`) ? (this.relatedPart(id) ?? []) : []))
  }

  /** Whether the document had a relationship to the part. */
  isRelated(path: string): boolean {
    return this.#stored.some(({ id }) => this.relatedPart(id) === path)
  }

  /** Answers the id of a new relationship from the document to a part. */
  relate(kind: string, path: string): string {
    return addTo(this.#own, { kind, target: relativeTarget(this.mainPath, path) })
  }

  /** The relationships of another part than the document, such as a header. */
  relationshipsOf(owner: string): Promise<Relationship[]> {
    return owner === this.mainPath ? Promise.resolve([...this.#stored]) : this.#editor.relationshipsOf(owner)
  }

  /** Answers the id of a new relationship from any part of the document to a part, or to an outside address. */
  async relateFrom(owner: string, kind: string, target: string, isExternal = false): Promise<string> {
    const known = this.#relationships.get(owner)
    const all = known ?? { lastId: await this.#editor.maxRelationshipId(owner), added: [], links: new Map() }
    if (!known) {
      this.#relationships.set(owner, all)
      this.#extensions.rels = DEFAULT_TYPES.rels!
    }
    if (!isExternal) return addTo(all, { kind, target: relativeTarget(owner, target) })
    const id = all.links.get(target) ?? addTo(all, { kind, target, isExternal })
    all.links.set(target, id)
    return id
  }

  /** Writes the relationships and content types that were gathered. */
  async finishLists(): Promise<void> {
    for (const [owner, { added }] of this.#relationships) if (added.length > 0) await this.#editor.addRelationships(owner, added)
    if (this.has(CONTENT_TYPES_PATH)) await this.#editor.addContentTypes(this.#partTypes, this.#extensions)
  }

  /** Changes the archive that the save began with, and adds the new parts behind the old ones. */
  applyTo(zip: ZipArchive, savedAt: Date): void {
    applyPlan(zip, this.#editor.toPlan(), savedAt, rankOf)
  }
}

function addTo(all: NewRelationships, relationship: NewRelationship): string {
  const id = `rId${++all.lastId}`
  all.added.push({ id, ...relationship })
  return id
}

function extensionOf(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1)
}

function rankOf(path: string): number {
  const rank = NEW_PART_ORDER.findIndex(pattern => pattern.test(path))
  return rank < 0 ? NEW_PART_ORDER.length : rank
}
