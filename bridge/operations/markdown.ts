// The operations of the Markdown editor's page.

import {
  MARKDOWN_CHANNELS as MARKDOWN,
  MARKDOWN_EVENTS,
  MARKDOWN_MESSAGES,
  type MarkdownCommand,
  type MarkdownDocxExportRequest,
  type MarkdownEvents,
  type MarkdownRequests,
  type MarkdownSaveRequest,
  type PrintableDocument,
} from '../../main/hosts/markdown/channels'
import type { PageLink } from '../../runtime/bridge'
import { askingHost, hearingHost } from './ask'
import { editorOperations } from './editor'

export type MarkdownApi = ReturnType<typeof markdownOperations>

export function markdownOperations(link: PageLink) {
  const ask = askingHost<MarkdownRequests>(link)
  const listen = hearingHost<MarkdownEvents>(link)
  return {
    ...editorOperations(link),

    getDocument: () => ask(MARKDOWN.getDocument),
    save: (request: MarkdownSaveRequest) => ask(MARKDOWN.save, request),
    pickImage: () => ask(MARKDOWN.pickImage),
    saveImage: (bytes: Uint8Array, extension: string) => ask(MARKDOWN.saveImage, bytes, extension),
    readPicture: (source: string) => ask(MARKDOWN.readImage, source),
    exportDocx: (request: MarkdownDocxExportRequest) => ask(MARKDOWN.exportDocx, request),
    exportPdf: (document: PrintableDocument) => ask(MARKDOWN.exportPdf, document),
    print: (document: PrintableDocument) => ask(MARKDOWN.print, document),

    reportDirtyState: (isDirty: boolean) => link.tell(MARKDOWN_MESSAGES.dirtyState, isDirty),
    reportUnsavedText: (text: string) => link.tell(MARKDOWN_MESSAGES.unsavedText, text),
    reportCloseSaved: (isSaved: boolean) => link.tell(MARKDOWN_MESSAGES.closeSaved, isSaved),

    onCommand: (handler: (command: MarkdownCommand) => void) => listen(MARKDOWN_EVENTS.command, handler),
    onRenamed: (handler: (path: string) => void) => listen(MARKDOWN_EVENTS.renamed, handler),
    onGivenUp: (handler: () => void) => listen(MARKDOWN_EVENTS.givenUp, handler),
    onAskCloseSave: (handler: () => void) => listen(MARKDOWN_EVENTS.askCloseSave, handler),
  }
}
