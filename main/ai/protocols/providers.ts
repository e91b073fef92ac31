// Which protocol each provider speaks, where, and with which differences.

import { BUILD_BRAND, CodedError, errorText, metaOf } from '../../../common'
import type { AgentMessage, AiChatResult, ProviderConfig } from '../channels'
import { AI_CHAT_RESPONSE_TIMEOUT_MS, createStreamWatchdog, type AiStreamCallbacks, type AiTurn } from '../transport'
import { chatAnthropic, streamAnthropic } from './anthropic'
import { chatGemini, streamGemini } from './gemini'
import { chatOpenAiCompatible, modelHasFixedSampling, streamOpenAiCompatible, type OpenAiOptions } from './openai-compatible'

type AiEndpoint =
  | { protocol: 'anthropic' | 'gemini'; baseUrl: string }
  | ({ protocol: 'openai-compatible'; baseUrl: string } & OpenAiOptions)

interface AiProviderAdapter {
  /** A sign-in to the service or to the cloud, or a key that the user types. */
  auth: 'device-token' | 'vrx-login' | 'api-key'
  /** Takes images in the user's messages. */
  vision: boolean
  resolveEndpoint(config: ProviderConfig): AiEndpoint
}

const DEEPSEEK_NON_THINKING = { thinking: { type: 'disabled' } }

const OSTRIVAN_LLM_BASE_URLS = {
  anthropic: `${BUILD_BRAND.cloudSiteUrl}/api/anthropic`,
  gemini: `${BUILD_BRAND.cloudSiteUrl}/api/llm_proxy/gemini/v1beta`,
  openai: `${BUILD_BRAND.cloudSiteUrl}/api/llm_proxy/v1`,
}

const AI_PROVIDER_ADAPTERS: Record<string, AiProviderAdapter> = {
  kestro: {
    auth: 'device-token',
    vision: true,
    resolveEndpoint: ({ baseUrl = '' }) => ({ protocol: 'openai-compatible', baseUrl }),
  },
  ostrivan: { auth: 'vrx-login', vision: true, resolveEndpoint: ostrivanEndpoint },
  anthropic: { auth: 'api-key', vision: true, resolveEndpoint: vendorEndpoint('anthropic', 'anthropic') },
  gemini: { auth: 'api-key', vision: true, resolveEndpoint: vendorEndpoint('gemini', 'gemini') },
  deepseek: openAiVendor('deepseek', { bodyExtras: DEEPSEEK_NON_THINKING }),
  openai: openAiVendor('openai', { useMaxCompletionTokens: true }),
  kimi: openAiVendor('kimi', { omitTemperature: true }),
  glm: { ...openAiVendor('glm'), vision: false },
  qwen: { ...openAiVendor('qwen'), vision: false },
  doubao: openAiVendor('doubao'),
  minimax: { ...openAiVendor('minimax'), vision: false },
  xai: openAiVendor('xai'),
  mistral: { ...openAiVendor('mistral'), vision: false },
  openrouter: openAiVendor('openrouter'),
  custom: {
    auth: 'api-key',
    vision: true,
    resolveEndpoint(config) {
      if (!config.baseUrl) throw new CodedError('not-set-up', 'A custom provider requires a Base URL')
      return openAiEndpoint(config.baseUrl, config)
    },
  },
}

function getProviderAdapter(provider: string): AiProviderAdapter {
  const adapter = Object.hasOwn(AI_PROVIDER_ADAPTERS, provider) ? AI_PROVIDER_ADAPTERS[provider] : undefined
  if (!adapter) throw new CodedError('not-set-up', `Unknown provider: ${provider}`)
  return adapter
}

/** Completes after the last callback. An abort of the callbacks' signal ends it with a failure. */
export async function streamForProvider(provider: string, turn: AiTurn, callbacks: AiStreamCallbacks): Promise<void> {
  const endpoint = getProviderAdapter(provider).resolveEndpoint(turn.config)
  const sent = { ...turn, messages: withoutUnsupportedImages(provider, turn.messages) }
  switch (endpoint.protocol) {
    case 'anthropic':
      return streamAnthropic(endpoint.baseUrl, sent, callbacks)
    case 'gemini':
      return streamGemini(endpoint.baseUrl, sent, callbacks)
    case 'openai-compatible':
      return streamOpenAiCompatible(endpoint.baseUrl, sent, callbacks, endpoint)
  }
}

export async function chatForProvider(
  provider: string,
  config: ProviderConfig,
  system: string,
  user: string,
  signal?: AbortSignal,
): Promise<AiChatResult> {
  let endpoint: AiEndpoint
  try {
    endpoint = getProviderAdapter(provider).resolveEndpoint(config)
  } catch (error) {
    return { ok: false, error: errorText(error) }
  }
  const watchdog = createStreamWatchdog(signal, AI_CHAT_RESPONSE_TIMEOUT_MS)
  return watchdog.guard(async () => {
    switch (endpoint.protocol) {
      case 'anthropic':
        return chatAnthropic(watchdog, endpoint.baseUrl, config, system, user)
      case 'gemini':
        return chatGemini(watchdog, endpoint.baseUrl, config, system, user)
      case 'openai-compatible':
        return chatOpenAiCompatible(watchdog, endpoint.baseUrl, config, system, user, endpoint)
    }
  })
}

/** A model that sees no pictures answers to the text alone. */
function withoutUnsupportedImages(provider: string, messages: readonly AgentMessage[]): readonly AgentMessage[] {
  if (getProviderAdapter(provider).vision) return messages
  return messages.map(message => (message.role === 'user' ? { role: 'user', text: message.text } : message))
}

function openAiVendor(id: string, options: OpenAiOptions = {}): AiProviderAdapter {
  const { defaultBaseUrl } = metaOf(id)!
  return {
    auth: 'api-key',
    vision: true,
    resolveEndpoint: config => openAiEndpoint(config.baseUrl || defaultBaseUrl, config, options),
  }
}

function openAiEndpoint(baseUrl: string, { model }: ProviderConfig, options: OpenAiOptions = {}): AiEndpoint {
  const omitTemperature = options.omitTemperature || modelHasFixedSampling(model)
  return { protocol: 'openai-compatible', baseUrl, ...options, ...(omitTemperature && { omitTemperature }) }
}

function vendorEndpoint(id: string, protocol: 'anthropic' | 'gemini'): AiProviderAdapter['resolveEndpoint'] {
  const { defaultBaseUrl } = metaOf(id)!
  return ({ baseUrl }) => ({ protocol, baseUrl: baseUrl || defaultBaseUrl })
}

/** The cloud passes a request on to the vendor of its model. */
function ostrivanEndpoint(config: ProviderConfig): AiEndpoint {
  if (config.model.startsWith('claude')) return { protocol: 'anthropic', baseUrl: OSTRIVAN_LLM_BASE_URLS.anthropic }
  if (config.model.startsWith('gemini')) return { protocol: 'gemini', baseUrl: OSTRIVAN_LLM_BASE_URLS.gemini }
  return openAiEndpoint(OSTRIVAN_LLM_BASE_URLS.openai, config)
}
