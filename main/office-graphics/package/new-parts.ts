// The parts of a new package that tell what the others are and how they belong together.

import { escapeXmlAttr } from '../xml'
import { CONTENT_TYPES_NS, RELATIONSHIPS_NS, R_NS } from './namespaces'

/** Every part begins with it; the line end behind it is the writer's choice. */
export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'

export const CONTENT_TYPES_PATH = '[Content_Types].xml'

export interface NewRelationship {
  /** "rId1", "rId2" and so on when nobody needs another. */
  id?: string
  /** The last word of its type, such as "styles". */
  kind: string
  target: string
  isExternal?: boolean
}

/** `parts` are types by path, `extensions` those of all other files by extension. */
export function contentTypesXml(parts: Readonly<Record<string, string>>, extensions: Readonly<Record<string, string>> = {}): string {
  const defaults = { rels: 'application/vnd.openxmlformats-package.relationships+xml', xml: 'application/xml', ...extensions }
  const entries = [
    ...Object.entries(defaults).map(([extension, type]) => `<Default Extension="${extension}" ContentType="${type}"/>`),
    ...Object.entries(parts).map(([path, type]) => `<Override PartName="/${path}" ContentType="${type}"/>`),
  ]
  return `<Types xmlns="${CONTENT_TYPES_NS}">${entries.join('')}</Types>`
}

export function relationshipsXml(relationships: readonly NewRelationship[]): string {
  const entries = relationships.map(({ id, kind, target, isExternal }, index) => {
    const mode = isExternal ? ' TargetMode="External"' : ''
    return `<Relationship Id="${id ?? `rId${index + 1}`}" Type="${R_NS}/${kind}" Target="${escapeXmlAttr(target)}"${mode}/>`
  })
  return `<Relationships xmlns="${RELATIONSHIPS_NS}">${entries.join('')}</Relationships>`
}
