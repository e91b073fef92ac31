import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BUILD_BRAND, setApiBaseUrlOverride } from '../../common'
import { answerJson, answerWithoutEnd } from '../../test/fakes/http-server'
import { addDocument, startFakeLegalService, type FakeLegalService } from '../../test/fakes/service'
import { fakeServiceShell } from '../../test/fakes/service-desk'
import { GOES_BY_ITSELF, fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { KestroAccount, answerServiceRequests, errorCodeOf, grantKestroPaths, type ServiceShell } from '.'
import { KESTRO_ACCOUNT, KESTRO_DOCS, KESTRO_PROJECTS, KESTRO_SERVER } from './channels'
import { SERVICE_TOOLS } from './editors/channels'

const { requests: ACCOUNT, events: EVENTS } = KESTRO_ACCOUNT
const { requests: SERVER } = KESTRO_SERVER
const SIGNED_OUT = { loggedIn: false }

let service: FakeLegalService
let runtime: FakeRuntime
let account: KestroAccount
let page: FakePage
let waits: number[]

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(Date, 'now').mockReturnValue(0)
  service = await startFakeLegalService()
  setApiBaseUrlOverride(service.server.url)
  runtime = fakeRuntime()
  page = await runtime.openPage('shell')
  waits = []
  account = startAccount()
})
afterEach(async () => {
  setApiBaseUrlOverride(null)
  vi.restoreAllMocks()
  runtime.dispose()
  await service.close()
})

/** As a start of the program does, with a clock that only waiting moves. */
function startAccount(): KestroAccount {
  const started = new KestroAccount(runtime, async delayMs => {
    waits.push(delayMs)
    vi.mocked(Date.now).mockReturnValue(Date.now() + delayMs)
  })
  answerServiceRequests({ runtime, account: started, shell: fakeServiceShell(), stateInTab: async () => 'closed' })
  return started
}

const ask = (channel: string, ...args: unknown[]) => runtime.ask(page, channel, ...args)
/** Without what belongs to the account's documents. */
const files = () =>
  readdirSync(runtime.program.folders.userData)
    .filter(name => name !== 'kestro-cloud')
    .toSorted()
const told = () =>
  page.pushed
    .splice(0)
    .filter(({ channel }) => Object.values<string>(EVENTS).includes(channel))
    .map(({ channel, payload }) => payload ?? channel)
const asked = () => service.server.requests.splice(0).map(({ method, path }) => `${method} ${path}`)

test('a sign-in lasts over a restart, and signing out ends it here and at the service', async () => {
  expect(await ask(ACCOUNT.authStatus)).toEqual(SIGNED_OUT)
  expect(asked()).toEqual([])
  service.devices.approvals.push('authorization_pending')
  expect(await ask(ACCOUNT.login)).toEqual({ loggedIn: true, user: service.devices.user })
  const verificationUri = `${service.server.url}/device?code=KX42-7QMP`
  expect(told()).toEqual([
    { phase: 'browser-opened', userCode: 'KX42-7QMP', verificationUri, expiresInSec: 600 },
    { phase: 'polling' },
    { phase: 'polling' },
    { phase: 'success', user: service.devices.user },
  ])
  expect([runtime.opened, waits]).toEqual([[verificationUri], [1000, 1000]])

  expect(files()).toEqual(['kestro-auth.bin', 'kestro-profile.json'])
  for (const name of files()) {
    const path = join(runtime.program.folders.userData, name)
    expect([readFileSync(path, 'utf8').includes('kestro_device_'), statSync(path).mode & 0o777]).toEqual([false, 0o600])
  }

  startAccount()
  expect(await ask(ACCOUNT.authStatus)).toEqual({ loggedIn: true, user: service.devices.user })
  await ask(ACCOUNT.logout)
  expect([files(), told(), await ask(ACCOUNT.authStatus)]).toEqual([[], [EVENTS.signedOut], SIGNED_OUT])
  await expect.poll(() => service.devices.sessions.size).toBe(0)
})

