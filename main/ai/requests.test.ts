/*
 * Drives the assistant's request handlers end to end: a fake page asks through a fake runtime, and
 * one fake HTTP provider, shared by the tests, gives the scripted reply. `beforeEach` makes a new
 * runtime and page, empties the shared lists and registers the handlers with `start`. A test first
 * scripts the provider and then asks; the pieces of a streamed answer reach the page as questions,
 * whose handler collects them in `pieces`, and `answer` takes them out. Where no provider is
 * stored, the legal service answers with `token`, so such a test first points the API address at
 * the fake with `setApiBaseUrlOverride`.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startFakeProvider, type FakeProvider, type Mishap } from '../../test/fakes/ai-provider'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { getUiLang, setApiBaseUrlOverride, setUiLang } from '../../common'
import { AI_SETTINGS, ASSISTANT, STORED_KEY, type AiSettings, type AnswerPiece } from './channels'
import { CloudSignIn, CloudTool } from './cloud'
import { answerAiRequests } from './requests'
import { AiSettingsStore } from './settings'
import { WebAddresses } from './web-addresses'

const CLI = fileURLToPath(new URL('../../test/fakes/vrx-cli.mjs', import.meta.url))

let provider: FakeProvider
beforeAll(async () => void (provider = await startFakeProvider()))
afterAll(() => provider.server.close())

let runtime: FakeRuntime
let page: FakePage
/**
 * The handlers read this through a closure at the time of the call, so a test signs the user out
 * by setting it to undefined, without calling `start` again.
 */
let token: string | undefined
const refused = vi.fn()
const remoteImage = vi.fn<(url: string) => Promise<Response | undefined>>()
/**
 * Read while the module loads, before `beforeEach` switches to English, so that `afterEach` can
 * put the former language back.
 */
const langBefore = getUiLang()

beforeEach(async () => {
  // The expected error texts below are the English ones.
  setUiLang('en')
  runtime = fakeRuntime()
  page = await runtime.openPage('docs')
  token = 'device-1'
  refused.mockReset()
  // Emptied in place, because the server outlives the tests and goes on pushing to this same
  // array. Tests read `requests[0]` and would otherwise see a request of an earlier test.
  provider.server.requests.length = 0
  pieces.length = 0
  // This page takes pieces at once. The page is new in each test, so a test may replace this
  // handler without a trace in the next one.
  page.answers.set(ASSISTANT.questions.takePieces, (_, taken) => void pieces.push(...(taken as AnswerPiece[])))
  start({})
})
afterEach(() => {
  runtime.dispose()
  setUiLang(langBefore)
  setApiBaseUrlOverride(null)
})

/**
 * A test may call this a second time to get another environment: the later handlers then answer.
 * The settings live in the runtime's folders and survive that, while the web addresses and
 * pictures found so far are forgotten.
 */
function start(environment: Record<string, string>): void {
  // The folder of the sign-in lies within the fake runtime, so that a real sign-in on the machine
  // has no influence.
  const signIn = new CloudSignIn(runtime.secrets, { DOVETRAIL_AUTH_DIR: runtime.program.folders.home })
  answerAiRequests({
    runtime,
    settings: new AiSettingsStore(runtime.program.folders.userData, runtime.secrets),
    signIn,
    tool: new CloudTool(signIn, runtime.program.folders.resources, environment),
    service: { token: async () => token, refused },
    search: { duckHtmlUrl: provider.server.url },
    webAddresses: new WebAddresses(runtime.dialogs),
    openUrl: url => void runtime.desktop.openUrl(url),
    fetchRemoteImage: remoteImage,
  })
}

/**
 * `config` is spread last, so a test names just what differs: `settings('openai', { apiKey: '' })`
 * keeps the model 'm' and the address of the fake.
 */
function settings(id: string, config: object = {}): AiSettings {
  return { provider: id, providers: { [id]: { apiKey: 'k', model: 'm', baseUrl: provider.server.url, ...config } } }
}

const { requests: AI } = ASSISTANT
const { requests: SETTINGS } = AI_SETTINGS
/**
 * `cancelAnswer` names a turn by this id. Every test reuses it, which works because one turn has
 * ended before the next begins.
 */
const TURN = { requestId: 'r1', system: '', messages: [{ role: 'user', text: 'Hi' }] }
/** What the page has taken. */
const pieces: AnswerPiece[] = []

/** This brand has the legal service alone, which speaks like this provider. */
const chooseProvider = (config = {}) => runtime.ask(page, SETTINGS.setAiSettings, settings('kestro', config))

/**
 * The request settles after the last piece was taken, so nothing can be missing here. `splice`
 * also empties the list, and a second answer in the same test starts from nothing.
 */
