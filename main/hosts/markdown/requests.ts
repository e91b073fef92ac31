// Answers the pages of the editor.

import { bytes, oneOf, optional, record, shortText, text } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import { MARKDOWN, type MarkdownSaveRequest, type PrintableDocument } from './channels'
import type { MarkdownContext } from './context'
import { exportDocx, exportPdf, printMarkdown, wordCopy } from './exports'
import { openLinkedFile, takeLinkedPlace } from './linked-file'
import { openMarkdown, readChanges } from './open-document'
import { pickImage, readImage, saveImage } from './pictures'
import { saveMarkdown } from './save-document'
import { writeUnsavedText } from './unsaved-texts'

const saveRequest = record<MarkdownSaveRequest>({
  text,
  mode: oneOf('save', 'saveAs'),
  suggestedName: optional(shortText),
})
const printable = record<PrintableDocument>({ html: text, suggestedName: shortText })

export function answerMarkdownRequests(context: MarkdownContext): void {
  answerPages(context.shell.runtime.channels, MARKDOWN, context.views, {
    getDocument: view => openMarkdown(context, view),
    readChanges,
    keepUnsaved: checked([text], ({ file }, unsaved) => file.keep(async () => writeUnsavedText(unsaved))),
    save: checked([saveRequest], (view, request) => saveMarkdown(context, view, request)),
    pickImage: view => pickImage(context, view),
    saveImage: checked([bytes, text], (view, image, extension) => saveImage(context, view, image, extension)),
    readPicture: checked([text], (view, source) => readImage(view, source)),
    exportDocx: checked([wordCopy], (view, document) => exportDocx(context, view, document)),
    exportPdf: checked([printable], (view, document) => exportPdf(context, view, document)),
    print: checked([printable], (view, document) => printMarkdown(context, view, document)),
    openLinkedFile: checked([text, optional(text)], (view, name, place) => openLinkedFile(context, view, name, place)),
    takeLinkedPlace: view => takeLinkedPlace(context, view),

    tookChanges: view => {
      if (view.offeredState) view.file.shows(view.offeredState)
    },
  })
}
