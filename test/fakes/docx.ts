// Small DOCX packages and parts for tests: a case shows only the XML that matters.

import { ZipArchive } from '../../main/files/zip'
import { relationshipsXml } from '../../main/office-graphics/package'
import { xmlParser, type XNode } from '../../main/office-graphics/xml'

/** Of a part's first element. */
export const NAMESPACES = [
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"',
  'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"',
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"',
  'xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"',
  'xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"',
  'xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"',
  'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"',
  'xmlns:wps="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"',
  'xmlns:v="urn:schemas-microsoft-com:vml"',
  'xmlns:o="urn:schemas-microsoft-com:office:office"',
].join(' ')

/** The bytes of a package whose body is `body`; `parts` adds entries or replaces them, by their paths. */
export async function docxBytes(body: string, parts: Record<string, string | Uint8Array> = {}): Promise<Uint8Array> {
  const zip = new ZipArchive()
  zip.set('[Content_Types].xml', '<Types><Default Extension="xml" ContentType="application/xml"/></Types>')
  zip.set('_rels/.rels', relationshipsXml([{ kind: 'officeDocument', target: 'word/document.xml' }]))
  zip.set('word/document.xml', `<w:document ${NAMESPACES}><w:body>${body}</w:body></w:document>`)
  for (const [path, content] of Object.entries(parts)) zip.set(path, content)
  return zip.write()
}

/** The first element of an XML fragment. */
export function node(xml: string): XNode {
  return xmlParser.parse(xml)[0]!
}

/** What the readers of runs need: nothing but `fields`. */
export function runContext<Fields extends object>(fields?: Fields) {
  return { styles: new Map(), rels: new Map(), noteNumbers: new Map(), xmlSpacePreserve: false, ...fields }
}
