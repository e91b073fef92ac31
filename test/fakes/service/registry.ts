// The registry of companies and persons that the user has checked. A check moves on each time its subject is read.

import {
  KESTRO_INPUT_MAX as MAX,
  registryCreateInput,
  registryPatchInput,
  type RegistryCreateInput,
  type RegistryPassport,
} from '../../../common/service-input'
import type { RegistryLimits } from '../../../main/service/records/limits'
import type { RegistryCheck, RegistryFlag, RegistrySubject } from '../../../main/service/records/registry'
import { pdfBytes } from '../pdf'
import type { Firm, ServiceUser } from './firm'
import type { KnownCompany, StoredSubject } from './registry-records'
import { Created, FileAnswer, demand, refuse, type Call, type Routes } from './routes'

const PATH = '/api/counterparty'
/**
 * Rows that come along with the list of sections; further ones are fetched section by section.
 */
const FIRST_ROWS = 20
/**
 * Fifteen minutes, after which a check whose source was silent may be tried again.
 */
const NEXT_ATTEMPT_MS = 15 * 60_000

/** Of each kind of subject; those with data behind them wait until it is known, and run only when they are asked for. */
const CHECKS: Record<string, readonly [code: string, ...needs: (keyof RegistrySubject | 'certidao')[]][]> = {
  'pt organization': [['pt_company'], ['pt_vies'], ['pt_insolvency'], ['pt_certidao', 'certidao']],
  'ru organization': [['org_registry'], ['account_blocks'], ['fssp_legal'], ['bankruptcy'], ['arbitration'], ['company_report']],
  'ru entrepreneur': [['ip_registry'], ['fssp_person'], ['bankruptcy_person'], ['company_report']],
  person: [['bankruptcy_person'], ['fssp_person', 'birthDate'], ['wanted', 'birthDate'], ['person_inn', 'passportMasked']],
}

