// What every protocol does alike: send the request, watch that the provider stays alive, and read its reply as it comes.

import { BUILD_BRAND, CodedError } from '../../../common'
import type { AgentMessage, AgentToolDef, AiChatResult, AiToolCall, ProviderConfig } from '../channels'
import { throwIfCreditsNotice } from './credits'
import { fetchFromHost, readText } from '../../web'
import { AiStatusError } from './failures'
import { LONGEST_REPLY, readEvents } from './reply-events'
import { createStreamWatchdog, type StreamWatchdog } from './watchdog'

/** One step of a conversation: the model answers, or asks for tools. */
export interface AiTurn {
  config: ProviderConfig
  system: string
  messages: readonly AgentMessage[]
  tools: readonly AgentToolDef[]
  maxTokens: number
}

export interface AiStreamCallbacks {
  signal: AbortSignal
  onDelta: (text: string) => void
  onReasoningDelta?: (text: string) => void
  onToolCall: (call: AiToolCall) => void
  /** "max_tokens" when the answer was cut off. */
  onStopReason?: (reason: string) => void
  onActivity?: () => void
  /** The provider begins the turn again: what was reported is void. */
  onRestart?: () => void
  /** Awaited before more of the reply is read. */
  keepPace?: () => Promise<void>
}

export interface AiRequest {
  /** May end with a slash. */
  baseUrl: string
  /** Begins with one. */
  path: string
  headers: Record<string, string>
  body: Record<string, unknown>
  /** Stands before the status in the text of a failure. */
  prefix: string
  /** Words the failure of a request that got no reply. */
  sendFailure?: (error: unknown) => Error
}

/** What a protocol makes of the reply. Whatever it throws ends the turn. */
export interface ReplyReader {
  readEvent(event: object): void
  endOfEvents(): void
  /** A whole reply that came in place of a stream. */
  readWhole(body: string): void
}

/** Tells the cloud which of its clients asks. */
const ATTRIBUTION = { 'X-Agent-Type': 'dovetrail' }

const LONGEST_ERROR = 64 * 1024

export async function streamReply(request: AiRequest, callbacks: AiStreamCallbacks, reader: ReplyReader): Promise<void> {
  const watchdog = createStreamWatchdog(callbacks.signal)
  const onBytes = () => {
    watchdog.touch()
    callbacks.onActivity?.()
    return watchdog.waitFor(callbacks.keepPace?.())
  }
  await watchdog.guard(async () => {
    const response = await send(request, watchdog.signal)
    await onBytes()
    if (!response.body) throw new AiStatusError(request.prefix, response.status, '')
    if (isJson(response)) {
      const body = await readText(response.body, LONGEST_REPLY, watchdog.signal)
      throwIfCreditsNotice(body)
      return reader.readWhole(body)
    }
    await readEvents(response.body, onBytes, event => reader.readEvent(event), watchdog.signal)
    reader.endOfEvents()
  })
}

/** One question, answered whole. `answerOf` takes the text out of the reply's JSON. */
export async function askOnce(
  request: AiRequest,
  watchdog: StreamWatchdog,
  answerOf: (reply: unknown) => string,
  emptyAnswer: string,
): Promise<AiChatResult> {
  try {
    const response = await send(request, watchdog.signal)
    watchdog.touch()
    const content = answerOf(JSON.parse(await readText(response.body, LONGEST_REPLY, watchdog.signal)))
    return content ? { ok: true, content } : { ok: false, error: emptyAnswer }
  } catch (error) {
    if (error instanceof AiStatusError) return { ok: false, error: error.message }
    throw error
  }
}

async function send({ baseUrl, path, headers, body, prefix, sendFailure }: AiRequest, signal: AbortSignal): Promise<Response> {
  // The client would refuse such a header with a message that shows the key.
  if (Object.values(headers).some(value => !/^[\x20-\x7e]*$/.test(value))) {
    throw new CodedError('key-refused', 'The API key holds characters that no key has')
  }
  const response = await fetchFromHost(baseUrl.replace(/\/$/, '') + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers, ...ostrivanAttributionHeaders(baseUrl) },
    body: JSON.stringify(body),
    signal,
  }).catch((error: unknown) => {
    throw sendFailure?.(error) ?? error
  })
  if (!response.ok) throw new AiStatusError(prefix, response.status, await readText(response.body, LONGEST_ERROR, signal))
  return response
}

function ostrivanAttributionHeaders(baseUrl: string): Record<string, string> {
  return baseUrl.startsWith(BUILD_BRAND.cloudSiteUrl) ? ATTRIBUTION : {}
}

function isJson(response: Response): boolean {
  return response.headers.get('content-type')?.includes('application/json') ?? false
}
