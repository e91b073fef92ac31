import type { Session } from '../protocol'

/** By the global clock, which tests turn on by hand; that of `node:timers` they cannot reach. */
export function wait(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}

/** Documents count the time of a press from their own start, which this places on the clock that all processes share. */
export async function readStartMs(session: Session): Promise<number> {
  // The page answers nothing until it has begun to measure.
  await session.send('Performance.enable', {})
  const { metrics } = await session.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'NavigationStart')!.value * 1000
}
