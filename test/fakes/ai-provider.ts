// A model provider that speaks the three streaming protocols, each in its own framing. A test says what the model answers, and what
// goes wrong on the way; the protocol follows from the address that the client asks.

import type { ServerResponse } from 'node:http'
import { setImmediate as breathe, setTimeout as wait } from 'node:timers/promises'
import { answerJson, answerWithoutEnd, startFakeServer, type FakeServer, type HeardRequest } from './http-server'

export interface ModelAnswer {
  reasoning?: string
  /** Each text becomes an event of its own. */
  text?: readonly string[]
  toolCalls?: readonly { id: string; name: string; input: object }[]
  /** The answer stops at its length limit. */
  isCutOff?: boolean
}

export type Mishap =
  /** An answer without a stream: an error status with this body. */
  | { status: number; body: unknown }
  /** No headers come. */
  | { silent: true }
  /** After so many events nothing more comes, the connection breaks, or the provider reports this error. */
  | { stallAfter: number }
  | { breakAfter: number }
  | { errorAfter: number; message: string }
  /** The stream goes on and on, without saying anything. */
  | { endless: true }
  /** A pause before each event. */
  | { paceMs: number }

export interface FakeProvider {
  readonly server: FakeServer
  /** What the model answers next, and from then on until something else is said. */
  say(answer: ModelAnswer, mishap?: Mishap): void
  /** One answer for each request, when it is there; the last one stays. */
  sayInTurn(...answers: (ModelAnswer | Promise<ModelAnswer>)[]): void
  /** Raw events, for what only one model does. */
  sayEvents(events: readonly object[]): void
  /** A single piece of JSON in place of a stream, as some gateways answer. */
  sayWhole(body: unknown): void
}

interface Protocol {
  address: RegExp
  events(answer: ModelAnswer): string[]
  error(message: string): string
}

const EVENT_STREAM = { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache' }

const data = (event: unknown) => `data: ${JSON.stringify(event)}\n\n`
const named = (event: { type: string; [field: string]: unknown }) => `event: ${event.type}\n${data(event)}`
const halves = (text: string) => [text.slice(0, text.length >> 1), text.slice(text.length >> 1)]

const PROTOCOLS: Protocol[] = [
  {
    address: /\/chat\/completions$/,
    events({ reasoning, text = [], toolCalls = [], isCutOff }) {
      const choice = (delta: object, finishReason: string | null = null) =>
        data({ id: 'c1', object: 'chat.completion.chunk', choices: [{ index: 0, delta, finish_reason: finishReason }] })
      return [
        choice({ role: 'assistant', content: '' }),
        ...(reasoning ? [choice({ reasoning_content: reasoning })] : []),
        ...text.map(content => choice({ content })),
        ...toolCalls.flatMap(({ id, name, input }, index) => [
          choice({ tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' } }] }),
          ...halves(JSON.stringify(input)).map(json => choice({ tool_calls: [{ index, function: { arguments: json } }] })),
        ]),
        choice({}, isCutOff ? 'length' : toolCalls.length > 0 ? 'tool_calls' : 'stop'),
        'data: [DONE]\n\n',
      ]
    },
    error: message => data({ error: { message, type: 'server_error' } }),
  },
  {
    address: /\/v1\/messages$/,
    events({ reasoning, text = [], toolCalls = [], isCutOff }) {
      const block = (index: number, start: object, deltas: object[]) => [
        named({ type: 'content_block_start', index, content_block: start }),
        ...deltas.map(delta => named({ type: 'content_block_delta', index, delta })),
        named({ type: 'content_block_stop', index }),
      ]
      const stopReason = isCutOff ? 'max_tokens' : toolCalls.length > 0 ? 'tool_use' : 'end_turn'
      return [
        named({ type: 'message_start', message: { id: 'm1', role: 'assistant', content: [] } }),
        named({ type: 'ping' }),
        ...(reasoning ? block(0, { type: 'thinking', thinking: '' }, [{ type: 'thinking_delta', thinking: reasoning }]) : []),
        ...block(
          1,
          { type: 'text', text: '' },
          text.map(piece => ({ type: 'text_delta', text: piece })),
        ),
        ...toolCalls.flatMap(({ id, name, input }, index) =>
          block(
            index + 2,
            { type: 'tool_use', id, name, input: {} },
            halves(JSON.stringify(input)).map(json => ({ type: 'input_json_delta', partial_json: json })),
          ),
        ),
        named({ type: 'message_delta', delta: { stop_reason: stopReason }, usage: { output_tokens: 9 } }),
        named({ type: 'message_stop' }),
      ]
    },
    error: message => named({ type: 'error', error: { type: 'api_error', message } }),
  },
  {
    address: /:(?:streamGenerateContent|generateContent)/,
    events({ text = [], toolCalls = [], isCutOff }) {
      const event = (parts: object[], finishReason?: string) =>
        data({ candidates: [{ content: { role: 'model', parts }, ...(finishReason && { finishReason }) }] }).replaceAll('\n', '\r\n')
      return [
        ...text.map(piece => event([{ text: piece }])),
        ...toolCalls.map(({ name, input }) => event([{ functionCall: { name, args: input } }])),
        event([], isCutOff ? 'MAX_TOKENS' : 'STOP'),
      ]
    },
    error: message => data({ error: { code: 500, message, status: 'INTERNAL' } }),
  },
]

export async function startFakeProvider(): Promise<FakeProvider> {
  let next = async (_: HeardRequest, response: ServerResponse): Promise<void> => void response.writeHead(404).end()
  const server = await startFakeServer((request, response) => next(request, response))
  return {
    server,
    say: (answer, mishap) => void (next = (request, response) => stream(request, response, answer, mishap)),
    sayInTurn: (...answers) => {
      next = async (request, response) => stream(request, response, await (answers.length > 1 ? answers.shift()! : answers[0]!), undefined)
    },
    sayEvents: events => void (next = async (_, response) => void response.writeHead(200, EVENT_STREAM).end(events.map(data).join(''))),
    sayWhole: body => void (next = async (_, response) => answerJson(response, body)),
  }
}

async function stream({ path }: HeardRequest, response: ServerResponse, answer: ModelAnswer, mishap: Mishap | undefined): Promise<void> {
  const protocol = PROTOCOLS.find(({ address }) => address.test(path))
  if (!protocol) return void response.writeHead(404).end()
  if (mishap && 'silent' in mishap) return
  if (mishap && 'status' in mishap) return answerJson(response, mishap.body, mishap.status)

  response.writeHead(200, EVENT_STREAM)
  if (mishap && 'endless' in mishap) return answerWithoutEnd(response, ': keep-alive\n')
  let count = 0
  for (const event of [': keep-alive\n\n', ...protocol.events(answer)]) {
    if (mishap && 'stallAfter' in mishap && count === mishap.stallAfter) return
    if (mishap && 'breakAfter' in mishap && count === mishap.breakAfter) return void response.destroy()
    if (mishap && 'errorAfter' in mishap && count === mishap.errorAfter) return void response.end(protocol.error(mishap.message))
    if (mishap && 'paceMs' in mishap) await wait(mishap.paceMs)
    await writeInTwo(response, Buffer.from(event))
    count++
  }
  response.end()
}

/** Packets end where they like, also within a letter of several bytes. */
async function writeInTwo(response: ServerResponse, bytes: Buffer): Promise<void> {
  const firstWideByte = bytes.findIndex(byte => byte > 127)
  const cut = firstWideByte < 0 ? bytes.length >> 1 : firstWideByte + 1
  response.write(bytes.subarray(0, cut))
  await breathe()
  response.write(bytes.subarray(cut))
}
