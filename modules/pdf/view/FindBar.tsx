// Finds words on all pages and marks them, first those from the page in view on.

import { useCallback, useEffect, useRef } from 'react'
import { FindBar as SharedFindBar, useStore, type FindQuery } from '../../shared'
import { boxesOf } from '../reading/selected-text'
import type { PdfDesk } from './desk'
import { arrangedPages } from './pages/page-operations'

/** Between two batches, pages that come into sight are drawn. */
const PAGES_AT_ONCE = 16

export function FindBar({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const { reader, texts, view } = desk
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
      const order = arrangedPages(desk).map(({ page }) => page)
      const first = order.indexOf(view.snapshot.page)
      for (const [from, to] of runsOf(order)) {
        const found = await reader.ask<'find'>({ do: 'find', query, from, to }, 1, signal)
        if (signal.aborted) return
        if (found.length > 0) view.change({ hits: [...view.snapshot.hits, ...found] })
        const next = view.snapshot.hits.findIndex(({ page }) => order.indexOf(page) >= first)
        if (view.snapshot.hit < 0 && next >= 0) void show(next)
      }
      if (view.snapshot.hit < 0) void show(0)
    },
    [desk, reader, show, view],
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

/** Pages that follow each other in the file as well, from the first up to the second number. */
function runsOf(pages: readonly number[]): [number, number][] {
  const runs: [number, number][] = []
  for (const page of pages) {
    const run = runs.at(-1)
    if (run && run[1] === page && page - run[0] < PAGES_AT_ONCE) run[1]++
    else runs.push([page, page + 1])
  }
  return runs
}
