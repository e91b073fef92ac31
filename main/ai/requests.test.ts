import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startFakeProvider, type FakeProvider, type Mishap } from '../../test/fakes/ai-provider'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { getUiLang, setApiBaseUrlOverride, setUiLang } from '../../common'
import { AI_CHANNELS as AI, STORED_KEY, type AiSettings, type AiStreamChunk } from './channels'
import { CloudSignIn, CloudTool } from './cloud'
import { answerAiRequests } from './requests'
import { AiSettingsStore } from './settings'

const CLI = fileURLToPath(new URL('../../test/fakes/vrx-cli.mjs', import.meta.url))

let provider: FakeProvider
beforeAll(async () => void (provider = await startFakeProvider()))
afterAll(() => provider.server.close())

let runtime: FakeRuntime
let page: FakePage
let token: string | undefined
const refused = vi.fn()
const remoteImage = vi.fn<(url: string) => Promise<Response | undefined>>()
const langBefore = getUiLang()

beforeEach(async () => {
  setUiLang('en')
  runtime = fakeRuntime()
  page = await runtime.openPage('docs')
  token = 'device-1'
  refused.mockReset()
  provider.server.requests.length = 0
  start({})
})
afterEach(() => {
  runtime.dispose()
  setUiLang(langBefore)
  setApiBaseUrlOverride(null)
})

function start(environment: Record<string, string>): void {
  const signIn = new CloudSignIn(runtime.secrets, { DOVETRAIL_AUTH_DIR: runtime.program.folders.home })
  answerAiRequests({
    runtime,
    settings: new AiSettingsStore(runtime.program.folders.userData, runtime.secrets),
    signIn,
    tool: new CloudTool(signIn, runtime.program.folders.resources, environment),
    service: { token: async () => token, refused },
    search: { duckHtmlUrl: provider.server.url },
    openUrl: url => void runtime.desktop.openUrl(url),
    fetchRemoteImage: remoteImage,
  })
}

function settings(id: string, config: object = {}): AiSettings {
  return { provider: id, providers: { [id]: { apiKey: 'k', model: 'm', baseUrl: provider.server.url, ...config } } }
}

const turn = (chosen: AiSettings) => ({ requestId: 'r1', settings: chosen, system: '', messages: [{ role: 'user', text: 'Hi' }] })
const chunks = () => page.pushed.map(({ payload }) => payload as AiStreamChunk)

test('an answer reaches the page that asked, piece by piece', async () => {
  provider.say({ reasoning: 'Hm', text: ['A', 'B'], isCutOff: true })
  await runtime.ask(page, AI.stream, turn(settings('openai')))
  expect(chunks()).toEqual([
    { requestId: 'r1', type: 'ping' },
    { requestId: 'r1', type: 'reasoning', text: 'Hm' },
    { requestId: 'r1', type: 'delta', text: 'A' },
    { requestId: 'r1', type: 'delta', text: 'B' },
    { requestId: 'r1', type: 'done', stopReason: 'max_tokens' },
  ])
  await expect(runtime.ask(page, AI.stream, { requestId: 'r2' })).rejects.toThrow('settings are missing')
})

test('a cancelled answer ends as done, also when it was cancelled at once', async () => {
  provider.say({ text: ['A', 'B'] }, { stallAfter: 3 })
  for (const isEarly of [true, false]) {
    page.pushed.length = 0
    const ended = runtime.ask(page, AI.stream, turn(settings('openai')))
    if (!isEarly) await vi.waitFor(() => expect(chunks().at(-1)).toMatchObject({ type: 'delta' }))
    await runtime.ask(page, AI.cancelStream, 'r1')
    await runtime.ask(page, AI.cancelStream, 'unknown')
    await ended
    expect(chunks().at(-1)).toEqual({ requestId: 'r1', type: 'done' })
  }
  await vi.waitFor(() => expect(provider.server.busyConnections).toBe(0))
})

test('what is missing is said before anything is sent', async () => {
  expect(await runtime.ask(page, AI.readiness)).toEqual({ ready: true })
  token = undefined
  expect(await runtime.ask(page, AI.readiness)).toEqual({ ready: false, reason: 'Sign in to your account to use the assistant.' })
  for (const [chosen, error] of [
    [settings('openai', { apiKey: '' }), 'No API key configured for openai'],
    [settings('openai', { model: '' }), 'No model name configured'],
    [settings('kestro', { apiKey: '' }), 'Sign in to your account to use the assistant.'],
    [settings('ostrivan', { apiKey: '' }), expect.stringMatching(/^Not signed in to Ostrivan/)],
    [{ provider: 'openai', providers: {} }, 'No API key configured for openai'],
  ] as const) {
    page.pushed.length = 0
    await runtime.ask(page, AI.stream, turn(chosen))
    expect(chunks()).toEqual([{ requestId: 'r1', type: 'error', error, errorCode: 'not-set-up' }])
    expect(await runtime.ask(page, AI.chat, { settings: chosen, system: '', user: 'ping' })).toEqual({ ok: false, error })
  }
  expect(provider.server.requests).toEqual([])
})

