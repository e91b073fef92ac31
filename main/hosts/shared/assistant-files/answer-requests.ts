// Answers the pages of every editor about the files that the assistant gets, and those that it writes.

import { basename } from 'node:path'
import { bytes, flag, list, number, oneOf, optional, record, shortText, text } from '../../../../common'
import { ANY_PAGE, answerPages, checked } from '../../../../runtime/channel-table'
import type { Page } from '../../../../runtime/types'
import type { GivenFiles } from '../../../files'
import { tm, type EditorShell, writeFailureText } from '../../../shell'
import { tFiles } from '../file-texts'
import {
  ATTACHMENT_EXTS,
  ATTACHMENT_IMAGE_MAX_BYTES,
  AttachmentTexts,
  collectAttachments,
  readAttachedImage,
  type ParseFileToText,
} from './attachments'
import { ASSISTANT_FILES, type AiDocumentRequest } from './channels'
import { PastedImages } from './pasted-images'

/** What other parts of the program do for them. */
export interface AssistantFileParts {
  parseFileToText: ParseFileToText
  /** Only these are read. */
  given: GivenFiles
  /** The user himself has given these files to the page's assistant. */
  attached: (page: Page, paths: readonly string[]) => void
  createDocument: (request: AiDocumentRequest, page: Page) => Promise<{ ok: true; path?: string } | { ok: false; error: string }>
}

/** For the model. */
const ENOUGH = 'Nothing was done: many documents have been made just now. Ask the user whether he wants more'

const documentRequest = record<AiDocumentRequest>({
  type: oneOf('docx', 'pdf', 'md', 'xlsx', 'csv'),
  title: shortText,
  content: text,
  project: optional(record<{ uuid: string; name?: string }>({ uuid: text, name: optional(text) })),
  revisions: optional(flag),
  layout: optional(oneOf('report')),
  sheetName: optional(shortText),
  isAwaited: optional(flag),
})

export function answerAssistantFileRequests(
  shell: EditorShell,
  { parseFileToText, given, attached, createDocument }: AssistantFileParts,
): void {
  const { channels, program } = shell.runtime
  const texts = new AttachmentTexts(parseFileToText)
  const pastedImages = new PastedImages(program.folders.temporary)
  const accept = async (page: Page, paths: readonly string[]) => {
    const collected = await collectAttachments(paths)
    const own = collected.accepted.map(({ path }) => path)
    given.add(page, own)
    attached(page, own)
    return collected
  }
  const refusal = (path: string): string => `${basename(path)}: ${tFiles('errUnreadable')}`
  const refused = (path: string) => ({ ok: false, error: refusal(path) }) as const
  answerPages(channels, ASSISTANT_FILES, ANY_PAGE, {
    pickAttachments: async page => {
      const filters = [
        { name: tm('filterSupported'), extensions: ATTACHMENT_EXTS },
        { name: tFiles('filterAll'), extensions: ['*'] },
      ]
      const paths = await shell.fileDialogs.open({ title: tFiles('dlgAddAttachment'), filters, isMultiple: true })
      return paths.length > 0 ? accept(page, paths) : null
    },
    // A page may name any file, and learns nothing of those that the user has not given, not even whether they are there.
    addAttachments: checked([list(text)], async (page, paths) => {
      const { accepted, rejected } = await accept(
        page,
        paths.filter(path => page.wasGiven(path)),
      )
      return { accepted, rejected: [...rejected, ...paths.filter(path => !page.wasGiven(path)).map(refusal)] }
    }),
    addPastedImage: checked([bytes, shortText], async (page, image, extension) => {
      if (image.length > ATTACHMENT_IMAGE_MAX_BYTES) return { accepted: [], rejected: [tFiles('errImageTooLarge')] }
      try {
        shell.limits.countStored(page, image.length)
        const path = await pastedImages.savePastedImage(image, extension)
        return path ? await accept(page, [path]) : { accepted: [], rejected: [tFiles('errNotImage')] }
      } catch (error) {
        return { accepted: [], rejected: [writeFailureText(error)] }
      }
    }),
    readAttachment: checked([text, number, number], (page, path, offset, maxChars) =>
      given.has(page, path) ? texts.read(path, offset, maxChars) : refused(path),
    ),
    readImage: checked([text], (page, path) => (given.has(page, path) ? readAttachedImage(path) : refused(path))),
    createDocument: checked([documentRequest], async (page, request) => {
      if (!(await shell.limits.mayOpenTab(page))) return { ok: false, error: ENOUGH }
      shell.limits.countStored(page, request.content.length)
      return createDocument(request, page)
    }),
  })
}
