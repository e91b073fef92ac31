/*
 * Gives a component the arranged pages and renders it again when they change.
 */
import { useMemo } from 'react'
import { useStore } from '../../editor'
import { pagesOfFile, type WantedPage } from '../reading/page-places'
import type { PdfDesk } from './desk'

/** The pages as the user has arranged them. */
export function useWantedPages({ marking, ownPages }: PdfDesk): readonly WantedPage[] {
  const arranged = useStore(marking.store, state => state.changes.pages)
  // Kept between renders, so the list stays the same object while `ownPages` does.
  const inFile = useMemo(() => pagesOfFile(ownPages), [ownPages])
  return arranged ?? inFile
}
