// What went wrong with a request to the registry, and how the user is told.

import type { CertidaoIssue } from '../../../common/service-input'
import type { RegistryFailureCode } from '../../../main/service/records/registry'
import { useI18n, type ShellKey } from '../../strings'
import { Notice } from '../patterns'

export interface Problem {
  key: ShellKey
  /** The service's own wording, shown in place of the key's text. */
  message: string | null
}

const ERROR_KEYS: Record<RegistryFailureCode, ShellKey> = {
  'signed-out': 'ktCpErrSignedOut',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktCpErrOffline',
  'not-found': 'ktRgErrNotFound',
  unavailable: 'ktRgErrUnavailable',
  invalid: 'ktRgErrInvalid',
  conflict: 'ktRgErrConflict',
  limit: 'ktRgErrLimit',
  busy: 'ktErrBusy',
  'source-unavailable': 'ktRgErrSource',
  failed: 'ktRgErrFailed',
  'too-large': 'ktRgErrTooLarge',
}

/** The service words these refusals better than a table could. */
const IN_OWN_WORDS: ReadonlySet<string> = new Set<RegistryFailureCode>(['invalid', 'conflict', 'unavailable'])

export const CERTIDAO_ISSUES: Record<CertidaoIssue, ShellKey> = {
  type: 'ktRgCertidaoErrType',
  'too-large': 'ktRgCertidaoErrTooLarge',
  'too-small': 'ktRgCertidaoErrTooSmall',
}

export function problemOf({ code, message = null }: { code: string; message?: string | null }): Problem {
  const key = Object.hasOwn(ERROR_KEYS, code) ? ERROR_KEYS[code as RegistryFailureCode] : 'ktRgErrFailed'
  return { key, message: IN_OWN_WORDS.has(code) ? message : null }
}

export function ProblemNotice({ problem }: { problem: Problem | undefined }) {
  const { t } = useI18n()
  return problem && <Notice tone="alert">{problem.message ?? t(problem.key)}</Notice>
}

/** A request that broke is one that failed: whoever waits for it goes on. */
export async function answerOf<Answer>(request: Promise<Answer>): Promise<Answer | BrokenRequest> {
  try {
    return await request
  } catch (error) {
    console.error('A request about a company broke.', error)
    return { ok: false, code: 'failed', message: null }
  }
}

interface BrokenRequest {
  ok: false
  code: 'failed'
  message: null
  limits?: undefined
}

/** The same for what tells how it ended. */
export async function outcomeOf<Outcome>(request: Promise<Outcome>): Promise<Outcome | ({ status: 'error' } & Omit<BrokenRequest, 'ok'>)> {
  const answer = await answerOf(request.then(outcome => ({ ok: true as const, outcome })))
  return answer.ok ? answer.outcome : { status: 'error', code: answer.code, message: answer.message }
}
