// The bibliography's sources, which lie in a custom XML item of the package.

import type { ZipArchive } from '../../files/zip'
import { XML_DECLARATION } from '../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { element, elementsOf, filledElement, firstElement, openTag, readRoot } from '../../office-graphics/markup'
import { present, tableOf, type SourceRecord } from '../model'

const SOURCES_NS = 'http://schemas.openxmlformats.org/officeDocument/2006/bibliography'
const NEW_ROOT = element('b:Sources', {
  SelectedStyle: '\\APASixthEditionOfficeOnline.xsl',
  StyleName: 'APA',
  Version: '6',
  'xmlns:b': SOURCES_NS,
  xmlns: SOURCES_NS,
})

/** What holds the book, by the source's type; any other type has a publisher. */
const PUBLISHER_ELEMENTS = tableOf<string>({ JournalArticle: 'b:JournalName', InternetSite: 'b:InternetSiteTitle' })

export async function parseSources(zip: ZipArchive): Promise<SourceRecord[]> {
  const path = await findSourcesPart(zip)
  return path === undefined ? [] : parseSourcesXml((await zip.text(path))!)
}

export async function findSourcesPart(zip: ZipArchive): Promise<string | undefined> {
  for (const { path } of zip.entries()) {
    if (!/^customXml\/item\d+\.xml$/.test(path)) continue
    const xml = (await zip.text(path))!
    if (xml.includes('Sources') && xml.includes(SOURCES_NS)) return path
  }
  return undefined
}

export function parseSourcesXml(xml: string): SourceRecord[] {
  return elementsOf(xml, 'b:Source').flatMap(source => readSource(source) ?? [])
}

/** `sources` is the complete list. A source that says the same keeps its XML, with all that a record does not carry. */
export function buildSourcesXml(sources: readonly SourceRecord[], current: string | undefined): string {
  const root = current === undefined ? undefined : readRoot(current)
  const startTag = root?.name === 'b:Sources' ? current!.slice(root.from, root.contentFrom) : NEW_ROOT
  const kept = new Map<string, string>()
  for (const xml of elementsOf(current ?? '', 'b:Source')) {
    const record = readSource(xml)
    if (record) kept.set(record.tag, xml)
  }
  const written = sources.map(source => {
    const old = kept.get(source.tag)
    return old !== undefined && textOf(readSource(old)!) === textOf(source) ? old : sourceEntryXml(source)
  })
  return `${openTag(startTag)}${written.join('')}</b:Sources>`
}

/** The properties part that goes with a new item. */
export function buildSourcesItemPropsXml(): string {
  const namespace = 'http://schemas.openxmlformats.org/officeDocument/2006/customXml'
  const schema = element('ds:schemaRefs', {}, element('ds:schemaRef', { 'ds:uri': SOURCES_NS }))
  const item = { 'ds:itemID': '{4A8D2934-D5B1-4C15-A6F4-7A1B2C3D4E5F}', 'xmlns:ds': namespace }
  return `${XML_DECLARATION}\n${element('ds:datastoreItem', item, schema)}`
}

/** Nothing without a tag: no citation could name the source. */
function readSource(xml: string): SourceRecord | undefined {
  // An empty element says as little as none, but one with a blank is filled in.
  const field = (name: string): string | undefined => {
    const found = firstElement(xml, name)
    const content = found?.slice(found.indexOf('>') + 1, found.lastIndexOf('</'))
    return content ? decodeXmlEntities(content).trim() : undefined
  }
  const tag = field('b:Tag')
  if (!tag) return undefined
  const person = [field('b:Last'), field('b:First')].filter(Boolean).join(', ')
  return present({
    tag,
    type: field('b:SourceType') ?? 'Misc',
    author: field('b:Corporate') || person,
    title: field('b:Title') ?? '',
    year: field('b:Year') ?? '',
    publisher: field('b:Publisher') ?? field('b:JournalName') ?? field('b:InternetSiteTitle'),
    url: field('b:URL'),
  })
}

function sourceEntryXml({ tag, type, author, title, year, publisher, url }: SourceRecord): string {
  const comma = author.indexOf(',')
  const last = comma < 0 ? author : author.slice(0, comma)
  const first = comma < 0 ? '' : author.slice(comma + 1)
  const person = filled('b:Last', last.trim()) + filled('b:First', first.trim())
  const people = ['b:Person', 'b:NameList', 'b:Author', 'b:Author'].reduce((xml, name) => xml && `<${name}>${xml}</${name}>`, person)
  return element(
    'b:Source',
    {},
    filled('b:Tag', tag) +
      filled('b:SourceType', type) +
      people +
      filled('b:Title', title) +
      filled('b:Year', year) +
      filled(PUBLISHER_ELEMENTS[type] ?? 'b:Publisher', publisher) +
      filled('b:URL', url),
  )
}

function filled(name: string, text = ''): string {
  return filledElement(name, escapeXmlText(text))
}

/** Absent fields say the same as empty ones. */
function textOf({ type, author, title, year, publisher = '', url = '' }: SourceRecord): string {
  return JSON.stringify([type, author, title, year, publisher, url])
}
