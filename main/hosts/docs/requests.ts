// Answers the pages of the editor. Their arguments have not been checked before they come here.

import type { Page } from '../../../runtime/types'
import type { VerticalMetrics } from '../../fonts/channels'
import { tm } from '../../shell'
import { answerAttachmentRequests, pickWordPicture, textArgument, viewOf, type ParseFileToText } from '../shared'
import { createAiDocument } from './ai-documents'
import { DOCS_CHANNELS as DOCS, DOCS_MESSAGES, type DocsMessages, type DocsRequests, type OpenReply } from './channels'
import { readCloseState } from './closing'
import type { DocsContext } from './context'
import { canDocWrite, type DocsView } from './docs-view'
import { readMenuState } from './menu'
import { loadDocx, openWithPassword } from './opening'
import { MAX_PASSWORD_LENGTH, currentDocPasswordIntentRevision } from './passwords'
import { copyImageToClipboard, readPickedImage } from './pictures'
import { exportPdf, printOnPaper, printToPdf, saveMergedPdf } from './printing'
import { writeRecoveryCopy } from './recovery'
import { saveDocument, saveDocumentAs, saveDocumentAsNew } from './saving'
import { tDocs } from './texts'

/** What other parts of the program do for the documents. */
export interface DocsHostParts {
  /** Without it no attachment has a text. */
  parseFileToText?: ParseFileToText
  /** Without it the page goes by what it measures itself. */
  familyVerticalMetrics?: (family: string) => Promise<VerticalMetrics | null> | VerticalMetrics | null
}

export function answerDocsRequests(context: DocsContext, { parseFileToText, familyVerticalMetrics }: DocsHostParts): void {
  const { shell } = context
  const { channels, clipboard } = shell.runtime
  const view = (page: Page): DocsView => viewOf(context, page)
  answerAttachmentRequests(shell, parseFileToText)

  channels.answer<DocsRequests>({
    [DOCS.fontMetrics]: (_, family) => (typeof family === 'string' && familyVerticalMetrics?.(family)) || null,

    [DOCS.pendingOpen]: page => openPending(context, view(page)),
    [DOCS.newBlank]: page => {
      if (view(page).path) return false
      view(page).hasDocument = true
      return true
    },
    [DOCS.keptWork]: async page => (view(page).path ? null : ((await context.recovery.read(view(page).draftName))?.bytes ?? null)),
    [DOCS.aiContent]: page => (view(page).path ? null : (view(page).content ?? null)),
    [DOCS.openDocument]: async page => {
      const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
      const [path] = await shell.openDialog({ title: tDocs('dlgOpenDoc'), filters })
      return loadDocx(context, view(page), path)
    },
    [DOCS.openPath]: (page, path) => loadDocx(context, view(page), path),
    [DOCS.openWithPassword]: (page, path, password) => openWithPassword(context, view(page), path, password),
    [DOCS.setPassword]: (page, path, password) => ({ ok: setPassword(view(page), path, password) }),
    [DOCS.passwordRevision]: page => (view(page).isGone ? -1 : currentDocPasswordIntentRevision()),
    [DOCS.discardPasswords]: (page, revision) => {
      const isRevision = Number.isSafeInteger(revision) && (revision as number) >= 0
      if (view(page).isGone || !isRevision) return { ok: false }
      view(page).passwords.discardDocPasswordIntents(revision as number)
      return { ok: true }
    },

    [DOCS.save]: (page, path, bytes, isAutosave) => saveDocument(context, view(page), path, bytes, isAutosave),
    [DOCS.writeRecovery]: (page, path, bytes) => writeRecoveryCopy(context, view(page), path, bytes),
    [DOCS.saveAs]: (page, name, bytes, sourcePath) => saveDocumentAs(context, view(page), name, bytes, sourcePath),
    [DOCS.saveAsNew]: (page, name, bytes) => saveDocumentAsNew(context, view(page), name, bytes),
    [DOCS.createDocument]: (_, request) => createAiDocument(shell, request),
    [DOCS.recentFiles]: () => shell.recentFiles(),

    [DOCS.pickImage]: async () => {
      const path = await pickWordPicture(shell, tDocs('dlgInsertImage'))
      return path ? readPickedImage(path) : null
    },
    [DOCS.copyImage]: (_, dataUrl, png, meta) => copyImageToClipboard(clipboard, dataUrl, png, meta),

    [DOCS.print]: (page, pages, title) => printOnPaper(context, view(page), pages, title),
    [DOCS.exportPdf]: (page, name, pages, path) => exportPdf(context, view(page), name, pages, path),
    [DOCS.printToPdf]: (_, pages) => printToPdf(context, pages),
    [DOCS.saveMergedPdf]: (page, name, pdfs, path) => saveMergedPdf(context, view(page), name, pdfs, path),

    [DOCS.newWindow]: async (_, path) => {
      await shell.openTab('docs', path ? { path: textArgument(path) } : {})
    },
    [DOCS.listWindows]: () =>
      shell
        .tabs()
        .filter(({ kind }) => kind === 'docs')
        .map(({ id, title, active }) => ({ id, title, focused: active })),
    [DOCS.focusWindow]: (_, id) => shell.activateTab(textArgument(id)),
  })

  channels.listen<DocsMessages>({
    [DOCS_MESSAGES.menuState]: (page, state) => {
      view(page).menuState = readMenuState(state)
      shell.menuChanged()
    },
    [DOCS_MESSAGES.closeState]: (page, state) => view(page).closeState.answer(readCloseState(state)),
    [DOCS_MESSAGES.closeSaved]: (page, isSaved) => view(page).closeSave.answer(isSaved === true),
  })
}

/** The page asks again after it has been loaded anew, so nothing is taken away by the answer. */
async function openPending(context: DocsContext, view: DocsView): Promise<OpenReply> {
  if (!view.path) return null
  const reply = await loadDocx(context, view, view.path)
  if (!reply) throw new Error(tm('errMissing'))
  return reply
}

function setPassword(view: DocsView, path: unknown, password: unknown): boolean {
  const isPassword = typeof password === 'string' && password !== '' && password.length <= MAX_PASSWORD_LENGTH
  if (view.isGone || (password !== null && !isPassword) || (path !== null && !canDocWrite(view, path))) return false
  view.passwords.setDocPassword(path as string | null, password as string | null)
  return true
}
