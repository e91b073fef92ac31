// The service's codes around playbooks and their words here. A later version of the service may send others: those are shown as they
// come, or under the general word.

import type { PlaybookFailureCode } from '../../../main/service/records/playbooks'
import type { Texts } from '../../strings'
import type { ShellKey } from '../strings'

type T = Texts<ShellKey>

/** In the order in which they are offered. */
export const CLAUSE_KEYS: Readonly<Record<string, ShellKey>> = {
  subject: 'ktPbClauseSubject',
  price: 'ktPbClausePrice',
  payment: 'ktPbClausePayment',
  term: 'ktPbClauseTerm',
  delivery: 'ktPbClauseDelivery',
  acceptance: 'ktPbClauseAcceptance',
  quality: 'ktPbClauseQuality',
  warranty: 'ktPbClauseWarranty',
  liability: 'ktPbClauseLiability',
  limitation: 'ktPbClauseLimitation',
  termination: 'ktPbClauseTermination',
  force_majeure: 'ktPbClauseForceMajeure',
  confidentiality: 'ktPbClauseConfidentiality',
  ip: 'ktPbClauseIp',
  personal_data: 'ktPbClausePersonalData',
  disputes: 'ktPbClauseDisputes',
  assignment: 'ktPbClauseAssignment',
  notices: 'ktPbClauseNotices',
  security: 'ktPbClauseSecurity',
  other: 'ktPbClauseOther',
}

/**
 * `sides` must not be empty, and its order counts: `sideAfterSwitch` falls back on the first.
 */
interface ContractType {
  key: ShellKey
  /** Which party of such a contract a playbook can defend. */
  sides: readonly string[]
}

/**
 * The order of the entries is the order in which `contractTypesFor` offers them. `other` must
 * stay, because `sidesFor` takes its sides for a type that is not listed.
 */
const CONTRACT_TYPES: Readonly<Record<string, ContractType>> = {
  supply: { key: 'ktPbTypeSupply', sides: ['buyer', 'supplier'] },
  services: { key: 'ktPbTypeServices', sides: ['customer', 'provider'] },
  construction: { key: 'ktPbTypeConstruction', sides: ['customer', 'contractor'] },
  subcontract: { key: 'ktPbTypeSubcontract', sides: ['general_contractor', 'subcontractor'] },
  lease: { key: 'ktPbTypeLease', sides: ['landlord', 'tenant'] },
  license: { key: 'ktPbTypeLicense', sides: ['licensor', 'licensee'] },
  loan: { key: 'ktPbTypeLoan', sides: ['lender', 'borrower'] },
  agency: { key: 'ktPbTypeAgency', sides: ['principal', 'agent'] },
  nda: { key: 'ktPbTypeNda', sides: ['disclosing', 'receiving'] },
  ddu: { key: 'ktPbTypeDdu', sides: ['participant', 'developer'] },
  dpa: { key: 'ktPbTypeDpa', sides: ['controller', 'processor'] },
  other: { key: 'ktPbTypeOther', sides: ['own'] },
}

/**
 * One table for all contract types, so "customer" serves services and construction alike. The keys
 * are plain strings: a side added above but forgotten here compiles, and is shown as its bare
 * code.
 */
const SIDE_KEYS: Readonly<Record<string, ShellKey>> = {
  buyer: 'ktPbSideBuyer',
  supplier: 'ktPbSideSupplier',
  customer: 'ktPbSideCustomer',
  provider: 'ktPbSideProvider',
  contractor: 'ktPbSideContractor',
  general_contractor: 'ktPbSideGeneralContractor',
  subcontractor: 'ktPbSideSubcontractor',
  landlord: 'ktPbSideLandlord',
  tenant: 'ktPbSideTenant',
  licensor: 'ktPbSideLicensor',
  licensee: 'ktPbSideLicensee',
  lender: 'ktPbSideLender',
  borrower: 'ktPbSideBorrower',
  principal: 'ktPbSidePrincipal',
  agent: 'ktPbSideAgent',
  disclosing: 'ktPbSideDisclosing',
  receiving: 'ktPbSideReceiving',
  participant: 'ktPbSideParticipant',
  developer: 'ktPbSideDeveloper',
  controller: 'ktPbSideController',
  processor: 'ktPbSideProcessor',
  own: 'ktPbSideOwn',
}

/**
 * `service` must stay: `scopeKeys` falls back on it for an unknown scope.
 */
