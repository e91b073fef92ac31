// The registry's requests to the service: subjects, their checks and flags, and the sections of their dossiers. What pages give is
// shaped by `common/service-input` first.

import { BUILD_BRAND, list, listOf, number, record, recordOf, text, textOf, textsOf } from '../../../common'
import type {
  RegistryCreateInput,
  RegistryPatchInput,
  registryDecisionInput,
  registryListQuery,
  registryRunInput,
  registrySectionQuery,
} from '../../../common/service-input'
import { jsonRequest, type KestroClient } from '../client'
import type {
  RegistryCapabilities,
  RegistryCreation,
  RegistryList,
  RegistryLookup,
  RegistryLookupItem,
  RegistryProfile,
  RegistryResult,
  RegistryRow,
  RegistryRun,
  RegistrySection,
  RegistrySubject,
} from '../records/registry'
import { limitsOf, optionalText, orNothing, soundItem, soundItems, type Shape } from '../sound-records'
import { answering } from './failures'

type Shaped<Shape extends (value: unknown) => unknown> = NonNullable<ReturnType<Shape>>

const BASE = '/api/counterparty'

/** This brand's registers know companies alone. */
const COMPANIES_ONLY = BUILD_BRAND.id === 'tarvon'

const SUBJECT: Shape<RegistrySubject> = {
  uuid: text,
  kind: text,
  name: text,
  taxId: optionalText,
  regNumber: optionalText,
  status: text,
  checkedAt: optionalText,
  openFlags: record({ stop: number, high: number, info: number }),
  checks: list(record({ code: text, status: optionalText })),
  profile: orNothing(record({ taxId: optionalText, regNumber: optionalText, kpp: optionalText })),
}

/** Where the findings are told. */
const DOSSIER: Shape<RegistrySubject> = {
  ...SUBJECT,
  checks: list(record({ code: text, status: optionalText, missing: list(text) })),
  flags: list(record({ uuid: text, checkCode: text, severity: text, title: text, evidence: record({}) })),
}

const SECTION: Shape<RegistrySection> = {
  id: text,
  title: text,
  columns: list(record({ key: text })),
  rows: list(record({ key: text, cells: record({}) })),
  rowCount: number,
}

export function registryCapabilities(client: KestroClient): Promise<RegistryResult<RegistryCapabilities>> {
  return answering(
    async () => {
      const told = await ask<RegistryCapabilities>(client, '/capabilities')
      const capabilities = { ...told, limits: limitsOf(told.limits) }
      return COMPANIES_ONLY ? { ...capabilities, subjectKinds: ['organization'], searchByName: false } : capabilities
    },
    // This server has no registry at all.
    { 404: 'unavailable' },
  )
}

export function registryLookup(client: KestroClient, query: string): Promise<RegistryResult<RegistryLookup>> {
  return answering(async () => {
    const { items, reason } = await ask(client, '/lookup', jsonRequest('POST', { query }))
    const found = listOf(items) as unknown as RegistryLookupItem[]
    return {
      items: COMPANIES_ONLY ? found.filter(({ kind }) => kind === 'organization') : found,
      reason: textOf(reason) || null,
    }
  })
}

export async function createRegistrySubject(client: KestroClient, input: RegistryCreateInput): Promise<RegistryResult<RegistryCreation>> {
  if (COMPANIES_ONLY && input.kind !== 'organization') return { ok: false, code: 'unavailable', message: null }
  return answering(async () => {
    const { status, value } = await client.kestroAnswer(`${BASE}/subjects`, jsonRequest('POST', input))
    return { ...runOf(value), created: status === 201 }
  })
}

export function listRegistrySubjects(
  client: KestroClient,
  query: ReturnType<typeof registryListQuery>,
): Promise<RegistryResult<RegistryList>> {
  return answering(async () => {
    const { items, total } = await ask(client, `/subjects?${queryText(query)}`)
    return { items: soundItems(items, SUBJECT, query.limit), total: Number(total) || 0 }
  })
}

export function getRegistrySubject(client: KestroClient, uuid: string): Promise<RegistryResult<RegistrySubject>> {
  return answering(() => subjectAt(client, at(uuid)))
}

