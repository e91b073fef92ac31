/*
 * Runs sign-in, the command-line tool and the slide endpoint against a fake site and a fake tool
 * program. Each test gets a fresh temporary folder and a fresh server; the credentials file and
 * the log of tool calls both live in that folder, so nothing carries over. Sign-in tests steer the
 * server through its queue of approvals and its map of replies. Tool tests steer the program
 * through environment variables, then read back the arguments it logged.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startFakeCloudSite, type FakeCloudSite } from '../../../test/fakes/cloud-site'
import {
  CloudSignIn,
  CloudTool,
  vrxAnalyzeMedia,
  vrxConvertPdfToDocx,
  vrxGenerateImage,
  vrxImageSearch,
  vrxLoginInfo,
  vrxSlideGenerate,
  vrxWebSearch,
  type LoginProgress,
} from '.'
import { vrxListPastProjects } from './tool-commands'

/**
 * Reversible and easy to recognise: the prefix shows that a text went through `encrypt`, and bytes
 * without it give undefined instead of an error.
 */
const KEEPER = {
  encrypt: async (secret: string) => Buffer.from(`sealed:${Buffer.from(secret).toString('base64')}`),
  decrypt: async (bytes: Uint8Array) => {
    const text = Buffer.from(bytes).toString()
    return text.startsWith('sealed:') ? Buffer.from(text.slice(7), 'base64').toString() : undefined
  },
}

let folder: string
let site: FakeCloudSite
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dovetrail-cloud-'))
  site = await startFakeCloudSite()
})
// One test closes the server itself, so the close here may be the second for the same server.
afterEach(async () => {
  rmSync(folder, { recursive: true })
  await site.server.close()
})

/**
 * Each call builds a new object over the same folder, so whatever it reads can only have come from
 * the file. The base address ends in a slash, which the constructor has to cut off.
 */
const signIn = () => new CloudSignIn(KEEPER, { DOVETRAIL_AUTH_DIR: folder, VRX_BASE_URL: `${site.server.url}/` })
const authFile = () => join(folder, 'auth.json')

/**
 * Resolves at the first progress that is not an address, with everything heard up to then. A
 * sign-in cancelled by a newer one reports no end, so its promise would stay open.
 */
function logIn(account: CloudSignIn): Promise<LoginProgress[]> {
  const heard: LoginProgress[] = []
  return new Promise(resolve => {
    account.startDovetrailLogin(progress => {
      heard.push(progress)
      if (progress.phase !== 'url') resolve(heard)
    })
  })
}

test('an approved sign-in leaves one protected key; the next replaces it, and signing out revokes it', async () => {
  const account = signIn()
  // The sign-in has to poll past both of these before it is approved.
  site.approvals.push('pending', 'pending')
  expect(await logIn(account)).toEqual([{ phase: 'url', url: `${site.server.url}/approve`, expiresInSec: 60 }, { phase: 'success' }])
  // Already false here, because the sign-in is cleared before its listener hears of the success.
  expect(account.dovetrailLoginInFlight()).toBe(false)
  expect(await account.dovetrailApiKey()).toBe('token-1')
  expect(readFileSync(authFile(), 'utf8')).toMatch(/^sealed:/)
  // The mask drops the file type bits, leaving the permissions: read and write for the owner,
  // nothing for others.
  expect(statSync(authFile()).mode & 0o777).toBe(0o600)
  expect(await signIn().loadDovetrailAuth()).toEqual({ apiKey: 'token-1', keyId: 'k1', accessToken: 'a1' })

  await logIn(account)
  // The older key is revoked after the success is told, so for a moment the site may hold both;
  // hence the poll.
  await expect.poll(() => [...site.keys]).toEqual([['k2', 'token-2']])
  await account.dovetrailLogout()
  expect([await account.dovetrailApiKey(), site.keys.size, await signIn().dovetrailApiKey()]).toEqual(['', 0, ''])
})

