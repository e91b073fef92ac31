import { existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { FakePage } from '../../../test/fakes/runtime'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { EXAMPLE_COMPANIES } from '../../../test/fakes/service/example-companies'
import type {
  RegistryCapabilities,
  RegistryCheckOutcome,
  RegistryCreation,
  RegistryList,
  RegistryLookup,
  RegistryResult,
  RegistryRun,
  RegistrySubject,
} from '../records/registry'
import { KESTRO_REGISTRY } from './channels'
import { Registry, answerRegistryRequests } from '.'

const INSOLVENT = '509123473'
const SOUND = '513881026'
const PROJECT = '0f8fad5b-d9cb-469f-a165-70867728950e'
const STRANGER = '11111111-d9cb-469f-a165-70867728950e'
const CHANNELS = { ...KESTRO_REGISTRY.requests, ...KESTRO_REGISTRY.leading, ...KESTRO_REGISTRY.asking }

let desk: ServiceDesk
let registry: Registry
let page: FakePage
let granted: string[]
let shown: string[]

beforeEach(async () => {
  desk = await openServiceDesk()
  const { runtime, service, client } = desk
  service.firm.companies.push(...EXAMPLE_COMPANIES)
  granted = []
  shown = []
  registry = new Registry({
    client,
    dialogs: runtime.dialogs,
    downloadsFolder: runtime.program.folders.downloads,
    accountFolder: () => join(runtime.program.folders.userData, 'account'),
    stateInTab: async () => 'closed',
  })
  answerRegistryRequests(runtime.channels, registry, {
    projectOfSender: (_, claimed) => claimed ?? null,
    projectName: () => 'Lease',
    grantPaths: (_, paths) => void granted.push(...paths),
    authorizedPath: (_, path) => granted.find(known => known === path) ?? null,
    openReport: async path => shown.push(path) > 0,
    uploadToProject: async () => ({ status: 'uploaded' }),
    openUrl: url => void runtime.opened.push(url),
  })
  page = await runtime.openPage('shell')
})
afterEach(() => desk.close())

const ask = <Answer = unknown>(channel: string, ...args: unknown[]) => desk.runtime.ask(page, channel, ...args) as Promise<Answer>

async function valueOf<Value>(channel: string, ...args: unknown[]): Promise<Value> {
  const result = await ask<RegistryResult<Value>>(channel, ...args)
  if (!result.ok) throw new Error(`${result.code}: ${result.message}`)
  return result.value
}

/** Reads until the service has checked it. */
async function checkedSubject(taxId: string): Promise<RegistrySubject> {
  const { subject } = await valueOf<RegistryCreation>(CHANNELS.create, { kind: 'organization', taxId })
  for (;;) {
    const now = await valueOf<RegistrySubject>(CHANNELS.get, subject.uuid)
    if (!now.checking) return now
  }
}

test('a company is looked up, added once, checked and judged', async () => {
  const capabilities = await valueOf<RegistryCapabilities>(CHANNELS.capabilities)
  expect(capabilities).toEqual({ subjectKinds: ['organization'], searchByName: false, limits: { limit: 30, used: 0, available: true } })
  const { items } = await valueOf<RegistryLookup>(CHANNELS.lookup, ` ${INSOLVENT} `)
  expect(items).toMatchObject([{ name: 'Lusitânia Têxteis, S.A.', existingSubjectUuid: null }])
  // A sole trader: this brand's registers know companies alone.
  expect(await valueOf(CHANNELS.lookup, '770123456703')).toEqual({ items: [], reason: null })

  const subject = await checkedSubject(INSOLVENT)
  expect([subject.status, subject.openFlags, subject.profile!.status]).toEqual(['stop', { stop: 1, high: 1, info: 1 }, 'insolvency'])
  const again = await valueOf<RegistryCreation>(CHANNELS.create, { kind: 'organization', taxId: INSOLVENT })
  expect([again.created, again.subject.uuid, again.limits.used]).toEqual([false, subject.uuid, 1])

  const [stop] = subject.flags.filter(({ severity }) => severity === 'stop')
  const wrong = { decision: 'false-positive', comment: ' A namesake ' }
  const judged = await valueOf<RegistrySubject>(CHANNELS.decide, subject.uuid, stop!.uuid, wrong)
  expect([judged.status, judged.flags.find(({ uuid }) => uuid === stop!.uuid)!.decisionComment]).toEqual(['high', 'A namesake'])

  const [, publications] = await valueOf<{ rows: object[]; rowCount: number }[]>(CHANNELS.sections, subject.uuid)
  expect([publications!.rows.length, publications!.rowCount]).toEqual([20, 45])
  const { rows } = await valueOf<{ rows: object[] }>(CHANNELS.sectionPage, subject.uuid, 'pt_publications', { offset: 40 })
  expect(rows).toHaveLength(5)
  expect(await ask(CHANNELS.patch, subject.uuid, { taxId: SOUND })).toMatchObject({ ok: false, code: 'conflict' })
})

test('the checks of a period have an end, which is told with what is left', async () => {
  desk.service.firm.quota.limit = 2
  const subject = await checkedSubject(SOUND)
  const { limits } = await valueOf<RegistryRun>(CHANNELS.run, subject.uuid, { force: true })
  expect(limits).toEqual({ limit: 2, used: 2, available: false })
  const spent = { ok: false, code: 'limit', message: 'The checks of this month are used up.', limits }
  expect(await ask(CHANNELS.create, { kind: 'organization', taxId: INSOLVENT })).toEqual(spent)
})

test('the certificate that a check waits for is sent from a file', async () => {
  const { runtime } = desk
  const subject = await checkedSubject(SOUND)
  const path = join(runtime.program.folders.documents, 'certidao.pdf')
  runtime.answers.open.push([], [path], [path], [path])
  expect(await ask(CHANNELS.uploadCertidao, subject.uuid)).toEqual({ status: 'canceled' })
  expect(await ask(CHANNELS.uploadCertidao, subject.uuid)).toMatchObject({ status: 'error', code: 'failed' })
  writeFileSync(path, 'x'.repeat(300))
  expect(await ask(CHANNELS.uploadCertidao, subject.uuid)).toEqual({ status: 'refused', issue: 'too-small' })
  writeFileSync(path, 'x'.repeat(3000))
  const uploaded = await ask<{ subject: RegistrySubject }>(CHANNELS.uploadCertidao, subject.uuid)
  expect(uploaded.subject.checks.find(({ code }) => code === 'pt_certidao')).toMatchObject({ status: 'queued', missing: [] })
})

test('a report is saved, attached and shown, and goes with its subject', async () => {
  const { runtime } = desk
  const { uuid } = await checkedSubject(SOUND)
  const target = join(runtime.program.folders.documents, 'report.pdf')
  runtime.answers.save.push(undefined, target)
  expect(await ask(CHANNELS.savePdf, uuid)).toEqual({ status: 'canceled' })
  expect(await ask(CHANNELS.savePdf, uuid)).toEqual({ status: 'saved', path: target, project: null })
  expect(readFileSync(target, 'latin1')).toMatch(/^%PDF/)
  expect(runtime.shown.save[0]!.startPath).toBe(join(runtime.program.folders.downloads, 'Dossier Atlântico Logística, Lda.pdf'))
  expect(await ask(CHANNELS.attachPdf, target, PROJECT)).toEqual({ status: 'uploaded' })
  for (const args of [[target, 'no project'], ['/etc/passwd', PROJECT], [target], [null, PROJECT]]) {
    expect(await ask(CHANNELS.attachPdf, ...args), String(args)).toEqual({ status: 'error', code: 'not-authorized' })
  }

  expect(await ask(CHANNELS.viewPdf, uuid)).toEqual({ status: 'opened' })
  expect(existsSync(shown[0]!)).toBe(true)
  desk.service.faults.set('DELETE /api/counterparty/subjects/:uuid', 'broken', 1)
  expect(await ask(CHANNELS.remove, uuid)).toEqual({ ok: false, code: 'offline', message: null })
  expect(existsSync(shown[0]!)).toBe(true)
  expect(await valueOf(CHANNELS.remove, uuid)).toBe(true)
  expect(existsSync(shown[0]!)).toBe(false)
  expect((await valueOf<RegistryList>(CHANNELS.list)).total).toBe(0)
})

test('a report that is on its way when the account changes is kept for nobody', async () => {
  const { uuid } = await checkedSubject(SOUND)
  desk.service.routes.set(`GET /api/counterparty/subjects/${uuid}/pdf`, (_, response) => {
    response.writeHead(200).write('%PDF')
    setTimeout(() => registry.resetRegistryFollows(), 20)
  })
  expect(await ask(CHANNELS.viewPdf, uuid)).toEqual({ status: 'error', code: 'signed-out', message: null })
  expect(readdirSync(desk.runtime.program.folders.userData)).not.toContain('account')
})

test('what is not in the form of a request is never sent', async () => {
  desk.service.server.requests.length = 0
  const invalid = { ok: false, code: 'invalid', message: null }
  const invalidFile = { status: 'error', code: 'invalid', message: null }
  for (const [channel, args, answer] of [
    [CHANNELS.lookup, [' a '], invalid],
    [CHANNELS.create, [{ kind: 'company' }], invalid],
    [CHANNELS.get, ['../subjects'], invalid],
    [CHANNELS.sections, [], invalid],
    [CHANNELS.sectionPage, [STRANGER, 'A1'], invalid],
    [CHANNELS.run, [STRANGER, { codes: [] }], invalid],
    [CHANNELS.patch, [STRANGER, {}], invalid],
    [CHANNELS.decide, [STRANGER, STRANGER, { decision: 'false-positive' }], invalid],
    [CHANNELS.remove, [7], invalid],
    [CHANNELS.uploadCertidao, ['x'], invalidFile],
    [CHANNELS.savePdf, ['x'], invalidFile],
    [CHANNELS.viewPdf, ['x'], invalidFile],
    [CHANNELS.watch, ['x'], undefined],
    [CHANNELS.openUrl, ['http://fedresurs.ru'], undefined],
    // This brand follows no persons.
    [CHANNELS.create, [{ kind: 'person', lastName: 'Silva', firstName: 'Ana' }], { ok: false, code: 'unavailable', message: null }],
  ] as const)
    expect(await ask(channel, ...args), `${channel} ${JSON.stringify(args)}`).toEqual(answer)
  expect([desk.service.server.requests, desk.runtime.opened]).toEqual([[], []])
  await ask(CHANNELS.openUrl, 'https://fedresurs.ru/x')
  expect(desk.runtime.opened).toEqual(['https://fedresurs.ru/x'])
})

test('each refusal of the service has a code, and its own words when it has some', async () => {
  const path = `GET /api/counterparty/subjects/${STRANGER}`
  for (const [status, body, code, message] of [
    [400, { error: 'The number is wrong.' }, 'invalid', 'The number is wrong.'],
    [403, { code: 'insufficient_scope', error: 'x y' }, 'reauthorize', null],
    [403, { code: 'closed' }, 'failed', 'http 403 (closed)'],
    [404, { error: 'not_available' }, 'unavailable', null],
    [404, { message: 'Gone.' }, 'not-found', 'Gone.'],
    [413, {}, 'too-large', null],
    [429, { error: 'rate_limited', limits: { limit: 1, used: 1, available: false } }, 'busy', null],
    [429, { limits: { limit: '1', used: 1, available: false } }, 'limit', null],
    [503, { error: 'The register is closed.' }, 'source-unavailable', 'The register is closed.'],
    [500, '<html>', 'failed', 'http 500'],
  ] as const) {
    desk.service.routes.set(path, (_, response) => response.writeHead(status).end(JSON.stringify(body)))
    expect(await ask(CHANNELS.get, STRANGER), JSON.stringify(body)).toEqual({ ok: false, code, message })
  }
  desk.service.faults.set('GET /api/counterparty/capabilities', { status: 404 })
  expect(await ask(CHANNELS.capabilities)).toMatchObject({ code: 'unavailable' })
})

test("the assistant's check ends with the checks, and can be given up", async () => {
  const check = (taxId: string, waitMs?: number) => registry.checkRegistrySubject({ kind: 'organization', taxId }, page, 'token', waitMs)
  const outcomeOf = async (answer: ReturnType<typeof check>): Promise<RegistryCheckOutcome> => {
    const result = await answer
    if (!result.ok) throw new Error(result.code)
    return result.value
  }
  const known = await checkedSubject(SOUND)
  const done = await outcomeOf(check(SOUND))
  expect([done.created, done.subject.uuid, done.sections!.length, done.cancelled]).toEqual([false, known.uuid, 1, false])

  const late = await outcomeOf(check(INSOLVENT, 50))
  expect([late.subject.checking, late.sections, late.cancelled, late.followError]).toEqual([true, null, false, null])
  const waiting = check(INSOLVENT)
  registry.cancelRegistryCheck('another')
  registry.cancelRegistryCheck('token')
  expect(await outcomeOf(waiting)).toMatchObject({ cancelled: true, sections: null })
  const closing = check(INSOLVENT)
  page.end()
  expect((await outcomeOf(closing)).cancelled).toBe(true)
})
