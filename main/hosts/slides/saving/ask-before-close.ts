import type { Page } from '../../../../runtime/types'
import { hasUnsavedWork, mayClose } from '../../shared'
import type { SlidesContext, SlidesView } from '../context'
import { keepUnsaved } from './deck-file'

export async function isUnsaved({ views }: SlidesContext, page: Page): Promise<boolean> {
  const { session } = views.of(page)
  return session !== undefined && hasUnsavedWork(page, () => session.isUnsavedAtLast())
}

/** Only the last page of a deck asks. True when the page may go. */
export async function askBeforeClose(context: SlidesContext, page: Page): Promise<boolean> {
  const view = context.views.of(page)
  const { session, savesItself } = view
  const hasWork = await isUnsaved(context, page)
  if (!session || !hasWork || isKeptByOthers(context, view)) return (view.mayGo = true)
  view.mayGo = await mayClose(context.shell.runtime.dialogs, page, {
    isUnsaved: () => session.isUnsavedAtLast(),
    savesItself: savesItself && session.path !== undefined,
    giveUp: () => session.file.giveUp(),
    async leave() {
      // The page has not said so if it hangs since the last change.
      session.file.tellUnsaved(true)
      await keepUnsaved(session)
      session.file.leave()
    },
  })
  // The user stays, with all that was to close.
  if (!view.mayGo) for (const other of session.pages) context.views.of(other).mayGo = false
  return view.mayGo
}

/** Pages that have been told that they may close keep nothing: else two of them would both go, each counting on the other. */
function isKeptByOthers({ views }: SlidesContext, { page, session }: SlidesView): boolean {
  return [...session!.pages].some(other => {
    const { mayGo, presenter } = views.of(other)
    return other !== page && !mayGo && !presenter
  })
}
