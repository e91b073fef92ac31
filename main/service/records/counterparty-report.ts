// The report on a Russian company or sole entrepreneur, and the records that travel with it. An absent field means the same as null,
// except where it says otherwise. Amounts are roubles.
//
// A list of the full level is null when its source did not answer, and empty when the source holds nothing.

import type { RegistryLimits } from './limits'
import type { WordOf } from './words'

export type CounterpartyLevel = 'brief' | 'full'
export type CounterpartyScore = WordOf<'negative' | 'attention' | 'positive' | 'neutral'>

export interface CounterpartyReport {
  entity: CounterpartyEntity
  level: CounterpartyLevel
  checkedAt: string
  head: { name: string | null; position: string | null } | null
  founders: { name: string; sharePercent: number | null }[]
  licenses: unknown[]
  employees: number | null
  /** Codes of the special registers that list the company. */
  registries: string[] | null
  risk: { overall: CounterpartyScore | null; indexes: { label: string; level: string | null }[] } | null
  factors: { type: string | null; name: string; description: string | null; score: CounterpartyScore }[] | null
  /** The service's conclusion in words. */
  recommendation: string | null
  taxArrears: { total: number | null; year: number | null; items: { name: string; total: number | null }[] } | null
  /** Enforcement of the last twelve months. */
  bailiffs: { openCount: number; openSum: number | null; completedCount: number; completedSum: number | null } | null
  finances?: CounterpartyFinanceYear[] | null
  enforcements?: CounterpartyEnforcement[] | null
  legalCases?: CounterpartyCase[] | null
  courtCards?: CounterpartyCourtPractice | null
  contracts?: CounterpartyContract[] | null
  inspections?: CounterpartyInspection[] | null
  /** Absent, unlike null, when the service does not read these notices at all. */
  fedresurs?: { date: string | null; title: string | null; type: string | null }[] | null
  graph?: { nodes: { id: string; label: string }[]; edges: { from: string; to: string; role: string }[] } | null
  /** "disabled": the service has no access to it. Any other word means that it answered. */
  sources: { status: WordOf<'error' | 'disabled'> }[]
  /** What this check does not cover at all. */
  missing?: WordOf<'bankruptcy' | 'pledges' | 'unfairSuppliers' | 'sanctions'>[]
}

export interface CounterpartyEntity {
  type: WordOf<'entrepreneur' | 'company'>
  fullName: string | null
  shortName: string | null
  inn: string | null
  ogrn: string | null
  kpp: string | null
  status: string | null
  regDate: string | null
  address: string | null
  /** The main activity. */
  okved: string | null
  charterCapital: number | null
  contacts: { phones: string[]; emails: string[]; website: string | null }
}

export interface CounterpartyFinanceYear {
  year: number
  revenue: number | null
  profit: number | null
  assets: number | null
  liabilities: number | null
}

export interface CounterpartyEnforcement {
  number: string | null
  date: string | null
  subject: string | null
  status: string | null
  amount: number | null
  remaining: number | null
  bailiff: string | null
  claimant: string | null
}

export interface CounterpartyCase {
  number: string | null
  date: string | null
  court: string | null
  role: WordOf<'plaintiff' | 'defendant'> | null
  claim: number | null
}

export interface CounterpartyCourtPractice {
  total: number
  items: {
    caseNumber: string | null
    court: string | null
    category: string | null
    resultType: string | null
    status: string | null
  }[]
  arbitrationTotal: number | null
  generalTotal: number | null
}

export interface CounterpartyContract {
  number: string | null
  date: string | null
  amount: number | null
  customer: string | null
  subject: string | null
  /** The number of the federal law under which it was concluded. */
  law: string | number | null
}

export interface CounterpartyInspection {
  from: string | null
  authority: string | null
  kind: string | null
  result: string | null
  violations: boolean | null
}

/** One of the two numbers is given. */
export interface CounterpartyCheckInput {
  inn: string | null
  ogrn: string | null
  level: CounterpartyLevel
  /** What the check belongs to. */
  projectUuid: string | null
  /** Checks anew, although there may be a check of today. */
  refresh: boolean
}

export interface CounterpartyCandidate {
  name: string | null
  inn: string | null
  ogrn: string | null
}

export interface StoredCounterpartyCheck {
  report: CounterpartyReport
  createdAt: string
}

export interface CounterpartyCheckAnswer extends StoredCounterpartyCheck {
  /** The service had checked the company earlier that day. */
  reused: boolean
  limits: RegistryLimits
}

export interface CounterpartyHistoryEntry {
  id: number
  name: string | null
  inn: string | null
  ogrn: string | null
  level: CounterpartyLevel
  status: string | null
  riskOverall: CounterpartyScore | null
  createdAt: string
}

export type CounterpartyFailureCode =
  | 'signed-out'
  | 'reauthorize'
  | 'offline'
  | 'unavailable'
  | 'not-found'
  /** Too many requests in a row. */
  | 'busy'
  /** The period's checks are used up. */
  | 'limit'
  | 'failed'

export type CounterpartyResult<Value> =
  | { ok: true; value: Value }
  /** `message` is a technical detail and comes only with "failed". */
  | { ok: false; code: CounterpartyFailureCode; message: string | null }
