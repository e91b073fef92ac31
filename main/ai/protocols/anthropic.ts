// The Anthropic Messages API.

import { errorCode, errorText, listOf, recordOf, textOf } from '../../../common'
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

/**
 * The Messages API refuses a request without max_tokens, and chatAnthropic is given no limit by
 * its caller, so it sends this one.
 */
const CHAT_MAX_TOKENS = 8192

/**
 * Turns one agent turn into a streamed request. The reader is built over the same callbacks as the
 * request, so text, tool calls and the stop reason reach the caller through them and the promise
 * carries no answer.
 */
export function streamAnthropic(baseUrl: string, turn: AiTurn, callbacks: AiStreamCallbacks): Promise<void> {
  const { config, system, messages, tools, maxTokens } = turn
  const offered = tools.map(({ name, description, inputSchema }) => ({ name, description, input_schema: inputSchema }))
  const request = requestOf(baseUrl, config, {
    model: config.model,
    max_tokens: maxTokens,
    system,
    messages: anthropicMessages(messages),
    ...(offered.length > 0 && { tools: offered }),
    stream: true,
  })
  return streamReply({ ...request, sendFailure }, callbacks, anthropicReader(callbacks))
}

export function chatAnthropic(
  watchdog: StreamWatchdog,
  baseUrl: string,
  config: ProviderConfig,
  system: string,
  user: string,
): Promise<AiChatResult> {
  // One question without history or tools, so the message is written out here and does not go
  // through anthropicMessages.
  const messages = [{ role: 'user', content: user }]
  const request = requestOf(baseUrl, config, { model: config.model, max_tokens: CHAT_MAX_TOKENS, system, messages })
  // A reply may hold several blocks. Those that are not text count as empty, and the rest are
  // joined with nothing between: "Par" and "is" give "Paris".
  const answerOf = (reply: unknown) =>
    listOf(recordOf(reply).content)
      .map(block => (block.type === 'text' ? textOf(block.text) : ''))
      .join('')
  return askOnce(request, watchdog, answerOf, 'Claude returned an empty response')
}

/**
 * Tool results go back as a user message, since the API has no role for tools; all results of one
 * message stay together, each tied to its call by tool_use_id.
 */
function anthropicMessages(messages: readonly AgentMessage[]): object[] {
  return messages.map(message => {
    switch (message.role) {
      case 'user':
        return { role: 'user', content: message.images?.length ? userBlocks(message.text, message.images) : message.text }
      case 'assistant': {
        const calls = (message.toolCalls ?? []).map(({ id, name, input }) => ({ type: 'tool_use', id, name, input }))
        const blocks = [...textBlocks(message.text), ...calls]
        // The API refuses empty content, so an assistant message with neither text nor calls gets
        // a placeholder.
        return { role: 'assistant', content: blocks.length > 0 ? blocks : textBlocks('(no content)') }
      }
      case 'tool':
        return {
          role: 'user',
          content: message.results.map(({ id, output, isError }) => ({
            type: 'tool_result',
            tool_use_id: id,
            content: output,
            ...(isError && { is_error: true }),
          })),
        }
    }
  })
}

function userBlocks(text: string, images: readonly { base64: string; mime: string }[]): object[] {
  const pictures = images.map(({ base64, mime }) => ({ type: 'image', source: { type: 'base64', media_type: mime, data: base64 } }))
  return [...textBlocks(text), ...pictures]
}

function textBlocks(text: string): object[] {
  // Empty text gives no block at all, because the API refuses a text block that is empty.
  return text ? [{ type: 'text', text }] : []
}

function requestOf(baseUrl: string, { apiKey }: ProviderConfig, body: Record<string, unknown>): AiRequest {
  const headers = {
    'x-api-key': apiKey,
    'anthropic-version': '2023-06-01',
    'anthropic-dangerous-direct-browser-access': 'true',
  }
  return { baseUrl, path: '/v1/messages', headers, body, prefix: 'Claude ' }
}

