import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Session } from '../protocol'
import { slowFloods } from './floods'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a page that writes a line of 50 MB to its console writes no second one, and one of 10 MB may be a mistake', () => {
  for (const megabytes of [10, 50]) {
    const sent: string[] = []
    const session = { send: async (method: string) => void sent.push(method) } as unknown as Session
    slowFloods(session)
    session.told!(megabytes * 1_000_000, false)
    expect(sent).toEqual([megabytes === 50 ? 'Page.crash' : 'Emulation.setCPUThrottlingRate'])
  }
})

test('a page that has much to ask now and then is slowed and never ended, unlike one that fills its console', async () => {
  for (const isWanted of [true, false]) {
    const sent: string[] = []
    const session = { send: async (method: string) => void sent.push(method) } as unknown as Session
    slowFloods(session)
    for (let time = 0; time < 10; time++) {
      for (let message = 0; message < 4_000; message++) session.told!(100, isWanted)
      await vi.advanceTimersByTimeAsync(3_000)
    }
    expect([sent.includes('Emulation.setCPUThrottlingRate'), sent.includes('Page.crash')]).toEqual([true, !isWanted])
  }
})
