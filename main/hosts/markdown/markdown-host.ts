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
import { createMarkdownView, type MarkdownContext } from './context'
import { MarkdownConversions } from './conversions'
import { exportDocx, exportPdf, printMarkdown } from './exports'
import { buildMarkdownMenu } from './markdown-menu'
import { openMarkdown } from './open-document'
import { answerImageAddress, pickImage, readImage, saveImage } from './pictures'
import { saveMarkdown } from './save-document'
import { UnfinishedSaves } from './unfinished-saves'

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
    unfinished: new UnfinishedSaves(join(userData, 'markdown-unfinished')),
    views: new Map(),
  }
  answerPages(context)
  answerAttachmentRequests(shell, parseFileToText)

  return {
    kind: 'markdown',

    openView(window, { path }) {
      const page = window.addView({ kind: 'markdown', folder: 'pages/markdown', bridge: 'bridge/markdown.js', channels: CHANNELS })
      context.views.set(page.id, createMarkdownView(page, path))
      page.destroyed.listen(() => context.views.delete(page.id))
      return page
    },

    isUnsaved: page => viewOf(context, page).isDirty,
    askBeforeClose: page => requestMarkdownClose(context, viewOf(context, page)),

    fileRenamed(page, oldPath, newPath) {
      const view = viewOf(context, page)
      if (view.path === oldPath) view.path = newPath
      renameOwnedAssetDocument(oldPath, newPath).catch(error => console.warn('[markdown] asset manifest rename sync failed:', error))
      page.push(MARKDOWN_EVENTS.renamed, newPath)
    },

    menu: page => buildMarkdownMenu(shell, viewOf(context, page)),
    stop: () => context.discarded.clear(),
  }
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
    [MARKDOWN_MESSAGES.dirtyState]: (page, isDirty) => void (viewOf(context, page).isDirty = isDirty === true),
    [MARKDOWN_MESSAGES.closeSaved]: (page, isSaved) => viewOf(context, page).closeSave.answer(isSaved === true),
  })
  schemes.serve(IMAGE_SCHEME, (address, page) => answerImageAddress(context, address, page))
}