async function answer(): Promise<AnswerPiece[]> {
  await runtime.ask(page, AI.streamAnswer, TURN)
  return pieces.splice(0)
}

/**
 * Pieces of other types count as empty text: a ping, the reasoning 'Hm', the deltas 'A' and 'B'
 * and the end give 'AB', or 'Hm' when asked for 'reasoning'.
 */
const textIn = (taken: readonly AnswerPiece[], type = 'delta') =>
  taken.map(piece => (piece.type === type && 'text' in piece ? piece.text : '')).join('')

test('an answer reaches the page that asked, piece by piece', async () => {
  setApiBaseUrlOverride(`${provider.server.url}/`)
  // `isCutOff` is what makes the last piece carry the stop reason 'max_tokens'; an answer that
  // ends by itself has no stop reason.
  provider.say({ reasoning: 'Hm', text: ['A', 'B'], isCutOff: true })
  const taken = await answer()
  expect([taken[0], textIn(taken, 'reasoning'), textIn(taken), taken.at(-1)]).toEqual([
    { type: 'ping' },
    'Hm',
    'AB',
    { type: 'done', stopReason: 'max_tokens' },
  ])
  // Without `system` and `messages` the argument check fails before a turn exists, so the request
  // itself is rejected instead of ending in an error piece.
  await expect(runtime.ask(page, AI.streamAnswer, { requestId: 'r2' })).rejects.toThrow('invalid arguments')
})

