// Finds words on all pages and marks them, first those from the page in view on.

import { useCallback, useEffect, useRef } from 'react'
import { FindBar as SharedFindBar, useStore, type FindQuery } from '../../shared'
import { boxesOf } from '../reading/selected-text'
import type { PdfDesk } from './desk'

/** Between two batches, pages that come into sight are drawn. */
const PAGES_AT_ONCE = 16

export function FindBar({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const { marking, pdf, reader, texts, view } = desk
  const { hits, hit } = useStore(view, state => ({ hits: state.hits, hit: state.hit }))
  const search = useRef<AbortController>(undefined)
  useEffect(
    () => () => {
      search.current?.abort()
      view.change({ hits: [], hit: -1 })
    },
    [view],
  )
  const show = useCallback(
    async (index: number): Promise<void> => {
      const range = view.snapshot.hits[index]
      if (!range) return
      view.change({ hit: index })
      const [box] = boxesOf(await texts.read(range.page, 0), range)
      if (view.snapshot.hit === index) view.change({ goal: { page: range.page, y: box?.[1] } })
    },
    [texts, view],
  )
  const onQuery = useCallback(
    async (query: FindQuery): Promise<void> => {
      search.current?.abort()
      const { signal } = (search.current = new AbortController())
      view.change({ hits: [], hit: -1 })
      if (!query.text.trim()) return
      const first = view.snapshot.page
      for (let from = 0; from < pdf.pages.length; from += PAGES_AT_ONCE) {
        const all = await reader.ask<'find'>({ do: 'find', query, from, to: from + PAGES_AT_ONCE }, 1, signal)
        if (signal.aborted) return
        const { pages } = marking.changes
        const found = all.filter(({ page }) => !pages || pages.some(wanted => wanted.page === page))
        if (found.length > 0) view.change({ hits: [...view.snapshot.hits, ...found] })
        const next = view.snapshot.hits.findIndex(({ page }) => page >= first)
        if (view.snapshot.hit < 0 && next >= 0) void show(next)
      }
      if (view.snapshot.hit < 0) void show(0)
    },
    [marking, pdf, reader, show, view],
  )
  const step = (by: number): void => {
    if (hits.length > 0) void show((hit + by + hits.length) % hits.length)
  }
  return (
    <SharedFindBar
      initialText=""
      matches={{ current: hit + 1, total: hits.length }}
      onQuery={useCallback(query => void onQuery(query), [onQuery])}
      onNext={() => step(1)}
      onPrevious={() => step(-1)}
      onClose={onClose}
    />
  )
}
