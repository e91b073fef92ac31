// Answers the pages of every editor about the files that the assistant gets, and those that it writes.

import { bytes, flag, list, number, oneOf, optional, record, text } from '../../../../common'
import { ANY_PAGE, answerPages, checked } from '../../../../runtime/channel-table'
import { tm, type EditorShell } from '../../../shell'
import { tFiles } from '../file-texts'
import { writeFailureText } from '../save-questions'
import { ATTACHMENT_EXTS, AttachmentTexts, collectAttachments, readAttachedImage, type ParseFileToText } from './attachments'
import { ASSISTANT_FILES, type AiDocumentRequest } from './channels'
import { PastedImages } from './pasted-images'

/** What other parts of the program do for them. */
export interface AssistantFileParts {
  parseFileToText: ParseFileToText
  createDocument: (request: AiDocumentRequest) => Promise<{ ok: true; path?: string } | { ok: false; error: string }>
}

const documentRequest = record<AiDocumentRequest>({
  type: oneOf('docx', 'pdf', 'md', 'xlsx', 'csv'),
  title: text,
  content: text,
  project: optional(record<{ uuid: string; name: string }>({ uuid: text, name: text })),
  revisions: optional(flag),
  layout: optional(oneOf('report')),
  sheetName: optional(text),
})

export function answerAssistantFileRequests(shell: EditorShell, { parseFileToText, createDocument }: AssistantFileParts): void {
  const { channels, program } = shell.runtime
  const texts = new AttachmentTexts(parseFileToText)
  const pastedImages = new PastedImages(program.folders.temporary)
  answerPages(channels, ASSISTANT_FILES, ANY_PAGE, {
    pickAttachments: async () => {
      const filters = [
        { name: tm('filterSupported'), extensions: ATTACHMENT_EXTS },
        { name: tFiles('filterAll'), extensions: ['*'] },
      ]
      const paths = await shell.openDialog({ title: tFiles('dlgAddAttachment'), filters, isMultiple: true })
      return paths.length > 0 ? collectAttachments(paths) : null
    },
    addAttachments: checked([list(text)], (_, paths) => collectAttachments(paths)),
    addPastedImage: checked([bytes, text], async (_, image, extension) => {
      try {
        const path = await pastedImages.savePastedImage(image, extension)
        return path ? await collectAttachments([path]) : { accepted: [], rejected: [tFiles('errNotImage')] }
      } catch (error) {
        return { accepted: [], rejected: [writeFailureText(error)] }
      }
    }),
    readAttachment: checked([text, number, number], (_, path, offset, maxChars) => texts.read(path, offset, maxChars)),
    readImage: checked([text], (_, path) => readAttachedImage(path)),
    createDocument: checked([documentRequest], (_, request) => createDocument(request)),
  })
}
