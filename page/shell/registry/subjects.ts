// What the screens tell of a subject beside its fields.

import type { RegistryCheck, RegistryLookupItem, RegistrySubject } from '../../../main/service/records/registry'
import type { RegistryLang } from './words'

type Checked = Pick<RegistrySubject, 'checks'>

/** How many of the checks that have begun are answered. */
export function checkProgress({ checks }: Checked): { answered: number; total: number } {
  const begun = checks.filter(({ status }) => status !== null)
  return { answered: begun.filter(({ status }) => status === 'done').length, total: begun.length }
}

export function unavailableChecks({ checks }: Checked): RegistryCheck[] {
  return checks.filter(({ status }) => status === 'unavailable')
}

export function failedChecks({ checks }: Checked): RegistryCheck[] {
  return checks.filter(({ status }) => status === 'failed')
}

/** When the first of the silent sources is asked again. */
export function nextAttemptAt(subject: Checked): string | null {
  const moments = unavailableChecks(subject).flatMap(check => check.nextAttemptAt || [])
  return moments.toSorted()[0] ?? null
}

/** The subject's numbers with their names. */
export function subjectIds(subject: RegistrySubject | RegistryLookupItem, lang: RegistryLang): string[] {
  const profile = 'profile' in subject ? subject.profile : null
  const taxId = subject.taxId || profile?.taxId
  const regNumber = subject.regNumber || profile?.regNumber
  const numbers =
    lang === 'pt'
      ? [taxId && `NIF ${taxId}`, regNumber && `EUID ${regNumber}`]
      : [
          taxId && `ИНН ${taxId}`,
          regNumber && `${subject.kind === 'entrepreneur' ? 'ОГРНИП' : 'ОГРН'} ${regNumber}`,
          profile?.kpp && `КПП ${profile.kpp}`,
        ]
  return numbers.flatMap(number => number || [])
}
