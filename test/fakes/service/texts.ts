// The texts that the service reads out of documents, in its own time.

import { documentOf, readOn, textStatus } from './documents'
import { demand, refuse, type Routes } from './routes'

export const TEXT_ROUTES: Routes = {
  'GET /api/office/documents/:id/status': (call, firm) => {
    const document = documentOf(call, firm)
    readOn(document)
    return textStatus(document)
  },

  'GET /api/office/documents/:id/text': (call, firm) => {
    const { uuid, id, text } = documentOf(call, firm)
    const [offset, limit] = [Number(call.query.get('offset')), Number(call.query.get('limit'))]
    demand(offset >= 0 && limit >= 200 && limit <= 40_000, 'offset or limit')
    if (text.status !== 'COMPLETED') refuse(409, 'not_ready')
    const slice = text.text.slice(offset, offset + limit)
    return { id, documentUuid: uuid, text: slice, offset, chars: text.text.length, truncated: offset + slice.length < text.text.length }
  },

  'POST /api/office/documents/:id/retry': (call, firm) => {
    const { text } = documentOf(call, firm)
    if (text.status === 'PROCESSING') refuse(409, 'in_progress')
    Object.assign(text, { status: 'PROCESSING', turnsLeft: firm.slowness, errorMessage: null })
  },
}