export const REGISTRY_ROUTES: Routes = {
  [`GET ${PATH}/capabilities`]: (_, firm) => ({
    success: true,
    subjectKinds: ['organization', 'entrepreneur', 'person'],
    searchByName: true,
    limits: limitsOf(firm),
  }),
  [`POST ${PATH}/lookup`]: ({ user, body }, firm) => {
    const { query } = body as { query: string }
    // Spaces around the query are refused, not trimmed, so the caller has to send it clean.
    demand(typeof query === 'string' && query.trim() === query && query.length >= MAX.registryQueryMin, 'a query')
    const isNumber = /^\d+$/.test(query)
    // Digits alone must equal a whole tax number, while anything else may be part of a name in
    // either case.
    const found = firm.companies.filter(({ profile: { taxId, name } }) =>
      isNumber ? taxId === query : name.toLowerCase().includes(query.toLowerCase()),
    )
    // Tells a mistyped number from an unknown one: eight digits without a match are invalid, nine
    // are merely not found. A name is never called invalid.
    const reason = found.length > 0 ? null : isNumber && ![9, 10, 12].includes(query.length) ? 'invalid' : 'not-found'
    return { success: true, items: found.map(company => cardOf(company, firm, user)), reason }
  },
  [`GET ${PATH}/subjects`]: ({ user, query }, firm) => {
    const [limit, offset] = [Number(query.get('limit')), Number(query.get('offset'))]
    demand(limit > 0 && limit <= MAX.registryPageLimit && offset >= 0, 'a page')
    const [search, kind] = [query.get('search')?.toLowerCase() ?? '', query.get('kind')]
    // An empty search is part of every text, so it filters nothing. The newest subjects come
    // first, and total is counted before the page is cut out.
    const found = subjectsOf(firm, user)
      .map(({ record }) => record)
      .filter(record => (!kind || record.kind === kind) && `${record.name} ${record.taxId}`.toLowerCase().includes(search))
      .toReversed()
    return { success: true, items: found.slice(offset, offset + limit), total: found.length }
  },
  [`POST ${PATH}/subjects`]: ({ user, body }, firm) => {
    const input = registryCreateInput(body)
    // The body must already be exactly what the shared input function makes of it. A surplus
    // field, an untidied value or another order of fields makes the two texts differ.
    demand(input && JSON.stringify(input) === JSON.stringify(body), 'a shaped subject')
    const company = firm.companies.find(({ profile, kind }) => profile.taxId === input.taxId && kind === input.kind)
    // The same company object marks a subject that the user already has. It is returned as it
    // stands, without a new check and without using up the quota.
    const known = company && subjectsOf(firm, user).find(subject => subject.company === company)
    if (known) return { success: true, subject: known.record, limits: limitsOf(firm) }
    const isPerson = input.kind === 'person'
    // No register confirms a person, so both names are enough; a company has to be known to the
    // fake.
    if (isPerson ? !input.lastName || !input.firstName : !company)
      refuse(400, 'unknown_subject', { error: 'No register knows this subject.' })
    // Comes before the subject is added, so an exhausted quota refuses the request and leaves
    // nothing stored.
    spend(firm)
    const { record } = addSubject(firm, user, input, company)
    return new Created({ success: true, subject: record, limits: limitsOf(firm) })
  },
  [`GET ${PATH}/subjects/:uuid`]: (call, firm) => {
    const subject = findSubject(call, firm)
    // The copy is taken before the check moves on, so the caller sees the state as it was and the
    // next read shows the step. Without the copy, advance would change the answer itself.
    const answer = structuredClone(subject.record)
    if (subject.record.checking) advance(subject, firm)
    return { success: true, subject: answer }
  },
  [`PATCH ${PATH}/subjects/:uuid`]: (call, firm) => {
    const { record } = findSubject(call, firm)
    if (record.kind !== 'person') refuse(409, 'from_registry', { error: 'The details of companies come from the register.' })
    // As on creation, the changes must arrive in the very form that the shared input function
    // gives them.
    const changes = registryPatchInput(call.body)
    demand(changes && JSON.stringify(changes) === JSON.stringify(call.body), 'shaped changes')
    const { passport, ...fields } = changes
    Object.assign(record, fields)
    // Undefined leaves the passport alone, null removes it, and a new one is stored only in masked
    // form.
    if (passport !== undefined) record.passportMasked = passport && masked(passport)
    // The display name is derived from its parts, so it has to be built after the changes are in.
    record.name = nameOf(record)
    // A birth date lifts the need for it, but the check stays outside the batch: it begins only
    // when a run names its code.
    for (const check of record.checks) check.missing = check.missing.filter(need => !record[need as 'birthDate'])
    return { success: true, subject: record }
  },
  [`DELETE ${PATH}/subjects/:uuid`]: (call, firm) => {
    firm.subjects.splice(firm.subjects.indexOf(findSubject(call, firm)), 1)
    return { success: true }
  },
  [`POST ${PATH}/subjects/:uuid/run`]: (call, firm) => {
    const subject = findSubject(call, firm)
    const { codes } = call.body as { codes?: string[] }
    // With codes only those checks are wanted; without them it is the batch, that is, the checks
    // that lacked nothing when the subject was added.
    const isWanted = ({ code, inBatch }: RegistryCheck): boolean => (codes ? codes.includes(code) : inBatch)
    demand(subject.record.checks.some(isWanted), 'checks of the subject')
    // A run costs one of the quota however many checks it begins, and is paid for only after the
    // request has proved valid.
    spend(firm)
    begin(subject, isWanted)
    return { success: true, subject: subject.record, limits: limitsOf(firm) }
  },
  [`POST ${PATH}/subjects/:uuid/flags/:flag/decision`]: (call, firm) => {
    const { record } = findSubject(call, firm)
    const flag = record.flags.find(({ uuid }) => uuid === call.params.flag) ?? refuse(404, 'not_found')
    const { decision, comment = null } = call.body as { decision: RegistryFlag['decision']; comment?: string }
    demand(decision !== 'false-positive' || comment, 'a comment')
    // A null decision takes an earlier one back and clears its time along with it.
    Object.assign(flag, { decision, decisionComment: comment, decidedAt: decision && firm.now() })
    // A false positive no longer counts as open, so the counts have to be made anew, and the
    // status may fall, say from stop to info.
    conclude(record)
    return { success: true, subject: record }
  },
  [`POST ${PATH}/subjects/:uuid/certidao`]: (call, firm) => {
    const subject = findSubject(call, firm)
    const file = call.body instanceof FormData && call.body.get('file')
    demand(file instanceof File && file.name.includes('.') && file.type && file.size > 0, 'a file with its type')
    // The file itself is not kept. Its arrival lifts the need, which has to happen first because
    // begin passes over checks that still miss something. No quota is spent.
    for (const check of subject.record.checks) check.missing = check.missing.filter(need => need !== 'certidao')
    begin(subject, ({ code }) => code === 'pt_certidao')
    return { success: true, subject: subject.record }
  },
  [`GET ${PATH}/subjects/:uuid/pdf`]: (call, firm) => {
    const { name, taxId } = findSubject(call, firm).record
    // The second move is relative to the start of the first line, so the date stands at 60, 690.
    const page = `BT /F2 18 Tf 60 720 Td (Dossier ${taxId ?? ''}) Tj /F1 11 Tf 0 -30 Td (As of ${firm.now()}) Tj ET`
    return new FileAnswer(pdfBytes([page]), 'application/pdf', `Dossier: ${name}.pdf`)
  },
  [`GET ${PATH}/subjects/:uuid/sections`]: (call, firm) => {
    const sections = findSubject(call, firm).company?.sections ?? []
    // A section of 45 rows comes with its first 20 and a rowCount of 45, from which the caller can
    // tell that more are to be fetched.
    return {
      success: true,
      sections: sections.map(({ rows, ...rest }) => ({ ...rest, rows: rows.slice(0, FIRST_ROWS), rowCount: rows.length })),
    }
  },
  [`GET ${PATH}/subjects/:uuid/sections/:section`]: (call, firm) => {
    const section = findSubject(call, firm).company?.sections.find(({ id }) => id === call.params.section) ?? refuse(404, 'not_found')
    // A missing limit reads as 0 and gives no rows.
    const [limit, offset] = [Number(call.query.get('limit')), Number(call.query.get('offset'))]
    return { success: true, rows: section.rows.slice(offset, offset + limit) }
  },
}

