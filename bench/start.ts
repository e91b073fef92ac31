// From the start of the program to its first painted page, beside what an empty page of the same browser takes from the browser's
// start. The smallest program shows how much of that the runtime needs; a document named at the start, when its text can be read. In a
// real window where there is a display.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { type Session, startBrowser } from '../runtime/protocol'
import { docxBytes } from '../test/fakes/docx'
import { removeFolder } from '../test/fakes/program'
import { attach, pageOf, runningProfile, readPort, untilThere } from '../test/fakes/steered-browser'
import { buildTestProgram } from '../test/runtime/harness'
import { median, row } from '../tools/measure'
import { ROOT } from '../tools/prepare.mjs'

const RUNS = 7

const HAS_DISPLAY = Boolean(process.env.DISPLAY)

/** Nobody looks at a page before it has surely painted, since that would slow it. */
const PAINT_MS = 1_500

/** By the clock that all processes share. */
const PAINTED_AT = `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime`

/** The text of a document is the largest thing on its page. */
const READABLE_AT = `new Promise(resolve =>
  new PerformanceObserver(list => resolve(performance.timeOrigin + list.getEntries().at(-1).startTime))
    .observe({ type: 'largest-contentful-paint', buffered: true }))`

export async function bench(): Promise<void> {
  // With more certificates than its own, which some machines name for all programs, Node alone takes twice as long to start.
  delete process.env.NODE_EXTRA_CA_CERTS
  const folder = mkdtempSync(join(tmpdir(), 'bench-start-'))
  const smallest = await buildTestProgram()
  const main = join(ROOT, 'build/main/start.js')
  const lease = join(folder, 'lease.docx')
  writeFileSync(lease, await docxBytes(`<w:p><w:r><w:t>${'The rent is due. '.repeat(100)}</w:t></w:r></w:p><w:sectPr/>`))
  const times: [empty: number, smallest: number, program: number, document: number][] = []
  // In turns, so that a busy machine slows all.
  for (let run = 0; run < RUNS; run++) {
    times.push([
      await paintEmptyPage(join(folder, 'empty')),
      await paintProgram(join(folder, 'smallest'), join(smallest, 'build/main/start.js'), 'own'),
      await paintProgram(join(folder, 'program'), main, 'shell'),
      await paintProgram(join(folder, 'document'), main, 'docs', lease),
    ])
  }
  for (const used of [folder, smallest]) await removeFolder(used)
  const [empty, least, program, document] = ([0, 1, 2, 3] as const).map(index => median(times.map(run => run[index]))) as (typeof times)[0]
  row('an empty page of the browser is painted', empty)
  row('the smallest program has painted its page', least, empty)
  row('the program has painted its first page', program, empty, 1.2)
  row('a document named at the start can be read', document, empty)
}

async function paintEmptyPage(profileFolder: string): Promise<number> {
  const started = Date.now()
  const browser = startBrowser({ profileFolder, isHeadless: !HAS_DISPLAY, flags: ['--app=data:text/html,empty'] })
  await setTimeout(PAINT_MS)
  const page = await firstPage(browser.session)
  const { result } = await page.send('Runtime.evaluate', { expression: PAINTED_AT })
  await browser.end()
  return (result.value as number) - started
}

async function firstPage(browser: Session): Promise<Session> {
  const { targetInfos } = await browser.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }) => type === 'page')!
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  return browser.child(sessionId)
}

async function paintProgram(home: string, main: string, kind: string, document?: string): Promise<number> {
  const config = join(home, 'config')
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: config, DOVETRAIL_TEST: HAS_DISPLAY ? 'window' : '1' }
  const started = Date.now()
  const program = spawn(process.execPath, [main, ...(document ? [document] : [])], { env, stdio: 'ignore' })
  await setTimeout(document ? 2 * PAINT_MS : PAINT_MS)
  const browser = await attach(readPort(runningProfile(config)!)!)
  const painted = await (await pageOf(browser, kind)).evaluate<number>(document ? READABLE_AT : PAINTED_AT)
  await browser.close()
  program.kill()
  await once(program, 'exit')
  await untilThere(() => runningProfile(config) === undefined || undefined, 'the browser does not end')
  return painted - started
}
