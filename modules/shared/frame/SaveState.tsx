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
    <span role="status" data-state={state}>
      {state && t(state)}
    </span>
  )
}