/**
 * Stores a subject and queues its first checks without touching the quota; the route spends that
 * itself. The later spreads win: the register's name over the blank one, and for a person the name
 * made of its parts.
 */
export function addSubject(firm: Firm, owner: ServiceUser, input: RegistryCreateInput, company?: KnownCompany): StoredSubject {
  const { passport, ...fields } = input
  const record: RegistrySubject = {
    ...blankSubject(firm.newUuid()),
    ...fields,
    ...(company && { name: company.profile.name, regNumber: company.profile.regNumber }),
    ...(input.kind === 'person' && { name: nameOf(input) }),
    ...(passport && { passportMasked: masked(passport) }),
  }
  const subject = { ownerId: owner.id, record, company }
  // Which data are missing is read from the record, so the record must be filled before the checks
  // are made, and the checks must exist before begin can queue them.
  record.checks = checksOf(subject)
  begin(subject, ({ inBatch }) => inBatch)
  firm.subjects.push(subject)
  return subject
}

/**
 * A limit of null means no limit. With a limit of 30 the thirtieth check still passes, since 29 is
 * less than 30, and the next one does not.
 */
export function limitsOf({ quota: { limit, used } }: Firm): RegistryLimits {
  return { limit, used, available: limit === null || used < limit }
}

/** A check of the period. */
export function spend(firm: Firm): void {
  const limits = limitsOf(firm)
  if (!limits.available) refuse(429, 'quota_exceeded', { error: 'The checks of this month are used up.', limits })
  firm.quota.used++
}

/**
 * Missing or empty parts are dropped, so no double spaces arise.
 */
function nameOf({ lastName, firstName, middleName }: { [Part in 'lastName' | 'firstName' | 'middleName']?: string | null }): string {
  return [lastName, firstName, middleName].filter(Boolean).join(' ')
}

function masked({ number }: RegistryPassport): string {
  return `•••• ••••${number.slice(-2)}`
}

function cardOf({ kind, profile }: KnownCompany, firm: Firm, user: ServiceUser) {
  const { taxId, regNumber, name, address, status } = profile
  // Compares the profile objects themselves, not their contents, so a subject must hold the very
  // company that the firm lists.
  const existing = subjectsOf(firm, user).find(({ company }) => company?.profile === profile)
  return { kind, taxId, regNumber, name, address, status, existingSubjectUuid: existing?.record.uuid ?? null }
}

/**
 * The state before any check has run. Each call makes new arrays and counters, so subjects do not
 * share them.
 */
function blankSubject(uuid: string): RegistrySubject {
  return {
    uuid,
    kind: 'organization',
    name: '',
    taxId: null,
    regNumber: null,
    lastName: null,
    firstName: null,
    middleName: null,
    birthDate: null,
    passportMasked: null,
    status: 'pending',
    checking: true,
    checkedAt: null,
    openFlags: { stop: 0, high: 0, info: 0 },
    hiddenFlags: 0,
    checks: [],
    flags: [],
    profile: null,
    report: null,
  }
}

/**
 * Builds the checks for the subject's kind; a company's country and kind need an entry in CHECKS.
 * For a person without birth date or passport only the first check is in the batch; with a birth
 * date the first three are.
 */
