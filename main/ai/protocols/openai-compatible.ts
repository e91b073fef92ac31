// The OpenAI chat completions format, which most providers speak, each with small differences.

import { listOf, recordOf, textOf } from '../../../common'
import type { AgentMessage, AiChatResult, AiToolCall, ProviderConfig } from '../channels'
import {
  askOnce,
  httpBodyDetail,
  streamReply,
  type AiRequest,
  type AiStreamCallbacks,
  type AiTurn,
  type ReplyReader,
  type StreamWatchdog,
} from '../transport'
import { parseReply, throwIfError, toolCall } from './wire'

export interface OpenAiOptions {
  /**
   * Leaves out the temperature, which otherwise goes out as 0.3 in streamed and single requests
   * alike.
   */
  omitTemperature?: boolean
  /**
   * Sends the limit of a streamed turn as max_completion_tokens instead of max_tokens. A single
   * chat sends no limit, so it does not read this option.
   */
  useMaxCompletionTokens?: boolean
  /** Fields added to the request. */
  bodyExtras?: Record<string, unknown>
}

const TEMPERATURE = { temperature: 0.3 }

/** A model's name may follow that of its vendor: "openai/gpt-5.5". */
const FIXED_SAMPLING = /(?:^|\/)(?:kimi-k3|gpt-5)/
/**
 * Matches at the start of the name or after a slash, in either case: "MiniMax-M2" and
 * "vendor/deepseek-v4" match, "my-minimax-m2" does not.
 */
const ECHOES_REASONING = /(?:^|\/)(?:minimax-m|deep-?seek-v4)/i

export function streamOpenAiCompatible(
  baseUrl: string,
  turn: AiTurn,
  callbacks: AiStreamCallbacks,
  { omitTemperature, useMaxCompletionTokens, bodyExtras }: OpenAiOptions = {},
): Promise<void> {
  const { config, system, messages, tools, maxTokens } = turn
  const functions = tools.map(({ name, description, inputSchema }) => ({
    type: 'function',
    function: { name, description, parameters: inputSchema },
  }))
  // The order of the fields matters: bodyExtras may replace what stands before it, such as the
  // temperature, but stream comes last and stays true, as the reader of events needs.
  const request = requestOf(baseUrl, config, {
    model: config.model,
    [useMaxCompletionTokens ? 'max_completion_tokens' : 'max_tokens']: maxTokens,
    messages: openAiMessages(system, messages, modelEchoesReasoning(config.model)),
    ...(functions.length > 0 && { tools: functions }),
    ...(!omitTemperature && TEMPERATURE),
    ...bodyExtras,
    stream: true,
  })
  return streamReply(request, callbacks, openAiReader(callbacks))
}

export function chatOpenAiCompatible(
  watchdog: StreamWatchdog,
  baseUrl: string,
  config: ProviderConfig,
  system: string,
  user: string,
  { omitTemperature, bodyExtras }: OpenAiOptions = {},
): Promise<AiChatResult> {
  // A single question has no earlier thoughts to send back, whatever the model.
  const messages = openAiMessages(system, [{ role: 'user', text: user }], false)
  const request = requestOf(baseUrl, config, { model: config.model, messages, ...(!omitTemperature && TEMPERATURE), ...bodyExtras })
  const answerOf = (reply: unknown) => textOf(recordOf(firstChoice(reply).message).content)
  return askOnce(request, watchdog, answerOf, 'AI returned an empty response')
}

/** Such models refuse a request that sets a temperature. */
export function modelHasFixedSampling(model: string): boolean {
  return FIXED_SAMPLING.test(model)
}

/** Such models think worse when they do not get back what they thought before. */
function modelEchoesReasoning(model: string): boolean {
  return ECHOES_REASONING.test(model)
}

function openAiMessages(system: string, messages: readonly AgentMessage[], echoesReasoning: boolean): object[] {
  // flatMap is needed because one tool message of the program becomes several messages here, one
  // for each result.
  return [{ role: 'system', content: system }, ...messages.flatMap(message => openAiMessage(message, echoesReasoning))]
}

function openAiMessage(message: AgentMessage, echoesReasoning: boolean): object[] {
  switch (message.role) {
    case 'user': {
      const { text, images = [] } = message
      // The format takes a picture as an address, so the bytes are put into a data URL:
      // "data:image/png;base64,...".
      const pictures = images.map(({ base64, mime }) => ({ type: 'image_url', image_url: { url: `data:${mime};base64,${base64}` } }))
      // Without pictures the content stays a plain string, even an empty one; with pictures it is
      // a list, from which empty text is left out.
      return [{ role: 'user', content: pictures.length > 0 ? [...(text ? [{ type: 'text', text }] : []), ...pictures] : text }]
    }
    case 'assistant': {
      // Beside tool calls an empty text is sent as null; with neither text nor calls a placeholder
      // is sent. Reasoning goes along only for the models that need it back.
      const { text, reasoning, toolCalls = [] } = message
      return [
        {
          role: 'assistant',
          content: text || (toolCalls.length > 0 ? null : '(no content)'),
          ...(echoesReasoning && reasoning && { reasoning_content: reasoning }),
          ...(toolCalls.length > 0 && { tool_calls: toolCalls.map(sentCall) }),
        },
      ]
    }
    case 'tool':
      // The format has no mark for a failed tool, so only the output can tell the model of the
      // failure.
      return message.results.map(({ id, output }) => ({ role: 'tool', tool_call_id: id, content: output }))
  }
}

/**
 * Arguments travel as JSON text, not as an object. The provider's own data goes back under
 * extra_content, the field from which addPiece took it.
 */
function sentCall({ id, name, input, providerData }: AiToolCall): object {
  return {
    id,
    type: 'function',
    function: { name, arguments: JSON.stringify(input) },
    ...(providerData && { extra_content: providerData }),
  }
}

