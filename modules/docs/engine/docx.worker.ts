// Reads and writes documents beside the page, which goes on answering the user meanwhile.

import { errorCode, errorText } from '../../../common'
import { buildBlankDocx, parseDocx, readStyling, themedFormat, type ParsedDocx, type PictureConverters } from '../../../main/docx'
import { toBase64 } from '../../../main/office-graphics/base64'
import type { EngineAnswer, EngineRequest, OpenAnswer, StylingAnswer } from './messages'
import { savedBytes } from './saved-document'
import { shownDocument } from './shown-document'

const documents = new Map<number, ParsedDocx>()
let lastDocument = 0

self.onmessage = async ({ data: { id, request } }: MessageEvent<{ id: number; request: EngineRequest }>) => {
  const answer: EngineAnswer = await run(request).then(
    value => ({ id, ok: true, value }),
    (error: unknown) => ({ id, ok: false, code: errorCode(error) ?? 'failed', message: errorText(error) }),
  )
  self.postMessage(answer)
}

async function run(request: EngineRequest): Promise<unknown> {
  switch (request.kind) {
    case 'open':
      return open(request.bytes)
    case 'blank':
      return open(await buildBlankDocx(request.look))
    case 'save':
      return savedBytes(opened(request.document), request.saved)
    case 'styling': {
      const styling = await readStyling(opened(request.document), request.edits)
      const formats = new Map(request.formats.map(rawRPr => [rawRPr, themedFormat(rawRPr, styling)]))
      return { ...styling, formats } satisfies StylingAnswer
    }
    case 'close':
      return documents.delete(request.document)
  }
}

function opened(id: number): ParsedDocx {
  const document = documents.get(id)
  if (!document) throw new Error('the document is closed')
  return document
}

/** Pictures that no browser reads go to the page as they are, which has them drawn when they come near the screen. */
const AS_THEY_ARE: PictureConverters = {
  metafileToDataUrl: async (bytes, mime) => `data:${mime};base64,${toBase64(bytes)}`,
  tiffToDataUrl: async bytes => `data:image/tiff;base64,${toBase64(bytes)}`,
}

async function open(bytes: Uint8Array): Promise<OpenAnswer> {
  const document = await parseDocx(bytes, AS_THEY_ARE)
  documents.set(++lastDocument, document)
  return { document: lastDocument, shown: shownDocument(document) }
}
