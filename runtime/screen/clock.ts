import type { Session } from '../protocol'

/** By the global clock, which tests turn on by hand; that of `node:timers` they cannot reach. */
export function wait(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}

/** Documents count the time of a press from their own start, which this places on the clock that all of them share. */
export async function readClock(session: Session): Promise<{ startMs: number; nowMs: number }> {
  // The page answers nothing until it has begun to measure.
  await session.send('Performance.enable', {})
  const { metrics } = await session.send('Performance.getMetrics')
  const read = (wanted: string): number => metrics.find(({ name }) => name === wanted)!.value * 1000
  return { startMs: read('NavigationStart'), nowMs: read('Timestamp') }
}
