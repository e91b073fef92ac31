// Relationships parts: which other parts, or outside addresses, a part refers to.

import { ElementFinder, appendChildren, element, rawAttr, rawAttrs, readAttr, readRoot, type MarkupElement } from '../markup'
import { cutOut } from '../xml'
import { XML_DECLARATION } from './declaration'
import { withDefaultNamespace } from './default-namespace'
import { RELATIONSHIPS_NS, R_NS } from './namespaces'

export interface Relationship {
  id?: string
  type: string
  /** As written: an address, or a path seen from the part that owns the relationship. */
  target: string
  external: boolean
}

export interface NewRelationship {
  /** The next free one when nobody needs another. */
  id?: string
  /** The last word of its type, such as "styles"; the whole type where that is not one of the format's own. */
  kind: string
  target: string
  isExternal?: boolean
}

/** The text of a relationships part without its declaration. */
export function relationshipsXml(relationships: readonly NewRelationship[]): string {
  return addRelationships(`<Relationships xmlns="${RELATIONSHIPS_NS}"/>`, relationships)
}

/** The same as a whole part. */
export function newRelationshipsPart(relationships: readonly NewRelationship[]): string {
  return `${XML_DECLARATION}\n${relationshipsXml(relationships)}`
}

/** `owner` is the kind of package, for the message. */
export function addRelationships(xml: string, relationships: readonly NewRelationship[], owner = 'package'): string {
  if (readRoot(xml)?.name !== 'Relationships') throw new Error(`The ${owner} has no relationships part.`)
  let number = maxRelationshipId(xml)
  const elements = relationships.map(({ id, kind, target, isExternal }) =>
    element('Relationship', {
      Id: id ?? `rId${++number}`,
      Type: kind.includes('/') ? kind : `${R_NS}/${kind}`,
      Target: target,
      TargetMode: isExternal ? 'External' : undefined,
    }),
  )
  return appendChildren(xml, elements.join(''))
}

export function removeRelationships(xml: string, isRemoved: (relationship: Relationship) => boolean): string {
  const gone = relationshipElements(xml).filter(({ relationship }) => relationship && isRemoved(relationship))
  return cutOut(
    xml,
    gone.map(({ place }) => place),
  )
}

export function parseRelationships(xml: string): Relationship[] {
  return relationshipElements(withDefaultNamespace(xml)).flatMap(({ relationship }) => relationship ?? [])
}

/** The largest number N among the ids "rIdN". */
export function maxRelationshipId(xml: string): number {
  return parseRelationships(xml).reduce((max, { id }) => Math.max(max, Number(/^rId(\d{1,9})$/.exec(id ?? '')?.[1] ?? 0)), 0)
}

/** The last word of a relationship's type: the strict form of the format has other addresses before it. */
export function relationshipKind(type: string): string {
  return type.slice(type.lastIndexOf('/') + 1)
}

/** The relationship that an element names, "r:id" under whatever prefix. */
export function relationshipIdOf(tag: string): string | undefined {
  return rawAttr(tag, 'r:id') ?? Array.from(rawAttrs(tag)).find(([name]) => name.endsWith(':id'))?.[1]
}

function relationshipElements(xml: string): { place: MarkupElement; relationship?: Relationship }[] {
  return Array.from(new ElementFinder(xml).all('Relationship'), place => {
    const tag = xml.slice(place.from, place.contentFrom)
    const type = readAttr(tag, 'Type')
    const target = readAttr(tag, 'Target')
    if (type === undefined || target === undefined) return { place }
    return {
      place,
      relationship: { id: rawAttr(tag, 'Id'), type, target, external: rawAttr(tag, 'TargetMode')?.toLowerCase() === 'external' },
    }
  })
}
