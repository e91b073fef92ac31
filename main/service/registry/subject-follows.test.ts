import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../../test/fakes/runtime'
import type { RegistryFailureCode, RegistryResult, RegistrySubject, RegistrySubjectUpdate } from '../records/registry'
import { SubjectFollows, type Followed } from './subject-follows'

const FOUR_MINUTES = 240_000

let runtime: FakeRuntime
let [page, editor]: FakePage[] = []
let follows: SubjectFollows
/** What the coming readings answer: a subject that is being checked or done, or a failure. The last one stays. */
let readings: ('checking' | 'done' | RegistryFailureCode)[]
let readAt: number[]

beforeEach(async () => {
  vi.useFakeTimers({ now: 0 })
  runtime = fakeRuntime()
  page = await runtime.openPage('shell')
  editor = await runtime.openPage('docs')
  readAt = []
  follows = new SubjectFollows(async uuid => {
    readAt.push(Date.now() / 1000)
    return answerOf(uuid, readings.length > 1 ? readings.shift()! : readings[0]!)
  })
})
afterEach(() => {
  vi.useRealTimers()
  runtime.dispose()
})

function answerOf(uuid: string, reading: (typeof readings)[number]): RegistryResult<RegistrySubject> {
  if (reading !== 'checking' && reading !== 'done') return { ok: false, code: reading, message: null }
  return { ok: true, value: { uuid, checking: reading === 'checking' } as RegistrySubject }
}

/** "checking" or "done" for a subject that was told, else the failure, with a full stop when nothing more will come. */
const told = (to: FakePage): string[] =>
  to.pushed.splice(0).map(({ payload }) => {
    const { subject, error, stopped } = payload as RegistrySubjectUpdate
    return subject ? (subject.checking ? 'checking' : 'done') : `${error}${stopped ? '.' : ''}`
  })

function wait(waitMs = FOUR_MINUTES, signal = new AbortController().signal): { answer?: Followed } {
  const waiting: { answer?: Followed } = {}
  void follows.whenChecked('a', editor!, signal, waitMs).then(answer => (waiting.answer = answer))
  return waiting
}

test('one reading serves all who watch and wait, until the checks have ended', async () => {
  readings = ['checking', 'checking', 'done']
  follows.watch('a', page!)
  follows.watch('a', page!)
  const waiting = wait()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(readAt).toEqual([0, 4, 8])
  expect([told(page!), told(editor!)]).toEqual([
    ['checking', 'checking', 'done'],
    ['checking', 'checking', 'done'],
  ])
  expect(waiting.answer).toEqual(answerOf('a', 'done'))
  // The checks were begun anew.
  readings = ['checking']
  follows.watch('a', page!)
  await vi.advanceTimersByTimeAsync(0)
  expect(told(page!)).toEqual(['checking'])
})

test('failures that may pass are told and tried again ever later, and tire those who wait', async () => {
  readings = ['checking', 'offline']
  follows.watch('a', page!)
  const waiting = wait()
  await vi.advanceTimersByTimeAsync(100_000)
  expect(readAt).toEqual([0, 4, 12, 28, 58, 88])
  expect(waiting.answer).toEqual({ ...answerOf('a', 'offline'), last: { uuid: 'a', checking: true } })
  expect(told(page!)).toEqual(['checking', ...Array(5).fill('offline')])
  follows.unwatch('a', page!)
  await vi.advanceTimersByTimeAsync(100_000)
  expect(readAt).toHaveLength(6)
})

test('a failure that stays ends the following', async () => {
  readings = ['not-found']
  follows.watch('a', page!)
  const waiting = wait()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([readAt, told(page!), waiting.answer]).toEqual([[0], ['not-found.'], answerOf('a', 'not-found')])
})

test('whoever waits gets an answer, whatever ends it', async () => {
  for (const [end, answer] of [
    [() => vi.advanceTimersByTimeAsync(10_000), answerOf('a', 'checking')],
    [(cancelled: AbortController) => cancelled.abort(), { ok: false, code: 'failed', message: 'cancelled' }],
    [() => follows.end('a'), answerOf('a', 'not-found')],
    [() => follows.endAll(), answerOf('a', 'signed-out')],
  ] as const) {
    readings = ['checking']
    const cancelled = new AbortController()
    const waiting = wait(10_000, cancelled.signal)
    await vi.advanceTimersByTimeAsync(0)
    await end(cancelled)
    await vi.advanceTimersByTimeAsync(0)
    expect(waiting.answer).toEqual(answer)
    readAt = []
    await vi.advanceTimersByTimeAsync(60_000)
    expect(readAt).toEqual([])
  }
})

test('what is read for one account is not told under the next', async () => {
  let answer!: (read: RegistryResult<RegistrySubject>) => void
  follows = new SubjectFollows(() => new Promise(resolve => (answer = resolve)))
  follows.watch('a', page!)
  const answerOfFirst = answer
  follows.endAll()
  follows.watch('a', page!)
  answerOfFirst(answerOf('a', 'done'))
  await vi.advanceTimersByTimeAsync(0)
  expect(told(page!)).toEqual([])
  answer(answerOf('a', 'checking'))
  await vi.advanceTimersByTimeAsync(0)
  expect(told(page!)).toEqual(['checking'])
})

test('a page that is gone watches nothing', async () => {
  readings = ['checking']
  follows.watch('a', page!)
  await vi.advanceTimersByTimeAsync(0)
  page!.end()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(readAt).toEqual([0])
})