const SCOPE_KEYS: Readonly<Record<string, { long: ShellKey; short: ShellKey }>> = {
  service: { long: 'ktPbScopeService', short: 'ktPbScopeShortService' },
  organization: { long: 'ktPbScopeOrganization', short: 'ktPbScopeShortOrganization' },
  personal: { long: 'ktPbScopePersonal', short: 'ktPbScopeShortPersonal' },
}

const TASK_STATUS_KEYS: Readonly<Record<string, ShellKey>> = {
  queued: 'ktPbTaskQueued',
  running: 'ktPbTaskRunning',
  completed: 'ktPbTaskCompleted',
  failed: 'ktPbTaskFailed',
  cancelled: 'ktPbTaskCancelled',
}

/**
 * Keyed by the union of failure codes, so a code added there without a text here does not compile.
 * The other tables have no such check.
 */
const ERROR_KEYS: Readonly<Record<PlaybookFailureCode, ShellKey>> = {
  'signed-out': 'ktPbErrSignedOut',
  offline: 'ktPbErrOffline',
  'not-found': 'ktPbErrNotFound',
  limit: 'ktPbErrLimit',
  busy: 'ktErrBusy',
  'no-organization': 'ktPbErrNoOrganization',
  reauthorize: 'ktErrReauthorize',
  'read-only': 'ktPbErrReadOnly',
  empty: 'ktPbErrEmpty',
  'too-long': 'ktPbErrTooLong',
  running: 'ktPbErrRunning',
  conflict: 'ktPbErrConflict',
  unavailable: 'ktPbErrUnavailable',
  failed: 'ktPbErrFailed',
}

/**
 * For an unknown code these four give a general word and not the code itself, so a key always
 * comes back.
 */
export const clauseKey = (type: string): ShellKey => found(CLAUSE_KEYS, type) ?? 'ktPbClauseOther'
export const scopeKeys = (scope: string): { long: ShellKey; short: ShellKey } => found(SCOPE_KEYS, scope) ?? SCOPE_KEYS.service!
/**
 * An unknown status reads as still running, not as failed.
 */
export const taskStatusKey = (status: string): ShellKey => found(TASK_STATUS_KEYS, status) ?? 'ktPbTaskRunning'
/**
 * Takes any string, since a code may come that the union does not know.
 */
export const errorKey = (code: string): ShellKey => found(ERROR_KEYS, code) ?? 'ktPbErrFailed'

/**
 * Whatever is neither "high" nor "low" counts as medium, unknown values included.
 */
export function severityKey(severity: string): ShellKey {
  if (severity === 'high') return 'ktPbSeverityHigh'
  return severity === 'low' ? 'ktPbSeverityLow' : 'ktPbSeverityMedium'
}

export function contractTypeLabel(type: string, t: T): string {
  // An unlisted type has no text to translate, so its code is shown as it came; `sideLabel` does
  // the same.
  const known = found(CONTRACT_TYPES, type)
  return known ? t(known.key) : type
}

export function sideLabel(side: string, t: T): string {
  const key = found(SIDE_KEYS, side)
  return key ? t(key) : side
}

/** Those to choose from. What a playbook has already stays among them. */
export function contractTypesFor(current: string): string[] {
  // With "franchise" as the current type, the list ends in "other", "franchise". With a listed
  // type nothing is added.
  return withCurrent(Object.keys(CONTRACT_TYPES), current)
}

export function sidesFor(contractType: string, current: string): string[] {
  // For "other" and a current side "buyer" this gives "own", "buyer"; with an empty current side,
  // "own" alone.
  return withCurrent((found(CONTRACT_TYPES, contractType) ?? CONTRACT_TYPES.other!).sides, current)
}

/** The side that a playbook defends once it is for another type of contract. */
export function sideAfterSwitch(contractType: string, side: string): string {
  // The empty string matters: with `side` in its place, `withCurrent` would add it to the list,
  // and the check below would always find it. From "supplier", a switch to services gives
  // "customer", while "customer" stays when the type becomes construction.
  const sides = sidesFor(contractType, '')
  return sides.includes(side) ? side : sides[0]!
}

function withCurrent(codes: readonly string[], current: string): string[] {
  // Gives a new array in both cases, so a caller who changes it leaves the tables alone. An empty
  // `current` means that nothing is chosen yet and adds no entry.
  return current === '' || codes.includes(current) ? [...codes] : [...codes, current]
}

/** The tables' own entries alone: "constructor" is no code. */
function found<Value>(table: Readonly<Record<string, Value>>, code: string): Value | undefined {
  // A plain lookup of "constructor" would find the function every object inherits, and pass it on
  // as if it were an entry.
  return Object.hasOwn(table, code) ? table[code] : undefined
}
