// The host of the Markdown editor, as the shell sees it.

import { join } from 'node:path'
import { Turns } from '../../files'
import { tm, type EditorHost, type EditorShell } from '../../shell'
import { PageRecords, editorTab, recoveryCopiesOf, type LeftWork } from '../shared'
import { DOCUMENT } from '../shared/channels'
import { DiscardedImages, renameOwnedAssetDocument } from './assets'
import { IMAGE_SCHEME, MARKDOWN } from './channels'
import { requestMarkdownClose } from './close-question'
import { createMarkdownView, type MarkdownContext, type NewDocument } from './context'
import { MarkdownConversions } from './conversions'
import { buildMarkdownMenu } from './markdown-menu'
import { answerImageAddress } from './pictures'
import { answerMarkdownRequests } from './requests'
import { UnsavedTexts } from './unsaved-texts'

export function createMarkdownHost(shell: EditorShell): EditorHost {
  const { userData } = shell.runtime.program.folders
  const context: MarkdownContext = {
    shell,
    conversions: new MarkdownConversions(join(userData, 'markdown-conversions')),
    discarded: new DiscardedImages(join(userData, 'markdown-discarded')),
    unsaved: unsavedTextsOf(shell),
    views: new PageRecords(),
    firstSaves: new Turns(),
    linkedPlaces: new Map(),
  }
  answerMarkdownRequests(context)
  shell.runtime.schemes.serve(IMAGE_SCHEME, (address, page) => answerImageAddress(context, address, page))

  return {
    kind: 'markdown',
    page: () => editorTab('markdown', MARKDOWN),

    openView(window, document) {
      const page = window.addView(this.page())
      context.views.add(page, createMarkdownView(page, document))
      return page
    },

    draftName: page => context.views.of(page).keptAs,
    isUnsaved: page => context.views.of(page).isDirty,
    askBeforeClose: page => requestMarkdownClose(context, context.views.of(page)),

    fileRenamed(page, oldPath, newPath) {
      const view = context.views.of(page)
      if (view.path === oldPath) view.path = newPath
      if (view.keptAs === oldPath) {
        // The page sends its text again for the new name.
        void context.unsaved.forget(oldPath)
        view.keptAs = newPath
      }
      renameOwnedAssetDocument(oldPath, newPath).catch(error => console.warn('[markdown] asset manifest rename sync failed:', error))
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },

    menu: page => buildMarkdownMenu(context, context.views.of(page)),

    async teardown(page) {
      const view = context.views.of(page)
      // A page that has died leaves its text for the next opening.
      if (!view.isDirty || page.isDestroyed) return
      // What the page has still sent is not kept.
      view.isDirty = false
      await context.unsaved.forget(view.keptAs)
    },

    async stop() {
      await context.unsaved.end()
      await context.discarded.clear()
    },
  }
}

/** New documents of an earlier session, which was killed, have no file by which they could be opened again. */
export async function leftNotes(shell: EditorShell): Promise<LeftWork[]> {
  const unsaved = unsavedTextsOf(shell)
  return (await unsaved.leftDocuments()).map(keptAs => {
    const content: NewDocument = { keptAs }
    return {
      name: tm('untitledMarkdown'),
      restore: place => shell.documents.openTab('markdown', { content }, place),
      discard: () => unsaved.forget(keptAs),
    }
  })
}

function unsavedTextsOf(shell: EditorShell): UnsavedTexts {
  return new UnsavedTexts(recoveryCopiesOf(shell, 'markdown'))
}
