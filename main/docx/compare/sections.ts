// Sections of two versions, with the headers and footers that their pages show.

import { element, rawAttr } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { sectionsOf } from '../read/text/section-lookup'
import { addReferences, withoutReferences } from '../write'
import { withOldFormat } from './properties'

/** By kind and type, such as "header first": relationship ids. */
type Shown = ReadonlyMap<string, string>

const REFERENCE = /<w:(header|footer)Reference\s[^<>]*>/g

export interface ComparedHeader {
  /** Relationship ids, each of its version. */
  now?: string
  old?: string
}

export class Sections {
  readonly #old: ReadonlyMap<string, Shown>
  readonly #now: ReadonlyMap<string, Shown>
  readonly #change: RevisionInfo
  /** By the ids of the new version, or of the old one where that alone has a header. */
  readonly compared = new Map<string, ComparedHeader>()

  constructor(oldXml: string, newXml: string, change: RevisionInfo) {
    this.#old = shownIn(oldXml)
    this.#now = shownIn(newXml)
    this.#change = change
  }

  /** `adoptedId`: how the new version will name a header that only the old one has. */
  merged(now: string, old: string, adoptedId: (id: string) => string): string {
    const [newShown, oldShown] = [this.#now.get(now) ?? new Map<string, string>(), this.#old.get(old) ?? new Map<string, string>()]
    let added = ''
    for (const place of new Set([...newShown.keys(), ...oldShown.keys()])) {
      const [newId, oldId] = [newShown.get(place), oldShown.get(place)]
      if (newId !== undefined) {
        if (!this.compared.has(newId)) this.compared.set(newId, { now: newId, ...(oldId !== undefined && { old: oldId }) })
        continue
      }
      const [kind, type] = place.split(' ')
      this.compared.set(`old ${oldId}`, { old: oldId! })
      added += element(`w:${kind}Reference`, { 'w:type': type, 'r:id': adoptedId(oldId!) })
    }
    const changed = withOldFormat('w:sectPr', withoutReferences(now), withoutReferences(old), this.#change)
    const references = (now.match(REFERENCE) ?? []).join('') + added
    return addReferences(changed, references)
  }
}

/** A section without a header of its own shows that of the one before it. */
function shownIn(documentXml: string): Map<string, Shown> {
  let shown = new Map<string, string>()
  return new Map(
    sectionsOf(documentXml).map(({ xml }) => {
      shown = new Map(shown)
      for (const [tag, kind] of xml.matchAll(REFERENCE))
        shown.set(`${kind} ${rawAttr(tag, 'w:type') ?? 'default'}`, rawAttr(tag, 'r:id') ?? '')
      return [xml, shown]
    }),
  )
}
