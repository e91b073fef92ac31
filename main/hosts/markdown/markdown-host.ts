// The host of the Markdown editor, as the shell sees it.

import { join } from 'node:path'
import type { EditorHost, EditorShell } from '../../shell'
import { OpenFiles, PageRecords, editorTab, hasUnsavedWork } from '../shared'
import { DiscardedImages, renameOwnedAssetDocument } from './assets'
import { IMAGE_SCHEME, MARKDOWN } from './channels'
import { dropPictures, requestMarkdownClose } from './close-question'
import { createMarkdownView, type MarkdownContext } from './context'
import { MarkdownConversions } from './conversions'
import { buildMarkdownMenu } from './markdown-menu'
import { answerImageAddress } from './pictures'
import { answerMarkdownRequests } from './requests'
import { unsavedTexts } from './unsaved-texts'

export function createMarkdownHost(shell: EditorShell): EditorHost {
  const { userData } = shell.runtime.program.folders
  const files = new OpenFiles(shell, 'markdown')
  const context: MarkdownContext = {
    shell,
    files,
    conversions: new MarkdownConversions(join(userData, 'markdown-conversions')),
    discarded: new DiscardedImages(join(userData, 'markdown-discarded')),
    unsaved: { texts: () => unsavedTexts(files.recovery) },
    views: new PageRecords(),
    linkedPlaces: new Map(),
  }
  answerMarkdownRequests(context)
  shell.runtime.schemes.serve(IMAGE_SCHEME, (address, page) => answerImageAddress(context, address, page))

  return {
    kind: 'markdown',
    page: () => editorTab('markdown', MARKDOWN),

    openView(window, document) {
      const page = window.addView(this.page())
      context.views.add(page, createMarkdownView(page, files.ofPage(page, document)))
      return page
    },

    draftName: page => context.views.of(page).file.draftName,
    isUnsaved: page => hasUnsavedWork(page, () => context.views.of(page).file.isUnsaved),
    askBeforeClose: page => requestMarkdownClose(context, context.views.of(page)),

    fileRenamed(page, oldPath, newPath) {
      context.views.of(page).file.renamed(page, oldPath, newPath)
      renameOwnedAssetDocument(oldPath, newPath).catch(error => console.warn('[markdown] asset manifest rename sync failed:', error))
    },

    menu: page => buildMarkdownMenu(context, context.views.of(page)),

    async teardown(page) {
      const view = context.views.of(page)
      const isGivenUp = view.file.isUnsaved && !page.isDestroyed && !view.file.isLeft
      await view.file.close()
      if (isGivenUp) await dropPictures(context, view)
    },

    async stop() {
      await files.end()
      await context.discarded.clear()
    },
  }
}
