// Answers that a page asks for: streamed piece by piece, or a single question with a whole answer.

import { errorText, getUiLang } from '../../common'
import type { Page } from '../../runtime/types'
import {
  AI_EVENTS,
  type AiChatRequest,
  type AiChatResult,
  type AiReadiness,
  type AiSettings,
  type AiStreamChunk,
  type AiStreamRequest,
  type ProviderConfig,
} from './channels'
import { readSettings, type AiHost } from './host'
import { authText, kestroAiFailure, kestroProviderPatch } from './kestro-route'
import { chatForProvider, streamForProvider } from './protocols'
import { resolveAiSettings, withStoredKey } from './settings'
import { tAi } from './texts'
import { aiErrorCode, isAiOverloadedError } from './transport'

const MAX_TOKENS = 8192
const PING_INTERVAL_MS = 5000

type Piece = AiStreamChunk extends infer Chunk ? (Chunk extends AiStreamChunk ? Omit<Chunk, 'requestId'> : never) : never

export class AiTurns {
  readonly #active = new Map<string, AbortController>()

  constructor(private readonly host: AiHost) {}

  async readiness(): Promise<AiReadiness> {
    const settings = await readSettings(this.host)
    const reason = refusalOf(settings.provider, await readyConfig(settings, this.host))
    return reason === undefined ? { ready: true } : { ready: false, reason }
  }

  /** Ends after the last piece. A turn goes on when its page is closed. */
  async stream(page: Page, request: AiStreamRequest): Promise<void> {
    const { requestId, settings, system, messages, tools = [], maxTokens = MAX_TOKENS } = request
    const tell = (piece: Piece) => page.push(AI_EVENTS.streamChunk, { requestId, ...piece })
    // From here on the page may cancel, also while its key is looked up.
    const controller = new AbortController()
    this.#active.set(requestId, controller)
    let stopReason: string | undefined
    let lastPingMs = -Infinity
    let apiKey = ''
    try {
      const config = await readyConfig(settings, this.host)
      const refusal = refusalOf(settings.provider, config)
      if (!config || refusal) return tell({ type: 'error', error: refusal ?? '', errorCode: 'not-set-up' })
      apiKey = config.apiKey
      await streamForProvider(
        settings.provider,
        { config, system, messages, tools, maxTokens },
        {
          signal: controller.signal,
          onDelta: text => tell({ type: 'delta', text }),
          onReasoningDelta: text => tell({ type: 'reasoning', text }),
          onToolCall: toolCall => tell({ type: 'tool-call', toolCall }),
          onStopReason: reason => (stopReason = reason),
          onActivity() {
            if (performance.now() - lastPingMs < PING_INTERVAL_MS) return
            lastPingMs = performance.now()
            tell({ type: 'ping' })
          },
          onRestart() {
            stopReason = undefined
            tell({ type: 'restart' })
          },
        },
      )
      tell({ type: 'done', ...(stopReason !== undefined && { stopReason }) })
    } catch (error) {
      if (controller.signal.aborted) return tell({ type: 'done' })
      const wording = this.#serviceWording(settings.provider, error, apiKey)
      const errorCode = wording === undefined ? aiErrorCode(error) : undefined
      tell({ type: 'error', error: wording ?? errorText(error), ...(errorCode && { errorCode }) })
    } finally {
      if (this.#active.get(requestId) === controller) this.#active.delete(requestId)
    }
  }

  cancel(requestId: string): void {
    this.#active.get(requestId)?.abort()
  }

  async chat({ settings, system, user }: AiChatRequest): Promise<AiChatResult> {
    const { provider } = settings
    const config = await readyConfig(settings, this.host)
    const refusal = refusalOf(provider, config)
    if (!config || refusal) return { ok: false, error: refusal ?? '' }
    try {
      const result = await chatForProvider(provider, config, system, user)
      if (result.ok) return result
      const wording = this.#serviceWording(provider, result.error, config.apiKey)
      return { ok: false, error: wording ?? (isAiOverloadedError(result.error) ? tAi('errAiBusy') : result.error) }
    } catch (error) {
      return { ok: false, error: isAiOverloadedError(error) ? tAi('errAiBusy') : String(error) }
    }
  }

  #serviceWording(provider: string, failure: unknown, apiKey: string): string | undefined {
    return provider === 'kestro' ? kestroAiFailure(failure, getUiLang(), this.host.service, apiKey) : undefined
  }
}

/** The provider's configuration with the key that a sign-in gives. */
async function readyConfig({ provider, providers }: AiSettings, host: AiHost): Promise<ProviderConfig | undefined> {
  const { tool, service } = host
  const config = withStoredKey(providers[provider], resolveAiSettings(await host.settings.read()).providers[provider])
  if (provider === 'kestro') {
    const patch = await kestroProviderPatch(service)
    return patch ? { ...config, ...patch } : config
  }
  if (provider === 'ostrivan' && config && !config.apiKey) return { ...config, apiKey: await tool.vrxApiKey() }
  return config
}

/** Why there can be no answer yet, in the user's words. */
function refusalOf(provider: string, config: ProviderConfig | undefined): string | undefined {
  if (config?.apiKey) return config.model ? undefined : tAi('errNoModel')
  if (provider === 'ostrivan') return tAi('errVrxNotLoggedIn')
  return provider === 'kestro' ? authText(getUiLang(), 'signInRequired') : tAi('errNoApiKey', { provider })
}
