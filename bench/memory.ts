// What a further open document takes of memory, beside a further page of a plain browser with the same text, when all have rested: the
// browser tidies up behind pages that nobody sees, and their workers end. Linux tells what a process shares with others.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, readlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { parseDocx } from '../main/docx'
import { startBrowser } from '../runtime/protocol'
import { removeFolder } from '../test/fakes/program'
import { runningProfile, untilThere } from '../test/fakes/steered-browser'
import { ROOT } from '../tools/prepare.mjs'
import { longDocument } from './docx'

const DOCUMENTS = 8
const PAGES = 5
const OPENED_MS = 4_000
const REST_MS = 80_000

export async function bench(): Promise<void> {
  if (process.platform !== 'linux') return console.log('  only Linux tells')
  const folder = mkdtempSync(join(tmpdir(), 'bench-memory-'))
  const bytes = await longDocument(PAGES)
  // Each side waits at least 80 + 8 × 4 + 80 = 192 seconds, so they run together. They keep apart
  // within the folder: one profile lies in "config", the other in "plain".
  const [document, page] = await Promise.all([furtherDocument(folder, bytes), furtherPage(folder, bytes)])
  await removeFolder(folder)
  row('a further page of the browser', page)
  row('a further open document', document, page)
}

/**
 * This one prints megabytes: 30 beside a least of 20 ends in "1.5 times".
 */
function row(name: string, megabytes: number, least?: number): void {
  const ratio = least === undefined ? '' : `  ${(megabytes / least).toFixed(1)} times`
  console.log(`  ${name.padEnd(44)}${megabytes.toFixed(1).padStart(7)} MB${ratio}`)
}

async function furtherDocument(folder: string, bytes: Uint8Array): Promise<number> {
  const config = join(folder, 'config')
  const env = { ...process.env, HOME: folder, XDG_CONFIG_HOME: config, DOVETRAIL_TEST: '1' }
  // Every number has a file of its own, so that each start brings a further document although the
  // content is the same.
  const start = (number: number) => {
    const path = join(folder, `Lease ${number}.docx`)
    writeFileSync(path, bytes)
    return spawn(process.execPath, [join(ROOT, 'build/main/start.js'), path], { env, stdio: 'ignore' })
  }
  const program = start(0)
  // The first process stays and is the one measured. Each later start uses the same configuration,
  // and its exit is awaited before the next step.
  const further = await furtherOf(program.pid!, number => once(start(number), 'exit'))
  program.kill()
  await once(program, 'exit')
  // The browser can outlive the program, and the caller removes the folder next, so its profile
  // must be out of use first. The "|| undefined" turns false into undefined, which stands for "not
  // yet".
  await untilThere(() => runningProfile(config) === undefined || undefined, 'the browser does not end')
  return further
}

/** Each page has a frame and a process of its own, as documents have. */
async function furtherPage(folder: string, bytes: Uint8Array): Promise<number> {
  const { blocks } = await parseDocx(bytes)
  // The tags give way to spaces while entities stay escaped, so the XML's text can go into the
  // HTML as it is.
  const text = blocks.map(({ originalXml }) => `<p>${originalXml.replace(/<[^>]+>/g, ' ')}</p>`).join('')
  const server = createServer((_, reply) => reply.setHeader('Content-Type', 'text/html; charset=utf-8').end(`<!doctype html>${text}`))
  await once(server.listen(0, '0.0.0.0'), 'listening')
  const { port } = server.address() as AddressInfo
  const window = join(folder, 'window.html')
  writeFileSync(window, '<!doctype html><style>iframe { position: fixed; inset: 0; width: 100%; height: 100% }</style><body></body>')
  const profileFolder = join(folder, 'plain')
  mkdirSync(profileFolder)
  const browser = startBrowser({ profileFolder, isHeadless: true, flags: [`--app=file://${window}`, '--site-per-process'] })
  await setTimeout(OPENED_MS)
  const { targetInfos } = await browser.session.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }) => type === 'page')!
  const { sessionId } = await browser.session.send('Target.attachToTarget', { targetId, flatten: true })
  // The frames shown before are hidden first, so that only the newest is visible, like the tab in
  // front.
  const show = (number: number) =>
    browser.session.child(sessionId).send('Runtime.evaluate', {
      expression: `for (const { style } of document.querySelectorAll('iframe')) style.visibility = 'hidden'
        document.body.append(Object.assign(document.createElement('iframe'), { src: 'http://127.0.0.${number + 1}:${port}' }))`,
    })
  // Page 0 is there before the first reading, as document 0 is on the other side, so only further
  // ones count.
  await show(0)
  // On Linux the browser's lock is a link to its host name and process id. Taking the last piece
  // works for hosts with hyphens too: "my-host-1234" gives 1234.
  const further = await furtherOf(Number(readlinkSync(join(profileFolder, 'SingletonLock')).split('-').at(-1)), show)
  await browser.end()
  server.close()
  return further
}

/**
 * The growth is shared out evenly: from 500 MB to 740 MB with 8 opened makes 30 MB each. Both
 * readings follow the same rest, or the first would include memory that is about to be given back.
 */
async function furtherOf(program: number, open: (number: number) => Promise<unknown>): Promise<number> {
  await setTimeout(REST_MS)
  const before = memoryOf(program)
  for (let number = 1; number <= DOCUMENTS; number++) {
    await open(number)
    await setTimeout(OPENED_MS)
  }
  await setTimeout(REST_MS)
  return (memoryOf(program) - before) / DOCUMENTS
}

/** In megabytes, of the process and all that it has started. What several share counts in parts. */
function memoryOf(program: number): number {
  const parents = new Map(
    readdirSync('/proc')
      .filter(name => /^\d+$/.test(name))
      .map(name => [Number(name), Number(/^PPid:\s+(\d+)/m.exec(read(`/proc/${name}/status`))?.[1])]),
  )
  // Climbs from parent to parent until it meets the program. It stops at 0, above the first
  // process, and at NaN or undefined, which a process that ended in the meantime leaves behind.
  const isOfProgram = (id: number | undefined): boolean => id === program || (Boolean(id) && isOfProgram(parents.get(id!)))
  // Pss divides a shared page among its users: one that four processes share counts a quarter in
  // each, so the sum counts it once.
  const kilobytes = [...parents.keys()]
    .filter(isOfProgram)
    .map(id => Number(/^Pss:\s+(\d+)/m.exec(read(`/proc/${id}/smaps_rollup`))?.[1] ?? 0))
  return kilobytes.reduce((sum, one) => sum + one, 0) / 1024
}

/** Nothing of a process that has ended. */
function read(path: string): string {
  // A process can end between the listing and the reading. The empty text matches no pattern, so
  // it adds 0.
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}
