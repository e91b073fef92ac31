// One search at a time: an answer that a later search has overtaken is dropped.

import { useRef, useState } from 'react'
import { KESTRO_INPUT_MAX } from '../../../common/service-input'
import type { LibraryErrorCode } from '../../../main/service/records/drafting'
import type { ShellKey } from '../strings'
import { answerOf } from '../requests'
import { libraryQueryIssue, readFound, type Found } from './hits'

/**
 * Runs a search of the library and keeps its outcome for the view. Each call takes a ticket before
 * it asks, and its answer counts only while that ticket is the newest. A success replaces `found`
 * and `searched`; a failure clears `found`, sets `error` and leaves `searched` alone.
 */
export type LibraryScope = 'all' | 'mine'

const ERROR_KEYS: Record<LibraryErrorCode, ShellKey> = {
  'signed-out': 'ktLibErrSignedOut',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktLibErrOffline',
  'not-found': 'ktLibErrNotFound',
  failed: 'ktLibErrFailed',
}

export interface LibrarySearch {
  found?: Found
  error?: ShellKey
  isBusy: boolean
  /** What was last found, to be searched for again elsewhere. */
  searched: string
  search: (text: string, scope: LibraryScope) => Promise<void>
}

export function useLibrarySearch(): LibrarySearch {
  const [found, setFound] = useState<Found>()
  const [error, setError] = useState<ShellKey>()
  const [isBusy, setBusy] = useState(false)
  const [searched, setSearched] = useState('')
  const ticket = useRef(0)

  const search = async (text: string, scope: LibraryScope): Promise<void> => {
    const query = text.trim()
    // Callers may pass any text: an empty or short one ends here, with the shown results
    // untouched.
    if (libraryQueryIssue(query)) return
    const own = ++ticket.current
    setBusy(true)
    setError(undefined)
    const answer = await answerOf(kestroDocs.librarySearch({ query, onlyMine: scope === 'mine', limit: KESTRO_INPUT_MAX.libraryLimit }))
    // The later search owns the busy state, so an overtaken one must leave before
    // `setBusy(false)`.
    if (own !== ticket.current) return
    setBusy(false)
    setFound(answer.ok ? readFound(answer.value) : undefined)
    // An error code without a key of its own gets the general message.
    if (answer.ok) setSearched(query)
    else setError(Object.hasOwn(ERROR_KEYS, answer.code) ? ERROR_KEYS[answer.code] : 'ktLibErrFailed')
  }
  return { found, error, isBusy, searched, search }
}
