// "ai-settings.json", with the keys protected by the system. Where it cannot protect them they are kept for this run only.

import { join } from 'node:path'
import { recordOf, type JsonRecord } from '../../../common'
import { Turns, readStateFile, writeStateFile, type SecretKeeper } from '../../files'
import type { AiSettings, ProviderConfig } from '../channels'
import { resolveAiSettings, withStoredKey, type StoredAiSettings } from './ai-settings'

/** Older versions wrote keys as they are; no provider's key begins like this. */
const ENCRYPTED = 'encrypted:'

export class AiSettingsStore {
  readonly #path: string
  /** Keys that could not be written, by provider. */
  readonly #unwritten = new Map<string, string>()
  /** Encrypted keys that could not be read, as while the keyring is locked: a page that saves what it was given must not delete them. */
  readonly #unread = new Map<string, string>()
  /** Encrypting takes a while, and the last record given must be the last one written. */
  readonly #writes = new Turns()

  constructor(
    userDataFolder: string,
    private readonly keeper: SecretKeeper,
  ) {
    this.#path = join(userDataFolder, 'ai-settings.json')
  }

  /** Empty when there is no file or it cannot be read. */
  async read(): Promise<StoredAiSettings> {
    await this.#writes.end()
    return this.#readNow()
  }

  /** Keys that the page was not given stay as they are. */
  write(settings: AiSettings): Promise<void> {
    return this.#writes.take(this.#path, async () => {
      const stored = resolveAiSettings(await this.#readNow()).providers
      const providers = await eachConfig(settings.providers, async (id, config) => ({
        ...config,
        apiKey: await this.#seal(id, withStoredKey(config, stored[id]).apiKey),
      }))
      writeStateFile(this.#path, { ...settings, providers })
    })
  }

  async #readNow(): Promise<StoredAiSettings> {
    const stored = recordOf(readStateFile(this.#path)) as StoredAiSettings
    const opened: StoredAiSettings = { ...stored }
    if (typeof stored.apiKey === 'string') opened.apiKey = await this.#open('', stored.apiKey)
    if (stored.providers) {
      opened.providers = await eachConfig(stored.providers, async (id, config) => {
        const apiKey = typeof config.apiKey === 'string' ? config.apiKey : ''
        return { ...config, apiKey: apiKey ? await this.#open(id, apiKey) : (this.#unwritten.get(id) ?? '') }
      })
    }
    return opened
  }

  async #seal(id: string, apiKey: string): Promise<string> {
    this.#unwritten.delete(id)
    if (!apiKey) return this.#unread.get(id) ?? ''
    const bytes = await this.keeper.encrypt(apiKey)
    if (bytes) return ENCRYPTED + Buffer.from(bytes).toString('base64')
    this.#unwritten.set(id, apiKey)
    return ''
  }

  async #open(id: string, apiKey: string): Promise<string> {
    if (!apiKey.startsWith(ENCRYPTED)) return apiKey
    const opened = await this.keeper.decrypt(Buffer.from(apiKey.slice(ENCRYPTED.length), 'base64'))
    if (opened === undefined) this.#unread.set(id, apiKey)
    else this.#unread.delete(id)
    return opened ?? ''
  }
}

async function eachConfig(
  providers: AiSettings['providers'],
  change: (id: string, config: ProviderConfig) => Promise<ProviderConfig>,
): Promise<AiSettings['providers']> {
  const changed = Object.entries(providers).map(async ([id, config]) => [
    id,
    await change(id, recordOf(config) as JsonRecord & ProviderConfig),
  ])
  return Object.fromEntries(await Promise.all(changed)) as AiSettings['providers']
}
