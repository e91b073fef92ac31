// The host of the editor for Word documents, as the shell sees it.

import { join } from 'node:path'
import { Turns } from '../../files'
import type { EditorHost, EditorShell } from '../../shell'
import { EDITOR_CHANNELS, viewOf } from '../shared'
import { DOCS_CHANNELS, DOCS_EVENTS, DOCS_MESSAGES } from './channels'
import { docsQueryDirty, requestDocsClose } from './closing'
import type { DocsContext } from './context'
import { createDocsView } from './docs-view'
import { buildDocsMenu } from './menu'
import { Originals } from './opening'
import { forgetUnsavedWork, recoveryCopiesOf } from './recovery'
import { answerDocsRequests, type DocsHostParts } from './requests'

const CHANNELS = [...Object.values(DOCS_CHANNELS), ...Object.values(DOCS_MESSAGES), ...EDITOR_CHANNELS]

export function createDocsHost(shell: EditorShell, parts: DocsHostParts = {}): EditorHost {
  const { folders } = shell.runtime.program
  const context: DocsContext = {
    shell,
    recovery: recoveryCopiesOf(folders),
    originals: new Originals(join(folders.userData, 'originals')),
    saves: new Turns(),
    views: new Map(),
  }
  answerDocsRequests(context, parts)

  return {
    kind: 'docs',

    openView(window, document) {
      const page = window.addView({ kind: 'docs', folder: 'pages/docs', bridge: 'bridge/docs.js', channels: CHANNELS })
      context.views.set(page.id, createDocsView(page, document))
      page.destroyed.listen(() => void context.views.delete(page.id))
      return page
    },

    isUnsaved: page => docsQueryDirty(context, viewOf(context, page)),
    askBeforeClose: page => requestDocsClose(context, viewOf(context, page)),

    fileRenamed(page, oldPath, newPath) {
      const view = viewOf(context, page)
      const file = view.docWritablePaths.get(oldPath) ?? {}
      view.docWritablePaths.delete(oldPath)
      view.docWritablePaths.set(newPath, file)
      view.passwords.renameDocPassword(oldPath, newPath)
      if (view.path === oldPath) view.path = newPath
      void context.recovery.move(oldPath, newPath)
      page.push(DOCS_EVENTS.renamed, { oldPath, newPath })
    },

    menu: page => buildDocsMenu(shell, viewOf(context, page)),

    async teardown(page) {
      const view = viewOf(context, page)
      page.push(DOCS_EVENTS.teardown)
      if (view.isLost) return
      view.isGone = true
      await forgetUnsavedWork(context, view)
    },

    async stop() {
      await context.saves.end()
      await context.recovery.end()
    },
  }
}
