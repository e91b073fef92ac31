// What screen readers say when the page gets the keyboard.

import { useContext, useEffect } from 'react'
import { fileNameOf } from '../../../common'
import { LocaleContext } from '../../../page/strings'
import type { WorkState } from '../document-work'
import { useStore, type Observed } from '../store'

/** The name of the document. One without a file leaves the program's. */
export function usePageTitle(work: { readonly store: Observed<WorkState> }): void {
  const path = useStore(work.store, state => state.path)
  // Another language names the page anew.
  const { lang } = useContext(LocaleContext)
  useEffect(() => {
    if (path !== null) document.title = fileNameOf(path)
  }, [path, lang])
}
