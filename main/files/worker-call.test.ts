import { expect, test } from 'vitest'
import type { HostileJobs } from '../../test/fakes/hostile.worker'
import { workerCaller } from '.'

test('a thread that never ends or fills the memory is ended, and the caller learns why', async () => {
  const fakes = new URL('../../test/fakes/worker.ts', import.meta.url).href
  const caller = (limits: Parameters<typeof workerCaller>[2]) => workerCaller<HostileJobs>(fakes, 'hostile', limits)
  await Promise.all([
    expect(caller({ timeoutMs: 1000 })('spin')).rejects.toMatchObject({ code: 'timeout' }),
    expect(caller({ heapMegabytes: 64 })('fill')).rejects.toMatchObject({ code: 'too-large' }),
  ])
})
