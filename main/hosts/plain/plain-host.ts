// The host of an editor that has no functions yet: its page shows the document's name, and nothing can be lost by closing it.

import { basename } from 'node:path'
import type { EditorModule } from '../../../common'
import { answerPages } from '../../../runtime/channel-table'
import { tm, type EditorHost, type EditorShell } from '../../shell'
import { PageRecords, addEditorView } from '../shared'
import { DOCUMENT } from '../shared/channels'
import { plainTable } from './channels'

export function createPlainHost(kind: EditorModule, shell: EditorShell): EditorHost {
  const table = plainTable(kind)
  const documents = new PageRecords<{ name: string }>()
  answerPages(shell.runtime.channels, table, documents, { documentName: ({ name }) => name })
  return {
    kind,
    openView(window, { path = '' }) {
      const view = addEditorView(window, kind, table)
      documents.add(view, { name: basename(path) })
      return view
    },
    isUnsaved: () => false,
    askBeforeClose: async () => true,
    fileRenamed(view, oldPath, newPath) {
      documents.of(view).name = basename(newPath)
      view.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },
    menu: () => {
      const { open, backToHome, closeTab, edit, view, window } = shell.menuItems
      return [{ label: tm('menuFile'), items: [open(), {}, backToHome(), {}, closeTab()] }, edit(), view({ canReload: true }), window()]
    },
  }
}
