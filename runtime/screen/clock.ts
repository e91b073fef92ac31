// Documents count the time of a press from their own start, which this places on the clock that all processes share.

import type { Session } from '../protocol'

export async function readStartMs(session: Session): Promise<number> {
  // It answers nothing until it has begun to measure.
  await session.send('Performance.enable', {})
  const { metrics } = await session.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'NavigationStart')!.value * 1000
}
