// Answers the pages of every editor about files that the user gives to the assistant.

import { tm, type EditorShell } from '../../../shell'
import { tFiles } from '../file-texts'
import { textArgument } from '../page-requests'
import { writeFailureText } from '../save-questions'
import { ATTACHMENT_EXTS, AttachmentTexts, collectAttachments, readAttachedImage, type ParseFileToText } from './attachments'
import { ATTACHMENT_CHANNELS as ATTACHMENTS, type AttachmentRequests } from './channels'
import { PastedImages } from './pasted-images'

/** Each host calls it: the same answers take the place of the earlier ones. Without a reader no attachment has a text. */
export function answerAttachmentRequests(shell: EditorShell, parseFileToText?: ParseFileToText): void {
  const { channels, program } = shell.runtime
  const texts = new AttachmentTexts(parseFileToText)
  const pastedImages = new PastedImages(program.folders.temporary)
  channels.answer<AttachmentRequests>({
    [ATTACHMENTS.pick]: async () => {
      const filters = [
        { name: tm('filterSupported'), extensions: ATTACHMENT_EXTS },
        { name: tFiles('filterAll'), extensions: ['*'] },
      ]
      const paths = await shell.openDialog({ title: tFiles('dlgAddAttachment'), filters, isMultiple: true })
      return paths.length > 0 ? collectAttachments(paths) : null
    },
    [ATTACHMENTS.add]: (_, paths) => collectAttachments(textsOf(paths)),
    [ATTACHMENTS.addPastedImage]: async (_, bytes, extension) => {
      try {
        const path = await pastedImages.savePastedImage(bytes, extension)
        return path ? await collectAttachments([path]) : { accepted: [], rejected: [tFiles('errNotImage')] }
      } catch (error) {
        return { accepted: [], rejected: [writeFailureText(error)] }
      }
    },
    [ATTACHMENTS.read]: (_, path, offset, maxChars) => texts.read(textArgument(path), offset, maxChars),
    [ATTACHMENTS.readImage]: (_, path) => readAttachedImage(textArgument(path)),
  })
}

function textsOf(values: unknown): string[] {
  if (!Array.isArray(values)) throw new Error('invalid arguments')
  return values.map(textArgument)
}
