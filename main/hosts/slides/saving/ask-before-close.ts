import type { Page } from '../../../../runtime/types'
import { mayClose } from '../../shared'
import type { SlidesContext, SlidesView } from '../context'
import { forgetRecoveryCopy, scheduleRecoveryCopy } from './recovery-copies'

/** Only the last page of a deck asks. True when the page may go. */
export async function askBeforeClose(context: SlidesContext, page: Page): Promise<boolean> {
  const view = context.views.of(page)
  const { session, savesItself } = view
  await session?.settle()
  if (!session?.isUnsaved || page.isDestroyed || isKeptByOthers(context, view)) return (view.mayGo = true)
  view.mayGo = await mayClose(context.shell.runtime.dialogs, page, {
    savesItself: savesItself && session.path !== undefined,
    async giveUp() {
      await forgetRecoveryCopy(session)
      // Who then keeps another document open stays with this one too.
      scheduleRecoveryCopy(context, session)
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
