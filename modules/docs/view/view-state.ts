// What is open around the document, and what is going on with it.

import { Store } from '../../shared'

/** What opens over the document. */
export type OpenDialog = 'link' | 'comment' | 'page' | 'paragraph' | 'word-count' | 'shortcuts'

export interface ViewState {
  dialog: OpenDialog | undefined
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
  isAssistantOpen: boolean
  isDark: boolean
  /** While pages are made ready, which may take a moment. */
  isPrinting: boolean
}

export function createViewState(): Store<ViewState> {
  return new Store<ViewState>({ dialog: undefined, finding: 0, isAssistantOpen: false, isDark: false, isPrinting: false })
}