function sendFailure(error: unknown): Error {
  // Anything can be thrown, even null; Object() makes the destructuring work on it.
  const { cause } = Object(error) as { cause?: unknown }
  // Node's fetch reports little more than "fetch failed" and keeps the reason in cause, so its
  // code is added, as in "cause=ECONNREFUSED", or its text when it has no code.
  const reason = cause === undefined ? '' : ` cause=${errorCode(cause) ?? errorText(cause)}`
  return new Error(`Claude fetch failed: ${errorText(error)}${reason}`, { cause: error })
}

/** Tools are called when the answer is complete, since a cut answer shows only then. */
function anthropicReader({ onDelta, onToolCall, onStopReason }: AiStreamCallbacks): ReplyReader {
  // Tool blocks that have started but not stopped, by block index. Their input arrives as pieces
  // of JSON text that can be parsed only once joined.
  const open = new Map<unknown, { id: string; name: string; json: string }>()
  // Finished calls wait here until finish(), because the stop reason arrives after the blocks have
  // closed.
  const calls: AiToolCall[] = []
  let hasText = false
  let stopReason = ''

  const say = (text: string) => {
    if (!text) return
    hasText = true
    onDelta(text)
  }
  const finish = () => {
    const last = calls.at(-1)
    // The token limit cuts the answer at its end, so only the last call can be incomplete.
    if (last && stopReason === 'max_tokens') last.truncated = true
    for (const call of calls) onToolCall(call)
    if (stopReason) onStopReason?.(stopReason)
  }

  return {
    readEvent(event) {
      const { type, index = 0, content_block: block, delta, error } = event as Record<string, unknown>
      const { type: deltaType, text, partial_json: json, stop_reason: reason } = recordOf(delta)
      if (type === 'content_block_start' && recordOf(block).type === 'tool_use') {
        const { id, name } = recordOf(block)
        open.set(index, { id: textOf(id), name: textOf(name), json: '' })
      } else if (type === 'content_block_delta') {
        const call = open.get(index)
        if (deltaType === 'text_delta') say(textOf(text))
        else if (deltaType === 'input_json_delta' && call) call.json += textOf(json)
      } else if (type === 'content_block_stop') {
        const call = open.get(index)
        // Text blocks stop too, but were never put in the map, so they add no call.
        if (call) calls.push(toolCall(call.id, call.name, call.json))
        open.delete(index)
      } else if (type === 'message_delta') {
        // A later message_delta without a reason must not erase the one already seen.
        stopReason = textOf(reason) || stopReason
      } else {
        // An error event without details still passes true, so that it is not taken for an event
        // without an error.
        throwIfError(type === 'error' ? (error ?? true) : error, 'Claude stream error')
      }
    },
    endOfEvents() {
      // A stop reason alone is enough: the model may end its turn with nothing to say.
      if (!hasText && calls.length === 0 && !stopReason) throw new Error('Claude returned no content (empty stream)')
      finish()
    },
    readWhole(body) {
      const { error, content, stop_reason: reason } = recordOf(parseReply(body, 'Claude'))
      throwIfError(error, 'Claude error')
      for (const { type, text, id, name, input } of listOf(content)) {
        if (type === 'text') say(textOf(text))
        // Here the input is already parsed, so toolCall is not needed. A call without a name is
        // dropped, and a missing id is replaced by a random one.
        if (type === 'tool_use' && textOf(name))
          calls.push({ id: textOf(id) || crypto.randomUUID(), name: textOf(name), input: input ?? {} })
      }
      // Checked before the stop reason is read, so an empty whole reply fails even if it names
      // one, unlike an empty stream.
      if (!hasText && calls.length === 0) throw new Error(`Claude returned no content: ${httpBodyDetail(body)}`)
      stopReason = textOf(reason)
      finish()
    },
  }
}
