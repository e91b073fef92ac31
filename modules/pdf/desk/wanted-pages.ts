import { useMemo } from 'react'
import { useStore } from '../../shared'
import type { WantedPage } from '../reading/page-places'
import type { PdfDesk } from './desk'

/** The pages as the user has arranged them. */
export function useWantedPages({ marking, pdf }: PdfDesk): readonly WantedPage[] {
  const arranged = useStore(marking.store, state => state.changes.pages)
  const inFile = useMemo(() => pdf.pages.map((_, page) => ({ page, turns: 0 })), [pdf])
  return arranged ?? inFile
}
