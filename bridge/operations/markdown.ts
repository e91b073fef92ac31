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
import { assistantOperations } from './assistant'
import { attachmentOperations } from './attachments'
import { chatOperations } from './chats'
import { editorPageOperations } from './editor-page'

export type MarkdownApi = ReturnType<typeof markdownOperations>

export function markdownOperations(link: PageLink) {
  const ask = async <Channel extends keyof MarkdownRequests>(channel: Channel, ...args: Parameters<MarkdownRequests[Channel]>) =>
    (await link.ask(channel, ...args)) as ReturnType<MarkdownRequests[Channel]>
  const listen = <Channel extends keyof MarkdownEvents>(channel: Channel, handler: (payload: MarkdownEvents[Channel]) => void) =>
    link.listen(channel, payload => handler(payload as MarkdownEvents[Channel]))
  return {
    ...editorPageOperations(link),
    ...chatOperations(link),
    ...assistantOperations(link),
    ...attachmentOperations(link),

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
