// The user's choice of a provider: what a stored record, old or incomplete, stands for.

import { AI_PROVIDERS, metaOf } from '../../../common'
import { STORED_KEY, type AiSettings, type ProviderConfig } from '../channels'

/** As it lies in the file; older versions wrote one flat configuration without providers. */
export type StoredAiSettings = Partial<AiSettings & ProviderConfig>

const RETIRED_MODELS: Record<string, Record<string, string>> = {
  deepseek: { 'deepseek-chat': 'deepseek-v4-flash', 'deepseek-reasoner': 'deepseek-v4-flash' },
}

function defaultAiSettings(): AiSettings {
  const providers = AI_PROVIDERS.map(({ id, defaultModel, needsBaseUrl }): [string, ProviderConfig] => [
    id,
    { apiKey: '', model: defaultModel, ...(needsBaseUrl && { baseUrl: '' }) },
  ])
  return { provider: 'ostrivan', providers: Object.fromEntries(providers), vrxToolsEnabled: true }
}

export function resolveAiSettings(stored: StoredAiSettings): AiSettings {
  const defaults = defaultAiSettings()
  if (!stored.providers) {
    const { apiKey, model = '', baseUrl } = stored
    if (apiKey) defaults.providers.custom = { apiKey: apiKey.trim(), model, baseUrl: (baseUrl || metaOf('openai')!.defaultBaseUrl).trim() }
    return defaults
  }
  const providers = Object.entries({ ...defaults.providers, ...stored.providers }).map(([id, config]) => [id, cleanConfig(id, config)])
  return {
    provider: stored.provider ?? defaults.provider,
    providers: Object.fromEntries(providers) as AiSettings['providers'],
    vrxToolsEnabled: stored.vrxToolsEnabled ?? true,
  }
}

/** The provider that answers: the cloud stands in for every incomplete choice. */
export function activeProvider({ provider, providers }: AiSettings): string {
  if (provider === 'kestro' || provider === 'ostrivan') return provider
  const meta = metaOf(provider)
  const config = providers[provider]
  const isComplete = meta && config?.apiKey && config.model && (!meta.needsBaseUrl || config.baseUrl)
  return isComplete ? provider : 'ostrivan'
}

export function cloudToolsEnabled({ vrxToolsEnabled }: StoredAiSettings): boolean {
  return vrxToolsEnabled !== false
}

/** The settings as a page may see them. */
export function withoutKeys(settings: AiSettings): AiSettings {
  const providers = Object.entries(settings.providers).map(([id, config]) => [id, { ...config, apiKey: config.apiKey && STORED_KEY }])
  return { ...settings, providers: Object.fromEntries(providers) as AiSettings['providers'] }
}

/** Puts the stored key back. It goes only to the address that it was stored with. */
export function withStoredKey<Config extends ProviderConfig | undefined>(config: Config, stored: ProviderConfig | undefined): Config {
  if (config?.apiKey !== STORED_KEY) return config
  return { ...config, apiKey: stored && (stored.baseUrl ?? '') === (config.baseUrl ?? '').trim() ? stored.apiKey : '' }
}

function cleanConfig(id: string, config: ProviderConfig): ProviderConfig {
  const { apiKey = '', model, baseUrl } = config as Partial<ProviderConfig>
  const successor = RETIRED_MODELS[id]?.[model ?? '']
  return {
    ...config,
    apiKey: apiKey.trim(),
    ...(successor && { model: successor }),
    ...(baseUrl !== undefined && { baseUrl: baseUrl.trim() }),
  }
}
