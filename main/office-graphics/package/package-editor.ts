// The parts of a package during one save: what was written, added and removed lies over a source that never changes. With it go
// the two lists that make parts count: relationships and content types.

import type { ReadonlyBytes } from '../../../common'
import { CONTENT_TYPES_PATH, RELATIONSHIPS_TYPE, addContentTypes, removeContentTypes, type ContentTypes } from './content-types'
import { withDefaultNamespace } from './default-namespace'
import { nextPartPath, relativeTarget, relsPathFor, resolveRelTarget } from './part-paths'
import {
  addRelationships,
  maxRelationshipId,
  newRelationshipsPart,
  parseRelationships,
  relationshipKind,
  removeRelationships,
  type NewRelationship,
  type Relationship,
} from './relationships'

export type PartContent = string | ReadonlyBytes

/** The package that a save starts from. Names are paths without a leading slash. */
export interface PackageEntrySource {
  /** In the package's order. */
  paths(): string[]
  has(name: string): boolean
  /** Fails when the entry is missing or too large to load. */
  readText(name: string): Promise<string>
  /** Whether the entry is small enough to be loaded and written anew. Without this, every entry is. */
  canPatch?(name: string): boolean
  /** Searches an entry without loading it here. */
  containsText?(name: string, needle: string): Promise<boolean>
}

/** What a save does to the package. Maps keep the order in which parts were first written; lists are sorted. */
export interface PackagePlan {
  replaced: ReadonlyMap<string, PartContent>
  added: ReadonlyMap<string, PartContent>
  removedEntries: string[]
  addedEntries: string[]
  /** Everything that was replaced or added. */
  touchedEntries: string[]
}

export class PackageEditor {
  readonly #source: PackageEntrySource
  readonly #kind: string
  readonly #written = new Map<string, PartContent>()
  readonly #removed = new Set<string>()

  /** `kind` is for messages: "workbook", "document" or "presentation". */
  constructor(source: PackageEntrySource, kind: string) {
    this.#source = source
    this.#kind = kind
  }

