// The properties of a document once more, as XML: other readers believe these, and show the old title or author while they are there.

import { PDFName, PDFRawStream, decodePDFRawStream, type PDFDocument } from '@pdfme/pdf-lib'
import { element, findElements, readAttr, setAttrs } from '../../office-graphics/markup'
import { applySplices, escapeXmlText, type Splice } from '../../office-graphics/xml'
import type { PdfMetadata } from './channels'

/** Keywords stand there in one text, and maybe one by one. */
const NAMES: Readonly<Record<keyof PdfMetadata, readonly string[]>> = {
  title: ['dc:title'],
  author: ['dc:creator'],
  subject: ['dc:description'],
  keywords: ['pdf:Keywords', 'dc:subject'],
}
/**
 * Both are taken out and written anew whenever the text is rewritten, whichever properties have
 * changed.
 */
const DATES = ['xmp:ModifyDate', 'xmp:MetadataDate']
/**
 * Declared on the added description itself, so its prefixes hold whatever the elements around it
 * declare.
 */
const SPACES = {
  'xmlns:rdf': 'http://www.w3.org/1999/02/22-rdf-syntax-ns#',
  'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
  'xmlns:pdf': 'http://ns.adobe.com/pdf/1.3/',
  'xmlns:xmp': 'http://ns.adobe.com/xap/1.0/',
}

/** Only what has changed is given. A document without such a text gets none. */
export function setXmp({ catalog, context }: PDFDocument, changed: PdfMetadata, nowMs: number): void {
  const key = PDFName.of('Metadata')
  const stream = catalog.lookup(key)
  const text = stream instanceof PDFRawStream ? withProperties(textOf(stream), changed, nowMs) : undefined
  if (text === undefined) return
  // The changed text gets an object of its own. The old stream then goes when `sweep` runs at
  // writing, unless something else still leads to it.
  catalog.set(key, context.register(context.stream(new TextEncoder().encode(text), { Type: 'Metadata', Subtype: 'XML' })))
}

function textOf(stream: PDFRawStream): string {
  try {
    return new TextDecoder().decode(decodePDFRawStream(stream).decode())
  } catch (error) {
    // A stream that cannot be decoded is logged here and not thrown, so it does not stop the
    // caller of `setXmp`.
    console.warn('[pdf] the XML of the properties cannot be read:', error)
    return ''
  }
}

/** Nothing where the text is not as expected. */
function withProperties(xml: string, changed: PdfMetadata, nowMs: number): string | undefined {
  const [list] = findElements(xml, 'rdf:RDF')
  if (!list) return undefined
  // A key that is given counts as changed even with an empty value: `{ title: '' }` removes
  // `dc:title` and adds none below, while an author that is not given stays.
  const names = [...DATES, ...Object.keys(changed).flatMap(name => NAMES[name as keyof PdfMetadata])]
  const descriptions = findElements(xml, 'rdf:Description')
  const old = names.flatMap(name => findElements(xml, name).map(({ from, to }): Splice => ({ from, to, insert: '' })))
  // A property may also stand as an attribute of a description. These splices replace only start
  // tags, so they do not overlap those for elements in the content.
  const tags = descriptions.map(({ from, contentFrom }): Splice => {
    const tag = xml.slice(from, contentFrom)
    return { from, to: contentFrom, insert: setAttrs(tag, Object.fromEntries(names.map(name => [name, null]))) }
  })
  // All have to name the same thing.
  const about = (descriptions[0] && readAttr(xml.slice(descriptions[0].from, descriptions[0].contentFrom), 'rdf:about')) ?? ''
  // Without the fraction of a second: `05.678Z` becomes `05Z`.
  const date = new Date(nowMs).toISOString().replace(/\.\d+/, '')
  const { title, author, subject, keywords } = changed
  const item = (text: string, attributes = {}): string => element('rdf:li', attributes, escapeXmlText(text))
  const inLanguages = (text: string): string => element('rdf:Alt', {}, item(text, { 'xml:lang': 'x-default' }))
  // Keywords come back as one text only. `dc:subject` is removed with them, or it would still list
  // the old ones.
  const properties = [
    title && element('dc:title', {}, inLanguages(title)),
    author && element('dc:creator', {}, element('rdf:Seq', {}, item(author))),
    subject && element('dc:description', {}, inLanguages(subject)),
    keywords && element('pdf:Keywords', {}, escapeXmlText(keywords)),
    ...DATES.map(name => element(name, {}, date)),
  ]
  const added = element('rdf:Description', { 'rdf:about': about, ...SPACES }, properties.filter(Boolean).join(''))
  // All places are counted in the unchanged `xml`, so the splices have to be applied together. The
  // new description goes in just before the list's end tag.
  return applySplices(xml, [...old, ...tags, { from: list.contentTo, to: list.contentTo, insert: added }])
}
