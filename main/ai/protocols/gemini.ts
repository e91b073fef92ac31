// The Google Gemini API.

import { listOf, recordOf, textOf } from '../../../common'
import type { AgentMessage, AiChatResult, ProviderConfig } from '../channels'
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
import { parseReply, throwIfError } from './wire'

/**
 * Sent with both the streamed and the single request.
 */
const TEMPERATURE = 0.3

/**
 * Builds the request from the turn and hands it over with a reader on the same callbacks. The
 * system text travels in its own field, outside the contents.
 */
export function streamGemini(baseUrl: string, turn: AiTurn, callbacks: AiStreamCallbacks): Promise<void> {
  const { config, system, messages, tools, maxTokens } = turn
  const functions = tools.map(({ name, description, inputSchema }) => ({ name, description, parameters: inputSchema }))
  // Without alt=sse the API streams one JSON array instead of server-sent events. The model and
  // the method are both part of the path, so neither appears in the body.
  const request = requestOf(baseUrl, config, 'streamGenerateContent?alt=sse', {
    systemInstruction: { parts: [{ text: system }] },
    contents: geminiContents(messages),
    ...(functions.length > 0 && { tools: [{ functionDeclarations: functions }] }),
    generationConfig: { temperature: TEMPERATURE, maxOutputTokens: maxTokens },
  })
  return streamReply(request, callbacks, geminiReader(callbacks))
}

export function chatGemini(
  watchdog: StreamWatchdog,
  baseUrl: string,
  config: ProviderConfig,
  system: string,
  user: string,
): Promise<AiChatResult> {
  const request = requestOf(baseUrl, config, 'generateContent', {
    systemInstruction: { parts: [{ text: system }] },
    contents: [{ role: 'user', parts: [{ text: user }] }],
    generationConfig: { temperature: TEMPERATURE },
  })
  // The text of one answer may be spread over several parts; parts without text count as empty.
  const answerOf = (reply: unknown) =>
    partsOf(firstCandidate(reply))
      .map(part => textOf(part.text))
      .join('')
  return askOnce(request, watchdog, answerOf, 'Gemini returned an empty response')
}

function geminiContents(messages: readonly AgentMessage[]): object[] {
  return messages.map(message => {
    switch (message.role) {
      case 'user': {
        // Pictures travel inside the request as base64, after the text. With pictures an empty
        // text is left out; without them one text part is sent even if empty, so that parts is
        // never an empty list.
        const pictures = (message.images ?? []).map(({ base64, mime }) => ({ inline_data: { mime_type: mime, data: base64 } }))
        return { role: 'user', parts: pictures.length > 0 ? [...textParts(message.text), ...pictures] : [{ text: message.text }] }
      }
      case 'assistant': {
        // The call's id is not sent: a call and its result are matched by the function's name.
        const calls = (message.toolCalls ?? []).map(({ name, input }) => ({ functionCall: { name, args: input } }))
        const parts = [...textParts(message.text), ...calls]
        // The API calls the assistant "model". A message with neither text nor calls gets a
        // placeholder so that it still has a part.
        return { role: 'model', parts: parts.length > 0 ? parts : textParts('(no content)') }
      }
      case 'tool':
        return {
          role: 'user',
          parts: message.results.map(({ name, output, isError }) => ({
            functionResponse: { name, response: isError ? { error: output } : { result: output } },
          })),
        }
    }
  })
}

function textParts(text: string): object[] {
  return text ? [{ text }] : []
}

function requestOf(baseUrl: string, { apiKey, model }: ProviderConfig, method: string, body: Record<string, unknown>): AiRequest {
  return { baseUrl, path: `/models/${model}:${method}`, headers: { 'x-goog-api-key': apiKey }, body, prefix: 'Gemini ' }
}

/**
 * Text and calls are passed on as soon as they are read; the flags gathered on the way let
 * finish() decide whether the reply was empty or cut off. A reader therefore serves one reply
 * only.
 */
function geminiReader({ onDelta, onToolCall, onStopReason }: AiStreamCallbacks): ReplyReader {
  let hasContent = false
  let finishReason = ''
  let abnormalFinish = ''
  let isCutOff = false

  const read = (event: unknown, fallback: string) => {
    const { error, promptFeedback } = recordOf(event)
    throwIfError(error, fallback)
    const blockReason = textOf(recordOf(promptFeedback).blockReason)
    // A blocked prompt brings no candidates, so without this check it would look like an empty
    // answer.
    if (blockReason) throw new Error(`Gemini blocked the prompt (${blockReason})`)
    const candidate = firstCandidate(event)
    // Kept across events, since an event may come without a reason.
    finishReason = textOf(candidate.finishReason) || finishReason
    // Reaching the token limit is not abnormal: it is reported as a stop reason, even when no
    // content came. Before any reason has arrived, the other branch merely stores an empty string.
    if (finishReason === 'MAX_TOKENS') isCutOff = true
    else if (finishReason !== 'STOP') abnormalFinish = finishReason
    for (const part of partsOf(candidate)) {
      const text = textOf(part.text)
      const { name, args } = recordOf(part.functionCall)
      if (text) onDelta(text)
      // The call gets an id of its own, by which the rest of the program can tell two calls of the
      // same function apart.
      if (textOf(name)) onToolCall({ id: crypto.randomUUID(), name: textOf(name), input: args ?? {} })
      hasContent ||= Boolean(text || textOf(name))
    }
  }
  const finish = (emptyDetail: string) => {
    // An abnormal reason such as SAFETY is an error only if nothing was said; after some content
    // the answer stands as it is.
    if (!hasContent && abnormalFinish) throw new Error(`Gemini returned no content (finishReason=${abnormalFinish})`)
    // An empty emptyDetail means that a reply without content is acceptable.
    if (!hasContent && emptyDetail) throw new Error(`Gemini returned no content${emptyDetail}`)
    if (isCutOff) onStopReason?.('max_tokens')
  }

  return {
    readEvent: event => read(event, 'Gemini stream error'),
    // A turn may end properly with nothing to say.
    endOfEvents: () => finish(finishReason ? '' : ' (empty stream)'),
    readWhole(body) {
      // The body may be a single reply or an array of stream events, and read() handles both
      // alike.
      const reply = parseReply(body, 'Gemini')
      for (const event of Array.isArray(reply) ? reply : [reply]) read(event, 'Gemini error')
      // The detail is never empty here, so a whole reply without content fails even when it
      // finished with STOP.
      finish(`: ${httpBodyDetail(body)}`)
    },
  }
}

/**
 * One answer is read per reply; further candidates are ignored.
 */
function firstCandidate(event: unknown): Record<string, unknown> {
  return recordOf(listOf(recordOf(event).candidates)[0])
}

function partsOf(candidate: Record<string, unknown>): Record<string, unknown>[] {
  return listOf(recordOf(candidate.content).parts)
}
