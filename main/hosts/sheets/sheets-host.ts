// The host of the workbook editor, as the shell sees it.

import { join } from 'node:path'
import { writeFileAtomic } from '../../files'
import { OpenFiles, PageRecords, editorTab, hasUnsavedWork, mayClose } from '../shared'
import type { EditorHost, EditorShell } from '../../shell'
import { blankXlsxBuffer } from '../../xlsx/csv'
import { SHEETS } from './channels'
import { createSheetsView, type SheetsContext, type SheetsView } from './context'
import { answerSheetsRequests } from './requests'
import { PrivateCopies } from './sessions/private-copies'
import { closeAllSessions } from './sessions/sessions'
import { buildSheetsMenu } from './sheets-menu'
import { XlsxSidecarClient } from './sessions/sidecar-client'
import { tSheets } from './texts'

/** `author` answers the name of whoever works here. */
export function createSheetsHost(
  shell: EditorShell,
  helperPath = builtHelper(shell),
  author: SheetsContext['author'] = () => null,
): EditorHost {
  const context: SheetsContext = {
    shell,
    author,
    helper: new XlsxSidecarClient(helperPath),
    copies: new PrivateCopies(shell.runtime.program.folders.temporary),
    files: new OpenFiles(shell, 'sheets'),
    views: new PageRecords(),
  }
  answerSheetsRequests(context)

  return {
    kind: 'sheets',
    page: () => editorTab('sheets', SHEETS),

    openView(window, document) {
      // The helper is ready when the page is.
      context.helper.start()
      const page = window.addView(this.page())
      const view = createSheetsView(page, context.files.ofPage(page, document))
      context.views.add(page, view)
      page.destroyed.listen(() => {
        view.transfers.dispose()
        void closeAllSessions(context, view)
      })
      return page
    },

    isUnsaved: page => hasUnsavedWork(page, () => isUnsaved(context.views.of(page))),

    showsOldFile: page => context.views.of(page).file.isOld(),
    askBeforeClose(page) {
      const view = context.views.of(page)
      const { file } = view
      return mayClose(shell.runtime.dialogs, page, {
        isUnsaved: () => isUnsaved(view),
        // Nobody has counted what was brought back, and it would go too.
        message: () => {
          const { workbook, pendingEdits: count } = view
          return count > 0 && !workbook?.isRestored ? tSheets('closeUnsavedMsg', { count }) : undefined
        },
        giveUp: () => file.giveUp(),
        leave: () => file.leave(),
      })
    },

    fileRenamed(page, oldPath, newPath) {
      context.views.of(page).file.renamed(page, oldPath, newPath)
    },

    menu: page => buildSheetsMenu(shell, context.views.of(page)),

    async teardown(page) {
      await context.views.of(page).file.close()
    },

    async createBlankFile(path) {
      await writeFileAtomic(path, await blankXlsxBuffer(tSheets('firstSheet')))
      context.files.untitled.add(path)
    },

    async stop() {
      await context.files.end()
      context.helper.stop()
      await context.copies.removeAll()
    },
  }
}

/** What a recovery copy has brought back stands in no file yet. */
function isUnsaved({ pendingEdits, workbook }: SheetsView): boolean {
  return pendingEdits > 0 || workbook?.isRestored === true
}

/** Where the build puts the workbook helper. */
function builtHelper({ runtime }: EditorShell): string {
  return join(runtime.program.folders.resources, 'native', 'workbook.js')
}
