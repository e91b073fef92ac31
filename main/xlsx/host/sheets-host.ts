// The host of the workbook editor, as the shell sees it.

import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Turns } from '../../files'
import { PageRecords, RecoveryCopies, addEditorView } from '../../hosts/shared'
import { DOCUMENT } from '../../hosts/shared/channels'
import { tm, type EditorHost, type EditorShell } from '../../shell'
import { blankXlsxBuffer } from '../csv'
import { SHEETS } from './channels'
import { createSheetsView, type SheetsContext } from './context'
import { answerSheetsRequests } from './requests'
import { closeAllSessions } from './sessions'
import { XlsxSidecarClient } from './sidecar-client'

export function createSheetsHost(shell: EditorShell, helperPath = builtHelper(shell)): EditorHost {
  const context: SheetsContext = {
    shell,
    helper: new XlsxSidecarClient(helperPath),
    recovery: new RecoveryCopies(join(shell.runtime.program.folders.userData, 'sheets-autosave'), 'xlsx'),
    saves: new Turns(),
    views: new PageRecords(),
    untitled: new Set(),
  }
  answerSheetsRequests(context)

  return {
    kind: 'sheets',

    openView(window, { path }) {
      // It is ready when the page is.
      context.helper.start()
      const page = addEditorView(window, 'sheets', SHEETS)
      const view = createSheetsView(page, path)
      context.views.add(page, view)
      page.destroyed.listen(() => {
        view.transfers.dispose()
        void closeAllSessions(context, view)
      })
      return page
    },

    isUnsaved: page => context.views.of(page).pendingEdits > 0,
    askBeforeClose: async () => true,

    fileRenamed(page, oldPath, newPath) {
      const view = context.views.of(page)
      context.untitled.delete(oldPath)
      if (view.path === oldPath) view.path = newPath
      void context.recovery.move(oldPath, newPath)
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },

    menu: () => {
      const { open, backToHome, closeTab, edit, view, window } = shell.menuItems
      return [{ label: tm('menuFile'), items: [open(), {}, backToHome(), {}, closeTab()] }, edit(), view(), window()]
    },

    async createBlankFile(path) {
      await writeFile(path, await blankXlsxBuffer())
      context.untitled.add(path)
    },

    async stop() {
      await context.saves.end()
      await context.recovery.end()
      context.helper.stop()
    },
  }
}

/** Where the build puts the workbook helper. */
function builtHelper({ runtime }: EditorShell): string {
  return join(runtime.program.folders.resources, 'native', 'workbook.js')
}
