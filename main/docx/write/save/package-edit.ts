// The package while one save changes it: parts, and with them the relationships and content types that make them count.

import type { ZipArchive } from '../../../files/zip'
import {
  CONTENT_TYPES_PATH,
  RELATIONSHIPS_NS,
  R_NS,
  XML_DECLARATION,
  resolveRelTarget,
  relsPathFor,
} from '../../../office-graphics/package'
import { appendChildren, element, readAttr, startTags } from '../../../office-graphics/markup'
import { tableOf, type RelationshipMap } from '../../model'
import { parseRels } from '../../package'

const REL_TYPE = `${R_NS}/`
const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'

/** Most packages declare the first two, but not all. */
const DEFAULT_TYPES = tableOf({
  xml: 'application/xml',
  rels: 'application/vnd.openxmlformats-package.relationships+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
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

export class PackageEdit {
  readonly #stored: RelationshipMap
  readonly #savedAt: Date
  readonly #newParts = new Map<string, string | Uint8Array>()
  readonly #written = new Set<string>()
  readonly #relationships: string[] = []
  readonly #defaults = new Map<string, string>()
  readonly #overrides = new Map<string, string>()
  readonly #links = new Map<string, string>()
  #nextRelationship = 1

  static async open(zip: ZipArchive, mainPath: string, savedAt: Date): Promise<PackageEdit> {
    return new PackageEdit(zip, mainPath, await parseRels(zip, relsPathFor(mainPath)), savedAt)
  }

  private constructor(
    /** Without the new parts, until the end. */
    readonly zip: ZipArchive,
    readonly mainPath: string,
    stored: RelationshipMap,
    savedAt: Date,
  ) {
    this.#stored = stored
    this.#savedAt = savedAt
    for (const id of stored.keys()) {
      this.#nextRelationship = Math.max(this.#nextRelationship, Number(/^rId(\d+)$/.exec(id)?.[1] ?? 0) + 1)
    }
  }

  paths(): string[] {
    return [...this.zip.entries().map(entry => entry.path), ...this.#newParts.keys()]
  }

  has(path: string): boolean {
    return this.zip.has(path) || this.#newParts.has(path)
  }

  /** As this save has left it so far. */
  async text(path: string): Promise<string | undefined> {
    const added = this.#newParts.get(path)
    return typeof added === 'string' ? added : this.zip.text(path)
  }

  /**
   * Replaces a part in its place. A new one needs a content type, a word for those of the text or the whole, unless it takes that
   * of all files with its extension.
   */
  put(path: string, content: string | Uint8Array, contentType?: string): void {
    this.#written.add(path)
    if (this.zip.has(path)) {
      this.zip.set(path, content)
      return
    }
    this.#newParts.set(path, content)
    if (contentType) this.#overrides.set(`/${path}`, contentType.includes('/') ? contentType : `${WORD_TYPE}${contentType}+xml`)
    else this.#defaults.set(extensionOf(path), DEFAULT_TYPES[extensionOf(path)]!)
  }

  /** Replaces a part that the package has, unless this save wrote it. */
  replaceUntouched(path: string, content: string | Uint8Array): void {
    if (this.zip.has(path) && !this.#written.has(path)) this.zip.set(path, content)
  }

  /** Where a relationship of the document leads to; nothing for one that leads out of the package, or is not there. */
  relatedPart(id: string | undefined): string | undefined {
    const stored = id === undefined ? undefined : this.#stored.get(id)
    return stored?.target && stored.targetMode !== 'External' ? resolveRelTarget(this.mainPath, stored.target) : undefined
  }

  /** Parts that the document had relationships of these types to. */
  relatedParts(...types: string[]): string[] {
    return Array.from(this.#stored).flatMap(([id, { type }]) =>
      types.some(name => type === REL_TYPE + name) ? (this.relatedPart(id) ?? []) : [],
    )
  }

  /** Answers the id of a new relationship from the document to a part. */
  relate(type: string, path: string): string {
    const folder = this.mainPath.slice(0, this.mainPath.lastIndexOf('/') + 1)
    const target = path.startsWith(folder) ? path.slice(folder.length) : '../'.repeat(folder.split('/').length - 1) + path
    return this.#addRelationship(type, target)
  }

  /** One relationship for each address; those that the package has are not used again. */
  relateLink(href: string): string {
    const id = this.#links.get(href) ?? this.#addRelationship('hyperlink', href, 'External')
    this.#links.set(href, id)
    return id
  }

  /** Writes relationships and content types, and adds the new parts behind the old ones. */
  async finish(): Promise<void> {
    const relsPath = relsPathFor(this.mainPath)
    if (this.#relationships.length > 0) {
      const old = (await this.zip.text(relsPath))?.trim()
      const rels = old || `${XML_DECLARATION}${element('Relationships', { xmlns: RELATIONSHIPS_NS })}`
      this.put(relsPath, appendChildren(rels, this.#relationships.join('')))
    }
    const types = await this.zip.text(CONTENT_TYPES_PATH)
    if (types !== undefined) {
      const additions = this.#contentTypes(types)
      if (additions) this.put(CONTENT_TYPES_PATH, appendChildren(types, additions))
    }
    for (const [path, content] of [...this.#newParts].toSorted(([a], [b]) => rankOf(a) - rankOf(b))) {
      this.zip.set(path, content, this.#savedAt)
    }
    this.#newParts.clear()
  }

  #addRelationship(type: string, target: string, targetMode?: string): string {
    const id = `rId${this.#nextRelationship++}`
    const attributes = { Id: id, Type: typeUri(type), Target: target, TargetMode: targetMode }
    this.#relationships.push(element('Relationship', attributes))
    return id
  }

  /** Extensions are compared without case: strict readers refuse a package that declares one twice. */
  #contentTypes(types: string): string {
    const extensions = new Set(startTags(types, 'Default').map(tag => readAttr(tag, 'Extension')?.toLowerCase()))
    const partNames = new Set(startTags(types, 'Override').map(tag => readAttr(tag, 'PartName')))
    const defaults = Array.from(this.#defaults, ([extension, type]) =>
      extensions.has(extension) ? '' : element('Default', { Extension: extension, ContentType: type }),
    )
    const overrides = Array.from(this.#overrides, ([partName, type]) =>
      partNames.has(partName) ? '' : element('Override', { PartName: partName, ContentType: type }),
    )
    return [...defaults, ...overrides].join('')
  }
}

function extensionOf(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1)
}

function rankOf(path: string): number {
  const rank = NEW_PART_ORDER.findIndex(pattern => pattern.test(path))
  return rank < 0 ? NEW_PART_ORDER.length : rank
}

/** A relationships part with a single relationship, "rId1". */
export function singleRelationshipXml(type: string, target: string): string {
  const relationship = element('Relationship', { Id: 'rId1', Type: typeUri(type), Target: target })
  return `${XML_DECLARATION}\n${element('Relationships', { xmlns: RELATIONSHIPS_NS }, relationship)}`
}

function typeUri(type: string): string {
  return type.includes('/') ? type : REL_TYPE + type
}
