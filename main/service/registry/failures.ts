// What the registry answers when something went wrong. Unlike other parts of the service it words its refusals for the user.

import { CodedError, recordOf, textOf } from '../../../common'
import { KestroHttpError } from '../errors'
import { failureOf } from '../failures'
import type { RegistryLimits } from '../records/limits'
import type { RegistryFailure, RegistryFailureCode, RegistryResult } from '../records/registry'

/** A report that nobody can mean to send. */
export class TooLargeError extends CodedError<'too-large'> {}

type Codes = Readonly<Record<string, RegistryFailureCode>>

const FAILURES: Codes = {
  400: 'invalid',
  '403 insufficient_scope': 'reauthorize',
  '404 not_available': 'unavailable',
  404: 'not-found',
  409: 'conflict',
  413: 'too-large',
  '429 rate_limited': 'busy',
  429: 'limit',
  503: 'source-unavailable',
}

const BARE_CODE = /^[a-z_]+$/

/** `codes` replace some of the usual ones. */
export async function answering<Value>(work: () => Promise<Value>, codes: Codes = {}): Promise<RegistryResult<Value>> {
  try {
    return { ok: true, value: await work() }
  } catch (error) {
    return registryFailure(error, codes)
  }
}

export function registryFailure(error: unknown, codes: Codes = {}): RegistryFailure {
  if (error instanceof TooLargeError) return { ok: false, code: 'too-large', message: null }
  const failure = failureOf(error, { ...FAILURES, ...codes })
  if (!(error instanceof KestroHttpError) || ['failed', 'signed-out', 'reauthorize'].includes(failure.code)) return failure
  const limits = failure.code === 'limit' && limitsIn(error.body)
  return { ...failure, message: wordingIn(error.body), ...(limits && { limits }) }
}

/** What the service says to the user; a bare code is no sentence. */
function wordingIn(body: unknown): string | null {
  const { error, message } = recordOf(body)
  const wording = typeof error === 'string' ? error : textOf(message)
  return wording && !BARE_CODE.test(wording) ? wording : null
}

function limitsIn(body: unknown): RegistryLimits | undefined {
  const { limit, used, available } = recordOf(recordOf(body).limits)
  const isRight = (limit === null || typeof limit === 'number') && typeof used === 'number' && typeof available === 'boolean'
  return isRight ? { limit, used, available } : undefined
}
