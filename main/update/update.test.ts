import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startFakeServer, type FakeServer } from '../../test/fakes/http-server'
import { fakeRuntime, type FakeRuntime } from '../../test/fakes/runtime'
import { UPDATE_BOX, type UpdateState } from './channels'
import { feedBaseUrl, parseManifest, type Feed } from './feed'
import { InstalledCopy } from './installed-copy'
import { isNewer, manualDownloadUrlFor } from './release-files'
import { UpdateBox } from './update-box'
import { Updater } from './updater'

const { privateKey, publicKey: key } = generateKeyPairSync('ed25519')

function signed(release: object, by = privateKey): string {
  const line = JSON.stringify(release)
  return `${line}\n# signature: ${sign(null, Buffer.from(line), by).toString('base64')}\n`
}

test('only what the maker has signed is a release', () => {
  const release = { version: '1.2.0', files: [{ url: 'a.tar.gz', sizeBytes: 3, sha512: 'x' }] }
  expect(parseManifest(signed(release), key)).toEqual(release)
  const foreign = generateKeyPairSync('ed25519').privateKey
  for (const manifest of [signed(release, foreign), signed(release).replace('1.2.0', '9.9.9'), JSON.stringify(release), '']) {
    expect(() => parseManifest(manifest, key)).toThrow()
  }
  expect(() => parseManifest(signed({ ...release, version: '1/../..' }), key)).toThrow()
})

test('newer versions are told from older ones', () => {
  const newer = ['0.10.0 0.9.9', '1.0.0 1.0.0-beta.2', '1.0.0-beta.10 1.0.0-beta.2', '1.0.1-beta.1 1.0.0']
  expect(newer.map(pair => isNewer(...(pair.split(' ') as [string, string])))).toEqual([true, true, true, true])
  expect([isNewer('1.0.0', '1.0.0'), isNewer('0.9.0', '1.0.0')]).toEqual([false, false])
})

test('the address of the feed is a secure one, and each system finds its installer there', () => {
  expect(feedBaseUrl('https://u.example/releases//?a=1#b')).toBe('https://u.example/releases/')
  for (const address of ['http://u.example/', 'https://me:word@u.example/', 'releases', '']) expect(feedBaseUrl(address)).toBeUndefined()
  const urlFor = (platform: string, arch: string, ...names: string[]) => {
    const files = names.map(url => ({ url, sizeBytes: 0, sha512: '' }))
    return manualDownloadUrlFor({ baseUrl: 'https://u.example/r/', key }, { version: '1', files }, { platform, arch })
  }
  const macs = ['App-1.2.0-arm64.dmg', 'App-1.2.0.dmg']
  expect(urlFor('darwin', 'arm64', ...macs)).toBe('https://u.example/r/App-1.2.0-arm64.dmg')
  expect(urlFor('darwin', 'x64', ...macs)).toBe('https://u.example/r/App-1.2.0.dmg')
  expect(urlFor('darwin', 'x64', 'App-universal.dmg')).toBe('https://u.example/r/App-universal.dmg')
  expect(urlFor('win32', 'x64', ...macs)).toBeUndefined()
  expect(urlFor('linux', 'x64', 'https://elsewhere.example/a%20b-linux-x64.tar.gz')).toBe('https://u.example/r/a%20b-linux-x64.tar.gz')
})

const ARCHIVE = 'app-linux-x64.tar.gz'

let folder: string
let server: FakeServer
let runtime: FakeRuntime
let manifests: Record<string, string>
let archive: Buffer

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  folder = mkdtempSync(join(tmpdir(), 'update-'))
  mkdirSync(join(folder, 'app/versions/1.0.0'), { recursive: true })
  symlinkSync('versions/1.0.0', join(folder, 'app/current'))
  manifests = {}
  server = await startFakeServer(({ path }, response) => {
    const answer = path === `/${ARCHIVE}` ? archive : manifests[path]
    response.writeHead(answer ? 200 : 404).end(answer)
  })
  runtime = fakeRuntime()
})
afterEach(async () => {
  vi.restoreAllMocks()
  runtime.dispose()
  await server.close()
  rmSync(folder, { recursive: true })
})

/** A version whose program ends with this code when it is tried. */
function packVersion(exitCode: number): Buffer {
  const version = join(folder, 'packed/2.0.0')
  mkdirSync(version, { recursive: true })
  writeFileSync(join(version, 'node'), `#!/bin/sh\nexit ${exitCode}\n`)
  chmodSync(join(version, 'node'), 0o755)
  execFileSync('tar', ['-czf', join(folder, ARCHIVE), '-C', join(folder, 'packed'), '2.0.0'])
  return readFileSync(join(folder, ARCHIVE))
}

function releaseOf(bytes: Buffer, version = '2.0.0') {
  return { version, files: [{ url: ARCHIVE, sizeBytes: bytes.length, sha512: createHash('sha512').update(bytes).digest('base64') }] }
}

