import { expect, test } from 'vitest'
import type { HostileJobs } from '../../test/fakes/hostile.worker'
import { processCaller, workerCaller } from '.'

const fakes = new URL('../../test/fakes/worker.ts', import.meta.url).href
const caller = (limits: Parameters<typeof workerCaller>[2]) => workerCaller<HostileJobs>(fakes, 'hostile', limits)

test('a thread that never ends or fills the memory is ended, and the caller learns why', async () => {
  await Promise.all([
    expect(caller({ timeoutMs: 1000 })('spin')).rejects.toMatchObject({ code: 'timeout' }),
    expect(caller({ heapMegabytes: 64 })('fill')).rejects.toMatchObject({ code: 'too-large' }),
  ])
})

test('a thread tells how far it is, and ends when it is no longer wanted', async () => {
  const reason = new Error('not wanted')
  const stop = new AbortController()
  const work = caller({ signal: stop.signal, onProgress: progress => progress === 'spinning' && stop.abort(reason) })('spin')
  await expect(work).rejects.toBe(reason)
  await expect(caller({ signal: stop.signal })('spin')).rejects.toBe(reason)
})

test('a process takes its end, and all memory, with it', async () => {
  const apart = processCaller<HostileJobs>(fakes, 'hostile', { timeoutMs: 20_000, megabytes: 600 })
  await Promise.all([
    expect(apart('crash')).rejects.toMatchObject({ code: 'damaged' }),
    expect(apart('fillOutside')).rejects.toMatchObject({ code: 'too-large' }),
  ])
})