test('the service decides how often it is asked, and how a sign-in ends', async () => {
  const success = { phase: 'success', user: service.devices.user }
  const error = (code: string) => ({ phase: 'error', code })
  const limit = (value: unknown) => ({ body: { error: { code: 'device_limit_reached' }, limit: value } })
  for (const [offer, approvals, delays, events] of [
    [{ interval: 5 }, ['slow_down', 'authorization_pending', 'slow_down'], [5000, 7000, 7000, 9000], [success]],
    [{ interval: 1e12 }, [], [60_000], [success]],
    [{ interval: 0 }, [limit(3), limit(3)], [1000, 1000, 1000], [{ phase: 'device-limit', limit: 3 }, success]],
    [{ interval: undefined }, [limit('3')], [1000, 1000], [{ phase: 'device-limit', limit: null }, success]],
    [{}, [{ status: 502, body: 'not of the service' }], [1000, 1000], [success]],
    [{}, ['access_denied'], [1000], [error('denied')]],
    [{}, ['expired_token'], [1000], [error('expired')]],
    [{ expires_in: 3 }, Array(3).fill('authorization_pending'), [1000, 1000, 1000], [error('expired')]],
    [{}, ['server_error'], [1000], [error('failed')]],
    [{ device_code: undefined }, [], [], [error('failed')]],
  ] as const) {
    service.devices.offer = offer
    service.devices.approvals.splice(0, Infinity, ...approvals)
    waits = []
    await ask(ACCOUNT.login)
    const heard = told().filter(event => !['browser-opened', 'polling'].includes((event as { phase: string }).phase))
    expect([waits, heard], JSON.stringify([offer, approvals])).toEqual([delays, events])
  }
})

test('a server without this sign-in is told apart from one that does not answer', async () => {
  for (const [status, code] of [
    [404, 'unsupported'],
    [401, 'unsupported'],
    [500, 'network'],
    [200, 'network'],
    [0, 'network'],
  ] as const) {
    service.routes.set('POST /api/device/code', (_, response) =>
      status ? response.writeHead(status).end('<html>') : response.socket!.destroy(),
    )
    expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
    expect(told(), String(status)).toEqual([{ phase: 'error', code }])
  }
})

test('only web addresses of the service reach the browser, and only while a sign-in waits', async () => {
  service.devices.offer = { verification_uri_complete: 'file:///usr/bin/evil' }
  await ask(ACCOUNT.login)
  service.devices.offer = {}
  const login = ask(ACCOUNT.login)
  await expect.poll(() => runtime.opened.length).toBe(1)
  await login
  await ask(ACCOUNT.reopenLoginUrl)
  expect(runtime.opened).toEqual([`${service.server.url}/device?code=KX42-7QMP`])
})

test('a sign-in that was cancelled late leaves nothing behind, and an earlier one as it was', async () => {
  await ask(ACCOUNT.login)
  const earlier = [...service.devices.sessions]
  told()
  /** Cancels while the service is answering this request. */
  const cancelDuring = (route: string, body: object): void => {
    service.routes.set(route, async (_, response) => {
      service.routes.delete(route)
      service.devices.sessions.set('kestro_device_late', service.devices.user)
      await ask(ACCOUNT.cancelLogin)
      answerJson(response, body)
    })
  }
  cancelDuring('POST /api/device/token', { access_token: 'kestro_device_late', user: service.devices.user })
  expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
  expect(told().at(-1)).toEqual({ phase: 'polling' })
  await expect.poll(() => [...service.devices.sessions]).toEqual(earlier)
  expect(await ask(ACCOUNT.authStatus)).toEqual({ loggedIn: true, user: service.devices.user })

  await ask(ACCOUNT.logout)
  told()
  service.routes.set('POST /api/device/token', (_, response) => answerJson(response, { access_token: 'kestro_device_late' }))
  cancelDuring('GET /api/user', service.devices.user)
  expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
  await expect.poll(() => service.devices.sessions.size).toBe(0)
  expect([files(), told().at(-1)]).toEqual([[], EVENTS.signedOut])
})

test('a service that answers without end cannot sign anybody in, and does no harm', async () => {
  for (const step of ['POST /api/device/code', 'POST /api/device/token']) {
    service.routes.set(step, (_, response) => answerWithoutEnd(response))
    expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
    expect(told().at(-1)).toEqual({ phase: 'error', code: 'network' })
    service.routes.clear()
  }
  await expect.poll(() => service.server.busyConnections).toBe(0)
})

test('a new sign-in silences the one before it', async () => {
  service.routes.set('POST /api/device/token', (_, response) => {
    service.routes.clear()
    void ask(ACCOUNT.login)
    answerJson(response, { error: 'access_denied' }, 400)
  })
  expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
  await expect.poll(() => page.pushed.at(-1)?.payload).toEqual({ phase: 'success', user: service.devices.user })
  expect(told().map(event => (event as { phase: string }).phase)).toEqual([
    'browser-opened',
    'polling',
    'browser-opened',
    'polling',
    'success',
  ])
})