test('each way in which a sign-in fails has its reason', async () => {
  // Each row breaks one step. The first reply lacks the address to open, the second is neither
  // pending nor approved, and the last has no record to take a message from, so the fixed text is
  // used. A path with a leading slash is taken whole; the others go under the sign-in prefix.
  for (const [path, reply, error] of [
    ['device_code', { status: 200, body: { device_code: 'd' } }, 'network'],
    ['token', { status: 200, body: { status: 'denied' } }, 'expired'],
    ['session', { status: 403, body: {} }, 'session failed (HTTP 403)'],
    ['/api/api_tokens/create', { status: 200, body: { message: 'Too many keys' } }, 'Too many keys'],
    ['/api/api_tokens/create', { status: 500, body: 'oops' }, 'API key creation failed'],
  ] as const) {
    site.replies.clear()
    site.replies.set(path.startsWith('/') ? path : `/api/office_addin_auth/${path}`, reply)
    expect((await logIn(signIn())).at(-1)).toEqual({ phase: 'error', error })
  }
  // With no server the first request fails, so the error comes without an address before it.
  await site.server.close()
  expect(await logIn(signIn())).toEqual([{ phase: 'error', error: 'network' }])
})

test('a newer sign-in silences the older one; a wish to be signed in waits for the one under way', async () => {
  const account = signIn()
  // Enough pending answers to keep the first sign-in polling while the next ones are asked for.
  site.approvals.push(...Array<string>(20).fill('pending'))
  const first = vi.fn()
  account.startDovetrailLogin(first)
  await expect.poll(() => first).toHaveBeenCalledTimes(1)
  const openUrl = vi.fn()
  account.ensureDovetrailLogin(openUrl)
  // Nothing is awaited between this and the new sign-in, which aborts the older one at once, so
  // the older one cannot pick up the approval.
  site.approvals.length = 0
  expect((await logIn(account)).at(-1)).toEqual({ phase: 'success' })
  expect(first).toHaveBeenCalledTimes(1)
  expect(openUrl).not.toHaveBeenCalled()
  account.ensureDovetrailLogin(openUrl)
  await expect.poll(() => openUrl).toHaveBeenCalledWith(`${site.server.url}/approve`)
  // The file is written before the sign-in stops counting as under way, so waiting here keeps that
  // write ahead of the folder's removal.
  await expect.poll(() => account.dovetrailLoginInFlight()).toBe(false)
})

test('a file that an older version wrote in the clear is read; one without a key counts as none', async () => {
  // None of these texts has the keeper's prefix, so `decrypt` gives undefined for each. The last
  // is broken JSON and must read as no key, not throw.
  for (const [text, key] of [
    ['{"api_key":"old"}', 'old'],
    ['{"api_key":""}', ''],
    ['{', ''],
  ] as const) {
    writeFileSync(authFile(), text)
    expect(await signIn().dovetrailApiKey()).toBe(key)
  }
})

const CLI = fileURLToPath(new URL('../../../test/fakes/vrx-cli.mjs', import.meta.url))

/**
 * The environment is spread last, so a test can override any of the defaults, for instance with an
 * empty program path.
 */
function tool(environment: Record<string, string> = {}): CloudTool {
  return new CloudTool(signIn(), folder, { VRX_CLI_PATH: CLI, VRX_API_KEY: 'key', FAKE_VRX_LOG: join(folder, 'calls'), ...environment })
}

/**
 * One JSON record per line; without the trim, the last line break would leave an empty text that
 * cannot be parsed.
 */
const calls = () =>
  readFileSync(join(folder, 'calls'), 'utf8')
    .trim()
    .split('\n')
    .map(line => JSON.parse(line) as { command: string; args: string[]; key: string; proxy?: string })

test('the tool may be used with a key and a program, unless it is turned off', async () => {
  expect(await tool().hasVrxAuth()).toBe(true)
  expect(await tool({ AI_SEARCH_DISABLE_VRX: '1' }).hasVrxAuth()).toBe(false)
  expect(await tool({ VRX_CLI_PATH: '' }).hasVrxAuth()).toBe(false)
  await expect(tool({ VRX_CLI_PATH: '' }).runVrx(['search'], 1000)).rejects.toThrow('not installed')
  // A path that names no file is noticed only when the program is run, so the error carries what
  // was written to stderr.
  await expect(tool({ VRX_CLI_PATH: join(folder, 'none.mjs') }).runVrx(['search'], 5000)).rejects.toThrow('stderr:')
})

