// From the start of the program to its first painted page, beside what an empty page of the same browser takes from the browser's
// start. In a real window where there is a display.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startBrowser } from '../runtime/protocol'
import { startProgram, untilThere } from '../test/fakes/program'
import { row } from '../tools/measure'
import { buildIfStale } from '../tools/prepare.mjs'

const RUNS = 7

const HAS_DISPLAY = Boolean(process.env.DISPLAY)

/** By the clock that all processes share; nothing before the page has painted. */
const PAINTED_AT = `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0]?.startTime || undefined`

export async function bench(): Promise<void> {
  buildIfStale()
  const [profile, userData] = [1, 2].map(() => mkdtempSync(join(tmpdir(), 'bench-start-'))) as [string, string]
  const empty: number[] = []
  const program: number[] = []
  // In turns, so that a busy machine slows both.
  for (let run = 0; run < RUNS; run++) {
    empty.push(await paintEmptyPage(profile))
    program.push(await paintProgram(userData))
  }
  for (const folder of [profile, userData]) rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  row('an empty page of the browser is painted', median(empty))
  row("the program's first page is painted", median(program), median(empty), 1.5)
}

async function paintEmptyPage(profileFolder: string): Promise<number> {
  const started = Date.now()
  const browser = startBrowser({ profileFolder, isHeadless: !HAS_DISPLAY, flags: ['--app=data:text/html,empty'] })
  const { targetInfos } = await browser.session.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }) => type === 'page')!
  const { sessionId } = await browser.session.send('Target.attachToTarget', { targetId, flatten: true })
  const page = browser.session.child(sessionId)
  const painted = await untilThere(async () => {
    const { result } = await page.send('Runtime.evaluate', { expression: PAINTED_AT })
    return result.value as number | undefined
  }, 'the empty page does not paint')
  await browser.end()
  return painted - started
}

async function paintProgram(userData: string): Promise<number> {
  const started = Date.now()
  const program = await startProgram({ userData, env: { DOVETRAIL_TEST: HAS_DISPLAY ? 'window' : '1' } })
  const page = await program.page('shell')
  const painted = await untilThere(() => page.evaluate<number | undefined>(PAINTED_AT), 'the program does not paint')
  await program.stop()
  return painted - started
}

function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[times.length >> 1]!
}
