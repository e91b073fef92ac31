// Requests about the companies and persons that the user follows. A wrong field refuses the whole request: a check of somebody else
// would be worse than none.

import { recordOf, type JsonRecord } from '../json-fields'
import { label, oneOf, positive, present } from './fields'
import { KESTRO_INPUT_MAX as MAX } from './limits'

const COUNTERPARTY_SUBJECT_KINDS = ['organization', 'entrepreneur', 'person'] as const
export type CounterpartySubjectKind = (typeof COUNTERPARTY_SUBJECT_KINDS)[number]

const COUNTERPARTY_FLAG_DECISIONS = ['confirmed', 'false-positive'] as const
export type CounterpartyFlagDecision = (typeof COUNTERPARTY_FLAG_DECISIONS)[number]

/** The data of a Russian internal passport. */
export interface RegistryPassport {
  /**
   * Four digits after `registryPassport` has dropped the separators: `45 10` is kept as `4510`.
   */
  series: string
  number: string
}

/**
 * Only the kind is required. Which other fields a kind ought to have is not checked, so `{ kind:
 * 'organization' }` alone passes.
 */
export interface RegistryCreateInput {
  kind: CounterpartySubjectKind
  taxId?: string
  regNumber?: string
  name?: string
  lastName?: string
  firstName?: string
  middleName?: string
  birthDate?: string
  passport?: RegistryPassport
}

/** `null` clears a field. */
export interface RegistryPatchInput {
  taxId?: string | null
  /**
   * The last and first name can be changed but not cleared: a `null` here refuses the whole patch.
   */
  lastName?: string
  firstName?: string
  middleName?: string | null
  birthDate?: string | null
  passport?: RegistryPassport | null
}

/**
 * Compared as text, which orders dates rightly because both sides are written YYYY-MM-DD. The day
 * itself is still accepted.
 */
export const REGISTRY_MIN_BIRTH_DATE = '1900-01-01'
/**
 * Starts with a letter of any script; blanks, both apostrophes and hyphens may follow.
 * `Анна-Мария` passes, `Ivanov 2` does not.
 */
const PERSON_NAME = /^\p{L}[\p{L}\s'’-]*$/u
const SEPARATORS = /[.\s-]/g

/**
 * Rows of a page when the query names no usable limit.
 */
const LIST_ROWS = 50
const SECTION_ROWS = 20

function registryKind(value: unknown): CounterpartySubjectKind | null {
  return oneOf(COUNTERPARTY_SUBJECT_KINDS, value) ?? null
}

/**
 * The length is counted after trimming: ` a ` leaves one letter, which is below the minimum of
 * two, and gives null.
 */
export function registryQuery(value: unknown): string | null {
  const query = searchText(value, MAX.registryQuery)
  return query.length < MAX.registryQueryMin ? null : query
}

export function registrySectionId(value: unknown): string | null {
  return typeof value === 'string' && value.length <= MAX.registrySectionId && /^[a-z_]+$/.test(value) ? value : null
}

/**
 * A path that is too long gives an empty string instead of a shortened path, which would name
 * another file. Callers have to test for `''`, not for null as with the functions around it.
 */
export function registryLocalPath(value: unknown): string {
  return typeof value === 'string' && value.length <= MAX.localPath ? value : ''
}

export function registryCreateInput(input: unknown): RegistryCreateInput | null {
  const given = recordOf(input)
  const kind = registryKind(given.kind)
  // The name is the one field here that is cut at its limit. The others come back as null when
  // they are wrong, and `accepted` then refuses the request.
  const fields = accepted({
    taxId: numberField(given.taxId),
    regNumber: numberField(given.regNumber),
    name: label(given.name, MAX.registryName).trim(),
    lastName: personName(given.lastName),
    firstName: personName(given.firstName),
    middleName: personName(given.middleName),
    birthDate: registryBirthDate(given.birthDate),
    passport: registryPassport(given.passport),
  })
  // An empty `fields` object still counts as true, so a kind without further fields is returned;
  // null on either side makes the result null.
  return kind && fields && { kind, ...fields }
}

export function registryPatchInput(input: unknown): RegistryPatchInput | null {
  const given = recordOf(input)
  // `?? undefined` hides a `null` from the checks that would refuse it, since there it means
  // clearing. The last and first name go without it on purpose of the type above: they cannot be
  // cleared.
  const fields = accepted({
    taxId: numberField(given.taxId ?? undefined),
    lastName: personName(given.lastName),
    firstName: personName(given.firstName),
    middleName: personName(given.middleName ?? undefined),
    birthDate: registryBirthDate(given.birthDate ?? undefined),
    passport: registryPassport(given.passport),
  })
  // Puts back the nulls that were hidden above. `{ birthDate: null, lastName: 'Silva' }` gives
  // `lastName` from `fields` and `birthDate: null` from here.
  const cleared = Object.fromEntries(
    ['taxId', 'middleName', 'birthDate', 'passport'].filter(name => given[name] === null).map(name => [name, null]),
  )
  const patch = fields && { ...fields, ...cleared }
  // A patch that changes nothing is not sent. Fields that are not read above, such as `name` and
  // `kind`, do not count as a change.
  return patch && Object.keys(patch).length > 0 ? patch : null
}

/** All checks when no codes are given. */
export function registryRunInput(input: unknown): { codes?: string[]; force?: true } | null {
  const { codes, force } = recordOf(input)
  // Only a literal `true` forces; any other value is ignored and does not refuse the request.
  const options: { force?: true } = force === true ? { force } : {}
  if (codes === undefined) return options
  if (!Array.isArray(codes)) return null
  // Codes are trimmed before the set is built, so ` a ` and `a` count once, and what is no string
  // becomes empty and drops out: `[' a ', 'b', 'a', '', 7]` gives `['a', 'b']`.
  const wanted = [...new Set(codes.map(code => (typeof code === 'string' ? code.trim() : '')))].filter(code => code !== '')
  // A list that ends up empty is refused, because leaving the codes out would ask for all checks.
  // Too many codes are refused as well, not cut.
  const isRight = wanted.length > 0 && wanted.length <= MAX.registryCodes && wanted.every(code => code.length <= MAX.registryCode)
  return isRight ? { codes: wanted, ...options } : null
}

/** Whoever calls a flag wrong has to say why. */
export function registryDecisionInput(input: unknown): { decision: CounterpartyFlagDecision | null; comment?: string } | null {
  const given = recordOf(input)
  // An explicit `null` is a valid answer and is passed on; a missing or unknown decision becomes
  // undefined and is refused below.
  const decision = given.decision === null ? null : oneOf(COUNTERPARTY_FLAG_DECISIONS, given.decision)
  const comment = typeof given.comment === 'string' ? given.comment.trim() : ''
  if (decision === undefined || comment.length > MAX.registryComment || (decision === 'false-positive' && !comment)) return null
  return { decision, ...(comment && { comment }) }
}

export function registryListQuery(query: unknown) {
  const { search, kind, ...page } = recordOf(query)
  const text = searchText(search, MAX.registrySearch)
  const wantedKind = registryKind(kind)
  // Nothing is refused here: an unknown kind or an empty search is left out, and the list is then
  // not narrowed by it.
  return { ...(text && { search: text }), ...(wantedKind && { kind: wantedKind }), ...pageOf(page, LIST_ROWS) }
}

export function registrySectionQuery(query: unknown) {
  return pageOf(recordOf(query), SECTION_ROWS)
}

/** The assistant's own check. */
export function registryCheckInput(input: unknown): { kind: 'entrepreneur' | 'organization'; taxId: string; name?: string } | null {
  const { kind, taxId, name } = recordOf(input)
  const number = numberField(taxId)
  const text = label(name, MAX.registryName).trim()
  // The tax number is required. Every kind but `entrepreneur` is checked as an organization,
  // `person` included.
  return number ? { kind: kind === 'entrepreneur' ? kind : 'organization', taxId: number, ...(text && { name: text }) } : null
}

/**
 * A value is accepted, null is refused, undefined was not given. `accepted` depends on this
 * difference.
 */
type Field<Value> = Value | null | undefined

/** The fields that were given; nothing when one of them is refused. */
function accepted<Fields extends object>(fields: Fields): { [Name in keyof Fields]?: NonNullable<Fields[Name]> } | null {
  // Empty strings count as not given, so a blank input of a form does not refuse the request.
  const given = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '')
  return given.some(([, value]) => value === null) ? null : (Object.fromEntries(given) as never)
}

