// From the command to the moment at which a new document, or a small one of a file, takes keys, beside what an empty page in a tab needs to
// load. Nobody steers the pages meanwhile, since that would slow them. The user works with one kind for a while, so its pages are loaded
// ahead; `DOVETRAIL_PAGES_AHEAD=0 npm run bench first-key` does without.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { TAKES_KEYS } from '../runtime/page-keys'
import { docxBytes } from '../test/fakes/docx'
import { pdfBytes, text } from '../test/fakes/pdf'
import { pptxBytes, shapeXml } from '../test/fakes/pptx'
import { createFolder, removeFolder, startProgram } from '../test/fakes/program'
import { attach, pageOf, readPort, runningProfile } from '../test/fakes/steered-browser'
import { buildXlsx } from '../test/fakes/xlsx'
import { startScreen, testPage } from '../test/runtime/harness'
import { median, row } from '../tools/measure'

const RUNS = 5
const OPENINGS = 2 * (RUNS + 1)
/** The next page has been loaded ahead by then. */
const PAUSE_MS = 4_000

const KINDS = [
  { kind: 'docs', create: 'newDoc', name: 'lease.docx' },
  { kind: 'sheets', create: 'newSheet', name: 'fees.xlsx' },
  { kind: 'slides', create: 'newSlide', name: 'pitch.pptx' },
  { kind: 'markdown', create: 'newMarkdown', name: 'notes.md' },
  { kind: 'pdf', create: 'newPdf', name: 'scan.pdf' },
] as const

export async function bench(): Promise<void> {
  const userData = createFolder()
  const files = [
    await docxBytes('<w:p><w:r><w:t>The rent is due.</w:t></w:r></w:p><w:sectPr/>'),
    await buildXlsx({ sheets: { Fees: '<row r="1"><c r="A1"><v>1</v></c></row>' } }),
    await pptxBytes({ slides: [shapeXml({ text: '<a:p><a:r><a:t>Our offer</a:t></a:r></a:p>' })] }),
    'The rent is due.',
    pdfBytes([text(72, 700, 'The rent is due.')]),
  ]
  for (const [at, { name }] of KINDS.entries()) {
    // A file that a tab shows already would not be opened again.
    for (let run = 0; run < OPENINGS; run++) writeFileSync(join(userData, `${run}-${name}`), files[at]!)
  }
  const empty = await startEmptyPages()
  const program = await startProgram({ userData, env: { DOVETRAIL_PAGES_AHEAD: process.env.DOVETRAIL_PAGES_AHEAD ?? '2' } })
  await program.page('shell')
  const port = readPort(runningProfile(join(userData, 'config'))!)!
  await program.leaveAlone()

  /** The times of all openings of a kind: those of new documents and of files, in turns. Gives the commands when nobody steers the program. */
  const open = async ({ kind, create, name }: (typeof KINDS)[number]): Promise<number[]> => {
    const giving = await attach(port)
    const paths = Array.from({ length: OPENINGS }, (_, run) => (run % 2 ? join(userData, `${run}-${name}`) : undefined))
    await (await pageOf(giving, 'shell')).evaluate(giveCommands, { create, paths, pauseMs: PAUSE_MS })
    await giving.close()
    await wait((OPENINGS + 1) * PAUSE_MS)
    const looking = await attach(port)
    const givenAt = await (await pageOf(looking, 'shell')).evaluate(() => globalThis.givenAt)
    const times: number[] = []
    for (const [run, given] of givenAt.entries()) {
      const page = await pageOf(looking, kind, run + 1)
      const takesAt = await page.evaluate(mark => performance.timeOrigin + performance.getEntriesByName(mark)[0]!.startTime, TAKES_KEYS)
      times.push(takesAt - given)
    }
    await looking.close()
    return times
  }

  const empties: number[] = []
  const rows: [name: string, ms: number][] = []
  for (const kind of KINDS) {
    for (let run = 0; run < RUNS; run++) empties.push(await empty.load())
    // The first two start the host and what else all documents of the kind need.
    const times = (await open(kind)).slice(2)
    rows.push([`a new document takes keys (${kind.kind})`, median(times.filter((_, run) => run % 2 === 0))])
    rows.push([`a small one of a file takes keys (${kind.kind})`, median(times.filter((_, run) => run % 2 === 1))])
  }
  await empty.end()
  await program.stop()
  await removeFolder(userData)
  const least = median(empties)
  row('an empty page in a tab has loaded', least)
  for (const [name, ms] of rows) row(name, ms, least)
}

declare global {
  var givenAt: number[]
}

interface Commands {
  create: (typeof KINDS)[number]['create']
  /** Without one a new document is made. */
  paths: readonly (string | undefined)[]
  pauseMs: number
}

/** Runs in the home screen's page. */
function giveCommands({ create, paths, pauseMs }: Commands): void {
  globalThis.givenAt = []
  for (const [run, path] of paths.entries()) {
    setTimeout(
      () => {
        globalThis.givenAt.push(Date.now())
        void (path ? ruVadaze.openPath(path) : ruVadaze[create]())
      },
      (run + 1) * pauseMs,
    )
  }
}

/** Pages of the runtime's own tests, which show a line of text. */
async function startEmptyPages(): Promise<{ load: () => Promise<number>; end: () => Promise<void> }> {
  const running = await startScreen()
  let setLoaded = (): void => undefined
  running.screen.channels.listen({ 'test:loaded': () => setLoaded() })
  const { window } = await running.open()
  await running.leaveAlone()
  return {
    load: async () => {
      const isLoaded = new Promise<void>(resolve => (setLoaded = resolve))
      const start = performance.now()
      const view = window.addView(testPage({ kind: 'empty' }))
      view.setBounds({ x: 0, y: 0, width: 900, height: 700 })
      view.show()
      await isLoaded
      const took = performance.now() - start
      view.close()
      return took
    },
    end: () => running.end(),
  }
}
