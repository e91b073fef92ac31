// The host of the editor for Word documents, as the shell sees it.

import { Turns } from '../../files'
import { FILE_TEMPLATES } from '../../service/editors/channels'
import type { EditorHost, EditorShell } from '../../shell'
import { PageRecords, editorTab, recoveryCopiesOf } from '../shared'
import { DOCUMENT } from '../shared/channels'
import { DOCS } from './channels'
import { docsQueryDirty, requestDocsClose } from './closing'
import type { DocsContext } from './context'
import { createDocsView } from './docs-view'
import { buildDocsMenu } from './menu'
import { originalsOf } from './originals'
import { forgetUnsavedWork } from './recovery'
import { answerDocsRequests, type DocsHostParts } from './requests'

export function createDocsHost(shell: EditorShell, parts: DocsHostParts = {}): EditorHost {
  const context: DocsContext = {
    shell,
    recovery: recoveryCopiesOf(shell, 'docs'),
    originals: originalsOf(shell),
    saves: new Turns(),
    views: new PageRecords(),
  }
  answerDocsRequests(context, parts)

  return {
    kind: 'docs',
    page: () => editorTab('docs', DOCS, FILE_TEMPLATES),

    openView(window, document) {
      const page = window.addView(this.page())
      context.views.add(page, createDocsView(page, document))
      return page
    },

    draftName: page => context.views.of(page).draftName,
    isUnsaved: page => docsQueryDirty(context.views.of(page)),
    askBeforeClose: page => requestDocsClose(context, context.views.of(page)),

    fileRenamed(page, oldPath, newPath) {
      const view = context.views.of(page)
      view.files.rename(oldPath, newPath)
      view.passwords.renameDocPassword(oldPath, newPath)
      if (view.path === oldPath) view.path = newPath
      void context.recovery.move(oldPath, newPath)
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },

    menu: page => buildDocsMenu(shell, context.views.of(page)),

    async teardown(page) {
      const view = context.views.of(page)
      page.push(DOCS.events.teardown)
      const { stage } = view
      if (stage === 'lost') return
      view.stage = 'closed'
      // What an earlier session has left has not been shown yet.
      if (stage === 'empty') return
      await forgetUnsavedWork(context, view)
    },

    async stop() {
      await context.saves.end()
      await context.recovery.end()
    },
  }
}
