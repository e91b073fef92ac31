// What is open around the document, and what is going on with it.

import type { ReviewedContract } from '../../assistant'
import { Store } from '../../editor'

/** What opens over the document. */
export type OpenDialog =
  | 'link'
  | 'reference'
  | 'bookmark'
  | 'citation'
  | 'equation'
  | 'object'
  | 'word-count'
  | 'shortcuts'
  | 'templates'
  | 'save-template'

export type FormatTab = 'selection' | 'styles' | 'document'

export interface ViewState {
  dialog: OpenDialog | undefined
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
  /** What stands at the document's side, one at a time. */
  side: 'format' | 'assistant' | undefined
  formatTab: FormatTab
  /** The open groups of the Format panel's Document tab; those of the others are always open. */
  openGroups: readonly string[]
  /** The group that a command opens, until it stands there and has the cursor. */
  askedGroup: { id: string; takesKeys: boolean } | undefined
  /** Changes and comments stand beside the pages. */
  isReviewing: boolean
  /** The entry that was gone to last. */
  entry: string | undefined
  /** What a playbook has found and nobody has settled yet. */
  reviewed: ReviewedContract | undefined
  /** A new comment is written on what is selected. */
  isCommenting: boolean
  /** The pointer draws on the pages. */
  isDrawing: boolean
  isDark: boolean
}

export function createViewState(): Store<ViewState> {
  return new Store<ViewState>({
    dialog: undefined,
    finding: 0,
    side: undefined,
    formatTab: 'selection',
    openGroups: [],
    askedGroup: undefined,
    isReviewing: false,
    entry: undefined,
    reviewed: undefined,
    isCommenting: false,
    isDrawing: false,
    isDark: false,
  })
}

/** Opens the group in the Format panel, by default with the cursor in it. */
export function openGroup(view: Store<ViewState>, formatTab: FormatTab, id: string, takesKeys = true): void {
  const { openGroups } = view.snapshot
  view.change({
    side: 'format',
    formatTab,
    openGroups: openGroups.includes(id) ? openGroups : [...openGroups, id],
    askedGroup: { id, takesKeys },
  })
}
