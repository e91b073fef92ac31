// A tab with unsaved changes asks before it closes.

import { mayClose } from '../shared'
import { resolvePendingOwnedAssets } from './assets'
import type { MarkdownContext, MarkdownView } from './context'

/** True when the page may go. */
export async function requestMarkdownClose(context: MarkdownContext, view: MarkdownView): Promise<boolean> {
  if (!view.isDirty || view.page.isDestroyed) return true
  return mayClose(context.shell.runtime.dialogs, view.page, { giveUp: () => giveUpChanges(context, view) })
}

/** The pictures that came with them go too, unless something else shows them. */
async function giveUpChanges(context: MarkdownContext, { path, file }: MarkdownView): Promise<void> {
  await file.giveUp()
  if (path === undefined) return
  const { errors } = await resolvePendingOwnedAssets(path, context)
  if (errors.length > 0) console.warn('[markdown] pending asset discard incomplete:', errors)
}
