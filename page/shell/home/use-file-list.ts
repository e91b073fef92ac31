// The recent or starred files, page by page. Of several loads under way only the latest counts.

import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { RecentEntry, RecentPage, RecentQuery } from '../../../main/shell/channels'
import type { ListId, TypeId } from './sections'

const PAGE_SIZE = 50

export type FileOrder = 'recent' | 'oldest'

export interface FileList {
  /** Newest first; nothing until the first answer. */
  entries?: readonly RecentEntry[]
  total: number
  /** Files of every type. */
  totalAll: number
  hasMore: boolean
  /** A list that has not been counted yet has no number. */
  counts: Partial<Record<ListId, number>>
  loadMore: () => void
}

interface Loaded {
  of: string
  entries: readonly RecentEntry[]
  total: number
  totalAll: number
}

/** Loads again, with as many entries as are shown, whenever `version` changes. */
export function useFileList(list: ListId, filter: TypeId, order: FileOrder, version: number): FileList {
  const [loaded, setLoaded] = useState<Loaded>()
  const [counts, setCounts] = useState<FileList['counts']>({})
  const latestLoad = useRef(0)
  const isLoadingMore = useRef(false)
  const of = `${list} ${filter}`
  const shown = loaded?.of === of ? loaded : undefined
  const length = shown?.entries.length ?? 0
  const hasMore = shown !== undefined && length < shown.total
  const ext = filter === 'all' ? undefined : filter

  const load = useEffectEvent(() => {
    const turn = ++latestLoad.current
    const isLatest = (): boolean => turn === latestLoad.current
    const count = (id: ListId, total: number): void => setCounts(known => ({ ...known, [id]: total }))
    const other = list === 'recent' ? 'starred' : 'recent'
    void ask(list, { offset: 0, limit: Math.max(PAGE_SIZE, length), ext }).then(page => {
      if (!page || !isLatest()) return
      setLoaded({ ...page, of })
      count(list, page.total)
    })
    void ask(other, { offset: 0, limit: 0, ext }).then(page => page && isLatest() && count(other, page.total))
  })
  useEffect(() => load(), [list, filter, version])

  const loadMore = useCallback(() => {
    if (isLoadingMore.current || !hasMore) return
    isLoadingMore.current = true
    const turn = latestLoad.current
    void ask(list, { offset: length, limit: PAGE_SIZE, ext }).then(page => {
      isLoadingMore.current = false
      if (page && turn === latestLoad.current)
        setLoaded(known => known && { ...known, entries: joined(known.entries, page.entries), total: page.total })
    })
  }, [list, ext, length, hasMore])

  // The oldest files come last, so all have to be there before they can stand first.
  useEffect(() => {
    if (order === 'oldest') loadMore()
  }, [order, loadMore])

  return { entries: shown?.entries, total: shown?.total ?? 0, totalAll: shown?.totalAll ?? 0, hasMore, counts, loadMore }
}

/** Nothing when the request fails: the list then stays as it is until the next load. */
async function ask(list: ListId, query: RecentQuery): Promise<RecentPage | undefined> {
  try {
    return await (list === 'recent' ? ruVadaze.recents(query) : ruVadaze.starred(query))
  } catch (error) {
    console.error(`The ${list} files could not be listed.`, error)
    return undefined
  }
}

/** A file that was opened meanwhile moves to the front and pushes others into the next page. */
function joined(entries: readonly RecentEntry[], more: readonly RecentEntry[]): RecentEntry[] {
  const known = new Set(entries.map(entry => entry.path))
  return [...entries, ...more.filter(entry => !known.has(entry.path))]
}
