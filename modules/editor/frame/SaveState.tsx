import { useStrings } from '../../../page/strings'
import type { WorkState } from '../document-work'
import { EDITOR_STRINGS } from '../strings'
import { useStore, type Observed } from '../store'

/** A new document that nobody has changed says nothing. */
export function SaveState({ work }: { work: { readonly store: Observed<WorkState> } }) {
  const t = useStrings(EDITOR_STRINGS)
  const state = useStore(work.store, ({ isSaving, isUnsaved, path }) => {
    if (isSaving) return 'saving'
    if (isUnsaved) return 'unsaved'
    return path === null ? undefined : 'saved'
  })
  return (
    // The first letter after each save is no news.
    <span role="status" aria-live={state === 'unsaved' ? 'off' : undefined} data-state={state}>
      {state && t(state)}
    </span>
  )
}
