// The list of the user's documents at the service, page by page. Answers that a newer question has overtaken are dropped.

import { useCallback, useEffect, useRef, useState } from 'react'
import type { CloudDocumentPage } from '../../../main/service/records/cloud-documents'
import { answerOr } from '../requests'

const SEARCH_AFTER_MS = 300

/** What reads the lists again that are on show. */
const reloads = new Set<() => void>()

/** Answers what ends it. */
export function whenDocumentsChange(reload: () => void): () => void {
  // A set holds each function once, so every caller needs a function of its own: ending one entry
  // would otherwise end the other's too.
  reloads.add(reload)
  return () => void reloads.delete(reload)
}

/** To be called after an upload. */
export function documentsChanged(): void {
  for (const reload of reloads) reload()
}

export interface CloudDocuments {
  page?: CloudDocumentPage
  isLoading: boolean
  isLoadingMore: boolean
  /** What is shown did not come from the service just now. */
  isStale: boolean
  query: string
  search: (text: string) => void
  refresh: () => void
  loadMore: () => void
  drop: (docId: string) => void
}

export function useCloudDocuments(): CloudDocuments {
  const [page, setPage] = useState<CloudDocumentPage>()
  const [isLoading, setLoading] = useState(true)
  const [isLoadingMore, setLoadingMore] = useState(false)
  const [isStale, setStale] = useState(false)
  const [query, setQuery] = useState('')
  const ticket = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const load = useCallback((search: string): void => {
    // Numbers this question. Typing "a" and later "ab" may give tickets 2 and 3; if the answer to
    // 2 arrives last, it no longer matches and changes nothing.
    const own = ++ticket.current
    void list(1, search).then(answer => {
      if (own !== ticket.current) return
      setLoading(false)
      // Without an answer the page on show stays and is only marked stale; an answer whose
      // `syncedAt` is 0 is shown, but marked as well.
      setStale(!answer || answer.syncedAt === 0)
      if (answer) setPage(answer)
    })
  }, [])

  useEffect(() => {
    let isShown = true
    void kestroDocs.listCached().then(cached => {
      if (!isShown || !cached) return
      // The cached list only fills a gap: if the service has answered first, its page stays.
      setPage(known => known ?? cached)
      setLoading(false)
    })
    load('')
    return () => {
      isShown = false
      clearTimeout(timer.current)
    }
  }, [load])

  // Registers again whenever the query changes, so that a reload from outside asks for the present
  // search and not for the one at mounting. It calls `load` directly and so leaves `isLoading`
  // alone.
  useEffect(() => whenDocumentsChange(() => load(query)), [load, query])

  const reload = (search: string): void => {
    setLoading(true)
    load(search)
  }
  const loadMore = async (): Promise<void> => {
    if (!page?.hasNextPage || isLoadingMore) return
    // Remembers the ticket without raising it: a further page overtakes nothing, but a `load`
    // begun meanwhile makes it useless, since its rows would be appended to another list.
    const asked = ticket.current
    setLoadingMore(true)
    const next = await list(page.currentPage + 1, query)
    setLoadingMore(false)
    if (next && asked === ticket.current) setPage({ ...next, documents: [...page.documents, ...next.documents] })
  }

  return {
    page,
    isLoading,
    isLoadingMore,
    isStale,
    query,
    search: text => {
      setQuery(text)
      clearTimeout(timer.current)
      // Each keystroke puts the question off again, so only a pause of 300 ms sends it.
      timer.current = setTimeout(() => reload(text), SEARCH_AFTER_MS)
    },
    refresh: () => reload(query),
    loadMore: () => void loadMore(),
    // Changes only the list on show and asks the service nothing.
    drop: docId =>
      setPage(
        known =>
          known && {
            ...known,
            documents: known.documents.filter(({ id }) => id !== docId),
            totalCount: Math.max(0, known.totalCount - 1),
          },
      ),
  }
}

function list(page: number, search: string): Promise<CloudDocumentPage | null> {
  return answerOr(kestroDocs.list({ page, search }), null)
}