function checksOf({ record, company }: StoredSubject): RegistryCheck[] {
  return CHECKS[company ? `${company.country} ${company.kind}` : 'person']!.map(([code, ...needs]) => {
    // The certidao is a file and no field of the record, so it is missing from every new subject
    // that needs it.
    const missing = needs.filter(need => need === 'certidao' || !record[need])
    return {
      code,
      status: null,
      result: null,
      missing: missing.map(need => (need === 'passportMasked' ? 'passport' : need)),
      inBatch: missing.length === 0,
      checkedAt: null,
      nextAttemptAt: null,
    }
  })
}

/**
 * Queues the wanted checks that have all their data and clears their last result. If none
 * qualifies, the subject keeps its status and does not start checking.
 */
function begin({ record }: StoredSubject, isWanted: (check: RegistryCheck) => boolean): void {
  const begun = record.checks.filter(check => isWanted(check) && check.missing.length === 0)
  for (const check of begun) Object.assign(check, { status: 'queued', result: null, nextAttemptAt: null })
  if (begun.length > 0) Object.assign(record, { checking: true, status: 'pending' })
}

/** The running check ends and the next one begins. */
export function advance(subject: StoredSubject, firm: Firm): void {
  // One check runs at a time. Three queued checks take four calls: the first starts one, the next
  // two each end one and start another, and the fourth ends the last and concludes.
  const { record } = subject
  const running = record.checks.find(({ status }) => status === 'running')
  if (running) finish(running, subject, firm)
  const next = record.checks.find(({ status }) => status === 'queued')
  if (next) return void (next.status = 'running')
  // checking has to be false before conclude, which otherwise leaves the status as it is.
  Object.assign(record, { checking: false, checkedAt: firm.now() })
  conclude(record)
}

function finish(check: RegistryCheck, { record, company }: StoredSubject, firm: Firm): void {
  check.checkedAt = firm.now()
  if (company?.silentChecks.includes(check.code)) {
    // A silent source leaves no result and no flags, and the queue goes on with the next check.
    return void Object.assign(check, { status: 'unavailable', nextAttemptAt: new Date(Date.now() + NEXT_ATTEMPT_MS).toISOString() })
  }
  const findings = (company?.findings ?? []).filter(({ checkCode }) => checkCode === check.code)
  Object.assign(check, { status: 'done', result: findings.length > 0 ? 'found' : 'not-found' })
  for (const finding of findings) {
    // The same check and title mean the same flag. A repeated run only renews its lastSeenAt, so
    // the user's decision and comment survive.
    const known = record.flags.find(({ checkCode, title }) => checkCode === finding.checkCode && title === finding.title)
    if (known) known.lastSeenAt = firm.now()
    else {
      const undecided = { open: true, decision: null, decisionComment: null, decidedAt: null }
      record.flags.push({ uuid: firm.newUuid(), ...finding, ...undecided, lastSeenAt: firm.now() })
    }
  }
  // The profile stays null until the check of the register itself is done, though the name is
  // known from the start.
  if (['pt_company', 'org_registry', 'ip_registry'].includes(check.code)) record.profile = company?.profile ?? null
  if (check.code === 'company_report') record.report = company?.report ?? null
}

/**
 * Recounts the open flags and, once no check is under way, derives the status from them. Only a
 * false positive stops counting; a flag with another decision still does.
 */
function conclude(record: RegistrySubject): void {
  const open = record.flags.filter(flag => flag.open && flag.decision !== 'false-positive')
  for (const severity of ['stop', 'high', 'info'] as const) {
    record.openFlags[severity] = open.filter(flag => flag.severity === severity).length
  }
  // The order of the list is the ranking: one high and two info flags give high.
  const worst = (['stop', 'high', 'info'] as const).find(severity => record.openFlags[severity] > 0)
  // An open flag outweighs a silent source. Without open flags a single unavailable check keeps
  // the subject from being clean.
  if (!record.checking) record.status = worst ?? (record.checks.some(({ status }) => status === 'unavailable') ? 'unavailable' : 'clean')
}

function subjectsOf(firm: Firm, { id }: ServiceUser): StoredSubject[] {
  return firm.subjects.filter(({ ownerId }) => ownerId === id)
}

/**
 * Looks only among the user's own subjects, so one that belongs to a colleague gets the same 404
 * as an unknown one.
 */
function findSubject({ user, params }: Call, firm: Firm): StoredSubject {
  return subjectsOf(firm, user).find(({ record }) => record.uuid === params.uuid) ?? refuse(404, 'not_found', { error: 'No such subject.' })
}
