// Names of people taken out of a package, for documents that ask for it: authors, initials, document properties, the list of
// people, and the place of the template, which lies in the folder of whoever made the document. Dates and texts stay.

import type { ZipArchive } from '../../../files/zip'
import { W15_NS, relationshipKind, removeRelationships } from '../../../office-graphics/package'
import { applySplices, cutOut, type Splice } from '../../../office-graphics/xml'
import { TagCursor, findElements, withoutElements } from '../../../office-graphics/markup'
import { declaredNamespaces, wordPrefixesOf } from '../../package'

const REPLACEMENTS: Record<string, string> = { author: 'Author', initials: 'A' }

const CORE_NS = 'http://schemas.openxmlformats.org/package/2006/metadata/core-properties'
const DUBLIN_CORE_NS = 'http://purl.org/dc/elements/1.1/'
const EXTENDED_PROPERTIES_NAMESPACES = [
  'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties',
  'http://purl.oclc.org/ooxml/officeDocument/extendedProperties',
]

/** Elements whose content goes, in whichever part they stand: some programs give the properties a place of their own. */
const EMPTIED: [namespaces: string[], name: string][] = [
  [[DUBLIN_CORE_NS], 'creator'],
  [[CORE_NS], 'lastModifiedBy'],
  [EXTENDED_PROPERTIES_NAMESPACES, 'Manager'],
  [EXTENDED_PROPERTIES_NAMESPACES, 'Company'],
]

const TEMPLATE = 'attachedTemplate'
const PARTS = /\.(?:xml|psmdcp|rels)$/i
/** Data of the user's own, in which a name is no metadata. */
const OWN_DATA = /^(?:customXml\/|docProps\/custom\.xml$)/

export async function scrubPersonalMetadata(zip: ZipArchive): Promise<void> {
  for (const { path, isFolder } of zip.entries()) {
    if (isFolder || !PARTS.test(path) || OWN_DATA.test(path)) continue
    const xml = (await zip.text(path))!
    const scrubbed = /\.rels$/i.test(path)
      ? removeRelationships(xml, ({ type }) => relationshipKind(type) === TEMPLATE)
      : scrubPart(path, xml)
    if (scrubbed !== xml) zip.set(path, scrubbed)
  }
}

function scrubPart(path: string, xml: string): string {
  const emptied = EMPTIED.reduce(
    (text, [namespaces, name]) => clearQualifiedElements(text, namespaces, name),
    scrubWordprocessingMetadata(xml),
  )
  const unrelated = withoutElements(
    emptied,
    wordPrefixesOf(emptied).map(prefix => (prefix ? `${prefix}:${TEMPLATE}` : TEMPLATE)),
  )
  return path === 'word/people.xml' ? scrubPeopleMetadata(unrelated) : unrelated
}

/** Attributes of the text's own namespace, and plain ones. */
function scrubWordprocessingMetadata(xml: string): string {
  const prefixes = wordPrefixesOf(xml)
  if (prefixes.length === 0) return xml
  const names = ['', ...prefixes.filter(Boolean).map(prefix => `${prefix}:`)].join('|')
  const attribute = new RegExp(`(\\s(?:${names})(author|initials)\\s*=\\s*)(?:"[^"]*"|'[^']*')`, 'g')
  const splices: Splice[] = []
  for (const tags = new TagCursor(xml); tags.next();) {
    const { from, to, text } = tags
    if (tags.kind === 'close' || !/author|initials/.test(text)) continue
    const insert = text.replace(attribute, (whole, before: string, name: string) => {
      const quote = whole.at(-1)!
      return before + quote + REPLACEMENTS[name]! + quote
    })
    if (insert !== text) splices.push({ from, to, insert })
  }
  return applySplices(xml, splices)
}

function clearQualifiedElements(xml: string, namespaces: readonly string[], name: string): string {
  const elements = elementsOfNamespaces(xml, namespaces, name)
  return cutOut(
    xml,
    elements.map(({ contentFrom, contentTo }) => ({ from: contentFrom, to: contentTo })),
  )
}

function scrubPeopleMetadata(xml: string): string {
  return cutOut(xml, elementsOfNamespaces(xml, [W15_NS], 'person'))
}

function elementsOfNamespaces(xml: string, namespaces: readonly string[], name: string): ReturnType<typeof findElements> {
  if (!namespaces.some(uri => xml.includes(uri))) return []
  const prefixes = new Set(declaredNamespaces(xml).flatMap(({ prefix, uri }) => (namespaces.includes(uri) ? [prefix] : [])))
  return Array.from(prefixes).flatMap(prefix => findElements(xml, prefix ? `${prefix}:${name}` : name))
}
