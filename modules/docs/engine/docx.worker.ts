// Reads and writes documents beside the page, which goes on answering the user meanwhile.

import { errorCode, errorText } from '../../../common'
import { buildBlankDocx, missingWords, parseDocx, readStyling, themedFormat, type ParsedDocx } from '../../../main/docx'
import type { DocumentFiles, EngineAnswer, EngineNews, EngineRequest, OpenAnswer, StylingAnswer } from '../records/messages'
import { tellNow } from './fields-of-now'
import { KEPT_PICTURES } from './kept-pictures'
import { savedBytes } from './saved-document'
import { shownDocument } from './shown-document'

/** Each has the number of the request that opened it, which no other gets in a later worker of the page either. */
const documents = new Map<number, Promise<ParsedDocx>>()

self.onmessage = async ({ data: { id, request } }: MessageEvent<{ id: number; request: EngineRequest }>) => {
  const answer: EngineAnswer = await run(request, id).then(
    value => ({ id, ok: true, value }),
    (error: unknown) => ({ id, ok: false, code: errorCode(error) ?? 'failed', message: errorText(error) }),
  )
  self.postMessage(answer)
}

async function run(request: EngineRequest, id: number): Promise<unknown> {
  switch (request.kind) {
    case 'open':
      return open(id, request.bytes, beginning => self.postMessage({ id, beginning: shownDocument(beginning) } satisfies EngineNews))
    case 'blank':
      return open(id, await buildBlankDocx(request.look, { hasTitle: true }))
    case 'save':
      return savedBytes(await opened(request.document), request.saved)
    case 'read-back':
      return missingWords(request.bytes, request.words)
    case 'styling': {
      const styling = await readStyling(await opened(request.document), request.edits)
      const formats = new Map(request.formats.map(rawRPr => [rawRPr, themedFormat(rawRPr, styling)]))
      return { ...styling, formats } satisfies StylingAnswer
    }
    case 'close':
      return documents.delete(request.document)
    case 'files': {
      const files = [...documents].map(async ([number, document]) => [number, (await document).internal.originalBytes] as const)
      return new Map(await Promise.all(files)) satisfies DocumentFiles
    }
    case 'reopen':
      // A save may be asked for before they are read.
      for (const [number, bytes] of request.files) documents.set(number, read(bytes))
      await Promise.all(documents.values())
  }
}

function opened(id: number): Promise<ParsedDocx> {
  const document = documents.get(id)
  if (!document) throw new Error('the document is closed')
  return document
}

async function open(id: number, bytes: Uint8Array, onBeginning?: (beginning: ParsedDocx) => void): Promise<OpenAnswer> {
  const document = await read(bytes, onBeginning)
  documents.set(id, Promise.resolve(document))
  return { document: id, shown: shownDocument(document) }
}

async function read(bytes: Uint8Array, onBeginning?: (beginning: ParsedDocx) => void): Promise<ParsedDocx> {
  const now = new Date()
  const withNow = (document: ParsedDocx): ParsedDocx => {
    tellNow(document, now)
    return document
  }
  return withNow(await parseDocx(bytes, KEPT_PICTURES, onBeginning && (beginning => onBeginning(withNow(beginning)))))
}