test('the legal service answers with the key of the sign-in, and its refusals are worded', async () => {
  setApiBaseUrlOverride(`${provider.server.url}/`)
  provider.say({ text: ['Yes'] })
  await runtime.ask(page, AI.stream, turn({ provider: 'kestro', providers: {} }))
  expect(chunks().at(-1)).toMatchObject({ type: 'done' })
  expect(provider.server.requests[0]).toMatchObject({
    path: '/api/office/ai/chat/completions',
    headers: { authorization: 'Bearer device-1' },
    body: { model: 'kestro-office' },
  })

  for (const [mishap, error, errorCode] of [
    [{ status: 401, body: {} }, /^The connection to Tarvon was interrupted/],
    [{ status: 403, body: { error: { code: 'insufficient_scope' } } }, /^This device is not authorised/],
    [{ status: 403, body: { error: { code: 'other' } } }, /^HTTP 403/, 'key-refused'],
    [{ status: 429, body: { code: 'message_limit_exceeded' } }, /^The monthly request limit/],
    [{ status: 429, body: { code: 'rate_limited' } }, /^HTTP 429/, 'overloaded'],
    [{ status: 400, body: { error: { message: 'Too long' } } }, /^Too long$/],
    [{ status: 400, body: {} }, /briefly interrupted/],
    [{ status: 502, body: '<html>' }, /briefly interrupted/],
    [{ status: 503, body: {} }, /^HTTP 503/, 'overloaded'],
  ] as [Mishap, RegExp, string?][]) {
    page.pushed.length = 0
    provider.say({}, mishap)
    await runtime.ask(page, AI.stream, turn({ provider: 'kestro', providers: {} }))
    expect(chunks()).toEqual([{ requestId: 'r1', type: 'error', error: expect.stringMatching(error), ...(errorCode && { errorCode }) }])
  }
  // The token that was refused: a newer sign-in is not to suffer for it.
  expect(refused.mock.calls).toEqual([['device-1']])
})

test('a single question tells in words what went wrong', async () => {
  const ask = () => runtime.ask(page, AI.chat, { settings: settings('openai'), system: '', user: 'ping' })
  provider.sayWhole({ choices: [{ message: { content: 'OK' } }] })
  expect(await ask()).toEqual({ ok: true, content: 'OK' })
  provider.say({}, { status: 529, body: {} })
  expect(await ask()).toEqual({ ok: false, error: 'The AI service is busy right now — please try again in a moment' })
  provider.say({}, { breakAfter: 0 })
  expect(await ask()).toEqual({ ok: false, error: 'TypeError: fetch failed' })
})

test('pages of this brand have the legal service, whatever the file says; keys are never written in the clear', async () => {
  const stored = { ...settings('ostrivan', { apiKey: 'top-secret' }), vrxToolsEnabled: false }
  await runtime.ask(page, AI.setSettings, stored)
  expect(await runtime.ask(page, AI.getSettings)).toMatchObject({
    provider: 'kestro',
    vrxToolsEnabled: false,
    providers: { ostrivan: { apiKey: STORED_KEY } },
  })
  const file = readFileSync(join(runtime.program.folders.userData, 'ai-settings.json'), 'utf8')
  expect(JSON.parse(file)).toMatchObject({ provider: 'ostrivan', vrxToolsEnabled: true })
  expect(file).not.toContain('top-secret')
  await expect(runtime.ask(page, AI.setSettings, { provider: 'x' })).rejects.toThrow('settings are missing')
})

test('a page answers with a stored key that it never sees, and only at the address that the key is for', async () => {
  await runtime.ask(page, AI.setSettings, settings('custom', { apiKey: 'top-secret' }))
  const given = (await runtime.ask(page, AI.getSettings)) as AiSettings
  expect(JSON.stringify(given)).not.toContain('top-secret')
  // Saved as it was given, the key stays.
  await runtime.ask(page, AI.setSettings, given)
  provider.say({ text: ['Hello'] })
  for (const baseUrl of [provider.server.url, 'https://elsewhere.example']) {
    await runtime.ask(page, AI.stream, turn({ provider: 'custom', providers: { custom: { ...given.providers.custom!, baseUrl } } }))
  }
  expect(provider.server.requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer top-secret'])
  expect(chunks().at(-1)).toMatchObject({ type: 'error', errorCode: 'not-set-up' })
})

test('pictures from outside come as bytes, or not at all', async () => {
  const image = (type: string, size = 3) => new Response(new Uint8Array(size), { headers: { 'Content-Type': type } })
  for (const [reply, mime] of [
    [image('image/png'), 'image/png'],
    [image('image/webp'), 'image/jpeg'],
    [image('image/png', 21 * 1024 * 1024), undefined],
    [new Response('', { status: 404 }), undefined],
    [undefined, undefined],
  ] as const) {
    remoteImage.mockResolvedValueOnce(reply)
    expect(await runtime.ask(page, AI.fetchImage, 'https://a.example/1')).toEqual(mime ? { base64: 'AAAA', mime } : null)
  }
})

test('the tools of the cloud need an account and the user’s leave', async () => {
  const draw = (prompt: string) => runtime.ask(page, AI.generateImage, { prompt })
  expect(await draw('seal')).toEqual({ error: expect.stringContaining('not logged in') })
  expect(await runtime.ask(page, AI.cloudAccount, true)).toEqual({ loggedIn: false })

  start({ VRX_CLI_PATH: CLI, VRX_API_KEY: 'k' })
  expect(await runtime.ask(page, AI.cloudAccount, true)).toEqual({ loggedIn: true, email: 'ana@example.com' })
  expect(await draw(' ')).toEqual({ error: 'prompt must not be empty' })
  expect(await draw('seal')).toEqual({ url: 'https://cloud.example/direct/7.png' })
  expect(await runtime.ask(page, AI.webSearch, 'code')).toMatchObject({ method: 'vrx' })

  await runtime.ask(page, AI.setSettings, { ...settings('openai'), vrxToolsEnabled: false })
  expect(await draw('seal')).toEqual({ error: expect.stringContaining('turned off') })
  expect(await runtime.ask(page, AI.webSearch, 'code')).toMatchObject({ method: 'error', error: 'duckduckgo: Error: http 404' })
})