export function getRegistrySections(client: KestroClient, uuid: string): Promise<RegistryResult<RegistrySection[]>> {
  return answering(async () => {
    const { sections } = await ask(client, `${at(uuid)}/sections`)
    return soundItems(sections, SECTION)
  })
}

export function getRegistrySectionPage(
  client: KestroClient,
  uuid: string,
  sectionId: string,
  query: ReturnType<typeof registrySectionQuery>,
): Promise<RegistryResult<{ rows: RegistryRow[] }>> {
  return answering(() => ask(client, `${at(uuid)}/sections/${encodeURIComponent(sectionId)}?${queryText(query)}`))
}

/** Without codes the subject is checked as a whole. */
export function runRegistrySubject(
  client: KestroClient,
  uuid: string,
  input: Shaped<typeof registryRunInput>,
): Promise<RegistryResult<RegistryRun>> {
  return answering(async () => runOf(await ask(client, `${at(uuid)}/run`, jsonRequest('POST', input))))
}

export function patchRegistrySubject(
  client: KestroClient,
  uuid: string,
  changes: RegistryPatchInput,
): Promise<RegistryResult<RegistrySubject>> {
  return answering(() => subjectAt(client, at(uuid), jsonRequest('PATCH', changes)))
}

export function decideRegistryFlag(
  client: KestroClient,
  uuid: string,
  flagUuid: string,
  input: Shaped<typeof registryDecisionInput>,
): Promise<RegistryResult<RegistrySubject>> {
  return answering(() => subjectAt(client, `${at(uuid)}/flags/${encodeURIComponent(flagUuid)}/decision`, jsonRequest('POST', input)))
}

export function removeRegistrySubject(client: KestroClient, uuid: string): Promise<RegistryResult<true>> {
  return answering(() => client.kestroDelete(BASE + at(uuid)))
}

export async function uploadCertidaoFile(client: KestroClient, uuid: string, file: File, timeoutMs: number): Promise<RegistrySubject> {
  const body = new FormData()
  body.set('file', file)
  return subjectAt(client, `${at(uuid)}/certidao`, { method: 'POST', body }, timeoutMs)
}

/** The answer has yet to be read. */
export function requestRegistryPdf(client: KestroClient, uuid: string, signal: AbortSignal, timeoutMs: number): Promise<Response> {
  return client.kestroSuccess(`${BASE}${at(uuid)}/pdf`, { signal }, { timeoutMs })
}

function at(uuid: string): string {
  return `/subjects/${encodeURIComponent(uuid)}`
}

async function subjectAt(client: KestroClient, path: string, options?: RequestInit, timeoutMs?: number): Promise<RegistrySubject> {
  const { subject } = bodyOf<RegistryRun>(await client.kestroJson(BASE + path, options, { timeoutMs }))
  return soundSubject(subject)
}

function soundSubject(subject: unknown): RegistrySubject {
  const { profile, ...sound } = soundItem(subject, DOSSIER)
  return { ...sound, profile: profile && withLists(profile) }
}

/** One that is missing, or something else, is empty. */
function withLists(profile: RegistryProfile): RegistryProfile {
  const recordsOf = <Item>(items: Item[]): Item[] => listOf(items) as unknown as Item[]
  return {
    ...profile,
    secondaryActivities: textsOf(profile.secondaryActivities),
    taxRegimes: textsOf(profile.taxRegimes),
    phones: textsOf(profile.phones),
    emails: textsOf(profile.emails),
    identifiers: recordsOf(profile.identifiers),
    heads: recordsOf(profile.heads),
    founders: recordsOf(profile.founders),
    finances: recordsOf(profile.finances),
  }
}

async function ask<Value = Record<string, unknown>>(client: KestroClient, path: string, options?: RequestInit): Promise<Value> {
  return bodyOf<Value>(await client.kestroJson(BASE + path, options))
}

/** Every answer says "success" once more, which its status has told. */
function bodyOf<Value>(answer: unknown): Value {
  const { success: _, ...body } = recordOf(answer)
  return body as Value
}

function runOf(answer: unknown): RegistryRun {
  const run = bodyOf<RegistryRun>(answer)
  return { ...run, subject: soundSubject(run.subject), limits: limitsOf(run.limits) }
}

function queryText(query: object): string {
  return new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)])).toString()
}
