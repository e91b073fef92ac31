// The host of the PDF editor, as the shell sees it.

import { parse } from 'node:path'
import type { View } from '../../../runtime/types'
import { answerPages } from '../../../runtime/channel-table'
import { readPlainFile } from '../../files'
import { PageRecords, addEditorView } from '../../hosts/shared'
import { DOCUMENT } from '../../hosts/shared/channels'
import type { EditorHost, EditorShell } from '../../shell'
import { PDF } from './channels'
import { buildPdfMenu } from './pdf-menu'

/** What is kept for each page of the editor. */
interface PdfView {
  readonly page: View
  /** The only file that the page reads. */
  path: string
}

export function createPdfHost(shell: EditorShell): EditorHost {
  const views = new PageRecords<PdfView>()
  answerPages(shell.runtime.channels, PDF, views, {
    async readFile({ page, path }) {
      const bytes = await readPlainFile(path)
      shell.documentOpened(page, path)
      return { path, bytes }
    },
    print: async ({ page, path }) => shell.runtime.printing.toPaper(page.window, await readPlainFile(path), parse(path).name),
  })
  return {
    kind: 'pdf',

    openView(window, { path = '' }) {
      const page = addEditorView(window, 'pdf', PDF)
      views.add(page, { page, path })
      return page
    },

    isUnsaved: () => false,
    askBeforeClose: async () => true,

    fileRenamed(page, oldPath, newPath) {
      const view = views.of(page)
      if (view.path === oldPath) view.path = newPath
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },

    menu: page => buildPdfMenu(shell, page),
  }
}