function requestOf(baseUrl: string, { apiKey }: ProviderConfig, body: Record<string, unknown>): AiRequest {
  return { baseUrl, path: '/chat/completions', headers: { Authorization: `Bearer ${apiKey}` }, body, prefix: '' }
}

/**
 * A call that is still being put together: json grows piece by piece and is parsed only when the
 * call is reported.
 */
interface OpenCall {
  id: string
  name: string
  json: string
  providerData?: Record<string, unknown>
}

function openAiReader({ onDelta, onReasoningDelta, onToolCall, onStopReason, onRestart }: AiStreamCallbacks): ReplyReader {
  // Keyed by the index of the call, because pieces of several calls may arrive mixed.
  const open = new Map<number, OpenCall>()
  let hasContent = false
  let hasFinished = false
  let isCutOff = false
  let abnormalFinish = ''

  const say = (text: string) => {
    if (!text) return
    hasContent = true
    onDelta(text)
  }
  const think = (text: string) => {
    // Thoughts do not count as content: a reply of nothing but reasoning is still treated as
    // empty.
    if (text) onReasoningDelta?.(text)
  }
  const reportCalls = () => {
    // With no open calls this is -Infinity, which does no harm because the loop then does not run.
    const highest = Math.max(...open.keys())
    // Calls are reported by index and not by arrival. If 0 and 1 are open and the answer was cut
    // off, only 1 is marked truncated, since 0 was complete before it began.
    for (const [index, { id, name, json, providerData }] of [...open].toSorted(([one], [other]) => one - other)) {
      if (!name) continue
      hasContent = true
      onToolCall({
        ...toolCall(id, name, json),
        ...(isCutOff && index === highest && { truncated: true }),
        ...(providerData && { providerData }),
      })
    }
    // This runs at the finish reason and again at the end of the stream; clearing the map keeps a
    // call from being reported twice.
    open.clear()
  }

  return {
    readEvent(event) {
      const { error, kestro_restart: restart } = event as Record<string, unknown>
      throwIfError(error, 'Model stream error')
      // The service starts the answer over in the same stream. All that was gathered is dropped,
      // or pieces of the old calls would run into the new ones, and onRestart tells the caller.
      if (restart === true) {
        open.clear()
        hasContent = hasFinished = isCutOff = false
        abnormalFinish = ''
        return onRestart?.()
      }
      const { delta, finish_reason: finishReason } = firstChoice(event)
      const { reasoning_content: reasoning, reasoning: otherReasoning, content, tool_calls: calls } = recordOf(delta)
      // Providers name this field differently; reasoning_content wins when both are present.
      think(textOf(reasoning ?? otherReasoning))
      say(textOf(content))
      listOf(calls).forEach((call, position) => addPiece(open, call, position))
      if (!textOf(finishReason)) return
      hasFinished = true
      // Must be set before reportCalls(), which marks the last call by it. Other unexpected
      // reasons, such as "content_filter", become an error only if no content came.
      if (finishReason === 'length') isCutOff = true
      else if (finishReason !== 'stop' && finishReason !== 'tool_calls') abnormalFinish = textOf(finishReason)
      reportCalls()
    },
    endOfEvents() {
      // Picks up calls of a stream that ended without giving a finish reason.
      reportCalls()
      if (!hasContent && abnormalFinish) throw new Error(`The model returned no content (finish_reason=${abnormalFinish})`)
      // A proper finish with nothing to say is accepted; a stream that merely stops without
      // content is not.
      if (!hasContent && !hasFinished) throw new Error('The model returned no content (empty stream)')
      if (isCutOff) onStopReason?.('max_tokens')
    },
    readWhole(body) {
      const reply = parseReply(body, 'The model')
      throwIfError(recordOf(reply).error, 'Model error')
      const { message, finish_reason: finishReason } = firstChoice(reply)
      const { reasoning_content: reasoning, content, tool_calls: calls } = recordOf(message)
      isCutOff = finishReason === 'length'
      think(textOf(reasoning))
      say(textOf(content))
      // Each call of a whole reply is complete, so its position is forced as the index; otherwise
      // two calls with the same index would be merged.
      listOf(calls).forEach((call, position) => addPiece(open, { ...call, index: position }, position))
      reportCalls()
      // Stricter than for a stream: an empty whole reply fails even with a finish reason.
      if (!hasContent) throw new Error(`The model returned no content: ${httpBodyDetail(body)}`)
      if (isCutOff) onStopReason?.('max_tokens')
    },
  }
}

/** Some providers send the whole name with every piece, others cut it in two. */
function addPiece(open: Map<number, OpenCall>, piece: Record<string, unknown>, position: number): void {
  // Some pieces carry no index; their place in the list then stands in for it.
  const index = typeof piece.index === 'number' ? piece.index : position
  const call = open.get(index) ?? { id: '', name: '', json: '' }
  open.set(index, call)
  const { name, arguments: json } = recordOf(piece.function)
  // A later piece usually has no id, so the first one is kept.
  call.id = textOf(piece.id) || call.id
  // "search" followed by "search" stays "search", while "get_" followed by "weather" becomes
  // "get_weather". A later piece without a name leaves the name as it was.
  call.name = textOf(name).startsWith(call.name) ? textOf(name) : call.name + textOf(name)
  call.json += textOf(json)
  if (typeof piece.extra_content === 'object' && piece.extra_content !== null) call.providerData = recordOf(piece.extra_content)
}

/**
 * An event may come without choices, for instance one that only reports usage. The callers
 * destructure the result unchecked, so it has to be a record even then.
 */
function firstChoice(event: unknown): Record<string, unknown> {
  return recordOf(listOf(recordOf(event).choices)[0])
}
