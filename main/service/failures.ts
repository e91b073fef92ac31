// What went wrong, in the few codes that a page has words for.

import { errorText } from '../../common'
import { InterruptedError } from '../web'
import { KestroHttpError, KestroNotSignedInError, KestroTimeoutError } from './errors'

/** The codes of a client's own, by the status and the service's code. "403 insufficient_scope" counts before "403". */
export type FailureTable<Code extends string> = Readonly<Record<string, Code>>

export interface Failure<Code extends string> {
  ok: false
  code: Code | 'signed-out' | 'offline' | 'failed'
  /** A technical detail, for "failed" alone. */
  message: string | null
}

/** How `fetch` tells that there is no connection. */
const NO_CONNECTION = /fetch failed|ENOTFOUND|ECONNREFUSED/i

export function failureOf<Code extends string>(error: unknown, codes: FailureTable<Code>): Failure<Code> {
  if (error instanceof KestroNotSignedInError) return { ok: false, code: 'signed-out', message: null }
  if (error instanceof KestroHttpError) {
    const { status, code: detail } = error
    const code = codes[`${status} ${detail}`] ?? codes[status] ?? (status === 401 ? 'signed-out' : undefined)
    return code
      ? { ok: false, code, message: null }
      : { ok: false, code: 'failed', message: `http ${status}${detail ? ` (${detail})` : ''}` }
  }
  return isOffline(error) ? { ok: false, code: 'offline', message: null } : { ok: false, code: 'failed', message: errorText(error) }
}

/** The service was not reached, fell silent, or the connection broke. */
export function isOffline(error: unknown): boolean {
  if (error instanceof KestroTimeoutError || error instanceof InterruptedError) return true
  return error instanceof Error && (error.name === 'TimeoutError' || NO_CONNECTION.test(error.message))
}

export async function attempt<Value, Code extends string>(
  codes: FailureTable<Code>,
  work: () => Promise<Value>,
): Promise<{ ok: true; value: Value } | Failure<Code>> {
  try {
    return { ok: true, value: await work() }
  } catch (error) {
    return failureOf(error, codes)
  }
}