test('a page is waited for, and gets what came meanwhile in one piece; no answer is longer than a page can show', async () => {
  setApiBaseUrlOverride(provider.server.url)
  provider.say({ text: Array(2000).fill('x') })
  const sizes: number[] = []
  // A slow page: it is busy for 5 ms with each delivery, while the provider goes on sending. What
  // arrives in that time has to be merged, not queued piece by piece.
  page.answers.set(ASSISTANT.questions.takePieces, async (_, taken) => {
    sizes.push((taken as AnswerPiece[]).length)
    pieces.push(...(taken as AnswerPiece[]))
    await new Promise(resolve => setTimeout(resolve, 5))
  })
  expect(textIn(await answer())).toBe('x'.repeat(2000))
  // The text that came meanwhile is one piece; the end of the answer may come with it.
  expect(Math.max(...sizes)).toBeLessThanOrEqual(2)
  // Fewer deliveries than the 2000 chunks prove the merging; the text compared above proves that
  // nothing was lost by it.
  expect(sizes.length).toBeLessThan(2000)

  // Five chunks make 500,000 characters, more than an answer may have. The script does not set
  // `isCutOff`, so the 'max_tokens' below comes from the limit and not from the provider.
  provider.say({ text: Array(5).fill('x'.repeat(100_000)) }, { paceMs: 0 })
  expect((await answer()).at(-1)).toEqual({ type: 'done', stopReason: 'max_tokens' })
  // An answer that was cut must also let go of its connection. This is polled, since the
  // connection may close a little after the last piece.
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

test('a cancelled answer ends as done, also when it was cancelled at once', async () => {
  setApiBaseUrlOverride(provider.server.url)
  // The stall keeps the answer open; otherwise it could end by itself and the cancelling would
  // prove nothing.
  provider.say({ text: ['A', 'B'] }, { stallAfter: 3 })
  for (const isEarly of [true, false]) {
    // Without this the 'done' of the first round could pass for the end of the second.
    pieces.length = 0
    // Not awaited yet, because the stalled answer ends only through the cancelling below.
    const ended = runtime.ask(page, AI.streamAnswer, TURN)
    // The late round waits until text has arrived; the early one cancels before the page has seen
    // any.
    if (!isEarly) await expect.poll(() => pieces.at(-1)).toMatchObject({ type: 'delta' })
    await runtime.ask(page, AI.cancelAnswer, 'r1')
    // Cancelling an id that no turn has is allowed and must not reject.
    await runtime.ask(page, AI.cancelAnswer, 'unknown')
    await ended
    expect(pieces.at(-1)).toEqual({ type: 'done' })
  }
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

test('what is missing is said before anything is sent', async () => {
  expect(await runtime.ask(page, AI.assistantReadiness)).toEqual({ ready: true, canDraw: false })
  token = undefined
  const reason = 'Sign in to your account to use the assistant.'
  expect(await runtime.ask(page, AI.assistantReadiness)).toEqual({ ready: false, reason, canDraw: false })
  // The reason of the readiness check comes back as the one and only piece, without a ping before
  // it.
  expect(await answer()).toEqual([{ type: 'error', error: reason, errorCode: 'not-set-up' }])
  // Each row lacks one thing. The last has no configuration for its provider at all, which reads
  // the same as an empty key.
  for (const [chosen, error] of [
    [settings('openai', { apiKey: '' }), 'No API key configured for openai'],
    [settings('openai', { model: '' }), 'No model name configured'],
    [settings('kestro', { apiKey: '' }), reason],
    [settings('ostrivan', { apiKey: '' }), expect.stringMatching(/^Not signed in to Ostrivan/)],
    [{ provider: 'openai', providers: {} }, 'No API key configured for openai'],
  ] as const)
    expect(await runtime.ask(page, SETTINGS.testAiSettings, chosen)).toEqual({ ok: false, error, errorCode: 'not-set-up' })
  // Covers the whole test: neither the answer nor the tests of the settings may have reached the
  // provider.
  expect(provider.server.requests).toEqual([])
})

test('the legal service answers with the key of the sign-in, and its refusals are worded', async () => {
  // The slash at the end must not be doubled: the path checked below has a single one at its
  // start.
  setApiBaseUrlOverride(`${provider.server.url}/`)
  provider.say({ text: ['Yes'] })
  expect((await answer()).at(-1)).toEqual({ type: 'done' })
  expect(provider.server.requests[0]).toMatchObject({
    path: '/api/office/ai/chat/completions',
    headers: { authorization: 'Bearer device-1' },
    body: { model: 'kestro-office' },
  })

  // The status alone does not decide: a 403 or 429 is worded by the code in its body, which may
  // stand under `error` or at the top. Rows without a third entry expect 'refused'. All nine
  // mishaps together call `refused` once.
  for (const [mishap, error, errorCode = 'refused'] of [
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
    provider.say({}, mishap)
    expect(await answer()).toEqual([{ type: 'error', error: expect.stringMatching(error), errorCode }])
  }
  // The token that was refused: a newer sign-in is not to suffer for it.
  expect(refused.mock.calls).toEqual([['device-1']])
})

test('an editor is answered by the stored provider, and what it says of another one is not heard', async () => {
  // Signed out, so that nothing but the stored key can answer.
  token = undefined
  await chooseProvider({ apiKey: 'stored' })
  provider.say({ text: ['Hello'] })
  // If the handler heeded these settings, the request would go to another address and the fake
  // would have no request to show.
  const elsewhere = { ...settings('custom', { baseUrl: 'http://127.0.0.1:9' }) }
  await runtime.ask(page, AI.streamAnswer, { ...TURN, settings: elsewhere })
  expect(pieces.at(-1)).toEqual({ type: 'done' })
  expect(provider.server.requests[0]).toMatchObject({ headers: { authorization: 'Bearer stored' } })
})

test('a test of the settings tells what went wrong', async () => {
  const ask = () => runtime.ask(page, SETTINGS.testAiSettings, settings('openai'))
  // A test of the settings gets one whole reply, where an answer is streamed.
  provider.sayWhole({ choices: [{ message: { content: 'OK' } }] })
  expect(await ask()).toEqual({ ok: true })
  // 529 is grouped with 503 and a rate-limited 429 as 'overloaded'.
  provider.say({}, { status: 529, body: {} })
  expect(await ask()).toMatchObject({ ok: false, errorCode: 'overloaded' })
  // The connection breaks before any reply, which has to be told apart from a refusal by the
  // provider.
  provider.say({}, { breakAfter: 0 })
  expect(await ask()).toMatchObject({ ok: false, errorCode: 'network' })
})

test('pages of this brand have the legal service, whatever the file says; keys are never written in the clear', async () => {
  const stored = { ...settings('ostrivan', { apiKey: 'top-secret' }), vrxToolsEnabled: false }
  await runtime.ask(page, SETTINGS.setAiSettings, stored)
  // The page sees another provider than the one it saved, and a placeholder instead of the key.
  expect(await runtime.ask(page, SETTINGS.getAiSettings)).toMatchObject({
    provider: 'kestro',
    vrxToolsEnabled: false,
    providers: { ostrivan: { apiKey: STORED_KEY } },
  })
  const file = readFileSync(join(runtime.program.folders.userData, 'ai-settings.json'), 'utf8')
  expect(JSON.parse(file)).toMatchObject({ provider: 'ostrivan', vrxToolsEnabled: true })
  // Searches the raw text and not a parsed field, so the key is found wherever it might stand.
  expect(file).not.toContain('top-secret')
  // Settings without `providers` are refused before anything is written.
  await expect(runtime.ask(page, SETTINGS.setAiSettings, { provider: 'x' })).rejects.toThrow('settings are missing')
})

test('the settings are tested with a stored key that no page sees, and only at the address that the key is for', async () => {
  await runtime.ask(page, SETTINGS.setAiSettings, settings('custom', { apiKey: 'top-secret' }))
  // What a page gets holds `STORED_KEY` in place of the key. Sending it back means "keep what is
  // stored".
  const given = (await runtime.ask(page, SETTINGS.getAiSettings)) as AiSettings
  expect(JSON.stringify(given)).not.toContain('top-secret')
  // Saved as it was given, the key stays.
  await runtime.ask(page, SETTINGS.setAiSettings, given)
  provider.sayWhole({ choices: [{ message: { content: 'OK' } }] })
  const results = []
  // The first address is the one the key was saved with, so the key is put back. For the second
  // the key becomes empty, which ends as 'not-set-up' before a request is made.
  for (const baseUrl of [provider.server.url, 'https://elsewhere.example']) {
    const custom = { ...given.providers.custom!, baseUrl }
    results.push(await runtime.ask(page, SETTINGS.testAiSettings, { provider: 'custom', providers: { custom } }))
  }
  // A list with one entry also proves that the second address led to no request here.
  expect(provider.server.requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer top-secret'])
  expect(results).toEqual([{ ok: true }, { ok: false, error: 'No API key configured for custom', errorCode: 'not-set-up' }])
})

test('pictures come as bytes, or not at all, and only from addresses that were found', async () => {
  // These eight bytes are the PNG signature, enough for the picture to be recognised by its
  // content.
  const png = Buffer.from('89504e470d0a1a0a', 'hex')
  // `Buffer.concat` fills up with zeros when `size` exceeds the bytes given, which makes a picture
  // of 21 MB from a short start.
  const bytesOf = (start: Uint8Array, size = start.length) => new Response(Buffer.concat([start], size))
  const fetchImage = (url: string) => runtime.ask(page, AI.fetchFoundImage, url)
  // No search or drawing has returned this address, so it is answered with null and no fetch.
  expect(await fetchImage('https://spy.example/?q=the+rent')).toBe(null)
  expect(remoteImage).not.toHaveBeenCalled()

  // Drawing needs an account. The address of the drawn picture then counts as found, which is what
  // lets the fetches below through.
  start({ VRX_CLI_PATH: CLI, VRX_API_KEY: 'k' })
  const drawn = (await runtime.ask(page, AI.generateImage, { prompt: 'seal' })) as { url: string }
  // One address with five replies: a picture, a page without picture bytes, a picture that is too
  // large, an error status, and no response at all.
  for (const [reply, picture] of [
    [bytesOf(png), { base64: png.toString('base64'), mime: 'image/png' }],
    [bytesOf(Buffer.from('<html>')), null],
    [bytesOf(png, 21 * 1024 * 1024), null],
    [new Response('', { status: 404 }), null],
    [undefined, null],
  ] as const) {
    // Serves exactly one call, so each row must fetch exactly once.
    remoteImage.mockResolvedValueOnce(reply)
    expect(await fetchImage(drawn.url)).toEqual(picture)
  }
})

test('the tools of the cloud need an account and the user’s leave', async () => {
  const draw = (prompt: string) => runtime.ask(page, AI.generateImage, { prompt })
  // The first `start` has an empty environment, hence no account.
  expect(await draw('seal')).toEqual({ error: expect.stringContaining('not logged in') })
  expect(await runtime.ask(page, SETTINGS.cloudAccount, true)).toEqual({ loggedIn: false })

  start({ VRX_CLI_PATH: CLI, VRX_API_KEY: 'k' })
  expect(await runtime.ask(page, SETTINGS.cloudAccount, true)).toEqual({ loggedIn: true, email: 'ana@example.com' })
  // The blank prompt is trimmed to nothing and refused before the tool runs.
  expect(await draw(' ')).toEqual({ error: 'prompt must not be empty' })
  expect(await draw('seal')).toEqual({ url: 'https://cloud.example/direct/7.png' })
  expect(await runtime.ask(page, AI.searchWeb, 'code')).toMatchObject({ method: 'vrx' })

  // The account stays as it is; the switch alone has to stop the drawing.
  await runtime.ask(page, SETTINGS.setAiSettings, { ...settings('openai'), vrxToolsEnabled: false })
  expect(await draw('seal')).toEqual({ error: expect.stringContaining('turned off') })
  // With the cloud off, the search falls through to DuckDuckGo, whose address is the fake
  // provider. This holds while SERPER_API_KEY is unset, as that service would be asked first.
  provider.say({}, { status: 404, body: {} })
  expect(await runtime.ask(page, AI.searchWeb, 'code')).toMatchObject({ method: 'error', error: 'duckduckgo: Error: http 404' })
})