  paths(): string[] {
    const added = [...this.#written.keys()].filter(name => !this.#source.has(name))
    return [...this.#source.paths().filter(name => !this.#removed.has(name)), ...added]
  }

  has(name: string): boolean {
    return this.#written.has(name) || (this.#source.has(name) && !this.#removed.has(name))
  }

  /** Whether this save has written the part. */
  isWritten(name: string): boolean {
    return this.#written.has(name)
  }

  /** Lists of the package, and workbooks, come without prefixes, whatever the program that wrote them. */
  async readText(name: string): Promise<string> {
    const written = this.#written.get(name)
    if (typeof written === 'string') return written
    if (written || !this.has(name)) throw new Error(`${capitalized(this.#kind)} is missing ${name}.`)
    return withDefaultNamespace(await this.#source.readText(name))
  }

  /** Writes the part only when its text is another afterwards. */
  async change(name: string, change: (text: string) => string): Promise<void> {
    const old = await this.readText(name)
    const changed = change(old)
    if (changed !== old) this.write(name, changed)
  }

  /** Replaces a part, or adds it. Refused once the part is removed: whoever still writes it has not noticed. */
  write(name: string, content: PartContent): void {
    if (this.#removed.has(name)) throw new Error(`Cannot write removed entry ${name}.`)
    this.#written.set(name, content)
  }

  /** For names that the package does not have, or lost in this save: then the part is replaced after all. */
  add(name: string, content: PartContent): void {
    if (this.has(name)) throw new Error(`Cannot add ${name}: the ${this.#kind} has it already.`)
    this.#removed.delete(name)
    this.#written.set(name, content)
  }

  remove(name: string): void {
    this.#written.delete(name)
    if (this.#source.has(name)) this.#removed.add(name)
  }

  /** Removes parts together with their relationships and content types. */
  async removeParts(names: Iterable<string>): Promise<void> {
    const gone = new Set(names)
    for (const name of gone) {
      this.remove(name)
      this.remove(relsPathFor(name))
    }
    const told = new Set([...gone, ...Array.from(gone, relsPathFor)])
    if (gone.size > 0) await this.change(CONTENT_TYPES_PATH, types => removeContentTypes(types, told))
  }

  /** Removes a part that only `owner` refers to. */
  async removePartOf(owner: string, path: string): Promise<void> {
    await this.removeRelationships(owner, ({ target, external }) => !external && this.partAt(owner, target) === path)
    await this.removeParts([path])
  }

  /**
   * A free name: `before`, one more than the highest number in use, `after`. Here and in `freeNumber` the names of removed parts
   * are not free. A save that gave one away again would seem to have changed a part that it never read.
   */
  allocatePartPath(before: string, after: string): string {
    return nextPartPath(this.#takenPaths(), before, after)
  }

  /** The smallest number from 1 whose names are all free. */
  freeNumber(namesOf: (number: number) => readonly string[]): number {
    const taken = new Set(this.#takenPaths())
    let number = 1
    while (namesOf(number).some(name => taken.has(name))) number++
    return number
  }

  /** Empty for a part that refers to nothing. */
  async relationshipsOf(owner: string): Promise<Relationship[]> {
    return this.has(relsPathFor(owner)) ? parseRelationships(await this.readText(relsPathFor(owner))) : []
  }

  /** The part that a target leads to, whether or not it is there. Programs differ in how they write names with blanks and the like. */
  partAt(owner: string, target: string): string {
    const path = resolveRelTarget(owner, target.replace(/#.*/, '').replaceAll('\\', '/'))
    if (this.has(path)) return path
    try {
      return decodeURIComponent(path)
    } catch {
      return path
    }
  }

  /** The parts that a part refers to. */
  async targetsOf(owner: string): Promise<string[]> {
    const relationships = await this.relationshipsOf(owner)
    return relationships.flatMap(({ target, external }) => (external ? [] : [this.partAt(owner, target)]))
  }

  /** The first part of a kind that a part refers to. */
  async relatedPart(owner: string, kind: string): Promise<string | undefined> {
    const related = (await this.relationshipsOf(owner)).find(({ type, external }) => relationshipKind(type) === kind && !external)
    return related && this.partAt(owner, related.target)
  }

  /** Relates a part to another and answers the id. `kind` is as in a new relationship. */
  async relate(owner: string, kind: string, path: string): Promise<string> {
    const id = `rId${(await this.maxRelationshipId(owner)) + 1}`
    await this.addRelationships(owner, [{ id, kind, target: relativeTarget(owner, path) }])
    return id
  }

  async maxRelationshipId(owner: string): Promise<number> {
    return this.has(relsPathFor(owner)) ? maxRelationshipId(await this.readText(relsPathFor(owner))) : 0
  }

  async addRelationships(owner: string, relationships: readonly NewRelationship[]): Promise<void> {
    const path = relsPathFor(owner)
    if (this.has(path)) return this.change(path, rels => addRelationships(rels, relationships, this.#kind))
    this.add(path, newRelationshipsPart(relationships))
    await this.addContentTypes({}, RELATIONSHIPS_TYPE)
  }

  /** A list without any entry left goes as a whole. */
  async removeRelationships(owner: string, isRemoved: (relationship: Relationship) => boolean): Promise<void> {
    const path = relsPathFor(owner)
    if (!this.has(path)) return
    await this.change(path, rels => removeRelationships(rels, isRemoved))
    if (this.isWritten(path) && (await this.relationshipsOf(owner)).length === 0) await this.removeParts([path])
  }

  /** Tells what new parts are, by their paths or by their extensions. What is told already stays. */
  async addContentTypes(parts: ContentTypes, extensions?: ContentTypes): Promise<void> {
    await this.change(CONTENT_TYPES_PATH, types => addContentTypes(types, parts, extensions, this.#kind))
  }

  canPatch(name: string): boolean {
    return this.#written.has(name) || !this.#source.canPatch || this.#source.canPatch(name)
  }

  async containsText(name: string, needle: string): Promise<boolean> {
    const written = this.#written.get(name)
    if (typeof written === 'string') return written.includes(needle)
    if (!this.#source.containsText) throw new Error(`Cannot scan ${name} for references.`)
    return this.#source.containsText(name, needle)
  }

  toPlan(): PackagePlan {
    const written = [...this.#written]
    const added = new Map(written.filter(([name]) => !this.#source.has(name)))
    return {
      replaced: new Map(written.filter(([name]) => this.#source.has(name))),
      added,
      removedEntries: [...this.#removed].toSorted(),
      addedEntries: [...added.keys()].toSorted(),
      touchedEntries: [...this.#written.keys()].toSorted(),
    }
  }

  #takenPaths(): string[] {
    return [...this.#source.paths(), ...this.#written.keys()]
  }
}

function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
