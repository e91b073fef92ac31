// The host of the editor for Word documents, as the shell sees it.

import { FILE_TEMPLATES } from '../../service/editors/channels'
import type { EditorHost, EditorShell } from '../../shell'
import { OpenFiles, PageRecords, editorTab } from '../shared'
import { DOCS } from './channels'
import { docsQueryDirty, requestDocsClose } from './closing'
import type { DocsContext } from './context'
import { createDocsView, fileAt } from './docs-view'
import { buildDocsMenu } from './menu'
import { originalsOf } from './originals'
import { answerDocsRequests, type DocsHostParts } from './requests'

export function createDocsHost(shell: EditorShell, parts: DocsHostParts = {}): EditorHost {
  const context: DocsContext = {
    shell,
    files: new OpenFiles(shell, 'docs'),
    originals: originalsOf(shell),
    views: new PageRecords(),
  }
  answerDocsRequests(context, parts)

  return {
    kind: 'docs',
    page: () => editorTab('docs', DOCS, FILE_TEMPLATES),

    openView(window, document) {
      const page = window.addView(this.page())
      context.views.add(page, createDocsView(page, context.files.ofPage(page, document), document))
      return page
    },

    draftName: page => context.views.of(page).file.draftName,
    isUnsaved: page => docsQueryDirty(context.views.of(page)),
    showsOldFile: page => context.views.of(page).file.isOld(),
    askBeforeClose: page => requestDocsClose(context, context.views.of(page)),

    fileRenamed(page, oldPath, newPath) {
      const view = context.views.of(page)
      const file = fileAt(view, oldPath) ?? view.file
      file.renamed(page, oldPath, newPath)
    },

    menu: page => buildDocsMenu(shell, context.views.of(page)),

    async teardown(page) {
      const view = context.views.of(page)
      page.push(DOCS.events.teardown)
      view.stage = 'closed'
      for (const file of view.files) await file.close()
    },

    async stop() {
      await context.files.end()
    },
  }
}
