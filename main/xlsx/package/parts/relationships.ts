// Relationships parts: which other parts, or outside addresses, a part refers to.

import { R_NS } from '../../../office-graphics/package'
import { decodeXmlEntities, applySplices } from '../../../office-graphics/xml'
import {
  ElementFinder,
  appendChildren,
  attributeText,
  rawAttr,
  rawAttrs,
  readRoot,
  type MarkupElement,
} from '../../../office-graphics/markup'

export interface RelationshipEntry {
  id?: string
  type: string
  target: string
  external: boolean
}

export const WORKBOOK_PATH = 'xl/workbook.xml'
export const WORKBOOK_RELS_PATH = 'xl/_rels/workbook.xml.rels'

export const STYLES_REL_TYPE = `${R_NS}/styles`
export const WORKSHEET_REL_TYPE = `${R_NS}/worksheet`

export function parseRelationships(xml: string): RelationshipEntry[] {
  return relationshipElements(xml).flatMap(({ entry }) => (entry ? [entry] : []))
}

/** The last word of a relationship's type: the strict form of the format has other addresses before it. */
export function relationshipKind(type: string): string {
  return type.slice(type.lastIndexOf('/') + 1)
}

/** The relationship that an element names, "r:id" under whatever prefix. */
export function relationshipIdOf(tag: string): string | undefined {
  return rawAttr(tag, 'r:id') ?? Array.from(rawAttrs(tag)).find(([name]) => name.endsWith(':id'))?.[1]
}

/** The largest number N among the ids "rIdN". */
export function maxRelationshipId(xml: string): number {
  return parseRelationships(xml).reduce((max, { id }) => Math.max(max, Number(/^rId(\d{1,9})$/.exec(id ?? '')?.[1] ?? 0)), 0)
}

export function addRelationship(xml: string, id: string, type: string, target: string): string {
  if (readRoot(xml)?.name !== 'Relationships') throw new Error('The workbook has no relationships part.')
  const element = `<Relationship${attributeText('Id', id)}${attributeText('Type', type)}${attributeText('Target', target)}/>`
  return appendChildren(xml, element)
}

export function removeRelationships(xml: string, isRemoved: (relationship: RelationshipEntry) => boolean): string {
  const gone = relationshipElements(xml).filter(({ entry }) => entry && isRemoved(entry))
  return applySplices(
    xml,
    gone.map(({ element }) => ({ from: element.from, to: element.to, insert: '' })),
  )
}

function relationshipElements(xml: string): { element: MarkupElement; entry?: RelationshipEntry }[] {
  return Array.from(new ElementFinder(xml).all('Relationship'), element => {
    const tag = xml.slice(element.from, element.contentFrom)
    const type = rawAttr(tag, 'Type')
    const target = rawAttr(tag, 'Target')
    if (type === undefined || target === undefined) return { element }
    const external = rawAttr(tag, 'TargetMode') === 'External'
    return {
      element,
      entry: { id: rawAttr(tag, 'Id'), type: decodeXmlEntities(type), target: decodeXmlEntities(target), external },
    }
  })
}
