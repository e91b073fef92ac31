// "[Content_Types].xml": what each part of a package is, told by its path or by its extension.

import { appendChildren, element, readAttr, readRoot, type MarkupElement } from '../markup'
import { cutOut } from '../xml'
import { CONTENT_TYPES_NS } from './namespaces'

export const CONTENT_TYPES_PATH = '[Content_Types].xml'

/** Types by path or by extension. */
export type ContentTypes = Readonly<Record<string, string>>

/** Some programs tell each list of relationships by its path instead, and a new one would have none. */
export const RELATIONSHIPS_TYPE = { rels: 'application/vnd.openxmlformats-package.relationships+xml' }
const USUAL_EXTENSIONS = { ...RELATIONSHIPS_TYPE, xml: 'application/xml' }

/** `parts` are types by path, `extensions` those of all other files by extension. */
export function contentTypesXml(parts: ContentTypes, extensions: ContentTypes = {}): string {
  return `<Types xmlns="${CONTENT_TYPES_NS}">${entriesXml(parts, { ...USUAL_EXTENSIONS, ...extensions })}</Types>`
}

/**
 * Adds what is not told yet. Extensions are compared without case: strict readers refuse a package that declares one twice.
 * `kind` is that of the package, for the message.
 */
export function addContentTypes(xml: string, parts: ContentTypes, extensions: ContentTypes = {}, kind = 'package'): string {
  if (readRoot(xml)?.name !== 'Types') throw new Error(`The ${kind} has no ${CONTENT_TYPES_PATH} Types element.`)
  const knownParts = new Set(entriesOf(xml, 'Override', 'PartName').map(({ key }) => key))
  const knownExtensions = new Set(entriesOf(xml, 'Default', 'Extension').map(({ key }) => key.toLowerCase()))
  const added = entriesXml(
    Object.fromEntries(Object.entries(parts).filter(([path]) => !knownParts.has(`/${path}`))),
    Object.fromEntries(Object.entries(extensions).filter(([extension]) => !knownExtensions.has(extension.toLowerCase()))),
  )
  return added === '' ? xml : appendChildren(xml, added)
}

/** As told for this part alone: undefined for one that is known by its extension. */
export function contentTypeOf(xml: string, path: string): string | undefined {
  const told = entriesOf(xml, 'Override', 'PartName').find(({ key }) => key === `/${path}`)
  return told && readAttr(xml.slice(told.place.from, told.place.contentFrom), 'ContentType')
}

export function removeContentTypes(xml: string, paths: ReadonlySet<string>): string {
  const gone = entriesOf(xml, 'Override', 'PartName').filter(({ key }) => paths.has(key.replace(/^\//, '')))
  return cutOut(
    xml,
    gone.map(({ place }) => place),
  )
}

function entriesXml(parts: ContentTypes, extensions: ContentTypes): string {
  return [
    ...Object.entries(extensions).map(([extension, type]) => element('Default', { Extension: extension, ContentType: type })),
    ...Object.entries(parts).map(([path, type]) => element('Override', { PartName: `/${path}`, ContentType: type })),
  ].join('')
}

function entriesOf(xml: string, name: string, attribute: string): { place: MarkupElement; key: string }[] {
  const entries = (readRoot(xml)?.children ?? []).filter(child => child.name === name)
  return entries.map(place => ({ place, key: readAttr(xml.slice(place.from, place.contentFrom), attribute) ?? '' }))
}
