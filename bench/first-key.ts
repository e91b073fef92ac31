// From the command to the moment at which a new document, or a small one of a file, takes keys, beside what an empty page in a tab needs to
// load. Nobody steers the pages meanwhile, since that would slow them.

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
/** For a page to be done before anybody looks at it. */
const OPENING_MS = 3_000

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
    for (let run = 0; run <= RUNS; run++) writeFileSync(join(userData, `${run}-${name}`), files[at]!)
  }
  const empty = await startEmptyPages()
  const program = await startProgram({ userData })
  await program.page('shell')
  const port = readPort(runningProfile(join(userData, 'config'))!)!
  await program.leaveAlone()

  const opened = new Map<string, number>()
  /** Gives the command when nobody steers the program any more. */
  const open = async (kind: string, create: string, path?: string): Promise<number> => {
    const number = (opened.get(kind) ?? 0) + 1
    opened.set(kind, number)
    const giving = await attach(port)
    await (
      await pageOf(giving, 'shell')
    ).evaluate(
      ([name, file]) => {
        setTimeout(() => {
          globalThis.givenAt = Date.now()
          void (file ? ruVadaze.openPath(file) : ruVadaze[name as 'newDoc']())
        }, 300)
      },
      [create, path] as const,
    )
    await giving.close()
    await wait(OPENING_MS)
    const looking = await attach(port)
    const givenAt = await (await pageOf(looking, 'shell')).evaluate(() => globalThis.givenAt)
    const page = await pageOf(looking, kind, number)
    const takesAt = await page.evaluate(mark => performance.timeOrigin + performance.getEntriesByName(mark)[0]!.startTime, TAKES_KEYS)
    await looking.close()
    return takesAt - givenAt
  }

  const times = { empty: [] as number[], new: KINDS.map((): number[] => []), file: KINDS.map((): number[] => []) }
  // In turns, so that a busy machine slows all. The first of each kind starts its host.
  for (let run = 0; run <= RUNS; run++) {
    for (const [at, { kind, create, name }] of KINDS.entries()) {
      const made = await open(kind, create)
      const read = await open(kind, create, join(userData, `${run}-${name}`))
      if (run === 0) continue
      times.new[at]!.push(made)
      times.file[at]!.push(read)
    }
    times.empty.push(await empty.load())
  }
  await empty.end()
  await program.stop()
  await removeFolder(userData)
  const least = median(times.empty)
  row('an empty page in a tab has loaded', least)
  for (const [at, { kind }] of KINDS.entries()) {
    row(`a new document takes keys (${kind})`, median(times.new[at]!), least)
    row(`a small one of a file takes keys (${kind})`, median(times.file[at]!), least)
  }
}

declare global {
  var givenAt: number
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
