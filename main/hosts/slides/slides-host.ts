// The host of the presentation editor, as the shell sees it.

import { join } from 'node:path'
import { writeFileAtomic } from '../../files'
import { OpenFiles, PageRecords, editorTab, type DraftStart } from '../shared'
import type { EditorHost, EditorShell } from '../../shell'
import { MEDIA_SCHEME, SLIDES } from './channels'
import type { SlidesContext, SlidesHostParts, SlidesView } from './context'
import { askBeforeQuit, menuOf } from './own-windows'
import { answerSlidesRequests } from './requests'
import { askBeforeClose, isUnsaved } from './saving/ask-before-close'
import { DeckThreads } from './sessions/deck-threads'
import { answerMedia } from './sessions/media'
import { isOld, leaveDeck } from './sessions/open-deck'
import { StyleTemplates } from './style-templates'

/**
 * Builds one context and gives the same object to the request handlers, the quit question, the
 * media scheme and the returned host, so all of them work on the same views, sessions and threads.
 * A page enters through `openView`, which files a view record under it. Later calls about that
 * page start from this record, and its session, once there is one, leads to the file.
 */
export function createSlidesHost(shell: EditorShell, parts: SlidesHostParts): EditorHost {
  const context: SlidesContext = {
    ...parts,
    shell,
    templates: new StyleTemplates(join(shell.runtime.program.folders.userData, 'style-templates'), shell.runtime.dialogs),
    files: new OpenFiles(shell, 'slides'),
    views: new PageRecords(),
    sessions: new Set(),
    opening: new Map(),
    threads: new DeckThreads(parts.fonts),
  }
  answerSlidesRequests(context)
  shell.runtime.program.askBeforeQuit(() => askBeforeQuit(context))
  shell.runtime.schemes.serve(MEDIA_SCHEME, (address, page) => answerMedia(context.views.find(page.id)?.session, address))

  return {
    kind: 'slides',
    page: () => editorTab('slides', SLIDES),

    openView(window, { path, content }) {
      // `this.page()` needs the method to be called on the host object; passed around on its own,
      // it would lose `this`.
      const page = window.addView(this.page())
      // The thread may still begin while the page loads.
      const view: SlidesView = { page, startPath: path, ...(content as DraftStart | undefined), thread: context.threads.take() }
      context.views.add(page, view)
      // The listener holds the same object that was just filed, so `leaveDeck` sees whatever was
      // set on the view in the meantime.
      page.destroyed.listen(() => leaveDeck(context, view))
      return page
    },

    isUnsaved: page => isUnsaved(context, page),

    showsOldFile: async page => isOld(context.views.of(page)),
    askBeforeClose: page => askBeforeClose(context, page),

    fileRenamed(page, oldPath, newPath) {
      const { session } = context.views.of(page)
      // Without a session both calls are skipped. The file learns its new path before the session
      // announces itself.
      session?.file.renamed(page, oldPath, newPath)
      session?.announce()
    },

    menu: page => menuOf(context, page),

    async teardown(page) {
      const { session } = context.views.of(page)
      // With two pages on one session the size is 2, and the file stays open for the other page.
      // The page being torn down must still be counted in `pages` here.
      if (session?.pages.size === 1) await session.file.close()
    },

    async createBlankFile(path) {
      // The path is noted as untitled only once the deck is written; if making or writing it
      // fails, the set stays as it was.
      await writeFileAtomic(path, await context.threads.newDeck())
      context.files.untitled.add(path)
    },

    async stop() {
      // Waiting here keeps the threads of the sessions running until the files have ended.
      await context.files.end()
      for (const { thread } of context.sessions) thread.close()
      context.threads.close()
    },
  }
}
