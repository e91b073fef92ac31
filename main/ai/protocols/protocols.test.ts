/*
 * Runs whole turns and single questions against a fake HTTP provider and checks both what the
 * caller is told and what went over the wire. A test first sets how the fake answers, then runs a
 * turn through stream(), which turns the callbacks into one ordered log that can be compared as a
 * whole. One answer can serve several requests in a row. The fake is shared by the tests, so its
 * list of requests is emptied before each of them. Several tests end by waiting until no
 * connection is busy, because a request that was given up must not stay open.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startFakeProvider, type FakeProvider, type Mishap } from '../../../test/fakes/ai-provider'
import type { AgentMessage } from '../channels'
import { aiErrorCode } from '../transport'
import { chatForProvider, streamForProvider } from '.'

let provider: FakeProvider
beforeAll(async () => void (provider = await startFakeProvider()))
afterAll(() => provider.server.close())
// Empties the existing array in place, so the fake keeps the same list. Tests that read
// requests[0] or wait for a length above 0 count from this point.
beforeEach(() => void (provider.server.requests.length = 0))

/** One of each protocol. */
const SPEAKERS = ['openai', 'anthropic', 'gemini']

/**
 * Goes out with each turn that stream() runs, so the bodies compared below contain it in the form
 * that each protocol gives to tools.
 */
const TOOL = { name: 'find', description: 'Finds text', inputSchema: { type: 'object' } }

interface Options {
  model?: string
  messages?: AgentMessage[]
  signal?: AbortSignal
  onActivity?: () => void
  onText?: () => void
}

/** Everything that the turn reported, in order. */
async function stream(
  id: string,
  { model = 'some-model', messages = [{ role: 'user', text: 'Hi' }], signal, onActivity, onText }: Options = {},
) {
  // Callbacks append here as they fire, so a comparison with the log also checks the order between
  // text, reasoning, calls, restarts and the stop reason.
  const log: unknown[][] = []
  const config = { apiKey: 'key-1', model, baseUrl: provider.server.url }
  // A failed turn rejects here and its partial log is lost; tests that expect a failure catch the
  // error instead of reading the log.
  await streamForProvider(
    id,
    { config, system: 'Be brief.', messages, tools: [TOOL], maxTokens: 100 },
    {
      signal: signal ?? new AbortController().signal,
      // The text is logged before onText runs, so a test that reacts to the text knows that it has
      // been recorded.
      onDelta: text => {
        log.push(['text', text])
        onText?.()
      },
      onReasoningDelta: text => log.push(['reasoning', text]),
      // The id is left out because toolCall() makes a random UUID when the model sent none, and a
      // random value could not be compared.
      onToolCall: ({ id: _id, ...call }) => log.push(['call', call]),
      onStopReason: reason => log.push(['stop', reason]),
      onRestart: () => log.push(['restart']),
      onActivity,
    },
  )
  return log
}

/**
 * Reads the latest request, so call it after the turn has been awaited; with no request recorded
 * it throws.
 */
const sentBody = () => provider.server.requests.at(-1)!.body as Record<string, unknown>

// The text holds umlauts, curly quotes and Cyrillic, whose UTF-8 form takes more than one byte a
// character. Decoding each network chunk by itself would spoil a character that is split between
// two chunks.
test('an answer reads the same in every protocol, however its bytes are cut', async () => {
  for (const id of SPEAKERS) {
    provider.say({ text: ['Löschen ', '“ja”?\n'], toolCalls: [{ id: 'a', name: 'find', input: { text: 'ж "x"' } }] })
    // Only the Anthropic protocol reports a stop reason after a finished tool call; for the other
    // two the log ends with the call itself.
    expect(await stream(id), id).toEqual([
      ['text', 'Löschen '],
      ['text', '“ja”?\n'],
      ['call', { name: 'find', input: { text: 'ж "x"' } }],
      ...(id === 'anthropic' ? [['stop', 'tool_use']] : []),
    ])
    // Each protocol has its own word for an answer that hit the token limit, and all three must
    // come out as max_tokens.
    provider.say({ text: ['Cut'], isCutOff: true })
    expect(await stream(id), id).toEqual([
      ['text', 'Cut'],
      ['stop', 'max_tokens'],
    ])
  }
})

