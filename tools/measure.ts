// Times of repeated work and of typing, and rows that compare them.

import type { Frame, Page } from 'playwright-core'

const RUNS = 7

/** The median in milliseconds, after one run that only warms up. */
export async function measure(work: () => Promise<unknown>): Promise<number> {
  return (await measureInTurns(work))[0]!
}

/** The same of works that are compared. They take turns, so that whatever else the machine does slows all of them. */
export async function measureInTurns(...works: (() => Promise<unknown>)[]): Promise<number[]> {
  const times = works.map((): number[] => [])
  for (let run = 0; run <= RUNS; run++) {
    for (const [at, work] of works.entries()) {
      const started = performance.now()
      await work()
      if (run > 0) times[at]!.push(performance.now() - started)
    }
  }
  return times.map(median)
}

export function median(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1]!
}

declare global {
  var keyTimes: number[]
}

const KEYS = 60
const PAUSE_MS = 60
const TYPED = 'the lessee shall return the premises '

/** The median from a key to the frame that shows it, while the page has the keyboard. */
export async function measureKeys(window: Page, page: Frame): Promise<number> {
  await page.evaluate(watchKeys)
  for (let key = 0; key < KEYS; key++) {
    const letter = TYPED[key % TYPED.length]!
    await window.keyboard.press(letter === ' ' ? 'Space' : letter)
    await page.waitForTimeout(PAUSE_MS)
  }
  const times = await page.evaluate(() => globalThis.keyTimes)
  return median(times)
}

/** Runs in the page. A message sent in a frame is heard once the frame is painted. */
function watchKeys(): void {
  globalThis.keyTimes = []
  const { port1, port2 } = new MessageChannel()
  let pressedAt = 0
  port2.onmessage = () => globalThis.keyTimes.push(performance.now() - pressedAt)
  addEventListener(
    'keydown',
    event => {
      pressedAt = event.timeStamp
      requestAnimationFrame(() => port1.postMessage(0))
    },
    true,
  )
}

/** With a time to compare to, the row shows how many times as long the work took, and the aim. */
export function row(name: string, ms: number, least?: number, aim?: number): void {
  const ratio = least === undefined ? '' : `  ${(ms / least).toFixed(1)} times${aim === undefined ? '' : `, aim ${aim}`}`
  console.log(`  ${name.padEnd(44)}${ms.toFixed(0).padStart(7)} ms${ratio}`)
}
