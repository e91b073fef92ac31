import { useStore } from '../../shared'
import type { DocsDesk } from '../view/desk'
import type { Entry } from './entries'

/** What there is to review, and which of it the cursor is at. */
export function useEntries({ editor, view, review }: DocsDesk): { entries: readonly Entry[]; current: Entry | undefined } {
  useStore(view, ({ entry }) => entry)
  return useStore(editor, () => ({ entries: review.entries, current: review.current }))
}