test('each kind of failure has its code, and nothing is left of the request', async () => {
  const overload = { error: { message: 'Overloaded' } }
  for (const id of SPEAKERS) {
    // The status alone does not decide the code. A 400 becomes key-refused or credits by its
    // message, a 429 becomes credits or overloaded by its body, and even a 200 fails when its body
    // holds an error. Failures with no code of their own, such as a bare 500, must give undefined.
    for (const [mishap, code] of [
      [{ status: 401, body: { error: { message: 'Incorrect API key provided' } } }, 'key-refused'],
      [{ status: 400, body: { error: { message: 'API key not valid. Please pass a valid API key.' } } }, 'key-refused'],
      [{ status: 402, body: { error: { message: 'Insufficient Balance' } } }, 'credits'],
      [{ status: 400, body: { error: { message: 'Your credit balance is too low' } } }, 'credits'],
      [{ status: 429, body: { error: { code: 'insufficient_quota', message: 'You exceeded your current quota' } } }, 'credits'],
      [{ status: 200, body: { error: { message: 'Your credits are exhausted' } } }, 'credits'],
      [{ status: 429, body: overload }, 'overloaded'],
      [{ status: 529, body: overload }, 'overloaded'],
      [{ errorAfter: 2, message: 'Overloaded' }, 'overloaded'],
      [{ errorAfter: 2, message: 'The model broke' }, undefined],
      [{ status: 500, body: {} }, undefined],
      [{ breakAfter: 2 }, 'interrupted'],
    ] as [Mishap, string | undefined][]) {
      provider.say({ text: ['one', 'two', 'three'] }, mishap)
      // The catch turns the rejection into a value. If the turn succeeded by mistake, the value
      // would be the log array and the instance check below would fail.
      const failure = await stream(id).catch((error: unknown) => error)
      expect(failure).toBeInstanceOf(Error)
      expect(aiErrorCode(failure), `${id} ${JSON.stringify(mishap)} ${String(failure)}`).toBe(code)
    }
  }
  // Polled, because the server may notice a closed connection a little after the client's promise
  // has settled.
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

// HTTP header values cannot hold Cyrillic letters or a line break, so the last two keys fail
// before a request can carry them. They count as key-refused and not as a network failure, though
// the address is a working one.
test('a provider that cannot be reached, and a key that cannot be sent', async () => {
  const turn = { system: '', messages: [], tools: [], maxTokens: 1 }
  // Only the two required reports are given, so these turns also run without the optional
  // callbacks.
  const callbacks = { signal: new AbortController().signal, onDelta: () => undefined, onToolCall: () => undefined }
  for (const id of SPEAKERS) {
    for (const [baseUrl, apiKey, code] of [
      ['http://127.0.0.1:9', 'key', 'network'],
      [provider.server.url, 'ключ', 'key-refused'],
      [provider.server.url, 'secret\n1', 'key-refused'],
    ] as const) {
      const failure = await streamForProvider(id, { ...turn, config: { apiKey, baseUrl, model: 'm' } }, callbacks).catch(
        (error: unknown) => error,
      )
      expect(aiErrorCode(failure), id).toBe(code)
      // An error about an invalid header may quote its value, and error texts can reach logs or
      // the screen. The key must therefore not appear in the message.
      expect(String(failure)).not.toContain('secret')
    }
  }
})

test('a provider that never ends is left after 64 MB', async () => {
  provider.say({}, { endless: true })
  // The silence timer cannot end this turn, as data keeps coming; it takes a limit on the size of
  // the reply.
  await expect(stream('openai')).rejects.toThrow('the reply has no end')
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

test('silence ends a request: 60 s without headers, 180 s without more text', async () => {
  // Only these two functions are faked. setImmediate stays real, so the waiting loop below still
  // lets real network events through while the timers stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    for (const [mishap, elapseMs, message] of [
      [{ silent: true }, 60_000, 'AI request timed out: no data received from the network for 60s'],
      [{ stallAfter: 3 }, 180_000, 'AI request timed out: no data received from the network for 180s'],
    ] as const) {
      provider.say({ text: ['one', 'two', 'three'] }, mishap)
      let hasText = false
      const ended = stream('openai', { onText: () => (hasText = true) }).catch((error: unknown) => error)
      // Waits until the turn has reached the state under test: the request has arrived in the
      // silent case, or the first text has come in the stalled one. Moving the clock earlier could
      // end the turn in the wrong phase, with the 60 s limit where 180 s is expected.
      while (!hasText && !('silent' in mishap && provider.server.requests.length > 0)) await new Promise(setImmediate)
      // Stops one millisecond short of the limit, for example at 59,999 of 60,000, where the
      // connection must still be open. The single millisecond added below must then end it, which
      // pins the limit from both sides.
      await vi.advanceTimersByTimeAsync(elapseMs - 1)
      expect(provider.server.busyConnections).toBe(1)
      await vi.advanceTimersByTimeAsync(1)
      const failure = await ended
      expect([aiErrorCode(failure), (failure as Error).message]).toEqual(['timeout', message])
      // The wait for a silent provider looks for any recorded request, so one left over from an
      // earlier row would end that wait too soon.
      provider.server.requests.length = 0
    }
  } finally {
    // Runs after a failed expectation too; otherwise the fake timers would stay in force for the
    // tests that follow.
    vi.useRealTimers()
  }
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

test('the caller ends a turn before it begins or in its middle; that is no time-out', async () => {
  provider.say({ text: ['one', 'two'] }, { stallAfter: 3 })
  for (const isEarly of [true, false]) {
    const controller = new AbortController()
    // A caller's signal can outlive many turns. The listener must come off after each one, or the
    // listeners would pile up on it.
    const removed = vi.spyOn(controller.signal, 'removeEventListener')
    if (isEarly) controller.abort()
    // In the early case the signal is already aborted when the turn starts. In the other, the
    // first sign of activity aborts it while the provider is stalling, so the turn can end only
    // through the abort.
    const failure = await stream('openai', { signal: controller.signal, onActivity: () => controller.abort() }).catch(
      (error: unknown) => error,
    )
    expect(failure).toMatchObject({ name: 'AbortError' })
    // An abort by the caller has no code, which keeps it apart from the timeout code that a silent
    // provider gives.
    expect(aiErrorCode(failure)).toBe(undefined)
    expect(removed).toHaveBeenCalled()
  }
  await expect.poll(() => provider.server.busyConnections).toBe(0)
})

test('a whole reply in place of a stream gives the same', async () => {
  for (const [id, body, log] of [
    [
      'openai',
      { choices: [{ message: { reasoning_content: 'Hm', content: 'Yes' }, finish_reason: 'length' }] },
      [
        ['reasoning', 'Hm'],
        ['text', 'Yes'],
        ['stop', 'max_tokens'],
      ],
    ],
    [
      'anthropic',
      {
        content: [
          { type: 'text', text: 'Yes' },
          { type: 'tool_use', name: 'find' },
        ],
        stop_reason: 'max_tokens',
      },
      [
        ['text', 'Yes'],
        ['call', { name: 'find', input: {}, truncated: true }],
        ['stop', 'max_tokens'],
      ],
    ],
    [
      'gemini',
      [
        { candidates: [{ content: { parts: [{ text: 'Y' }] } }] },
        { candidates: [{ content: { parts: [{ text: 'es' }] }, finishReason: 'STOP' }] },
      ],
      [
        ['text', 'Y'],
        ['text', 'es'],
      ],
    ],
  ] as const) {
    // The bodies are plain JSON and not events, yet they must give the same callbacks. Gemini's
    // array of two parts gives two texts, 'Y' and 'es', and the Anthropic call without input gets
    // {} and is marked truncated, because the reply stopped at max_tokens right after it.
    provider.sayWhole(body)
    expect(await stream(id), id).toEqual(log)
  }
})

test('answers without content fail, unless they ended properly', async () => {
  for (const [id, events, outcome] of [
    ['openai', [], 'The model returned no content (empty stream)'],
    ['openai', [{ choices: [{ finish_reason: 'content_filter' }] }], 'The model returned no content (finish_reason=content_filter)'],
    ['openai', [{ choices: [{ finish_reason: 'stop' }] }], []],
    ['anthropic', [], 'Claude returned no content (empty stream)'],
    ['anthropic', [{ type: 'message_delta', delta: { stop_reason: 'end_turn' } }], [['stop', 'end_turn']]],
    ['gemini', [], 'Gemini returned no content (empty stream)'],
    ['gemini', [{ candidates: [{ finishReason: 'SAFETY' }] }], 'Gemini returned no content (finishReason=SAFETY)'],
    ['gemini', [{ promptFeedback: { blockReason: 'OTHER' } }], 'Gemini blocked the prompt (OTHER)'],
    ['gemini', [{ candidates: [{ finishReason: 'STOP' }] }], []],
  ] as const) {
    provider.sayEvents(events)
    // A failure is reduced to its message and a success stays a log, so one comparison covers both
    // kinds of outcome. An empty array means that the turn succeeded without reporting anything.
    expect(await stream(id).catch((error: Error) => error.message), id).toEqual(outcome)
  }
})

test('tool calls are put together from whatever pieces the models send', async () => {
  const openAi = (delta: object, finishReason?: string) => ({ choices: [{ delta, finish_reason: finishReason }] })
  // A fragment of an OpenAI tool call; fragments with the same index belong to the same call, and
  // their arguments are joined as text before they are parsed.
  const piece = (index: number, name: string | undefined, json: string, more?: object) => ({
    index,
    function: { name, arguments: json },
    ...more,
  })
  const claude = (type: string, index: number, more?: object) => ({ type, index, ...more })
  const json = (index: number, text: string) =>
    claude('content_block_delta', index, { delta: { type: 'input_json_delta', partial_json: text } })
  // Opens a tool block; its input follows in json() pieces with the same index until a
  // content_block_stop for that index.
  const start = (index: number, name: string) =>
    claude('content_block_start', index, { content_block: { type: 'tool_use', id: 'x', name } })

  for (const [id, events, log] of [
    // The second piece repeats the name or goes on with it; calls come in the order of their numbers.
    [
      'openai',
      [
        openAi({ tool_calls: [piece(1, 'fi', '{"a"'), piece(0, 'find', '', { extra_content: { google: 1 } })] }),
        openAi({ tool_calls: [piece(1, 'nd', ':1}'), piece(0, 'find', '')] }, 'length'),
      ],
      [
        ['call', { name: 'find', input: {}, providerData: { google: 1 } }],
        ['call', { name: 'find', input: { a: 1 }, truncated: true }],
        ['stop', 'max_tokens'],
      ],
    ],
    // The service fell back to another model: the half-built call is forgotten.
    [
      'openai',
      [openAi({ content: 'Old', tool_calls: [piece(0, 'find', '{')] }), { kestro_restart: true }, openAi({ content: 'New' }, 'stop')],
      [['text', 'Old'], ['restart'], ['text', 'New']],
    ],
    [
      'openai',
      [openAi({ tool_calls: [piece(0, 'find', '{"a":"say "yes" now"}')] }, 'stop')],
      [['call', { name: 'find', input: { a: 'say "yes" now' } }]],
    ],
    [
      'openai',
      [openAi({ tool_calls: [piece(0, 'find', '{"a":"cut')] })],
      [['call', { name: 'find', input: {}, inputError: expect.stringContaining('; raw: {"a":"cut') }]],
    ],
    // Interleaved; the one that never closed is dropped.
    [
      'anthropic',
      [
        start(1, 'one'),
        start(2, 'two'),
        start(3, 'three'),
        json(1, '{"a"'),
        json(2, '{"b":2}'),
        json(1, ':1}'),
        claude('content_block_stop', 2),
        claude('content_block_stop', 1),
        { type: 'message_delta', delta: { stop_reason: 'max_tokens' } },
      ],
      [
        ['call', { name: 'two', input: { b: 2 } }],
        ['call', { name: 'one', input: { a: 1 }, truncated: true }],
        ['stop', 'max_tokens'],
      ],
    ],
  ] as const) {
    // In the first row, call 1 joins 'fi' and 'nd' to find, and '{"a"' and ':1}' to {"a":1}, while
    // the repeated name of call 0 stays find. With the reason length only the last call is marked
    // truncated. Bare quotes inside a string are repaired, but a string that was cut off gives
    // empty input and an inputError that quotes the raw text.
    provider.sayEvents(events)
    // Anthropic calls are reported as their blocks close, not by index: block 2 closes first, so
    // two comes before one, and the truncated mark falls on the call that closed last.
    expect(await stream(id)).toEqual(log)
  }
})

/**
 * Gathers the cases that the protocols write differently: an image, a call with provider data and
 * reasoning, a failed and a good result in one message, and an assistant message with nothing in
 * it.
 */
const CONVERSATION: AgentMessage[] = [
  { role: 'user', text: 'See', images: [{ base64: 'QUJD', mime: 'image/png' }] },
  { role: 'assistant', text: '', toolCalls: [{ id: 'c1', name: 'find', input: { a: 1 }, providerData: { google: 1 } }], reasoning: 'Hm' },
  {
    role: 'tool',
    results: [
      { id: 'c1', name: 'find', output: 'none', isError: true },
      { id: 'c2', name: 'find', output: 'one' },
    ],
  },
  { role: 'assistant', text: '' },
]

test('a conversation is sent as each protocol wants it', async () => {
  provider.say({ text: ['ok'] })
  await stream('anthropic', { messages: CONVERSATION })
  expect(provider.server.requests[0]).toMatchObject({
    path: '/v1/messages',
    headers: { 'x-api-key': 'key-1', 'anthropic-version': '2023-06-01' },
  })
  // Compared in full, so an extra field would fail too: the reasoning and the provider data of the
  // call are not sent to Anthropic. The empty assistant message goes out as '(no content)'.
  expect(sentBody()).toEqual({
    model: 'some-model',
    max_tokens: 100,
    system: 'Be brief.',
    stream: true,
    tools: [{ name: 'find', description: 'Finds text', input_schema: { type: 'object' } }],
    messages: [
      {
        role: 'user',
        content: [
          { type: 'text', text: 'See' },
          { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'QUJD' } },
        ],
      },
      { role: 'assistant', content: [{ type: 'tool_use', id: 'c1', name: 'find', input: { a: 1 } }] },
      {
        role: 'user',
        content: [
          { type: 'tool_result', tool_use_id: 'c1', content: 'none', is_error: true },
          { type: 'tool_result', tool_use_id: 'c2', content: 'one' },
        ],
      },
      { role: 'assistant', content: [{ type: 'text', text: '(no content)' }] },
    ],
  })

  await stream('gemini', { messages: CONVERSATION })
  expect(provider.server.requests[1]).toMatchObject({
    path: '/models/some-model:streamGenerateContent?alt=sse',
    headers: { 'x-goog-api-key': 'key-1' },
  })
  // Gemini's calls and results carry no ids here, so a result names its function instead. A failed
  // result is sent under error and a good one under result.
  expect(sentBody()).toEqual({
    systemInstruction: { parts: [{ text: 'Be brief.' }] },
    tools: [{ functionDeclarations: [{ name: 'find', description: 'Finds text', parameters: { type: 'object' } }] }],
    generationConfig: { temperature: 0.3, maxOutputTokens: 100 },
    contents: [
      { role: 'user', parts: [{ text: 'See' }, { inline_data: { mime_type: 'image/png', data: 'QUJD' } }] },
      { role: 'model', parts: [{ functionCall: { name: 'find', args: { a: 1 } } }] },
      {
        role: 'user',
        parts: [
          { functionResponse: { name: 'find', response: { error: 'none' } } },
          { functionResponse: { name: 'find', response: { result: 'one' } } },
        ],
      },
      { role: 'model', parts: [{ text: '(no content)' }] },
    ],
  })

  await stream('deepseek', { messages: CONVERSATION, model: 'deepseek-v4-pro' })
  expect(provider.server.requests[2]).toMatchObject({ path: '/chat/completions', headers: { authorization: 'Bearer key-1' } })
  // This protocol does send the reasoning and the provider data back, the latter as extra_content.
  // Each result becomes a message of its own, and the error mark of the first is not passed on.
  expect(sentBody()).toEqual({
    model: 'deepseek-v4-pro',
    max_tokens: 100,
    temperature: 0.3,
    thinking: { type: 'disabled' },
    stream: true,
    tools: [{ type: 'function', function: { name: 'find', description: 'Finds text', parameters: { type: 'object' } } }],
    messages: [
      { role: 'system', content: 'Be brief.' },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'See' },
          { type: 'image_url', image_url: { url: 'data:image/png;base64,QUJD' } },
        ],
      },
      {
        role: 'assistant',
        content: null,
        reasoning_content: 'Hm',
        tool_calls: [{ id: 'c1', type: 'function', function: { name: 'find', arguments: '{"a":1}' }, extra_content: { google: 1 } }],
      },
      { role: 'tool', tool_call_id: 'c1', content: 'none' },
      { role: 'tool', tool_call_id: 'c2', content: 'one' },
      { role: 'assistant', content: '(no content)' },
    ],
  })
})

