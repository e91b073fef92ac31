// The parts of a package during one save: what was written, added and removed lies over a source that never changes.

import { withDefaultNamespace } from '../markup/default-namespace'

/** The package that a save starts from. Names are paths without a leading slash. */
export interface PackageEntrySource {
  /** In the package's order. */
  paths(): Promise<string[]>
  has(name: string): Promise<boolean>
  /** Fails when the entry is missing or too large to load. */
  readText(name: string): Promise<string>
  /** Whether the entry is small enough to be loaded and written anew. Without this, every entry is. */
  canPatch?(name: string): Promise<boolean>
  /** Searches an entry without loading it here. */
  containsText?(name: string, needle: string): Promise<boolean>
  /** Lets go of a cached text. */
  releaseText?(name: string): void
}

/** What a save does to the package. Maps keep the order in which parts were first written; lists are sorted. */
export interface PackagePlan {
  replaced: ReadonlyMap<string, string>
  added: ReadonlyMap<string, string>
  addedBinary: ReadonlyMap<string, Uint8Array>
  removedEntries: string[]
  addedEntries: string[]
  /** Everything that was replaced or added. */
  touchedEntries: string[]
}

export class PackageEditor {
  readonly #source: PackageEntrySource
  readonly #texts = new Map<string, string>()
  readonly #binaries = new Map<string, Uint8Array>()
  readonly #removed = new Set<string>()
  readonly #added = new Set<string>()

  constructor(source: PackageEntrySource) {
    this.#source = source
  }

  async paths(): Promise<string[]> {
    const stored = await this.#source.paths()
    return [...stored.filter(name => !this.#removed.has(name)), ...this.#added, ...this.#binaries.keys()]
  }

  async has(name: string): Promise<boolean> {
    if (this.#removed.has(name)) return false
    return this.#texts.has(name) || this.#binaries.has(name) || this.#source.has(name)
  }

  /** The main namespace of a part comes without prefix, whatever the program that wrote it. */
  async readText(name: string): Promise<string> {
    const written = this.#texts.get(name)
    if (written !== undefined) return written
    if (this.#removed.has(name) || !(await this.#source.has(name))) throw new Error(`Workbook is missing ${name}.`)
    return withDefaultNamespace(await this.#source.readText(name))
  }

  write(name: string, text: string): void {
    this.#refuseRemoved(name)
    this.#texts.set(name, text)
  }

  /** For names that the package does not have, or lost in this save: then the part is replaced after all. */
  add(name: string, text: string): void {
    if (!this.#removed.delete(name)) this.#added.add(name)
    this.#texts.set(name, text)
  }

  addBinary(name: string, bytes: Uint8Array): void {
    this.#refuseRemoved(name)
    this.#binaries.set(name, bytes)
  }

  remove(name: string): void {
    this.#texts.delete(name)
    const wasAdded = this.#added.delete(name) || this.#binaries.delete(name)
    if (!wasAdded) this.#removed.add(name)
  }

  async canPatch(name: string): Promise<boolean> {
    return this.#texts.has(name) || !this.#source.canPatch || this.#source.canPatch(name)
  }

  async containsText(name: string, needle: string): Promise<boolean> {
    const written = this.#texts.get(name)
    if (written !== undefined) return written.includes(needle)
    if (!this.#source.containsText) throw new Error(`Cannot scan ${name} for references.`)
    return this.#source.containsText(name, needle)
  }

  /** For whoever has taken over a large text: the source need not keep it as well. */
  releaseSourceText(name: string): void {
    this.#source.releaseText?.(name)
  }

  toPlan(): PackagePlan {
    const texts = [...this.#texts]
    return {
      replaced: new Map(texts.filter(([name]) => !this.#added.has(name))),
      added: new Map(texts.filter(([name]) => this.#added.has(name))),
      addedBinary: new Map(this.#binaries),
      removedEntries: [...this.#removed].toSorted(),
      addedEntries: [...this.#added, ...this.#binaries.keys()].toSorted(),
      touchedEntries: [...this.#texts.keys(), ...this.#binaries.keys()].toSorted(),
    }
  }

  #refuseRemoved(name: string): void {
    if (this.#removed.has(name)) throw new Error(`Cannot write removed entry ${name}.`)
  }
}