test('every command reads what it needs from the output, whatever was logged before', async () => {
  const cloud = tool({ https_proxy: 'http://proxy.example:1' })
  // The commands run side by side, so the order of the log is not fixed and the arguments are
  // looked up by command below.
  const results = await Promise.all([
    vrxWebSearch(cloud, '--help'),
    vrxImageSearch(cloud, 'seal'),
    vrxGenerateImage(cloud, { prompt: '--image_urls x', aspectRatio: '1:1' }),
    vrxAnalyzeMedia(cloud, { mediaUrls: ['https://a.example/1'], requirements: '-v' }),
    vrxListPastProjects(cloud, { offset: 0, limit: 5 }),
    vrxLoginInfo(cloud),
  ])
  expect(results).toEqual([
    { results: [{ title: 'Civil code', url: 'https://law.example/1', snippet: 'Article 1' }], answer: 'Yes' },
    [{ title: '', imageUrl: 'https://pics.example/b.png', sourceUrl: 'https://pics.example/b', source: 'pics.example', width: 20 }],
    { url: 'https://cloud.example/direct/7.png', taskId: 't1' },
    'A seal',
    {
      projects: [
        { projectId: 'p1', type: '', title: 'Lease', ctime: '', projectUrl: 'https://cloud.example/p1' },
        { projectId: 'p2', type: 'doc', title: '', ctime: '', projectUrl: '/agents?id=p2' },
      ],
      total: 2,
      hasMore: true,
    },
    { email: 'ana@example.com', plan: 'plus', creditBalance: 12.5 },
  ])
  // A text that looks like an option must not become one.
  const sent = new Map(calls().map(({ command, args }) => [command, args]))
  expect(sent.get('search')).toEqual([' --help', '--output', 'json'])
  expect(sent.get('img')).toEqual([' --image_urls x', '--aspect_ratio', '1:1', '--output', 'json'])
  // An offset of 0 and an empty list of types add no option.
  expect(sent.get('projects')).toEqual(['--limit', '5', '--output', 'json'])
  expect(calls()[0]).toMatchObject({ key: 'key', proxy: 'http://proxy.example:1' })
})

test('what the tool says of a failure reaches the caller', async () => {
  const replying = (command: string, reply: string) => tool({ FAKE_VRX_REPLIES: JSON.stringify({ [command]: reply }) })
  await expect(vrxWebSearch(replying('search', 'crash'), 'x')).rejects.toThrow(/stderr: the tool broke/)
  await expect(vrxWebSearch(replying('search', 'nothing'), 'x')).rejects.toThrow('No JSON found in vrx output: [info]')
  await expect(vrxWebSearch(replying('search', '{"status":"error","message":"No credit"}'), 'x')).rejects.toThrow(
    'vrx returned an error: No credit',
  )
  await expect(vrxConvertPdfToDocx(replying('convert', '{"data":{}}'), '/a.pdf')).rejects.toThrow(
    'file_convert returned no link: {"data":{}}',
  )
  // Failing to resolve the address does not lose the image: the unresolved address is returned.
  expect((await vrxGenerateImage(replying('download', 'crash'), { prompt: 'x' })).url).toBe('https://cloud.example/api/files/7')
  expect(await vrxLoginInfo(replying('login-info', 'crash'))).toBe(undefined)
})

test('slides come from the tool endpoint', async () => {
  const base = `${site.server.url}/tools`
  const { bytes, model } = await vrxSlideGenerate(tool(), { brief: 'Lease', images: [], title: 'T' }, base)
  expect([Buffer.from(bytes).toString(), model]).toEqual(['deck', 'm1'])
  expect(site.server.requests[0]).toMatchObject({
    body: { brief: 'Lease', title: 'T' },
    headers: { 'x-api-key': 'key', 'x-agent-type': 'dovetrail' },
  })
  expect(site.server.requests[0]!.body).not.toHaveProperty('images')
  // The reply is HTTP 200, so it is the status in the body that must make the call fail.
  site.replies.set('/tools/slide_generate', { status: 200, body: { status: 'busy' } })
  await expect(vrxSlideGenerate(tool(), { brief: 'Lease' }, base)).rejects.toThrow('tool_cli /slide_generate failed: busy')
})
