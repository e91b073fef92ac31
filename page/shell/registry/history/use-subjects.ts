// The checked companies and persons, page by page. Answers that a newer question has overtaken are dropped.

import { useCallback, useEffect, useRef, useState } from 'react'
import type { CounterpartySubjectKind } from '../../../../common/service-input'
import type { RegistrySubject } from '../../../../main/service/records/registry'
import { answerOf } from '../../requests'
import { problemOf, type Problem } from '../problems'

const PAGE_ROWS = 20
const SEARCH_AFTER_MS = 300

interface Query {
  search?: string
  kind?: CounterpartySubjectKind
}

export interface Subjects {
  /** Nothing before the first page has come. */
  rows?: readonly RegistrySubject[]
  total: number
  problem?: Problem
  isLoading: boolean
  loadMore: () => void
  reload: () => void
  remove: (subject: RegistrySubject) => Promise<boolean>
}

/** `version`: reads anew when it changes. */
export function useSubjects(search: string, kind: CounterpartySubjectKind | undefined, version: number): Subjects {
  const [rows, setRows] = useState<readonly RegistrySubject[]>()
  const [total, setTotal] = useState(0)
  const [problem, setProblem] = useState<Problem>()
  const [isLoading, setLoading] = useState(true)
  const ticket = useRef(0)
  /** All pages of a list come from one query, whatever is typed meanwhile. */
  const shown = useRef<Query>({})

  const read = useCallback((query: Query, offset: number): void => {
    const own = ++ticket.current
    void answerOf(kestroRegistry.list({ ...query, limit: PAGE_ROWS, offset })).then(answer => {
      if (own !== ticket.current) return
      setLoading(false)
      if (!answer.ok) return setProblem(problemOf(answer))
      const { items, total: found } = answer.value
      shown.current = query
      setProblem(undefined)
      setTotal(found)
      // A subject that was added meanwhile has pushed a known one onto this page.
      setRows((known = []) => (offset === 0 ? items : [...known, ...items.filter(({ uuid }) => known.every(row => row.uuid !== uuid))]))
    })
  }, [])

  const readFirst = useCallback(() => {
    const text = search.trim()
    read({ ...(text && { search: text }), ...(kind && { kind }) }, 0)
  }, [read, search, kind])
  useEffect(() => {
    if (!search) return readFirst()
    const timer = setTimeout(readFirst, SEARCH_AFTER_MS)
    return () => clearTimeout(timer)
  }, [search, readFirst, version])

  return {
    rows,
    total,
    problem,
    isLoading,
    loadMore: () => {
      setLoading(true)
      read(shown.current, rows?.length ?? 0)
    },
    reload: () => {
      setLoading(true)
      setProblem(undefined)
      readFirst()
    },
    remove: async ({ uuid }) => {
      const answer = await answerOf(kestroRegistry.remove(uuid))
      if (answer.ok) {
        setRows(known => known?.filter(row => row.uuid !== uuid))
        setTotal(known => Math.max(0, known - 1))
      } else setProblem(problemOf(answer))
      return answer.ok
    },
  }
}
