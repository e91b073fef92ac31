import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { CountingJobs } from '../../test/fakes/counting.worker'
import type { HostileJobs } from '../../test/fakes/hostile.worker'
import { KeptWorker, processCaller, workerCaller } from '.'

const fakes = new URL('../../test/fakes/worker.ts', import.meta.url).href
const caller = (limits: Parameters<typeof workerCaller>[2]) => workerCaller<HostileJobs>(fakes, 'hostile', limits)

test('a thread that never ends or fills the memory is ended, and the caller learns why', async () => {
  await Promise.all([
    expect(caller({ timeoutMs: 1000 })('spin')).rejects.toMatchObject({ code: 'timeout' }),
    expect(caller({ heapMegabytes: 64 })('fill')).rejects.toMatchObject({ code: 'too-large' }),
  ])
})

test('a thread or a process tells how far it is, and ends when it is no longer wanted', async () => {
  const limits = { timeoutMs: 20_000, megabytes: 600 }
  for (const callerWith of [caller, (watch: object) => processCaller<HostileJobs>(fakes, 'hostile', { ...limits, ...watch })]) {
    const reason = new Error('not wanted')
    const stop = new AbortController()
    const work = callerWith({ signal: stop.signal, onProgress: (progress: unknown) => progress === 'spinning' && stop.abort(reason) })
    await expect(work('spin')).rejects.toBe(reason)
    await expect(callerWith({ signal: stop.signal })('spin')).rejects.toBe(reason)
  }
})

test('as many threads of one kind run at once as there are processors, the others in turn', async () => {
  const most = availableParallelism()
  const stops = Array.from({ length: most + 2 }, () => new AbortController())
  let running = 0
  const works = stops.map(({ signal }) => caller({ signal, onProgress: () => running++ })('spin').catch(() => undefined))
  await expect.poll(() => running).toBe(most)
  stops[0]!.abort()
  await expect.poll(() => running).toBe(most + 1)
  for (const stop of stops) stop.abort()
  await Promise.all(works)
})

test('a thread that is kept knows what it was told, until it crashes, is closed or has been idle', async () => {
  const sums = new KeptWorker<CountingJobs>(fakes, 'counting', { idleMs: 300 })
  expect(await Promise.all([sums.call('add', 1), sums.call('add', 2)])).toEqual([1, 3])
  expect(await sums.call('add', 3)).toBe(6)
  await expect(sums.call('end')).rejects.toThrow('without an answer')
  expect(await sums.call('add', 4)).toBe(4)
  sums.close()
  expect(await sums.call('add', 5)).toBe(5)
  await new Promise(resolve => setTimeout(resolve, 600))
  expect(await sums.call('add', 6)).toBe(6)
  sums.close()
})

test('a call that holds a thread up is ended, and those behind it go on where the thread was', async () => {
  let known = 0
  const told = (sum: number): number => (known = sum)
  const sums = new KeptWorker<CountingJobs>(fakes, 'counting', { given: () => known, patienceMs: 1000, answers: { told } })
  await sums.call('add', 2)
  expect(await sums.call('tellOwner')).toBe(2)
  const [stuck, next, last] = await Promise.allSettled([sums.call('spin'), sums.call('add', 3), sums.call('add', 4)])
  expect([stuck, next, last]).toMatchObject([{ reason: { code: 'timeout' } }, { value: 5 }, { value: 9 }])
  sums.close()
})

test('a thread that hardly gets to work, because others take the processors, is not ended for it', async () => {
  const sums = new KeptWorker<CountingJobs>(fakes, 'counting', { patienceMs: 200 })
  await sums.call('add', 2)
  const usage = vi.spyOn(process, 'cpuUsage').mockReturnValue({ user: 0, system: 0 })
  expect(await sums.call('workFor', 1000)).toBe(2)
  usage.mockRestore()
  await expect(sums.call('workFor', 1000)).rejects.toMatchObject({ code: 'timeout' })
  sums.close()
})

test('a process takes its end, and all memory, with it', async () => {
  const apart = processCaller<HostileJobs>(fakes, 'hostile', { timeoutMs: 20_000, megabytes: 600 })
  await Promise.all([
    expect(apart('crash')).rejects.toMatchObject({ code: 'damaged' }),
    expect(apart('fillOutside')).rejects.toMatchObject({ code: 'too-large' }),
  ])
})

test('a process ends with the thread that has started it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'worker-call-test-'))
  const path = join(folder, 'written')
  const stop = new AbortController()
  const work = caller({ signal: stop.signal })('writeApart', path)
  await expect.poll(() => existsSync(path), { timeout: 20_000 }).toBe(true)
  stop.abort()
  await expect(work).rejects.toThrow()
  const goesOn = async (): Promise<boolean> => {
    const before = statSync(path).mtimeMs
    await new Promise(resolve => setTimeout(resolve, 500))
    return statSync(path).mtimeMs > before
  }
  await expect.poll(goesOn, { timeout: 10_000 }).toBe(false)
  rmSync(folder, { recursive: true })
})