test('models differ in what a request may say', async () => {
  provider.say({ text: ['ok'] })
  for (const [id, model, expected] of [
    ['openai', 'gpt-5.5', { max_completion_tokens: 100, temperature: undefined, max_tokens: undefined }],
    ['openrouter', 'openai/gpt-5.6-sol', { max_tokens: 100, temperature: undefined }],
    ['openrouter', 'anthropic/claude-sonnet-5', { max_tokens: 100, temperature: 0.3 }],
    ['kimi', 'any', { temperature: undefined }],
    // This model sees no pictures.
    ['glm', 'glm-5.3', { messages: expect.arrayContaining([{ role: 'user', content: 'See' }]) }],
  ] as const) {
    await stream(id, { model, messages: CONVERSATION.slice(0, 1) })
    const { body } = provider.server.requests.at(-1)!
    // toMatchObject wants an expected undefined property to exist on the object. The two defaults
    // supply it when the body lacks the field, and a value that was really sent overrides them and
    // fails the row.
    expect({ temperature: undefined, max_tokens: undefined, ...(body as object) }, model).toMatchObject(expected)
  }
})

test('a single question gets its whole answer, or a reason in words', async () => {
  // The default address applies only when the argument is undefined, so the empty string used
  // below does reach the provider as a missing Base URL.
  const ask = (id: string, baseUrl = provider.server.url) => chatForProvider(id, { apiKey: 'k', model: 'm', baseUrl }, 'System', 'ping')
  for (const [id, body, answer] of [
    ['openai', { choices: [{ message: { content: 'OK' } }] }, { ok: true, content: 'OK' }],
    ['openai', {}, { ok: false, error: 'AI returned an empty response' }],
    [
      'anthropic',
      {
        content: [
          { type: 'text', text: 'O' },
          { type: 'text', text: 'K' },
        ],
      },
      { ok: true, content: 'OK' },
    ],
    ['gemini', { candidates: [{ content: { parts: [{ text: 'OK' }] } }] }, { ok: true, content: 'OK' }],
  ] as const) {
    provider.sayWhole(body)
    expect(await ask(id), id).toEqual(answer)
  }
  provider.say({}, { status: 503, body: 'later' })
  expect(await ask('anthropic')).toEqual({ ok: false, error: 'Claude HTTP 503: "later"' })
  expect(await ask('custom', '')).toEqual({ ok: false, error: 'A custom provider requires a Base URL' })
  // Every plain object inherits a property called constructor, so a simple lookup in the provider
  // table would find something under this name.
  expect(await ask('constructor')).toEqual({ ok: false, error: 'Unknown provider: constructor' })
  // A connection that fails rejects, unlike a bad set-up or an HTTP error status, which come back
  // as a result with ok false. Callers have to handle both.
  await expect(ask('openai', 'http://127.0.0.1:9')).rejects.toThrow('fetch failed')
})
