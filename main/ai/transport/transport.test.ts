/*
 * Checks the watchdog, the sorting of failures and the repair of tool arguments without any
 * network. Timers are faked around each test, so minutes of silence pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { aiErrorCode, createStreamWatchdog, isAiNetworkError, isAiOverloadedError, parseToolInput } from '.'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Handles a rejection from the start, since the run may fail while the clock is still being moved.
 */
const outcomeOf = (run: Promise<unknown>) => run.then(String, (error: unknown) => aiErrorCode(error) ?? String(error))

test('the watchdog bites only in silence, and leaves no timer and no listener', async () => {
  // The limits are 60 s before the first touch and 180 s after each one. A pause of exactly the
  // limit fails, because the watchdog's timer was set before the pause and fires first. The first
  // row lasts 399 s, just within the 400 s that the clock moves.
  for (const [pausesMs, outcome] of [
    [[59_000, 170_000, 170_000], 'done'],
    [[60_000], 'timeout'],
    [[59_000, 180_000], 'timeout'],
  ] as const) {
    const caller = new AbortController()
    const listeners = [vi.spyOn(caller.signal, 'addEventListener'), vi.spyOn(caller.signal, 'removeEventListener')] as const
    const watchdog = createStreamWatchdog(caller.signal)
    const ended = outcomeOf(
      watchdog.guard(async () => {
        for (const pauseMs of pausesMs) {
          await new Promise(resolve => setTimeout(resolve, pauseMs))
          watchdog.signal.throwIfAborted()
          watchdog.touch()
        }
        return 'done'
      }),
    )
    await vi.advanceTimersByTimeAsync(400_000)
    expect(await ended).toBe(outcome)
    expect(vi.getTimerCount()).toBe(0)
    // Equal arguments mean that the very listener that was added is removed.
    expect(listeners[1].mock.calls).toEqual(listeners[0].mock.calls)
  }
})

test('failures are told apart by whatever the client or the provider wrote', () => {
  // With depth 4 the inner failure is the fifth level, the last one searched; with depth 5 it is
  // out of reach.
  const nested = (depth: number, inner: unknown): unknown => (depth === 0 ? inner : new Error('outer', { cause: nested(depth - 1, inner) }))
  const reset = Object.assign(new Error('read'), { code: 'ECONNRESET' })
  for (const [failure, isNetwork, isOverloaded] of [
    [new TypeError('fetch failed'), true, false],
    [nested(4, reset), true, false],
    [nested(5, reset), false, false],
    ['net::ERR_CONNECTION_CLOSED', true, false],
    [new Error('Claude HTTP 529: {}'), false, true],
    [new Error('HTTP 4290: {}'), false, false],
    [new Error('HTTP 429: not enough credits'), false, false],
    [new Error('RESOURCE_EXHAUSTED'), false, true],
    [new Error('Rate-limit reached'), false, true],
    [undefined, false, false],
  ] as const) {
    expect([isAiNetworkError(failure), isAiOverloadedError(failure)], String(failure)).toEqual([isNetwork, isOverloaded])
  }
})

test('arguments of tools are repaired where a model forgot to escape quotes', () => {
  // In the third row the quotes around "old" are followed by a letter, so they are escaped; the
  // one after "deed" precedes a comma and ends the text.
  for (const [text, input] of [
    [' \n', {}],
    ['[1]', [1]],
    ['{"a": "the "old" deed", "b": "x\\"y"}', { a: 'the "old" deed', b: 'x"y' }],
    ['{"a":"""}', { a: '"' }],
  ] as const) {
    expect(parseToolInput(text)).toEqual({ input })
  }
  // The text never closes, so repair fails too. The error quotes 500 characters: 6 of opening and
  // 494 of "x".
  expect(parseToolInput(`{"a":"${'x'.repeat(600)}`)).toEqual({ input: {}, error: expect.stringMatching(/; raw: \{"a":"x{494}$/) })
})
