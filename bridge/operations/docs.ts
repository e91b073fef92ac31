// The operations of the docs editor's page.

import {
  DOCS_CHANNELS as DOCS,
  DOCS_EVENTS,
  DOCS_MESSAGES,
  type AiDocumentRequest,
  type CloseState,
  type DocsEvents,
  type DocsRequests,
  type MenuState,
  type PrintablePages,
} from '../../main/hosts/docs/channels'
import type { PageLink } from '../../runtime/bridge'
import { askingHost, hearingHost } from './ask'
import { editorOperations } from './editor'

export type DocsApi = ReturnType<typeof docsOperations>

export function docsOperations(link: PageLink) {
  const ask = askingHost<DocsRequests>(link)
  const listen = hearingHost<DocsEvents>(link)
  return {
    ...editorOperations(link),

    fontMetrics: (family: string) => ask(DOCS.fontMetrics, family),

    pendingOpen: () => ask(DOCS.pendingOpen),
    newBlank: () => ask(DOCS.newBlank),
    aiContent: () => ask(DOCS.aiContent),
    keptWork: () => ask(DOCS.keptWork),
    openDocument: () => ask(DOCS.openDocument),
    openPath: (path: string) => ask(DOCS.openPath, path),
    openWithPassword: (path: string, password: string) => ask(DOCS.openWithPassword, path, password),
    setPassword: (path: string | null, password: string | null) => ask(DOCS.setPassword, path, password),
    passwordRevision: () => ask(DOCS.passwordRevision),
    discardPasswords: (revision: number) => ask(DOCS.discardPasswords, revision),

    save: (path: string, bytes: Uint8Array, isAutosave = false) => ask(DOCS.save, path, bytes, isAutosave),
    writeRecovery: (path: string | null, bytes: Uint8Array) => ask(DOCS.writeRecovery, path, bytes),
    saveAs: (suggestedName: string, bytes: Uint8Array, sourcePath: string | null) => ask(DOCS.saveAs, suggestedName, bytes, sourcePath),
    saveAsNew: (suggestedName: string, bytes: Uint8Array) => ask(DOCS.saveAsNew, suggestedName, bytes),
    createDocument: (request: AiDocumentRequest) => ask(DOCS.createDocument, request),
    recentFiles: () => ask(DOCS.recentFiles),

    pickImage: () => ask(DOCS.pickImage),
    copyImage: (dataUrl: string, png: Uint8Array, meta?: string) => ask(DOCS.copyImage, dataUrl, png, meta),
    /** Empty for a file that a script made. */
    pathOf: (file: File) => link.pathOf(file),

    print: (pages: PrintablePages, title: string) => ask(DOCS.print, pages, title),
    exportPdf: (suggestedName: string, pages: PrintablePages, path?: string) => ask(DOCS.exportPdf, suggestedName, pages, path),
    printToPdf: (pages: PrintablePages) => ask(DOCS.printToPdf, pages),
    saveMergedPdf: (suggestedName: string, pdfs: Uint8Array[], path?: string) => ask(DOCS.saveMergedPdf, suggestedName, pdfs, path),

    newWindow: (path?: string) => ask(DOCS.newWindow, path),
    listWindows: () => ask(DOCS.listWindows),
    focusWindow: (id: string) => ask(DOCS.focusWindow, id),

    reportMenuState: (state: MenuState) => link.tell(DOCS_MESSAGES.menuState, state),
    reportCloseState: (state: CloseState) => link.tell(DOCS_MESSAGES.closeState, state),
    reportCloseSaved: (isSaved: boolean) => link.tell(DOCS_MESSAGES.closeSaved, isSaved),

    onCommand: (handler: (command: DocsEvents[typeof DOCS_EVENTS.command]) => void) => listen(DOCS_EVENTS.command, handler),
    onRenamed: (handler: (paths: DocsEvents[typeof DOCS_EVENTS.renamed]) => void) => listen(DOCS_EVENTS.renamed, handler),
    onAskCloseState: (handler: () => void) => listen(DOCS_EVENTS.askCloseState, handler),
    onAskCloseSave: (handler: () => void) => listen(DOCS_EVENTS.askCloseSave, handler),
    onGivenUp: (handler: () => void) => listen(DOCS_EVENTS.givenUp, handler),
    onTeardown: (handler: () => void) => listen(DOCS_EVENTS.teardown, handler),
  }
}
