// A tab with unsaved changes asks before it closes.

import { mayClose } from '../shared'
import { resolvePendingOwnedAssets } from './assets'
import type { MarkdownContext, MarkdownView } from './context'

/** True when the page may go. */
export async function requestMarkdownClose(context: MarkdownContext, view: MarkdownView): Promise<boolean> {
  const { file, page } = view
  return mayClose(context.shell.runtime.dialogs, page, {
    isUnsaved: () => file.isUnsaved,
    giveUp: () => file.giveUp(),
    leave: () => file.leave(),
  })
}

/** The pictures that came with changes which the user gives up go with the tab, unless something else shows them. */
export async function dropPictures(context: MarkdownContext, { path }: MarkdownView): Promise<void> {
  if (path === undefined) return
  const { errors } = await resolvePendingOwnedAssets(path, context)
  if (errors.length > 0) console.warn('[markdown] pending asset discard incomplete:', errors)
}
