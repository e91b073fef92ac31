// Answers the pages of every editor about files that the user gives to the assistant.

import { bytes, list, number, text } from '../../../../common'
import { ANY_PAGE, answerPages, checked } from '../../../../runtime/channel-table'
import { tm, type EditorShell } from '../../../shell'
import { tFiles } from '../file-texts'
import { writeFailureText } from '../save-questions'
import { ATTACHMENT_EXTS, AttachmentTexts, collectAttachments, readAttachedImage, type ParseFileToText } from './attachments'
import { ATTACHMENTS } from './channels'
import { PastedImages } from './pasted-images'

/** Without a reader no attachment has a text. */
export function answerAttachmentRequests(shell: EditorShell, parseFileToText?: ParseFileToText): void {
  const { channels, program } = shell.runtime
  const texts = new AttachmentTexts(parseFileToText)
  const pastedImages = new PastedImages(program.folders.temporary)
  answerPages(channels, ATTACHMENTS, ANY_PAGE, {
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
  })
}
