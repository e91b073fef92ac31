// One checked subject: read, followed while the service checks it, and changed by what the user does. Every answer brings the whole
// subject, and the last one that arrives holds.

import { useCallback, useEffect, useState } from 'react'
import type { RegistryLimits } from '../../../../main/service/records/limits'
import type { RegistryFailure, RegistrySubject } from '../../../../main/service/records/registry'
import { answerOf } from '../../requests'
import { withItem } from '../../sets'
import { problemOf, type Problem } from '../problems'

export interface DossierState {
  /** Nothing until it is read. */
  subject?: RegistrySubject
  problem?: Problem
  setProblem: (problem: Problem | undefined) => void
  /** What is under way, by the names given to `act`. */
  busy: ReadonlySet<string>
  act: (name: string, work: () => Promise<void>) => Promise<void>
  /** A newer subject, after something that went well. */
  take: (subject: RegistrySubject) => void
  refuse: (failure: Omit<RegistryFailure, 'ok'>) => void
  /** The service goes on checking, but nobody tells how. */
  isFollowLost: boolean
  retry: () => void
}

export function useDossier(id: string, initial: RegistrySubject | undefined, onLimits: (limits: RegistryLimits) => void): DossierState {
  const [subject, setSubject] = useState(initial)
  const [problem, setProblem] = useState<Problem>()
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set())
  const [isFollowLost, setFollowLost] = useState(false)

  const read = useCallback(() => {
    void answerOf(kestroRegistry.get(id)).then(answer => {
      if (answer.ok) setSubject(answer.value)
      else setProblem(problemOf(answer))
    })
  }, [id])
  useEffect(read, [read])

  const isFollowed = subject?.checking === true && !isFollowLost
  useEffect(() => {
    if (!isFollowed) return
    void kestroRegistry.watch(id)
    return () => void kestroRegistry.unwatch(id)
  }, [id, isFollowed])
  useEffect(
    () =>
      kestroRegistry.onUpdate(({ subjectUuid, subject: next, error, stopped }) => {
        if (subjectUuid !== id) return
        if (next) setSubject(next)
        setProblem(next || !error ? undefined : problemOf({ code: error }))
        setFollowLost(!next && stopped)
      }),
    [id],
  )

  return {
    subject,
    problem,
    setProblem,
    busy,
    act: useCallback(async (name, work) => {
      setBusy(known => withItem(known, name, true))
      await work()
      setBusy(known => withItem(known, name, false))
    }, []),
    take: useCallback(next => {
      setSubject(next)
      setFollowLost(false)
      setProblem(undefined)
    }, []),
    refuse: useCallback(
      failure => {
        if (failure.limits) onLimits(failure.limits)
        setProblem(problemOf(failure))
      },
      [onLimits],
    ),
    isFollowLost,
    retry: () => {
      setProblem(undefined)
      setFollowLost(false)
      if (!subject) read()
    },
  }
}
