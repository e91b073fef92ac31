// Which protocol each provider speaks, where, and with which differences.

import { BUILD_BRAND, CodedError, errorText, metaOf } from '../../../common'
import type { AgentMessage, AiChatResult, ProviderConfig } from '../channels'
import { AI_CHAT_RESPONSE_TIMEOUT_MS, createStreamWatchdog, type AiStreamCallbacks, type AiTurn, type StreamWatchdog } from '../transport'
import { chatAnthropic, streamAnthropic } from './anthropic'
import { chatGemini, streamGemini } from './gemini'
import { chatOpenAiCompatible, modelHasFixedSampling, streamOpenAiCompatible, type OpenAiOptions } from './openai-compatible'

/** The options are those of an OpenAI-compatible provider; the others have none. */
interface AiProtocol {
  /**
   * Reports through the callbacks and resolves without a value, while chat gives its whole answer
   * as the result.
   */
  stream(baseUrl: string, turn: AiTurn, callbacks: AiStreamCallbacks, options: OpenAiOptions): Promise<void>
  chat(
    watchdog: StreamWatchdog,
    baseUrl: string,
    config: ProviderConfig,
    system: string,
    user: string,
    options: OpenAiOptions,
  ): Promise<AiChatResult>
}

/**
 * Extends the options so that one object serves twice: streamForProvider and chatForProvider read
 * the protocol and address from it, then pass the same object on as the options.
 */
interface AiEndpoint extends OpenAiOptions {
  protocol: AiProtocol
  baseUrl: string
}

interface AiProviderAdapter {
  /** Takes images in the user's messages. */
  vision: boolean
  /**
   * Runs anew for each request, so a changed address or model takes effect on the next one. It may
   * throw when the configuration is not usable.
   */
  resolveEndpoint(config: ProviderConfig): AiEndpoint
}

const ANTHROPIC: AiProtocol = { stream: streamAnthropic, chat: chatAnthropic }
const GEMINI: AiProtocol = { stream: streamGemini, chat: chatGemini }
const OPENAI_COMPATIBLE: AiProtocol = { stream: streamOpenAiCompatible, chat: chatOpenAiCompatible }

const DEEPSEEK_NON_THINKING = { thinking: { type: 'disabled' } }

const OSTRIVAN_LLM_BASE_URLS = {
  anthropic: `${BUILD_BRAND.cloudSiteUrl}/api/anthropic`,
  gemini: `${BUILD_BRAND.cloudSiteUrl}/api/llm_proxy/gemini/v1beta`,
  openai: `${BUILD_BRAND.cloudSiteUrl}/api/llm_proxy/v1`,
}

/**
 * Built while the module loads, so the constants that it reads must stand above it. Where an entry
 * spreads openAiVendor(), vision: false has to come after the spread, or the vendor's true would
 * win.
 */
const AI_PROVIDER_ADAPTERS: Record<string, AiProviderAdapter> = {
  kestro: {
    vision: true,
    resolveEndpoint: ({ baseUrl = '' }) => ({ protocol: OPENAI_COMPATIBLE, baseUrl }),
  },
  ostrivan: { vision: true, resolveEndpoint: ostrivanEndpoint },
  anthropic: { vision: true, resolveEndpoint: vendorEndpoint('anthropic', ANTHROPIC) },
  gemini: { vision: true, resolveEndpoint: vendorEndpoint('gemini', GEMINI) },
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
    vision: true,
    resolveEndpoint(config) {
      // There is no default address to fall back on here, so both a missing and an empty one are
      // refused before any request.
      if (!config.baseUrl) throw new CodedError('not-set-up', 'A custom provider requires a Base URL')
      return openAiEndpoint(config.baseUrl, config)
    },
  },
}

function getProviderAdapter(provider: string): AiProviderAdapter {
  // Looks at own keys only, so a name such as constructor, which objects inherit, counts as
  // unknown and does not return a function in place of an adapter.
  const adapter = Object.hasOwn(AI_PROVIDER_ADAPTERS, provider) ? AI_PROVIDER_ADAPTERS[provider] : undefined
  if (!adapter) throw new CodedError('not-set-up', `Unknown provider: ${provider}`)
  return adapter
}

