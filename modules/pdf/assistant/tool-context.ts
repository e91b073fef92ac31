// What all tools of the assistant work with.

import type { Texts } from '../../../page/strings'
import type { PdfDesk } from '../desk/desk'
import type { PdfKey } from '../strings'
import type { DocumentAnswer } from './document-answer'

export interface ToolContext {
  desk: PdfDesk
  answer: DocumentAnswer
  t: Texts<PdfKey>
}

export const PAGE = { type: 'integer', description: 'Its number, as the text of the document tells it' }
