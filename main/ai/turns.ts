// Answers that a page asks for: streamed piece by piece. And the single question that tests the settings.

import { errorText, getUiLang } from '../../common'
import type { Page } from '../../runtime/types'
import { AnswerPieces } from './answer-pieces'
import type { AiErrorCode, AiReadiness, AiSettings, AiStreamRequest, AnswerPiece, ProviderConfig } from './channels'
import { readSettings, type AiHost } from './host'
import { authText, kestroAiFailure, kestroProviderPatch } from './kestro-route'
import { chatForProvider, streamForProvider } from './protocols'
import { resolveAiSettings, withStoredKey } from './settings'
import { tAi } from './texts'
import { aiErrorCode } from './transport'

const MAX_TOKENS = 8192
const PING_INTERVAL_MS = 5000
/** Far beyond the greatest number of tokens, which a provider need not heed; a page cannot show more. */
const MOST_CHARS = 400_000

const CONNECTION_TEST = { system: 'You are a connectivity test. Reply with the single word OK.', user: 'ping' }

export class AiTurns {
  readonly #active = new Map<string, AbortController>()

  constructor(private readonly host: AiHost) {}

  async readiness(): Promise<AiReadiness> {
    const settings = await readSettings(this.host)
    const reason = refusalOf(settings.provider, await readyConfig(settings, this.host))
    return { ready: reason === undefined, ...(reason !== undefined && { reason }), canDraw: await this.host.tool.hasVrxAuth() }
  }

  /** Ends when the page has the last piece. A turn goes on when its page is closed. */
  async stream(page: Page, request: AiStreamRequest): Promise<void> {
    const { requestId } = request
    const pieces = new AnswerPieces(page, requestId)
    // From here on the page may cancel, also while its key is looked up.
    const controller = new AbortController()
    this.#active.set(requestId, controller)
    try {
      pieces.add(await this.#answer(request, pieces, controller))
      await pieces.taken()
    } finally {
      if (this.#active.get(requestId) === controller) this.#active.delete(requestId)
    }
  }

  cancel(requestId: string): void {
    this.#active.get(requestId)?.abort()
  }

  async test(settings: AiSettings): Promise<{ ok: true } | { ok: false; error: string; errorCode?: AiErrorCode }> {
    const { provider } = settings
    const config = await readyConfig(settings, this.host)
    const refusal = refusalOf(provider, config)
    if (!config || refusal) return { ok: false, error: refusal ?? '', errorCode: 'not-set-up' }
    try {
      const result = await chatForProvider(provider, config, CONNECTION_TEST.system, CONNECTION_TEST.user)
      if (result.ok) return { ok: true }
      const wording = this.#serviceWording(provider, result.error, config.apiKey)
      if (wording !== undefined) return { ok: false, error: wording, errorCode: 'refused' }
      return { ok: false, error: result.error, errorCode: aiErrorCode(result.error) }
    } catch (error) {
      return { ok: false, error: errorText(error), errorCode: aiErrorCode(error) }
    }
  }

  /** The last piece tells how the turn ended. */
  async #answer(
    { system, messages, tools = [], maxTokens = MAX_TOKENS }: AiStreamRequest,
    pieces: AnswerPieces,
    controller: AbortController,
  ): Promise<AnswerPiece> {
    let stopReason: string | undefined
    let lastPingMs = -Infinity
    let length = 0
    let provider = ''
    let apiKey = ''
    const say = (type: 'delta' | 'reasoning', text: string): void => {
      length += text.length
      if (length <= MOST_CHARS) return pieces.add({ type, text })
      stopReason = 'max_tokens'
      controller.abort()
    }
    try {
      const settings = await readSettings(this.host)
      provider = settings.provider
      const config = await readyConfig(settings, this.host)
      const refusal = refusalOf(provider, config)
      if (!config || refusal) return failure(refusal ?? '', 'not-set-up')
      apiKey = config.apiKey
      await streamForProvider(
        provider,
        { config, system, messages, tools, maxTokens },
        {
          signal: controller.signal,
          onDelta: text => say('delta', text),
          onReasoningDelta: text => say('reasoning', text),
          onToolCall: toolCall => pieces.add({ type: 'tool-call', toolCall }),
          onStopReason: reason => (stopReason = reason),
          onActivity() {
            if (performance.now() - lastPingMs < PING_INTERVAL_MS) return
            lastPingMs = performance.now()
            pieces.add({ type: 'ping' })
          },
          onRestart() {
            stopReason = undefined
            pieces.add({ type: 'restart' })
          },
          keepPace: () => pieces.taken(),
        },
      )
      return { type: 'done', ...(stopReason !== undefined && { stopReason }) }
    } catch (error) {
      if (controller.signal.aborted) return { type: 'done', ...(length > MOST_CHARS && { stopReason: 'max_tokens' }) }
      const wording = this.#serviceWording(provider, error, apiKey)
      return wording === undefined ? failure(errorText(error), aiErrorCode(error)) : failure(wording, 'refused')
    }
  }

  #serviceWording(provider: string, failure: unknown, apiKey: string): string | undefined {
    return provider === 'kestro' ? kestroAiFailure(failure, getUiLang(), this.host.service, apiKey) : undefined
  }
}

function failure(error: string, errorCode: AiErrorCode | undefined): AnswerPiece {
  return { type: 'error', error, ...(errorCode && { errorCode }) }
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
