// A tab with unsaved changes asks before it closes.

import { askToSave } from '../shared'
import { resolvePendingOwnedAssets } from './assets'
import { MARKDOWN } from './channels'
import type { MarkdownContext, MarkdownView } from './context'

/** True when the page may go. */
export async function requestMarkdownClose(context: MarkdownContext, view: MarkdownView): Promise<boolean> {
  if (!view.isDirty || view.page.isDestroyed) return true
  const answer = await askToSave(context.shell.runtime.dialogs, view.page)
  if (answer === 'save') return view.closeSave.ask()
  if (answer === 'stay') return false
  await giveUpChanges(context, view)
  return true
}

/** The pictures that came with them go too, unless something else shows them. */
async function giveUpChanges({ unsaved, discarded }: MarkdownContext, view: MarkdownView): Promise<void> {
  const { path, keptAs } = view
  view.page.push(MARKDOWN.events.givenUp)
  await unsaved.forget(keptAs)
  if (path === undefined) return
  const { errors } = await resolvePendingOwnedAssets(path, discarded)
  if (errors.length > 0) console.warn('[markdown] pending asset discard incomplete:', errors)
}
