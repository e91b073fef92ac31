// The text of a document in the binary format of before 2007: its body, then its text boxes.

import { createRequire } from 'node:module'
import { CodedError, decodeWindows1252 } from '../../../common'
import { CompoundFile, writeCompoundFile } from '../../files/compound'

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
  const file = new CompoundFile(bytes)
  const document = file.stream('WordDocument')
  if (!document || document.length < 12) throw new CodedError('damaged', 'The file holds no document')
  // The reader would take the encrypted letters for text.
  if (document.readUInt16LE(10) & IS_ENCRYPTED) throw new CodedError('encrypted', 'The document has a password')
  const tables = ['0Table', '1Table'].map(name => [name, file.stream(name) ?? Buffer.alloc(0)])
  const text = await loadReader().extract(writeCompoundFile({ WordDocument: document, ...Object.fromEntries(tables) }))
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
