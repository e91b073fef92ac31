// The text of a document in the binary format of before 2007: its body, then its text boxes.

import { createRequire } from 'node:module'
import CFB from 'cfb'
import { CodedError, decodeWindows1252 } from '../../../common'

interface WordText {
  getBody(options: { filterUnicode: false }): string
  getTextboxes(options: { filterUnicode: false; includeHeadersAndFooters: false }): string
}

interface TextFilters {
  binaryToUnicode: (text: string) => string
  clean: (text: string) => string
}

/** In the flags of the document's first record. */
const IS_ENCRYPTED = 0x0100

export async function docToText(bytes: Uint8Array): Promise<string> {
  const buffer = Buffer.from(bytes)
  const document = CFB.find(CFB.read(buffer, { type: 'buffer' }), 'WordDocument')?.content
  // The reader would take the encrypted letters for text.
  if (document && Buffer.from(document).readUInt16LE(10) & IS_ENCRYPTED) throw new CodedError('encrypted', 'The document has a password')
  const text = await loadReader().extract(buffer)
  const boxes = text.getTextboxes({ filterUnicode: false, includeHeadersAndFooters: false })
  return [text.getBody({ filterUnicode: false }), boxes].filter(Boolean).join('\n')
}

let reader: { extract(bytes: Buffer): Promise<WordText> } | undefined

/** The reader writes "undefined" for the euro sign and for optional hyphens, unless its filters are mended before it loads. */
function loadReader(): NonNullable<typeof reader> {
  if (reader) return reader
  const require = createRequire(import.meta.url)
  const filters = require('word-extractor/lib/filters.js') as TextFilters
  const { clean } = filters
  filters.binaryToUnicode = text => decodeWindows1252(Buffer.from(text, 'latin1'))
  filters.clean = text => clean(text.replaceAll('\x1f', '\u00ad').replaceAll('\x1e', '\u2011'))
  const WordExtractor = require('word-extractor') as new () => NonNullable<typeof reader>
  reader = new WordExtractor()
  return reader
}
