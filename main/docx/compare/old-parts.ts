// What a text refers to outside of itself: pictures, charts, addresses. The new package has most of what the old version needs; the rest is
// taken over.

import type { ReadonlyBytes } from '../../../common'
import type { ZipArchive } from '../../files/zip'
import {
  CONTENT_TYPES_PATH,
  archiveSource,
  PackageEditor,
  newRelationshipsPart,
  relativeTarget,
  relsPathFor,
  type NewRelationship,
  type Relationship,
} from '../../office-graphics/package'
import { readAttr, startTags } from '../../office-graphics/markup'

/** How deep parts that belong to a part are compared: a chart has its workbook, and that has nothing more. */
const MOST_LEVELS = 4
const HEADER = /\/(?:header|footer)\d*\.xml$/
const REFERENCE = /(\s(?:r:\w+|o:relid)=")([^"]*)(?=")/g

export class PackageParts {
  readonly zip: ZipArchive
  readonly editor: PackageEditor
  readonly sizes: ReadonlyMap<string, number>

  constructor(zip: ZipArchive) {
    this.zip = zip
    this.editor = new PackageEditor(archiveSource(zip), 'document')
    this.sizes = new Map(zip.entries().map(({ path, size }) => [path, size]))
  }
}

export class OldParts {
  readonly #old: PackageParts
  readonly #now: PackageParts
  /** Parts of the old package by their paths, with those of the new one that hold the same. */
  readonly #taken = new Map<string, string>()
  readonly #copies: [from: string, to: string][] = []

  constructor(old: PackageParts, now: PackageParts) {
    this.#old = old
    this.#now = now
  }

  /** The references of a text whose two versions lie in these parts. */
  async referencesOf(oldOwner: string | undefined, newOwner: string): Promise<References> {
    const [old, now] = [this.#old.editor, this.#now.editor]
    const oldRelationships = oldOwner === undefined ? [] : await old.relationshipsOf(oldOwner)
    const newRelationships = await now.relationshipsOf(newOwner)
    const newNames = new Map(newRelationships.map(one => [one.id ?? '', nameOf(one, now.partAt(newOwner, one.target))]))
    const newPaths = newRelationships.flatMap(({ external, target }) => (external ? [] : [now.partAt(newOwner, target)]))
    const oldNames = new Map<string, string>()
    for (const one of oldRelationships) {
      const path = one.external ? '' : old.partAt(oldOwner!, one.target)
      const same = this.#taken.get(path) ?? (path && (await this.#samePart(path, newPaths, 0)))
      if (same) this.#taken.set(path, same)
      oldNames.set(one.id ?? '', nameOf(one, same || `old ${path}`))
    }
    const takeOver = ({ type, external, target }: Relationship): NewRelationship =>
      external
        ? { kind: type, target, isExternal: true }
        : { kind: type, target: relativeTarget(newOwner, this.takeOver(old.partAt(oldOwner!, target))) }
    const lastId = await now.maxRelationshipId(newOwner)
    return new References(oldRelationships, oldNames, newNames, lastId, takeOver, added => now.addRelationships(newOwner, added))
  }

  /** Answers where the part will lie in the new package. */
  takeOver(path: string): string {
    const known = this.#taken.get(path)
    if (known !== undefined) return known
    const dot = path.lastIndexOf('.')
    const taken = this.#now.editor.allocatePartPath(path.slice(0, dot).replace(/\d+$/, ''), path.slice(dot))
    // From now on nobody else gets this name.
    this.#now.editor.write(taken, '')
    this.#taken.set(path, taken)
    this.#copies.push([path, taken])
    return taken
  }

  /** Copies what the new package lacks, with all that belongs to it. `translated`: the text of a header as the new version would have it. */
  async finish(translated: (xml: string) => string): Promise<void> {
    const types = (await this.#old.zip.text(CONTENT_TYPES_PATH)) ?? ''
    const typeOf = (element: string, attribute: string, value: string): string | undefined =>
      readAttr(
        startTags(types, element).find(tag => readAttr(tag, attribute)?.toLowerCase() === value.toLowerCase()),
        'ContentType',
      )
    const { editor } = this.#now
    for (let next = this.#copies.shift(); next; next = this.#copies.shift()) {
      const [from, to] = next
      editor.write(to, HEADER.test(from) ? translated(await this.#old.editor.readText(from)) : ((await this.#old.zip.bytes(from)) ?? ''))
      const extension = from.slice(from.lastIndexOf('.') + 1)
      const [own, common] = [typeOf('Override', 'PartName', `/${from}`), typeOf('Default', 'Extension', extension)]
      await editor.addContentTypes(own ? { [to]: own } : {}, common ? { [extension]: common } : {})
      const relationships = (await this.#old.editor.relationshipsOf(from)).map(({ id, type, target, external }): NewRelationship => {
        const place = external ? target : relativeTarget(to, this.takeOver(this.#old.editor.partAt(from, target)))
        return { ...(id && { id }), kind: type, target: place, isExternal: external }
      })
      if (relationships.length > 0) editor.write(relsPathFor(to), newRelationshipsPart(relationships))
    }
  }

  /** The part with the same content, and with the same parts of its own. */
  async #samePart(path: string, among: readonly string[], level: number): Promise<string | undefined> {
    if (level > MOST_LEVELS) return undefined
    const [old, now] = [this.#old, this.#now]
    for (const other of among) {
      if (now.sizes.get(other) !== old.sizes.get(path)) continue
      if (!isSameBytes(await old.zip.bytes(path), await now.zip.bytes(other))) continue
      const [oldTargets, newTargets] = [await old.editor.targetsOf(path), await now.editor.targetsOf(other)]
      let isSame = oldTargets.length === newTargets.length
      for (const [index, target] of oldTargets.entries()) {
        isSame &&= (await this.#samePart(target, [newTargets[index]!], level + 1)) !== undefined
      }
      if (isSame) return other
    }
    return undefined
  }
}

export class References {
  readonly #old: ReadonlyMap<string, Relationship>
  readonly #oldNames: ReadonlyMap<string, string>
  readonly #newNames: ReadonlyMap<string, string>
  readonly #newIds: Map<string, string>
  readonly #takeOver: (relationship: Relationship) => NewRelationship
  readonly #add: (relationships: readonly NewRelationship[]) => Promise<void>
  readonly #added: NewRelationship[] = []
  #lastId: number

  constructor(
    old: readonly Relationship[],
    oldNames: ReadonlyMap<string, string>,
    newNames: ReadonlyMap<string, string>,
    lastId: number,
    takeOver: (relationship: Relationship) => NewRelationship,
    add: (relationships: readonly NewRelationship[]) => Promise<void>,
  ) {
    this.#old = new Map(old.map(one => [one.id ?? '', one]))
    this.#oldNames = oldNames
    this.#newNames = newNames
    this.#newIds = new Map(Array.from(newNames, ([id, name]) => [name, id]))
    this.#lastId = lastId
    this.#takeOver = takeOver
    this.#add = add
  }

  /** The text with what it refers to in the place of ids, which each version has for itself. */
  named(xml: string, isOld: boolean): string {
    const names = isOld ? this.#oldNames : this.#newNames
    return xml.replace(REFERENCE, (_, start: string, id: string) => start + (names.get(id) ?? id))
  }

  /** A text of the old version as it may stand in the new part. */
  adopted(xml: string): string {
    return xml.replace(REFERENCE, (_, start: string, id: string) => start + this.newIdOf(id))
  }

  newIdOf(oldId: string): string {
    const [name, relationship] = [this.#oldNames.get(oldId), this.#old.get(oldId)]
    if (name === undefined || !relationship) return oldId
    const known = this.#newIds.get(name)
    if (known !== undefined) return known
    const id = `rId${++this.#lastId}`
    this.#newIds.set(name, id)
    this.#added.push({ ...this.#takeOver(relationship), id })
    return id
  }

  async finish(): Promise<void> {
    if (this.#added.length > 0) await this.#add(this.#added)
  }
}

function nameOf({ type, external, target }: Relationship, path: string): string {
  return `${type} ${external ? target : `/${path}`}`
}

function isSameBytes(one: ReadonlyBytes | undefined, other: ReadonlyBytes | undefined): boolean {
  return one !== undefined && other !== undefined && one.length === other.length && one.every((byte, index) => byte === other[index])
}
