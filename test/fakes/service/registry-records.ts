// What public registers know of companies, and what the service keeps of the user's checks.

import type { CounterpartyReport, StoredCounterpartyCheck } from '../../../main/service/records/counterparty-report'
import type { RegistryFlag, RegistryProfile, RegistrySection, RegistrySubject } from '../../../main/service/records/registry'

export interface KnownCompany {
  country: 'pt' | 'ru'
  kind: 'organization' | 'entrepreneur'
  profile: RegistryProfile & { name: string; taxId: string }
  findings: Finding[]
  /** Checks whose source does not answer. */
  silentChecks: string[]
  /** With all their rows. */
  sections: Omit<RegistrySection, 'rowCount'>[]
  report: CounterpartyReport | null
}

export type Finding = Pick<RegistryFlag, 'checkCode' | 'severity' | 'title' | 'evidence' | 'needsManual'>

export interface StoredSubject {
  ownerId: number
  record: RegistrySubject
  company: KnownCompany | undefined
}

export interface StoredCheck extends StoredCounterpartyCheck {
  id: number
  ownerId: number
}

/** The firm's checks of this period. */
export interface Quota {
  limit: number | null
  used: number
}
