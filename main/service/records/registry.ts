// The companies and persons that the user has checked against public registers, as the service tells of them. The service may send more
// fields than stand here; they are passed on unread. An absent field means the same as null.
//
// Moments are ISO 8601 texts, days are written YYYY-MM-DD.

import type { CounterpartyFlagDecision, CounterpartySubjectKind } from '../../../common/service-input'
import type { CounterpartyReport } from './counterparty-report'
import type { RegistryLimits } from './limits'
import type { WordOf } from './words'

export interface RegistrySubject {
  uuid: string
  kind: CounterpartySubjectKind
  name: string
  /** INN in Russia, NIF or NIPC in Portugal. */
  taxId: string | null
  /** OGRN or OGRNIP in Russia, EUID in Portugal. */
  regNumber: string | null
  lastName: string | null
  firstName: string | null
  middleName: string | null
  birthDate: string | null
  /** The service never sends the whole passport. */
  passportMasked: string | null
  /** What the checks add up to. */
  status: WordOf<'stop' | 'high' | 'info' | 'clean' | 'pending' | 'unavailable' | 'not-checked'>
  /** Checks run at the service right now. */
  checking: boolean
  checkedAt: string | null
  openFlags: Record<RegistrySeverity, number>
  /** Flags that the service found and left out. */
  hiddenFlags: number
  checks: RegistryCheck[]
  flags: RegistryFlag[]
  /** Missing until the register has answered, and for persons. */
  profile: RegistryProfile | null
  report: CounterpartyReport | null
}

export type RegistrySeverity = 'stop' | 'high' | 'info'

export interface RegistryCheck {
  /** Such as "org_registry" or "pt_certidao"; unique within the subject. */
  code: string
  /** Null: never begun. "unavailable": the source did not answer and is asked again; "failed": it is not. */
  status: 'queued' | 'running' | 'done' | 'failed' | 'unavailable' | null
  /** Whether the source holds records about the subject. */
  result: 'found' | 'not-found' | null
  /** What the check must know of the subject before it can run. */
  missing: WordOf<'inn' | 'fullName' | 'birthDate' | 'passport' | 'innOrFullName' | 'taxId' | 'certidao'>[]
  /** Otherwise it runs only when it is asked for by itself. */
  inBatch: boolean
  checkedAt: string | null
  nextAttemptAt: string | null
}

export interface RegistryFlag {
  uuid: string
  checkCode: string
  severity: RegistrySeverity
  title: string
  /** False once the source no longer confirms it. */
  open: boolean
  decision: CounterpartyFlagDecision | null
  decisionComment: string | null
  decidedAt: string | null
  /** Whether this is really the subject is for the user to find out. */
  needsManual: boolean
  lastSeenAt: string
  /** What the source reported: texts, numbers, and the lists `cases`, `pledges`, `items` and `registries`. */
  evidence: Record<string, unknown>
}

export interface RegistryProfile {
  fullName: string | null
  name: string | null
  status: WordOf<'active' | 'reorganizing' | 'liquidating' | 'insolvency' | 'inactive' | 'ceased' | 'unknown'>
  /** The register's own wording. */
  statusText: string | null
  legalForm?: string | null
  /** Amounts are in the register's currency: euros or roubles. */
  shareCapital?: number | null
  taxId: string | null
  regNumber: string | null
  /** Belongs to the tax number in Russia. */
  kpp: string | null
  lei: string | null
  registeredAt: string | null
  address: string | null
  region: string | null
  activity: string | null
  purpose?: string | null
  secondaryActivities: string[]
  companySize: WordOf<'very-large' | 'large' | 'medium' | 'small'> | null
  employees: number | null
  taxArrears: number | null
  taxRegimes: string[]
  /** For supplies within the European Union; null when nobody asked. */
  vatValid: boolean | null
  taxAuthorityName: string | null
  taxAuthorityAddress: string | null
  identifiers: { label: string; value: string }[]
  phones: string[]
  emails: string[]
  website: string | null
  /** The first one signs for a company. */
  heads: { name: string; position: string | null; taxId: string | null }[]
  founders: { name: string; sharePercent: number | null; taxId: string | null }[]
  finances: RegistryFinanceYear[]
}