function numberField(value: unknown): Field<string> {
  if (!present(value)) return undefined
  return typeof value === 'string' && value.trim().length <= MAX.registryTaxId ? value.trim() : null
}

function personName(value: unknown): Field<string> {
  if (!present(value)) return undefined
  // What is no string becomes empty, which the pattern refuses because it needs a first letter.
  const name = typeof value === 'string' ? value.trim() : ''
  return name.length <= MAX.registryPersonName && PERSON_NAME.test(name) ? name : null
}

function registryBirthDate(value: unknown): Field<string> {
  if (!present(value)) return undefined
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(value)) return null
  // Read as midnight UTC, so that `toISOString` gives the same day in every time zone. It throws
  // on an invalid date, such as one in month 13, hence the test for NaN comes first.
  const day = new Date(`${value}T00:00:00Z`)
  // 31 April is read as the first of May.
  const isDay = !Number.isNaN(day.getTime()) && day.toISOString().startsWith(value)
  return isDay && value >= REGISTRY_MIN_BIRTH_DATE && day.getTime() <= Date.now() ? value : null
}

function registryPassport(value: unknown): Field<RegistryPassport> {
  const given = recordOf(value)
  // Anything but a string becomes empty. Both parts empty mean that no passport was given; one
  // empty part fails its pattern and refuses the request.
  const [series, number] = [given.series, given.number].map(text => (typeof text === 'string' ? text.replace(SEPARATORS, '') : ''))
  if (!series && !number) return undefined
  return /^\d{4}$/.test(series!) && /^\d{6}$/.test(number!) ? { series: series!, number: number! } : null
}

function searchText(value: unknown, maxLength: number): string {
  // Cut twice, so that leading blanks do not use up the limit. With a limit of 200, a blank and
  // 250 letters pass the first cut at 400, are trimmed to 250 and end as 200 letters.
  return label(value, maxLength * 2)
    .trim()
    .slice(0, maxLength)
}

function pageOf({ limit, offset }: JsonRecord, rows: number): { limit: number; offset: number } {
  return {
    limit: Math.min(wholeOf(limit) ?? rows, MAX.registryPageLimit),
    offset: Math.min(wholeOf(offset) ?? 0, MAX.registryOffset),
  }
}

function wholeOf(value: unknown): number | undefined {
  const number = positive(value)
  // Fractions are dropped, not rounded, so the caller's default applies.
  return Number.isInteger(number) ? number : undefined
}
