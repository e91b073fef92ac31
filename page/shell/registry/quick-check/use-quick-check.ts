// Searches, checks and stored checks of Russian companies. Each of them takes a ticket, and only the answer to the newest one changes
// what is shown.

import { useCallback, useEffect, useRef, useState } from 'react'
import type { RegistryLimits } from '../../../../main/service/records/limits'
import type {
  CounterpartyCandidate,
  CounterpartyFailureCode,
  CounterpartyHistoryEntry,
  CounterpartyLevel,
  CounterpartyReport,
} from '../../../../main/service/records/counterparty-report'
import { useI18n, type ShellKey } from '../../strings'
import { resolveLookupTarget } from '../identifiers'
import { answerOf, answerOr } from '../../requests'
import { buildCounterpartyReportHtml } from './report-document'

/**
 * Passed to every read of the history. A reload replaces the whole list and does not append to it.
 */
const HISTORY_ENTRIES = 50

/**
 * The Record type demands a text for each failure code, so a code added to the union does not
 * compile until it has one here.
 */
const ERROR_KEYS: Record<CounterpartyFailureCode, ShellKey> = {
  'signed-out': 'ktCpErrSignedOut',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktCpErrOffline',
  'not-found': 'ktCpErrNotFound',
  limit: 'ktCpErrLimit',
  busy: 'ktErrBusy',
  unavailable: 'ktCpErrUnavailable',
  failed: 'ktCpErrFailed',
}

export interface ShownCheck {
  report: CounterpartyReport
  createdAt: string
  /**
   * Taken from the answer to a check; a check opened from the history has it set to false.
   */
  isReused: boolean
}

/**
 * Either number may be null. A check passes a null on as undefined.
 */
type Numbers = Pick<CounterpartyCandidate, 'inn' | 'ogrn'>

export interface QuickCheck {
  /** Several companies of that name. */
  candidates: readonly CounterpartyCandidate[]
  current?: ShownCheck
  /** The newest first. */
  history: readonly CounterpartyHistoryEntry[]
  limits?: RegistryLimits
  error?: ShellKey
  /** The failure of the full check that was to follow the brief one on show. */
  fullError?: ShellKey
  /**
   * True during any work, the full check included; isFullBusy is true just while a full check
   * follows a report already on show.
   */
  isBusy: boolean
  isFullBusy: boolean
  search: (text: string) => void
  check: (company: Numbers, level: CounterpartyLevel) => void
  openStored: (id: number) => void
  /**
   * Needs a current check: the report is read from it without a test.
   */
  openAsDocument: () => void
}

