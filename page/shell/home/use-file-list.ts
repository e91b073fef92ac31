// The recent or starred files, page by page. Of several loads under way only the latest counts.

import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { RecentEntry, RecentPage, RecentQuery } from '../../../main/shell/channels'
import { answerOr } from '../requests'
import type { ListId, TypeId } from './sections'

/** So many are asked for at a time. How many there can be is said by `RECENT_LIMIT` in `main/shell/documents`. */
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
  /** The load whose next page is on its way. */
  const loadingMoreOf = useRef<number>(undefined)
  const of = `${list} ${filter}`
  const shown = loaded?.of === of ? loaded : undefined
  const hasMore = shown !== undefined && isPart(shown)
  const ext = filter === 'all' ? undefined : filter

  const load = useEffectEvent(() => {
    const turn = ++latestLoad.current
    const isLatest = (): boolean => turn === latestLoad.current
    const count = (id: ListId, total: number): void => setCounts(known => ({ ...known, [id]: total }))
    const other = list === 'recent' ? 'starred' : 'recent'
    void askForFirst(Math.max(PAGE_SIZE, shown?.entries.length ?? 0), list, ext).then(page => {
      if (!page || !isLatest()) return
      setLoaded({ ...page, of })
      count(list, page.total)
    })
    void ask(other, { offset: 0, limit: 0, ext }).then(page => page && isLatest() && count(other, page.total))
  })
  useEffect(() => load(), [list, filter, version])

  // New with every answer, so that whoever still wants more asks again.
  const loadMore = useCallback(() => {
    const turn = latestLoad.current
    if (!shown || !isPart(shown) || loadingMoreOf.current === turn) return
    loadingMoreOf.current = turn
    void ask(list, { offset: shown.entries.length, limit: PAGE_SIZE, ext }).then(page => {
      if (turn !== latestLoad.current) return
      loadingMoreOf.current = undefined
      if (page) setLoaded(known => known && { ...known, entries: joined(known.entries, page.entries), total: page.total })
    })
  }, [list, ext, shown])

  // The oldest files come last, so all have to be there before they can stand first.
  useEffect(() => {
    if (order === 'oldest') loadMore()
  }, [order, loadMore])

  return { entries: shown?.entries, total: shown?.total ?? 0, totalAll: shown?.totalAll ?? 0, hasMore, counts, loadMore }
}

function isPart({ entries, total }: Loaded): boolean {
  return entries.length < total
}

/** Nothing when the request breaks: the list then stays as it is until the next load. */
function ask(list: ListId, query: RecentQuery): Promise<RecentPage | undefined> {
  return answerOr(list === 'recent' ? ruVadaze.recents(query) : ruVadaze.starred(query), undefined)
}

/** One answer holds only so many, and the user's place may be far down. */
async function askForFirst(count: number, list: ListId, ext: TypeId | undefined): Promise<RecentPage | undefined> {
  let page = await ask(list, { offset: 0, limit: count, ext })
  while (page && page.entries.length < Math.min(count, page.total)) {
    const known = page.entries
    const next = await ask(list, { offset: known.length, limit: count - known.length, ext })
    const entries = joined(known, next?.entries ?? [])
    if (!next || entries.length === known.length) break
    page = { ...next, entries }
  }
  return page
}

/** A file that was opened meanwhile moves to the front and pushes others into the next page. */
function joined(entries: readonly RecentEntry[], more: readonly RecentEntry[]): RecentEntry[] {
  const known = new Set(entries.map(entry => entry.path))
  return [...entries, ...more.filter(entry => !known.has(entry.path))]
}
