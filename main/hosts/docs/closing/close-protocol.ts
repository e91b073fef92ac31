// Only the page knows whether its document has unsaved changes: it is asked before its tab goes.

import { tm } from '../../../shell'
import { askToSave } from '../../shared'
import { DOCS } from '../channels'
import type { DocsContext } from '../context'
import type { DocsView } from '../docs-view'
import { forgetUnsavedWork } from '../recovery'
import { tDocs } from '../texts'

/** Also true when the page does not answer. */
export async function docsQueryDirty(context: DocsContext, view: DocsView): Promise<boolean> {
  if (!view.hasDocument) return false
  const { dirty } = await view.closeState.ask()
  view.isLost = false
  // All that the page has ever wanted kept is saved or undone by now.
  if (!dirty && !view.page.isDestroyed) await forgetUnsavedWork(context, view)
  return dirty
}

/** True when the page may go. */
export async function requestDocsClose(context: DocsContext, view: DocsView): Promise<boolean> {
  const { dirty, autoSave, unresponsive } = await view.closeState.ask()
  if (!dirty || view.page.isDestroyed) return true
  if (unresponsive) {
    view.isLost = await askToCloseAnyway(context, view)
    return view.isLost
  }
  if (autoSave && (await view.closeSave.ask())) return true
  const answer = await askToSave(context.shell.runtime.dialogs, view.page)
  if (answer === 'drop') {
    view.page.push(DOCS.events.givenUp)
    await forgetUnsavedWork(context, view)
  }
  return answer === 'save' ? view.closeSave.ask() : answer === 'drop'
}

async function askToCloseAnyway({ shell }: DocsContext, view: DocsView): Promise<boolean> {
  const answer = await shell.runtime.dialogs.message(view.page.window, {
    type: 'warning',
    message: tDocs('closeNoReplyMsg'),
    detail: tDocs('closeNoReplyDetail'),
    buttons: [tDocs('btnCloseAnyway'), tm('cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return answer === 0
}