/** Completes after the last callback. An abort of the callbacks' signal ends it with a failure. */
export async function streamForProvider(provider: string, turn: AiTurn, callbacks: AiStreamCallbacks): Promise<void> {
  // A bad set-up throws here, and since the function is async the caller sees a rejected promise,
  // where chatForProvider returns a result instead.
  const endpoint = getProviderAdapter(provider).resolveEndpoint(turn.config)
  // A shallow copy: the caller's turn keeps its own messages, with their images.
  const sent = { ...turn, messages: withoutUnsupportedImages(provider, turn.messages) }
  return endpoint.protocol.stream(endpoint.baseUrl, sent, callbacks, endpoint)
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
    // Only finding the endpoint is covered by this try. Failures of the request itself arise in
    // the guard below and are not turned into a result here.
    endpoint = getProviderAdapter(provider).resolveEndpoint(config)
  } catch (error) {
    return { ok: false, error: errorText(error) }
  }
  const watchdog = createStreamWatchdog(signal, AI_CHAT_RESPONSE_TIMEOUT_MS)
  return watchdog.guard(() => endpoint.protocol.chat(watchdog, endpoint.baseUrl, config, system, user, endpoint))
}

/** A model that sees no pictures answers to the text alone. */
function withoutUnsupportedImages(provider: string, messages: readonly AgentMessage[]): readonly AgentMessage[] {
  if (getProviderAdapter(provider).vision) return messages
  // Rebuilds the user's messages from role and text alone, so anything else on them is dropped as
  // well. Other messages pass through as the same objects.
  return messages.map(message => (message.role === 'user' ? { role: 'user', text: message.text } : message))
}

function openAiVendor(id: string, options: OpenAiOptions = {}): AiProviderAdapter {
  // Runs at load time for each vendor in the table. An id that metaOf does not know would
  // therefore break the import of this module, not just one request.
  const { defaultBaseUrl } = metaOf(id)!
  return {
    vision: true,
    // Uses || and not ??, so an address left as an empty string also falls back to the default.
    resolveEndpoint: config => openAiEndpoint(config.baseUrl || defaultBaseUrl, config, options),
  }
}

function openAiEndpoint(baseUrl: string, { model }: ProviderConfig, options: OpenAiOptions = {}): AiEndpoint {
  // Either the vendor or the model can rule out a temperature: kimi does so for any model, while
  // for openrouter it depends on the model named.
  const omitTemperature = options.omitTemperature || modelHasFixedSampling(model)
  // Spreading false adds nothing, so the options gain omitTemperature only when it is needed.
  return { protocol: OPENAI_COMPATIBLE, baseUrl, ...options, ...(omitTemperature && { omitTemperature }) }
}

function vendorEndpoint(id: string, protocol: AiProtocol): AiProviderAdapter['resolveEndpoint'] {
  const { defaultBaseUrl } = metaOf(id)!
  return ({ baseUrl }) => ({ protocol, baseUrl: baseUrl || defaultBaseUrl })
}

/** The cloud passes a request on to the vendor of its model. */
function ostrivanEndpoint(config: ProviderConfig): AiEndpoint {
  // Goes by the start of the model's name, with case counting: claude-x takes the Anthropic
  // protocol, but anthropic/claude-x falls through to the OpenAI-compatible one. The configured
  // address is not used in any of the three cases.
  if (config.model.startsWith('claude')) return { protocol: ANTHROPIC, baseUrl: OSTRIVAN_LLM_BASE_URLS.anthropic }
  if (config.model.startsWith('gemini')) return { protocol: GEMINI, baseUrl: OSTRIVAN_LLM_BASE_URLS.gemini }
  return openAiEndpoint(OSTRIVAN_LLM_BASE_URLS.openai, config)
}
