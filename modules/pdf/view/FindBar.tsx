// Finds words on all pages and marks them: from the page in view on, and then those before it.

import { useCallback, useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { FindBar as SharedFindBar, useStore, type FindQuery } from '../../editor'
import type { TextRange } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import { boxesOf } from '../reading/selected-text'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { arrangedPages } from '../desk/page-operations'

/** Between two batches, pages that come into sight are drawn. */
const PAGES_AT_ONCE = 16

export function FindBar({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const t = useStrings(PDF_STRINGS)
  const { reader, scans: scanned, texts, view } = desk
  const { hits, hit } = useStore(view, state => ({ hits: state.hits, hit: state.hit }))
  const search = useRef<AbortController>(undefined)
  const [isSearching, setSearching] = useState(false)
  const lastQuery = useRef<FindQuery>(undefined)
  /** How many hits further than those that have been found so far; missing once the search is over. */
  const wanted = useRef<number>(undefined)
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
      if (view.snapshot.hit === index) view.change({ goal: { page: range.page, box } })
    },
    [texts, view],
  )
  const step = useCallback(
    (by: number): void => {
      const { hits: known, hit: at } = view.snapshot
      if (wanted.current !== undefined && (at < 0 || !known[at + by])) wanted.current += by
      else if (known.length > 0) void show((((at + by) % known.length) + known.length) % known.length)
    },
    [show, view],
  )
  const goOn = useCallback(
    (isOver: boolean): void => {
      const by = wanted.current
      wanted.current = isOver ? undefined : 0
      if (by) step(by)
    },
    [step],
  )
  /** Hits stand in the order of the pages, and the one in view stays the same. */
  const add = useCallback(
    (found: readonly TextRange[]): void => {
      const [first] = found
      if (!first) return
      const { hits: known, hit: at } = view.snapshot
      const places = new Map(arrangedPages(desk).map(({ page }, place) => [page, place]))
      const place = ({ page }: TextRange): number => places.get(page) ?? 0
      // A scan that has been read may have had a few letters before.
      const searched = new Set(found.map(({ page }) => page))
      const others = known.filter(({ page }) => !searched.has(page))
      const all = [...others, ...found].toSorted((one, other) => place(one) - place(other))
      view.change({ hits: all, hit: all.indexOf(known[at]!) })
      if (view.snapshot.hit < 0) void show(all.indexOf(first))
    },
    [desk, show, view],
  )
  const onQuery = useCallback(
    async (query: FindQuery): Promise<void> => {
      search.current?.abort()
      const { signal } = (search.current = new AbortController())
      lastQuery.current = query
      view.change({ hits: [], hit: -1 })
      wanted.current = query.text.trim() ? 0 : undefined
      if (wanted.current === undefined) return setSearching(false)
      setSearching(true)
      const order = arrangedPages(desk).map(({ page }) => page)
      const here = Math.max(0, order.indexOf(view.snapshot.page))
      for (const [from, to] of runsOf([...order.slice(here), ...order.slice(0, here)])) {
        const found = await findOn(reader, query, [from, to], signal)
        if (signal.aborted) return
        add(found)
        goOn(false)
      }
      goOn(true)
      setSearching(false)
    },
    [add, desk, goOn, reader, view],
  )
  /** The page has been read since the search. */
  const searchPage = useCallback(
    async (page: number): Promise<void> => {
      const query = lastQuery.current
      const signal = search.current?.signal
      if (!query?.text.trim()) return
      const found = await findOn(reader, query, [page, page + 1], signal)
      if (!signal?.aborted) add(found)
    },
    [add, reader],
  )
  useEffect(
    () =>
      scanned.latest.watch(
        ({ count }) => count,
        () => void searchPage(scanned.latest.snapshot.page!),
      ),
    [scanned, searchPage],
  )
  const scans = useScans(desk)
  return (
    <SharedFindBar
      initialText=""
      matches={isSearching && hits.length === 0 ? undefined : { current: hit + 1, total: hits.length }}
      onQuery={useCallback(query => void onQuery(query), [onQuery])}
      onNext={() => step(1)}
      onPrevious={() => step(-1)}
      onClose={onClose}
      // The box that was ticked stays: the keyboard is there.
      options={
        scans.count > 0
          ? [{ label: t('readScans', { count: scans.count }), isOn: scans.areRead, onChange: scans.read, progress: scans.progress }]
          : []
      }
    />
  )
}

interface Scans {
  /** Pages that nobody has read yet, or had when he wanted it. */
  count: number
  areRead: boolean
  /** Since he wanted it, while they are read. */
  progress: { done: number; total: number } | undefined
  read: (isWanted: boolean) => void
}

/** Scanned pages are read when the user wants it, one by one, because each takes seconds. */
function useScans({ pdf, scans, view }: PdfDesk): Scans {
  const [left, setLeft] = useState<readonly number[]>([])
  const [areRead, setRead] = useState(false)
  const [total, setTotal] = useState(0)
  /** How much of the next page has been searched. */
  const [share, setShare] = useState(0)
  /** Nobody could make them out. */
  const unclear = useRef<readonly number[]>([])
  useEffect(() => {
    const ending = new AbortController()
    scans.list(pdf.pages.length, ending.signal).then(
      found => ending.signal.aborted || setLeft(found),
      error => console.error('The scanned pages could not be listed.', error),
    )
    return () => ending.abort()
  }, [pdf, scans])
  useEffect(() => {
    const [next, ...others] = left
    if (!areRead || next === undefined) return
    const ending = new AbortController()
    const { signal } = ending
    void scans.read(next, { signal, onProgress: setShare }).then(found => {
      if (signal.aborted) return
      if (!found) unclear.current = [...unclear.current, next]
      setShare(0)
      if (others.length > 0 || unclear.current.length === 0 || !scans.service.isSignedOut) return setLeft(others)
      // The box can be ticked again once he has signed in.
      setRead(false)
      setLeft(unclear.current)
      unclear.current = []
      view.change({ failure: { text: 'scansNotRead', reason: 'scansNeedService' } })
    })
    return () => ending.abort()
  }, [areRead, left, scans, view])
  const read = (isWanted: boolean): void => {
    setTotal(left.length)
    setShare(0)
    setRead(isWanted)
  }
  const progress = areRead && left.length > 0 ? { done: total - left.length + share, total } : undefined
  return { count: areRead ? total : left.length, areRead, progress, read }
}

/** On the pages from the first up to the second number. One that cannot be read hides nothing that stands on others. */
async function findOn(reader: PdfReader, query: FindQuery, [from, to]: [number, number], signal?: AbortSignal): Promise<TextRange[]> {
  try {
    return await reader.ask<'find'>({ do: 'find', query, from, to }, 1, signal)
  } catch (error) {
    if (to - from === 1) {
      console.error(`Page ${to} could not be searched.`, error)
      return []
    }
    const pages = Array.from({ length: to - from }, (_, at) => findOn(reader, query, [from + at, from + at + 1], signal))
    return (await Promise.all(pages)).flat()
  }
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
