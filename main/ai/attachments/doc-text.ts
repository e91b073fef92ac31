// The text of a document in the binary format of before 2007.

import CFB from 'cfb'
import WordExtractor from 'word-extractor'
import { CodedError } from '../../../common'

/** In the flags of the document's first record. */
const IS_ENCRYPTED = 0x0100

export async function docToText(bytes: Uint8Array): Promise<string> {
  const buffer = Buffer.from(bytes)
  const document = CFB.find(CFB.read(buffer, { type: 'buffer' }), 'WordDocument')?.content
  // The reader would take the encrypted letters for text.
  if (document && Buffer.from(document).readUInt16LE(10) & IS_ENCRYPTED) throw new CodedError('encrypted', 'The document has a password')
  return (await new WordExtractor().extract(buffer)).getBody()
}
