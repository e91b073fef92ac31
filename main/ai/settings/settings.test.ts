/*
 * Exercises the settings in two ways: the first test passes raw records straight to the resolving
 * functions, the others send settings through a store to a real file and back. Each test gets its
 * own temporary folder, so nothing written by one reaches another. A second store on the same
 * folder acts as another run, because the two share the file but not the keys that a store holds
 * in memory.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeRuntime } from '../../../test/fakes/runtime'
import type { AiSettings } from '../channels'
import { AiSettingsStore, activeProvider, cloudToolsEnabled, resolveAiSettings } from '.'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'dovetrail-ai-'))))
afterEach(() => rmSync(folder, { recursive: true }))

const file = () => join(folder, 'ai-settings.json')

test('old and incomplete records resolve to something that works', () => {
  const config = (more: object) => ({ apiKey: 'k', model: 'm', ...more })
  // Each row holds a stored record, the part of the resolved settings that must match, and the
  // provider then in use. Fields left out of the second are not compared, so {} there leaves only
  // the provider to check.
  for (const [stored, expected, active] of [
    [
      {},
      {
        provider: 'ostrivan',
        vrxToolsEnabled: true,
        providers: { openai: { apiKey: '', model: 'gpt-5.6-terra' }, custom: { baseUrl: '' } },
      },
      'ostrivan',
    ],
    // The flat form of older versions fills the custom provider, but does not choose it.
    [
      { apiKey: ' k ', model: 'm' },
      { provider: 'ostrivan', providers: { custom: { apiKey: 'k', model: 'm', baseUrl: 'https://api.openai.com/v1' } } },
      'ostrivan',
    ],
    [
      { providers: { deepseek: config({ model: 'deepseek-chat' }) }, provider: 'deepseek' },
      { providers: { deepseek: config({ model: 'deepseek-v4-flash' }) } },
      'deepseek',
    ],
    [
      { providers: { openai: config({ apiKey: ' k\n', model: 'deepseek-chat' }) }, provider: 'openai' },
      { providers: { openai: config({ model: 'deepseek-chat' }) } },
      'openai',
    ],
    [{ providers: { openai: config({ model: '' }) }, provider: 'openai' }, {}, 'ostrivan'],
    [
      { providers: { custom: config({ baseUrl: ' ' }) }, provider: 'custom', vrxToolsEnabled: false },
      { vrxToolsEnabled: false, providers: { custom: { baseUrl: '' } } },
      'ostrivan',
    ],
    [{ providers: { custom: config({ baseUrl: 'http://a' }) }, provider: 'custom' }, {}, 'custom'],
    [{ providers: { later: config({}) }, provider: 'later' }, { provider: 'later', providers: { later: config({}) } }, 'ostrivan'],
  ] as const) {
    const settings = resolveAiSettings(stored as never)
    expect(settings).toMatchObject(expected)
    // The choice and the provider in use may differ: the row with "later" keeps it as the choice,
    // yet "ostrivan" is used.
    expect(activeProvider(settings)).toBe(active)
    expect(Object.keys(settings.providers).length).toBeGreaterThanOrEqual(15)
  }
  expect([{}, { vrxToolsEnabled: false }].map(cloudToolsEnabled)).toEqual([true, false])
})

const SETTINGS: AiSettings = {
  provider: 'openai',
  providers: { openai: { apiKey: 'sk-секрет', model: 'm' }, xai: { apiKey: '', model: 'g' } },
}

test('keys are written only in a protected form, and read back', async () => {
  const runtime = fakeRuntime()
  runtime.dispose()
  const store = new AiSettingsStore(folder, runtime.secrets)
  expect(await store.read()).toEqual({})
  // Neither write waits for the other, so this depends on the store's queue: the record given
  // last, with "openai", must be the one in the file.
  await Promise.all([store.write({ ...SETTINGS, provider: 'xai' }), store.write(SETTINGS)])
  expect(await store.read()).toEqual(SETTINGS)
  expect(readFileSync(file(), 'utf8')).not.toContain('секрет')
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toMatchObject({ provider: 'openai', providers: { xai: SETTINGS.providers.xai } })

  // While the keyring is locked a page gets no key, and deletes none when it saves what it got.
  const locked = new AiSettingsStore(folder, { encrypt: async () => undefined, decrypt: async () => undefined })
  // Decryption gives undefined here, so the store remembers the encrypted text under the
  // provider's id and hands out an empty key.
  const withoutKey = (await locked.read()) as AiSettings
  expect(withoutKey.providers.openai!.apiKey).toBe('')
  // Sealing that empty key puts the remembered encrypted text back, which the first store can
  // still open.
  await locked.write(withoutKey)
  expect(await store.read()).toEqual(SETTINGS)

  // Keys without the "encrypted:" prefix are returned as they stand.
  writeFileSync(file(), JSON.stringify(SETTINGS))
  expect(await store.read()).toEqual(SETTINGS)
})

test('without protection a key lasts for the run and is written nowhere', async () => {
  const keeper = { encrypt: async () => undefined, decrypt: async () => undefined }
  const store = new AiSettingsStore(folder, keeper)
  await store.write(SETTINGS)
  // The file holds an empty key by now; the real one comes from the store's memory.
  expect(await store.read()).toEqual(SETTINGS)
  expect(readFileSync(file(), 'utf8')).not.toContain('sk-')
  expect((await new AiSettingsStore(folder, keeper).read()).providers!.openai!.apiKey).toBe('')
  // Unlike in the locked case, no encrypted text is remembered, so the empty key really clears the
  // one held in memory.
  await store.write({ ...SETTINGS, providers: { openai: { apiKey: '', model: 'm' } } })
  expect((await store.read()).providers!.openai!.apiKey).toBe('')
})