test('a refusal ends the sign-in that it speaks of, and no newer one', async () => {
  await ask(ACCOUNT.login)
  const other = { id: 8, email: 'rui@firm.example' }
  service.routes.set('GET /api/user', async (_, response) => {
    service.routes.clear()
    service.devices.user = other
    await ask(ACCOUNT.login)
    answerJson(response, {}, 401)
  })
  expect(await ask(ACCOUNT.authStatus)).toEqual({ loggedIn: true, user: other })
  expect(told()).not.toContain(EVENTS.signedOut)

  await expect.poll(() => service.devices.sessions.size).toBe(1)
  service.devices.sessions.clear()
  await expect(account.client.kestroJson('/api/documents')).rejects.toMatchObject({ status: 401, code: 'invalid_token' })
  expect([told(), files()]).toEqual([[EVENTS.signedOut], ['kestro-profile.json']])
  asked()
  await expect(account.client.kestroFetch('/api/documents')).rejects.toThrow('not signed in')
  expect(asked()).toEqual([])
})

test('the user is known while the service cannot tell who he is', async () => {
  await ask(ACCOUNT.login)
  const { user } = service.devices
  for (const [answer, status] of [
    [{ status: 403 }, { loggedIn: true, user }],
    [{ status: 500 }, { loggedIn: true, user, offline: true }],
    [{ status: 200 }, { loggedIn: true, user, offline: true }],
  ] as const) {
    service.routes.set('GET /api/user', (_, response) => response.writeHead(answer.status).end('<html>'))
    expect(await ask(ACCOUNT.authStatus), String(answer.status)).toEqual(status)
  }
  // Somebody else signs in, and the service does not say who.
  service.routes.set('POST /api/device/token', (_, response) => answerJson(response, { access_token: 'kestro_device_other' }))
  expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
  expect(await ask(ACCOUNT.authStatus)).toEqual({ loggedIn: false, offline: true })
})

test('what no page could show of a user counts as missing', async () => {
  await ask(ACCOUNT.login)
  service.routes.set('GET /api/user', (_, response) => answerJson(response, { id: 7, email: { address: 'a' }, lastName: null, plan: {} }))
  expect(await ask(ACCOUNT.authStatus)).toEqual({ loggedIn: true, user: { id: 7, plan: {} } })
})

test('where the system keeps no secrets the sign-in lasts for one run, and a token that cannot be written is given back', async () => {
  const encrypt = vi.spyOn(runtime.secrets, 'encrypt').mockResolvedValue(undefined)
  await ask(ACCOUNT.login)
  await ask(ACCOUNT.login)
  expect([files(), (await account.kestroAuthStatus()).loggedIn]).toEqual([['kestro-profile.json'], true])
  expect(vi.mocked(console.warn).mock.calls.filter(([text]) => String(text).startsWith('[kestro-auth]'))).toHaveLength(1)
  startAccount()
  expect(await ask(ACCOUNT.authStatus)).toEqual(SIGNED_OUT)

  encrypt.mockRestore()
  mkdirSync(join(runtime.program.folders.userData, 'kestro-auth.bin', 'in the way'), { recursive: true })
  service.devices.sessions.clear()
  told()
  expect(await ask(ACCOUNT.login)).toEqual(SIGNED_OUT)
  expect(told().at(-1)).toEqual({ phase: 'error', code: 'network' })
  await expect.poll(() => service.devices.sessions.size).toBe(0)
})

test('a request ends with its time, or with its caller, and leaves no connection', async () => {
  await ask(ACCOUNT.login)
  service.routes.set('GET /api/slow', () => undefined)
  const { client } = account
  await expect(client.kestroFetch('/api/slow', {}, { timeoutMs: 20 })).rejects.toMatchObject({
    name: 'KestroTimeoutError',
    stage: 'response',
  })
  await expect(client.kestroFetch('/api/slow', { signal: AbortSignal.abort(new Error('closed')) })).rejects.toThrow('closed')
  await expect.poll(() => service.server.busyConnections).toBe(0)
})

