// The host of the PDF editor, as the shell sees it.

import { userInfo } from 'node:os'
import { join, parse } from 'node:path'
import { flag, text, type Check } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import { Turns } from '../../files'
import { PageRecords, RecoveryCopies, addEditorView, mayClose } from '../../hosts/shared'
import { DOCUMENT } from '../../hosts/shared/channels'
import type { EditorHost, EditorShell } from '../../shell'
import type { PdfSaveRequest } from '../edit/channels'
import { PDF } from './channels'
import type { PdfContext, PdfView } from './context'
import { openFile } from './open-file'
import { contentAnswers } from './page-content'
import { buildPdfMenu } from './pdf-menu'
import { applyChanges, savePdfFile, savePdfFileAs } from './save-file'

export function createPdfHost(shell: EditorShell): EditorHost {
  const { userData } = shell.runtime.program.folders
  const context: PdfContext = {
    shell,
    views: new PageRecords(),
    recovery: new RecoveryCopies(join(userData, 'pdf-autosave'), 'json'),
    saves: new Turns(),
  }
  answerRequests(context)
  const forget = ({ page, path }: PdfView): Promise<void> =>
    context.recovery.clearRecoveryCopy(path, { by: page.id, askedAt: context.recovery.now() })
  return {
    kind: 'pdf',

    openView(window, { path = '' }) {
      const page = addEditorView(window, 'pdf', PDF)
      context.views.add(page, { page, path, file: {}, isUnsaved: false })
      return page
    },

    isUnsaved: page => context.views.of(page).isUnsaved,
    async askBeforeClose(page) {
      const view = context.views.of(page)
      return !view.isUnsaved || page.isDestroyed || mayClose(shell.runtime.dialogs, page, { giveUp: () => forget(view) })
    },

    fileRenamed(page, oldPath, newPath) {
      const view = context.views.of(page)
      if (view.path === oldPath) view.path = newPath
      void context.recovery.move(oldPath, newPath)
      page.push(DOCUMENT.events.renamed, { oldPath, newPath })
    },

    menu: page => buildPdfMenu(shell, page),
    teardown: page => forget(context.views.of(page)),
    stop: () => context.recovery.end(),
  }
}

function answerRequests(context: PdfContext): void {
  const { shell, views, recovery } = context
  answerPages(shell.runtime.channels, PDF, views, {
    readFile: view => openFile(context, view),
    readSaved({ bytes }) {
      if (!bytes) throw new Error('pdf: no document is open')
      return bytes
    },
    save: checked([saveRequest], (view, request) => savePdfFile(context, view, request)),
    saveAs: checked([saveRequest], (view, request) => savePdfFileAs(context, view, request)),
    keepUnsaved: checked([text], ({ page, path, isUnsaved }, changes) =>
      recovery.write(path, async () => (isUnsaved ? Buffer.from(changes) : undefined), page.id),
    ),
    readUserName() {
      try {
        return userInfo().username
      } catch {
        // The system knows the user by a number alone.
        return ''
      }
    },
    print: checked([saveRequest], async (view, request) => {
      const { bytes } = await applyChanges(view, request)
      return shell.runtime.printing.toPaper(view.page.window, bytes, parse(view.path).name)
    }),
    ...contentAnswers,
    reportUnsaved: checked([flag], (view, isUnsaved) => void (view.isUnsaved = isUnsaved)),
  })
}

/** The lists' entries are looked at where they are applied, in a thread that may fail. */
const saveRequest: Check<PdfSaveRequest> = value => {
  const request = value as Partial<PdfSaveRequest> | null
  if (typeof request?.path !== 'string' || !Array.isArray(request.markups) || !Array.isArray(request.formValues)) {
    throw new TypeError('pdf: this is no save request')
  }
  return request as PdfSaveRequest
}