export interface RegistryFinanceYear {
  year: number
  revenue: number | null
  profit: number | null
  assets: number | null
  equity: number | null
  employees: number | null
}

/** What the registry offers to this account. */
export interface RegistryCapabilities {
  /** In the order in which they are offered. */
  subjectKinds: CounterpartySubjectKind[]
  searchByName: boolean
  limits: RegistryLimits
}

/** A company that the user may add. */
export interface RegistryLookupItem {
  kind: CounterpartySubjectKind
  taxId: string | null
  regNumber: string | null
  name: string | null
  address: string | null
  status: RegistryProfile['status']
  /** The user's own subject for it, when there is one. */
  existingSubjectUuid: string | null
}

export interface RegistryLookup {
  items: RegistryLookupItem[]
  /** Why nothing was found. */
  reason: WordOf<'invalid' | 'inn-required'> | null
}

export interface RegistryList {
  items: RegistrySubject[]
  total: number
}

/** After a check has begun: the subject as it stands and what is left of the checks. */
export interface RegistryRun {
  subject: RegistrySubject
  limits: RegistryLimits
}

export interface RegistryCreation extends RegistryRun {
  /** False when the account had this subject already. */
  created: boolean
}

/** A table of records about the subject, such as its yearly accounts. */
export interface RegistrySection {
  id: string
  title: string
  note: string | null
  sourceUrl: string | null
  columns: { key: string; label: string; numeric: boolean }[]
  /** The first of them; the others are read page by page. */
  rows: RegistryRow[]
  /** Rows that can be read. */
  rowCount: number
  /** Records that the source says it has, which may be more. */
  total: number | null
}

export interface RegistryRow {
  key: string
  cells: Record<string, { text: string; url: string | null }>
}

/** Told to the pages that watch a subject while it is checked. */
export interface RegistrySubjectUpdate {
  subjectUuid: string
  /** Null when it could not be read. */
  subject: RegistrySubject | null
  error: RegistryFailureCode | null
  /** Nothing more will come. */
  stopped: boolean
}

export type RegistryFailureCode =
  | 'signed-out'
  /** This device lacks the right; signing in anew gives it. */
  | 'reauthorize'
  | 'offline'
  /** Refused as malformed. */
  | 'invalid'
  /** The service offers no registry here. */
  | 'unavailable'
  | 'not-found'
  /** The data comes from a register and cannot be changed. */
  | 'conflict'
  | 'too-large'
  /** Too many requests in a row. */
  | 'busy'
  /** The period's checks are used up. */
  | 'limit'
  /** The register behind the service does not answer. */
  | 'source-unavailable'
  | 'failed'

export interface RegistryFailure {
  ok: false
  code: RegistryFailureCode
  /** The service's own wording, or a technical detail with "failed". */
  message: string | null
  limits?: RegistryLimits
}

export type RegistryResult<Value> = { ok: true; value: Value } | RegistryFailure

/** How the assistant's own check of a company ended. */
export interface RegistryCheckOutcome extends RegistryCreation {
  /** Only once the checks have ended. */
  sections: RegistrySection[] | null
  cancelled: boolean
  /** Why the waiting ended early; the checks may go on at the service. */
  followError: RegistryFailureCode | null
}

/** How the upload of a certificate of the Portuguese commercial register ended. */
export type RegistryCertidaoOutcome =
  | { status: 'uploaded'; subject: RegistrySubject }
  /** Nothing was sent. */
  | { status: 'refused'; issue: 'type' | 'too-large' | 'too-small' }
  | { status: 'canceled' }
  | ({ status: 'error' } & Omit<RegistryFailure, 'ok'>)

/** How saving, showing or attaching a subject's report ended. */
export type RegistryPdfOutcome =
  | { status: 'saved'; path: string; project: { uuid: string; name: string | null } | null }
  | { status: 'canceled' }
  | { status: 'opened' }
  | { status: 'uploaded' }
  | { status: 'error'; code: string; message?: string | null }
