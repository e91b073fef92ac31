// Only the page knows whether its document has unsaved changes: it is asked before its tab goes.

import { flag, record } from '../../../../common'
import { askToCloseAnyway, mayClose } from '../../shared'
import { DOCS, type CloseState } from '../channels'
import type { DocsContext } from '../context'
import type { DocsView } from '../docs-view'
import { forgetUnsavedWork } from '../unsaved-work'

const closeState = record<CloseState>({ dirty: flag, autoSave: flag })
const CLOSE_STATE_PATIENCE_MS = 2_000

/** Also true when the page does not answer. */
export async function docsQueryDirty(view: DocsView): Promise<boolean> {
  if (view.stage === 'empty') return false
  const state = await askCloseState(view)
  return !view.page.isDestroyed && state?.dirty !== false
}

/** True when the page may go. */
export async function requestDocsClose(context: DocsContext, view: DocsView): Promise<boolean> {
  const state = await askCloseState(view)
  if (view.page.isDestroyed || state?.dirty === false) return true
  if (state) {
    view.stage = 'open'
    const giveUp = (): Promise<void> => forgetUnsavedWork(view)
    return mayClose(context.shell.runtime.dialogs, view.page, { savesItself: state.autoSave, giveUp })
  }
  let isOnlyBusy = false
  const answered = new Promise<void>(resolve => {
    const hear = (late: CloseState | undefined): void => {
      // One that loads anew has nothing to say.
      if (!late) return
      isOnlyBusy = true
      resolve()
    }
    view.page.ask(DOCS.questions.closeState, { check: closeState }).then(hear, () => undefined)
  })
  const isGivenUp = await askToCloseAnyway(context.shell.runtime.dialogs, view.page, answered)
  if (isOnlyBusy && !isGivenUp) return requestDocsClose(context, view)
  view.stage = isGivenUp ? 'lost' : 'open'
  return isGivenUp
}

function askCloseState({ page }: DocsView): Promise<CloseState | undefined> {
  return page.ask(DOCS.questions.closeState, { check: closeState, patienceMs: CLOSE_STATE_PATIENCE_MS })
}
