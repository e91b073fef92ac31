// The host of the Markdown editor, as the shell sees it.

import { join } from 'node:path'
import type { EditorHost, EditorShell } from '../../shell'
import { EDITOR_CHANNELS, answerAttachmentRequests, viewOf, type ParseFileToText } from '../shared'
import { DiscardedImages, renameOwnedAssetDocument } from './assets'
import {
  IMAGE_SCHEME,
  MARKDOWN_CHANNELS as MARKDOWN,
  MARKDOWN_EVENTS,
  MARKDOWN_MESSAGES,
  type MarkdownMessages,
  type MarkdownRequests,
} from './channels'
import { requestMarkdownClose } from './close-question'
import { createMarkdownView, type MarkdownContext, type MarkdownView, type NewDocument } from './context'
import { MarkdownConversions } from './conversions'
import { exportDocx, exportPdf, printMarkdown } from './exports'
import { buildMarkdownMenu } from './markdown-menu'
import { openMarkdown } from './open-document'
import { answerImageAddress, pickImage, readImage, saveImage } from './pictures'
import { saveMarkdown } from './save-document'
import { UnsavedTexts } from './unsaved-texts'

const CHANNELS = [...Object.values(MARKDOWN), ...Object.values(MARKDOWN_MESSAGES), ...EDITOR_CHANNELS]

/** What other parts of the program do for the documents. */
export interface MarkdownHostParts {
  /** Without it the assistant gets no text of attached files. */
  parseFileToText?: ParseFileToText
}

export function createMarkdownHost(shell: EditorShell, { parseFileToText }: MarkdownHostParts = {}): EditorHost {
  const { userData } = shell.runtime.program.folders
  const context: MarkdownContext = {
    shell,
    conversions: new MarkdownConversions(join(userData, 'markdown-conversions')),
    discarded: new DiscardedImages(join(userData, 'markdown-discarded')),
    unsaved: unsavedTextsOf(shell),
    views: new Map(),
  }
  answerPages(context)
  answerAttachmentRequests(shell, parseFileToText)

  return {
    kind: 'markdown',

    openView(window, document) {
      const page = window.addView({ kind: 'markdown', folder: 'pages/markdown', bridge: 'bridge/markdown.js', channels: CHANNELS })
      context.views.set(page.id, createMarkdownView(page, document))
      page.destroyed.listen(() => context.views.delete(page.id))
      return page
    },

    isUnsaved: page => viewOf(context, page).isDirty,
    askBeforeClose: page => requestMarkdownClose(context, viewOf(context, page)),

    fileRenamed(page, oldPath, newPath) {
      const view = viewOf(context, page)
      if (view.path === oldPath) view.path = newPath
      if (view.keptAs === oldPath) {
        // The page sends its text again for the new name.
        void context.unsaved.forget(oldPath)
        view.keptAs = newPath
      }
      renameOwnedAssetDocument(oldPath, newPath).catch(error => console.warn('[markdown] asset manifest rename sync failed:', error))
      page.push(MARKDOWN_EVENTS.renamed, newPath)
    },

    menu: page => buildMarkdownMenu(shell, viewOf(context, page)),

    async stop() {
      await context.unsaved.end()
      await context.discarded.clear()
    },
  }
}

/** New documents of an earlier session, which was killed, have no file by which they could be opened again. */
export async function reopenNewDocuments(shell: EditorShell, startedAt = performance.timeOrigin): Promise<void> {
  const documents = await unsavedTextsOf(shell).newDocuments(startedAt)
  const shown = shell.tabs().find(({ active, closable }) => active && closable)
  for (const keptAs of documents) {
    const content: NewDocument = { keptAs }
    await shell.openTab('markdown', { content })
  }
  // The program was started with a document, which the user wants to see.
  if (shown) shell.activateTab(shown.id)
}

function unsavedTextsOf({ runtime }: EditorShell): UnsavedTexts {
  return new UnsavedTexts(join(runtime.program.folders.userData, 'markdown-unsaved'))
}

function keepText({ unsaved }: MarkdownContext, { keptAs, diskState, isDirty }: MarkdownView, text: unknown): void {
  // The changes may have been saved or given up meanwhile.
  if (typeof text !== 'string' || !isDirty) return
  unsaved.keep(keptAs, { text, ...(diskState && { diskState }) }).catch(error => {
    console.warn('[markdown] an unsaved text could not be kept:', error)
  })
}

function answerPages(context: MarkdownContext): void {
  const { channels, schemes } = context.shell.runtime
  channels.answer<MarkdownRequests>({
    [MARKDOWN.getDocument]: page => openMarkdown(context, viewOf(context, page)),
    [MARKDOWN.save]: (page, request) => saveMarkdown(context, viewOf(context, page), request),
    [MARKDOWN.pickImage]: page => pickImage(context, viewOf(context, page)),
    [MARKDOWN.saveImage]: (page, bytes, extension) => saveImage(viewOf(context, page), bytes, extension),
    [MARKDOWN.readImage]: (page, source) => readImage(viewOf(context, page), source),
    [MARKDOWN.exportDocx]: (_, request) => exportDocx(context, request),
    [MARKDOWN.exportPdf]: (page, document) => exportPdf(context, viewOf(context, page), document),
    [MARKDOWN.print]: (page, document) => printMarkdown(context, viewOf(context, page), document),
  })
  channels.listen<MarkdownMessages>({
    [MARKDOWN_MESSAGES.dirtyState]: (page, isDirty) => {
      const view = viewOf(context, page)
      view.isDirty = isDirty === true
      if (!view.isDirty) void context.unsaved.forget(view.keptAs)
    },
    [MARKDOWN_MESSAGES.unsavedText]: (page, text) => keepText(context, viewOf(context, page), text),
    [MARKDOWN_MESSAGES.closeSaved]: (page, isSaved) => viewOf(context, page).closeSave.answer(isSaved === true),
  })
  schemes.serve(IMAGE_SCHEME, (address, page) => answerImageAddress(context, address, page))
}