test('another server is a new start: the device is signed out at the old one, and the new one never sees its token', async () => {
  const other = await startFakeLegalService()
  try {
    await ask(ACCOUNT.login)
    told()
    expect(await ask(SERVER.set, `${service.server.url.toUpperCase()}/path`)).toBe(service.server.url)
    expect(service.devices.sessions.size).toBe(1)
    expect(await ask(SERVER.set, other.server.url)).toBe(other.server.url)
    expect(told()).toEqual([EVENTS.signedOut])
    await expect.poll(() => service.devices.sessions.size).toBe(0)
    expect(await ask(ACCOUNT.authStatus)).toEqual(SIGNED_OUT)
    await ask(ACCOUNT.login)
    expect([service.devices.sessions.size, other.devices.sessions.size]).toEqual([0, 1])

    // A setting that was changed by hand.
    setApiBaseUrlOverride(service.server.url)
    other.server.requests.length = 0
    asked()
    expect([await ask(ACCOUNT.authStatus), asked()]).toEqual([SIGNED_OUT, []])
  } finally {
    await other.close()
  }
})

test("an address is kept as scheme and host, and as none when it is the brand's own", async () => {
  const own = BUILD_BRAND.apiBaseUrl
  const settings = join(runtime.program.folders.userData, 'app-settings.json')
  for (const [typed, address, stored] of [
    [' Office.Firm.example/app/ ', 'https://office.firm.example', 'https://office.firm.example'],
    ['HTTP://10.0.0.5:8080/a?b#c', 'http://10.0.0.5:8080', 'http://10.0.0.5:8080'],
    ['https://user:secret@firm.example:443', 'https://firm.example', 'https://firm.example'],
    [`${own}/`, own, ''],
    ['firm.example', 'https://firm.example', 'https://firm.example'],
    ['ftp://firm.example', own, ''],
    ['//', own, ''],
    [undefined, own, ''],
  ] as const) {
    expect([await ask(SERVER.set, typed), await ask(SERVER.get)], typed).toEqual([address, address])
    expect(JSON.parse(readFileSync(settings, 'utf8'))).toEqual({ kestroServerUrl: stored })
  }
  expect(existsSync(`${settings}.damaged`)).toBe(false)
})

test('an address is good when the service answers there', async () => {
  for (const [status, type, isGood] of [
    [200, 'application/json; charset=utf-8', true],
    [401, 'application/json', true],
    [200, 'text/html', false],
    [404, 'application/json', false],
  ] as const) {
    service.routes.set('GET /api/law-branches', (_, response) => response.writeHead(status, { 'Content-Type': type }).end('[]'))
    expect(await ask(SERVER.test, service.server.url), `${status} ${type}`).toBe(isGood)
  }
  expect([await ask(SERVER.test, ''), await ask(SERVER.test, 'http://127.0.0.1:1')]).toEqual([false, false])
})

test('each file of a folder is answered for under the path that the page gave, also one behind a link', async () => {
  await ask(ACCOUNT.login)
  const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const blank = { cmNumber: null, memberIds: [], folders: [], chats: [], updatedAt: '' }
  service.firm.projects.push({ ...blank, uuid, name: 'Sousa', ownerId: service.devices.user.id })
  const { documents } = runtime.program.folders
  mkdirSync(join(documents, 'real'), { recursive: true })
  symlinkSync('real', join(documents, 'link'))
  const [mine, foreign, gone] = ['link/a.md', 'link/b.md', 'link/c.md'].map(name => join(documents, name)) as [string, string, string]
  for (const path of [mine, foreign]) writeFileSync(path, path)
  grantKestroPaths(page, [mine])
  expect(await ask(KESTRO_PROJECTS.requests.uploadFolder, uuid, [foreign, mine, gone])).toMatchObject([
    { path: foreign, status: 'failed', code: 'not-authorized' },
    { path: mine, status: 'uploaded', code: null },
    { path: gone, status: 'failed', code: 'not-found' },
  ])
})

test('the code of a refusal is found wherever the service puts it', () => {
  for (const [body, code] of [
    [{ code: 'a', error: 'b' }, 'a'],
    [{ code: '', error: 'b' }, 'b'],
    [{ error: { code: 'c' } }, 'c'],
    [{ error: {} }, undefined],
    [['a'], undefined],
    [null, undefined],
  ] as const)
    expect(errorCodeOf(body), JSON.stringify(body)).toBe(code)
})