export function useQuickCheck(): QuickCheck {
  const { t, lang } = useI18n()
  const [candidates, setCandidates] = useState<readonly CounterpartyCandidate[]>([])
  const [current, setCurrent] = useState<ShownCheck>()
  const [error, setError] = useState<ShellKey>()
  const [fullError, setFullError] = useState<ShellKey>()
  // Both busy flags are derived from this one value, so they cannot contradict each other.
  const [work, setWork] = useState<'none' | 'any' | 'full'>('none')
  const { history, limits, setLimits, reload } = useStored()
  // A ref and not state, because a call begun in an earlier render must see the newest number
  // after its await.
  const ticket = useRef(0)

  // Starts a piece of work and makes the answers to all earlier ones stale. If a search holds
  // ticket 4 and a check then takes 5, the search finds 4 !== 5 when its answer comes and leaves
  // the screen alone.
  const begin = (next: 'any' | 'full'): number => {
    setWork(next)
    setError(undefined)
    setFullError(undefined)
    return ++ticket.current
  }

  const check = async ({ inn, ogrn }: Numbers, level: CounterpartyLevel): Promise<void> => {
    // Decided before the wait, so that a failure is reported beside the brief report, which stays
    // on show. A full check with nothing shown counts as ordinary work.
    const isDeeper = level === 'full' && current !== undefined
    const own = begin(isDeeper ? 'full' : 'any')
    const answer = await answerOf(kestroCounterparty.check({ inn: inn ?? undefined, ogrn: ogrn ?? undefined, level }))
    // Comes before the ticket test: even a check that was overtaken may have changed the history
    // and the limits.
    if (answer.ok) reload()
    // A stale answer must not reset the work state either, since that now belongs to the newer
    // call.
    if (own !== ticket.current) return
    setWork('none')
    if (!answer.ok) return (isDeeper ? setFullError : setError)(ERROR_KEYS[answer.code])
    const { report, createdAt, reused, limits: left } = answer.value
    setCurrent({ report, createdAt, isReused: reused })
    // Shows the limits from the answer at once; the read started by reload replaces them when it
    // succeeds.
    setLimits(left)
    setCandidates([])
  }

  const search = async (text: string): Promise<void> => {
    // A number goes straight to a brief check, with or without its label: "inn: 5263179847" is
    // checked as 5263179847 and no search is made.
    const target = resolveLookupTarget(text, { labelled: true })
    if (target?.kind === 'inn') return check({ inn: target.value, ogrn: null }, 'brief')
    if (target?.kind === 'ogrn') return check({ inn: null, ogrn: target.value }, 'brief')
    if (target?.kind === 'invalid') {
      setCandidates([])
      return setError('ktCpErrCheckDigit')
    }
    const own = begin('any')
    const answer = await answerOf(kestroCounterparty.search(text.trim()))
    if (own !== ticket.current) return
    setWork('none')
    if (!answer.ok) return setError(ERROR_KEYS[answer.code])
    // A company with neither number cannot be checked, so it is dropped before counting. If three
    // are found and two have no number, the third is checked as though it had been chosen, under a
    // new ticket.
    const found = answer.value.filter(({ inn, ogrn }) => inn || ogrn)
    if (found.length === 1) return check(found[0]!, 'brief')
    setCandidates(found)
    if (found.length === 0) setError('ktCpErrNotFound')
  }

  const openStored = async (id: number): Promise<void> => {
    const own = begin('any')
    const answer = await answerOf(kestroCounterparty.get(id))
    if (own !== ticket.current) return
    setWork('none')
    // On failure the report shown before stays.
    if (answer.ok) setCurrent({ ...answer.value, isReused: false })
    else setError(ERROR_KEYS[answer.code])
  }

  /** Takes no ticket: it changes nothing that is shown. */
  const openAsDocument = async (): Promise<void> => {
    const { report } = current!
    const { shortName, fullName, inn } = report.entity
    setWork('any')
    setError(undefined)
    const title = t('ktCpReportTitle', { name: shortName || fullName || inn || '' })
    // The fallback false makes a failed call count as a document that did not open.
    const isOpen = await answerOr(kestroCounterparty.openReport(title, buildCounterpartyReportHtml(report, t, lang)), false)
    setWork('none')
    if (!isOpen) setError('ktCpErrOpenReport')
  }

  return {
    candidates,
    current,
    history,
    limits,
    error,
    fullError,
    isBusy: work !== 'none',
    isFullBusy: work === 'full',
    search: text => void search(text),
    check: (company, level) => void check(company, level),
    openStored: id => void openStored(id),
    openAsDocument: () => void openAsDocument(),
  }
}

/** What cannot be read anew stays as it was. */
function useStored() {
  const [history, setHistory] = useState<readonly CounterpartyHistoryEntry[]>([])
  const [limits, setLimits] = useState<RegistryLimits>()
  // The empty dependency list keeps one identity for the function, so the effect below runs on
  // mount and not after every render.
  const reload = useCallback((): void => {
    // The two reads are independent: either may fail or come later without holding back the other.
    void answerOf(kestroCounterparty.history(HISTORY_ENTRIES)).then(answer => answer.ok && setHistory(answer.value))
    void answerOf(kestroCounterparty.limits()).then(answer => answer.ok && setLimits(answer.value))
  }, [])
  useEffect(reload, [reload])
  return { history, limits, setLimits, reload }
}
