import type { Node } from 'prosemirror-model'
import { useDeferredValue } from 'react'
import { useStore } from '../../editor'
import type { DocsDesk } from '../desk/desk'
import { currentEntry, entriesOf, withFindings, type Entry } from '../editing/review/entries'

interface ReviewedNow {
  /** Which has these entries. It may be a key behind the editor, whose frames do not wait for them. */
  doc: Node
  entries: readonly Entry[]
  current: Entry | undefined
}

/** What there is to review, and which of it the cursor is at. */
export function useEntries({ editor, view }: DocsDesk): ReviewedNow {
  const { entry: chosen, reviewed } = useStore(view, snapshot => snapshot)
  const state = useDeferredValue(useStore(editor, snapshot => snapshot.state))
  const entries = withFindings(entriesOf(state.doc, editor.shown.comments), state.doc, reviewed)
  return { doc: state.doc, entries, current: currentEntry(entries, state, chosen) }
}
