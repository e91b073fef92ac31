// What went wrong with a request to the registry, and how the user is told.

import type { CertidaoIssue } from '../../../common/service-input'
import type { RegistryFailureCode } from '../../../main/service/records/registry'
import { useI18n, type ShellKey } from '../strings'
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