test('a version that is damaged or does not start here leaves the old one as it was', async () => {
  const copy = (await InstalledCopy.of(join(folder, 'app/versions/1.0.0')))!
  const feed: Feed = { baseUrl: `${server.url}/`, key }
  const prepare = (announced: Buffer, sent = announced) => {
    archive = sent
    return copy.prepare(feed, '2.0.0', releaseOf(announced).files[0]!, () => undefined)
  }
  const good = packVersion(0)
  await expect(prepare(good, good.subarray(0, -1))).rejects.toMatchObject({ code: 'damaged' })
  await expect(prepare(good, Buffer.concat([good, good]))).rejects.toMatchObject({ code: 'damaged' })
  await expect(prepare(packVersion(1))).rejects.toMatchObject({ code: 'does-not-start' })
  expect(readdirSync(join(folder, 'app/versions'))).toEqual(['1.0.0'])
  copy.use('2.0.0')
  expect(readlinkSync(join(folder, 'app/current'))).toBe('versions/1.0.0')
  await prepare(packVersion(0))
  copy.use('2.0.0')
  expect(existsSync(join(folder, 'app/current/node'))).toBe(true)
})

test('the version before this one stays, and nothing of an update that was interrupted', async () => {
  const versions = join(folder, 'app/versions')
  for (const name of ['0.8.0', '0.9.0', '2.0.0.part']) mkdirSync(join(versions, name))
  utimesSync(join(versions, '0.8.0'), 1, 1)
  writeFileSync(join(versions, '2.0.0.tar.gz'), 'half')
  await (await InstalledCopy.of(join(versions, '1.0.0')))!.removeOldVersions()
  expect(readdirSync(versions)).toEqual(['0.9.0', '1.0.0'])
})

test('a copy that the system keeps, or another user, does not update itself', async () => {
  expect(await InstalledCopy.of(folder)).toBeUndefined()
  mkdirSync(join(folder, 'linked/versions/1.0.0'), { recursive: true })
  expect(await InstalledCopy.of(join(folder, 'linked/versions/1.0.0'))).toBeUndefined()
})

test('an offer is made once, fails into a road by hand, and comes back when the user looks for it', async () => {
  const resources = join(folder, 'app/versions/1.0.0/build/resources')
  mkdirSync(resources, { recursive: true })
  const encoded = key.export({ format: 'der', type: 'spki' }).toString('base64')
  writeFileSync(join(resources, 'app-update.yml'), `url: ${server.url.replace('http:', 'https:')}\nkey: ${encoded}\n`)
  const realFetch = fetch
  vi.spyOn(globalThis, 'fetch').mockImplementation((url, options) => realFetch(String(url as URL).replace('https:', 'http:'), options))
  const window = (await runtime.openPage('shell')).window
  const openUrl = vi.fn()
  const box = new UpdateBox(runtime.channels)
  const program = { ...runtime.program, isPackaged: true, version: '1.0.0', folders: { ...runtime.program.folders, resources } }
  const updater = new Updater({ program, window: () => window, box, openUrl })
  await updater.start('beta')

  const good = packVersion(0)
  archive = good
  manifests['/latest.yml'] = signed(releaseOf(archive))
  expect(await updater.checkForUpdatesNow()).toBe(true)
  let page = window.views().at(-1)!
  const ask = (request: string) => runtime.ask(page as never, request)
  const state = async () => (await ask(UPDATE_BOX.requests.getState)) as UpdateState
  expect(await state()).toMatchObject({ phase: 'available', version: '2.0.0', currentVersion: '1.0.0' })

  archive = Buffer.from('not what was announced')
  for (const phase of ['error', 'manual']) {
    await ask(UPDATE_BOX.requests.download)
    await expect.poll(async () => (await state()).phase).toBe(phase)
  }
  await ask(UPDATE_BOX.requests.openDownload)
  expect(openUrl).toHaveBeenCalledWith(`${server.url.replace('http:', 'https:')}/${ARCHIVE}`)

  page.close()
  expect(box.isOpen).toBe(false)
  expect(await updater.checkForUpdatesNow()).toBe(true)
  expect(box.isOpen).toBe(true)
  page = window.views().at(-1)!
  archive = good
  server.requests.length = 0
  await Promise.all([ask(UPDATE_BOX.requests.download), ask(UPDATE_BOX.requests.download)])
  await expect.poll(async () => (await state()).phase).toBe('downloaded')
  expect(server.requests).toHaveLength(1)
  manifests['/latest.yml'] = signed(releaseOf(archive, '0.9.0'))
  expect(await updater.checkForUpdatesNow()).toBe(false)
})

test('an offer comes once, and when nobody writes', async () => {
  const { window } = await runtime.openPage('shell')
  const rests: (() => void)[] = []
  window.untilRest = () => new Promise(resolve => rests.push(resolve))
  const box = new UpdateBox(runtime.channels)
  const actions = { download: vi.fn(), install: vi.fn(), later: vi.fn(), openDownload: vi.fn() }
  const offer = () => box.show(window, actions, { phase: 'available', version: '2.0.0', currentVersion: '1.0.0', percent: 0 })
  offer()
  box.close()
  offer()
  offer()
  expect([box.isOpen, window.views()]).toEqual([true, []])
  for (const rest of rests) rest()
  await expect.poll(() => window.views()).toHaveLength(1)
})
