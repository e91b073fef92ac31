// Only the page knows whether its document has unsaved changes: it is asked before its tab goes.

import { hasUnsavedWork, mayClose } from '../shared'
import type { DocsContext } from './context'
import type { DocsView } from './docs-view'
import { forgetUnsavedWork } from './unsaved-work'

/** Also true when the page does not answer. */
export async function docsQueryDirty(view: DocsView): Promise<boolean> {
  return view.stage !== 'empty' && hasUnsavedWork(view.page)
}

/** True when the page may go. */
export function requestDocsClose({ shell }: DocsContext, view: DocsView): Promise<boolean> {
  return mayClose(shell.runtime.dialogs, view.page, {
    giveUp: () => forgetUnsavedWork(view),
    leave() {
      for (const file of view.files) file.leave()
    },
  })
}
