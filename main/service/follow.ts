// Slow work of the service is followed by asking about it again and again.

import { setTimeout as pause } from 'node:timers/promises'
import { KestroHttpError, KestroNotSignedInError } from './errors'

export interface Following<Outcome> {
  /** Answers the outcome once there is one. */
  look: () => Promise<Outcome | undefined>
  pauseMs: number
  longestMs: number
}

export type Wait = (delayMs: number) => Promise<unknown>

/** The work goes on at the service while a connection is weak; after so many failures in a row it is too weak. */
const MOST_FAILURES = 3
/** Silence and crowds pass. */
const PASSING = [408, 429]

/** Nothing when it took too long. */
export async function follow<Outcome>({ look, pauseMs, longestMs }: Following<Outcome>, wait: Wait = pause): Promise<Outcome | undefined> {
  const end = Date.now() + longestMs
  for (let failures = 0; ;) {
    try {
      const outcome = await look()
      if (outcome !== undefined) return outcome
      failures = 0
    } catch (error) {
      if (isLasting(error) || ++failures === MOST_FAILURES) throw error
    }
    if (Date.now() > end) return undefined
    await wait(pauseMs)
  }
}

function isLasting(error: unknown): boolean {
  if (error instanceof KestroNotSignedInError) return true
  return error instanceof KestroHttpError && error.status < 500 && !PASSING.includes(error.status)
}