test('a copy of a document of a matter stays in it as a document of its own, also when no tab shows it', async () => {
  const shell = { ...fakeServiceShell(), isKnownPath: () => true }
  const legal = answerServiceRequests({ runtime, account, shell, stateInTab: async () => 'closed' })
  await ask(ACCOUNT.login)
  const { firm, devices } = service
  const projectUuid = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const blank = { cmNumber: null, memberIds: [], folders: [], chats: [], updatedAt: '' }
  firm.projects.push({ ...blank, uuid: projectUuid, name: 'Sousa', ownerId: devices.user.id })
  const { uuid } = await addDocument(firm, devices.user, { name: 'Lease.docx', bytes: Buffer.from('first'), projectUuid })
  const opened = await legal.documents.openCloudDocument(uuid, { projectUuid })
  await ask(KESTRO_DOCS.requests.uploadNew, (opened as { localPath: string }).localPath)
  expect(firm.documents.map(document => [document.name, document.projectUuid])).toEqual([
    ['Lease.docx', projectUuid],
    ['Lease (2).docx', projectUuid],
  ])
})

test('a new document that the assistant has put into its matter is asked about only when it has changed since', async () => {
  const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const blank = { cmNumber: null, memberIds: [], folders: [], chats: [], updatedAt: '' }
  service.firm.projects.push({ ...blank, uuid, name: 'Sousa', ownerId: service.devices.user.id })
  const localPath = join(runtime.program.folders.userData, 'Note.docx')
  writeFileSync(localPath, 'The claim is denied.')
  const shell = { ...fakeServiceShell(), tabFilePath: () => localPath, isKnownPath: () => true }
  const legal = answerServiceRequests({ runtime, account, shell, stateInTab: async () => 'closed' })
  await ask(ACCOUNT.login)
  legal.tabProjects.bindTabToProject(page, uuid)
  legal.fileSaved(page, localPath)
  expect(await ask(SERVICE_TOOLS.requests.uploadToProject, null)).toMatchObject({ status: 'uploaded' })
  legal.fileSaved(page, localPath)
  writeFileSync(localPath, 'The claim is denied, with costs.')
  legal.fileSaved(page, localPath)
  const { saveDetected, sent } = KESTRO_DOCS.events
  const [document] = service.firm.documents
  expect(page.pushed.filter(({ channel }) => new Set<string>([saveDetected, sent]).has(channel))).toEqual([
    { channel: saveDetected, payload: { docId: '', name: 'Note.docx', localPath } },
    { channel: sent, payload: { localPath } },
    { channel: saveDetected, payload: { docId: document!.uuid, name: 'Note.docx', localPath } },
  ])
  // Asked for it again, the assistant puts no second one beside it.
  expect(await ask(SERVICE_TOOLS.requests.uploadToProject, null)).toEqual({ status: 'uploaded', versionNumber: 2 })
  expect(service.firm.documents).toHaveLength(1)
})

test('whoever closes the window is asked once about everything that the service does not have, and keeps the window when something fails', async () => {
  let close: Parameters<ServiceShell['addLastQuestion']>[0] = async () => true
  const shell = { ...fakeServiceShell(), addLastQuestion: (question: typeof close) => void (close = question) }
  const legal = answerServiceRequests({ runtime, account, shell, stateInTab: async () => 'closed' })
  const { answers, shown } = runtime
  expect(await close(undefined)).toBe(true)
  await ask(ACCOUNT.login)
  const { firm, devices } = service
  const { uuid, versions } = await addDocument(firm, devices.user, { name: 'Lease.docx', bytes: Buffer.from('first') })
  const opened = await legal.documents.openCloudDocument(uuid)
  if (opened.status !== 'opened') throw new Error(opened.status)
  const { localPath } = opened
  expect(await close(undefined)).toBe(true)

  writeFileSync(localPath, 'second, and longer')
  const [upload, notNow, cancel] = [0, 1, 2]
  answers.message.push(cancel, notNow)
  expect([await close(undefined), await close(undefined), versions.length]).toEqual([false, true, 1])
  service.faults.set('POST /api/documents/:id/versions', { status: 500 }, 1)
  answers.message.push(upload, GOES_BY_ITSELF, 0)
  expect([await close(undefined), versions.length]).toEqual([false, 1])
  expect(page.pushed.at(-1)).toEqual({ channel: KESTRO_DOCS.events.saveDetected, payload: { docId: uuid, name: 'Lease.docx', localPath } })
  answers.message.push(upload, GOES_BY_ITSELF)
  expect([await close(undefined), Buffer.from(versions.at(-1)!.bytes).toString()]).toEqual([true, 'second, and longer'])
  expect(await close(undefined)).toBe(true)
  expect(shown.message.map(({ detail }) => detail).filter(detail => detail === 'Lease.docx')).toHaveLength(4)

  // Whoever has decided against it in the home screen is not asked again.
  writeFileSync(localPath, 'third')
  legal.documents.keepHere(localPath)
  expect(await close(undefined)).toBe(true)
})
