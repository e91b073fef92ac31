import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { firstPageOf } from '../test/fakes/pdfium'
import type { OwnDialogs } from './dialogs'
import type { PrintOrder } from './frame/print-dialog'
import { createPrinting } from './printing'
import { ENGLISH } from './texts'

let folder: string
let order: PrintOrder | undefined
const shown: unknown[] = []
const dialogs = {
  message: async (_, options) => shown.push(options),
  print: async (_, options) => {
    shown.push(options)
    return order
  },
} as Partial<OwnDialogs> as OwnDialogs
const options = {
  name: 'Test Office',
  fonts: fileURLToPath(new URL('../resources/fonts', import.meta.url)),
  dialogs,
  texts: () => ENGLISH,
  openPath: async () => undefined,
  looksAfterMs: [0, 0, 0],
}
const printing = createPrinting(options)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'printing-test-'))
})

afterEach(() => {
  shown.length = 0
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

afterAll(() => printing.end())

test('a document is printed as it stands: no script runs, nothing is fetched', async () => {
  const asked: string[] = []
  const server = createServer(({ url }, answer) => {
    asked.push(url!)
    answer.end()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  try {
    const html = `<!doctype html><p>Straße ж</p><img src="http://127.0.0.1:${port}/picture"><link rel="stylesheet" href="http://127.0.0.1:${port}/style">
      <script>document.body.textContent = 'replaced'</script><img src="x:" onerror="document.body.textContent = 'replaced'">`
    const footer = '<span style="font-size: 9px"><span class="pageNumber"></span> of <span class="totalPages"></span></span>'
    const margin = { top: 1, bottom: 1, left: 0.5, right: 0.5 }
    const [usual, own, wide, numbered] = await Promise.all([
      printing.toPdf(html, { margin: 0.6 }),
      printing.toPdf('<style>@page { size: 200px 100px }</style>'),
      printing.toPdf('', { paper: { width: 11, height: 8.5 }, title: 'Fees "2026"' }),
      printing.toPdf('', { paper: { width: 8.5, height: 11 }, isLandscape: true, margin, footer }),
    ])
    expect(Buffer.from(usual!).toString('latin1')).toContain('/Creator (Test Office)')
    expect(await firstPageOf(usual!)).toEqual({ size: [595, 841], text: 'Straßeж' })
    expect((await firstPageOf(own!)).size).toEqual([150, 75])
    expect((await firstPageOf(wide!)).size).toEqual([792, 612])
    expect(Buffer.from(wide!).toString('latin1')).toContain('/Title (Fees "2026")')
    expect(await firstPageOf(numbered!)).toEqual({ size: [792, 612], text: '1of1' })
    expect(asked).toEqual([])
  } finally {
    server.close()
  }
})

test.runIf(process.platform === 'linux')('documents are printed in the fonts of the program where the system has no others', async () => {
  const none = join(folder, 'none.conf')
  writeFileSync(none, '<fontconfig></fontconfig>')
  vi.stubEnv('FONTCONFIG_FILE', none)
  const printer = createPrinting(options)
  try {
    const pdf = await printer.toPdf('<b style="font-family: Cambria">Lease</b><span style="font-family: Arial">Rent')
    const fonts = Buffer.from(pdf)
      .toString('latin1')
      .matchAll(/\/FontName \/[A-Z]+\+([\w-]+)/g)
    expect(new Set([...fonts].map(([, name]) => name))).toEqual(new Set(['Caladea-Bold', 'LiberationSans']))
  } finally {
    await printer.end()
  }
})

test('who stops the work waits no longer, and the next document is printed', async () => {
  const stopping = new AbortController()
  const html = `<p>${'Long. '.repeat(1_000_000)}</p>`
  const stopped = printing.toPdf(html, { signal: stopping.signal })
  setTimeout(() => stopping.abort(new Error('enough')), 100)
  await expect(stopped).rejects.toThrow('enough')
  expect(
    Buffer.from(await printing.toPdf('<p>Next</p>'))
      .subarray(0, 4)
      .toString(),
  ).toBe('%PDF')
})

test.runIf(process.platform !== 'win32')('on paper: the chosen printer, copies, pages and paper, and a word where it fails', async () => {
  vi.stubEnv('PATH', `${folder}:/bin:/usr/bin`)
  const pages = Array(6).fill({ widthPt: 595, heightPt: 842 }) as { widthPt: number; heightPt: number }[]
  const split = async (parts: readonly (readonly number[])[]) => parts.map(part => Buffer.from(`pages ${part.join()}`))
  const print = (title: string): Promise<boolean> => printing.toPaper(undefined, { title, pdf: Buffer.from('%PDF'), pages, split })
  install('lpstat', 'exit 0')
  expect([await printing.hasPrinter(undefined), await print('Brief')]).toEqual([false, false])
  expect(shown.splice(0)).toMatchObject(Array(2).fill({ message: ENGLISH.noPrinter }))
  install('lpstat', '[ "$1" = -r ] && echo "scheduler is not running"; exit 0')
  expect(await printing.hasPrinter(undefined)).toBe(false)
  expect(shown.splice(0)).toMatchObject([{ message: ENGLISH.noPrintService }])
  // Ended as one that takes too long.
  install('lpstat', 'kill $$')
  expect(await printing.hasPrinter(undefined)).toBe(false)
  expect(shown.splice(0)).toMatchObject([{ message: ENGLISH.noPrintAnswer }])

  install('lpstat', 'if [ "$1" = -e ]; then echo Office; echo Hall; else echo "system default destination: Hall"; fi')
  install('lp', `printf '%s\\n' "$@" > '${folder}/said'; for file; do :; done; cat "$file" >> '${folder}/said'`)
  order = { printer: 'Office', copies: 2, pages: '1-3' }
  expect(await print('-Brief')).toBe(true)
  expect(shown.splice(0)).toEqual([{ title: '-Brief', printers: ['Office', 'Hall'], usualPrinter: 'Hall', pageCount: 6 }])
  const said = readFileSync(join(folder, 'said'), 'utf8').split('\n')
  expect(said.slice(0, 12).join(' ')).toBe('-d Office -n 2 -o collate=true -o media=A4 -P 1-3 -t -Brief')
  expect(said.at(-1)).toBe('%PDF')

  order = undefined
  await print('Brief')
  expect(shown.splice(0)).toMatchObject([{ usualPrinter: 'Office' }])

  // A plan among letters: its own paper, and two whole copies.
  pages[3] = { widthPt: 842, heightPt: 1191 }
  order = { printer: 'Office', copies: 2, pages: '2-5' }
  install('lp', `echo "$4 $8 $(cat "\${11}")" >> '${folder}/jobs'`)
  expect(await print('Brief')).toBe(true)
  const copy = '1 media=A4 pages 1,2\n1 media=A3 pages 3\n1 media=A4 pages 4\n'
  expect(readFileSync(join(folder, 'jobs'), 'utf8')).toBe(copy + copy)
  shown.length = 0

  install('lp', 'echo "not accepting jobs" >&2; exit 1')
  expect(await print('Brief')).toBe(false)
  expect(shown.splice(0)).toMatchObject([{}, { message: '“Office” does not take the document.' }])
  order = undefined
  expect(await print('Brief')).toBe(false)
})

test.runIf(process.platform !== 'win32')('a document that waits at its printer, or was given up there, is told of', async () => {
  let state = 9
  let answered = 0
  const service = createServer((asked, answer) => {
    const rest = Buffer.concat([Buffer.from([0, 4, 0, 0, 0, state]), Buffer.from([3])])
    asked.on('data', (question: Buffer) => {
      answered = state
      answer.end(question.includes('/jobs/12') && Buffer.concat([Buffer.from('#\0\tjob-state'), rest]))
    })
  })
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void service.close())
  const place = `127.0.0.1:${(service.address() as AddressInfo).port}`
  vi.stubEnv('PATH', `${folder}:/bin:/usr/bin`)
  order = { printer: 'Office', copies: 1, pages: '' }
  install('lp', 'echo "o ID do pedido é Office-12 (1 ficheiro(s))"')
  const other = 'Office-1 ana 1024 Sat\n\tAlerts: printer-stopped'
  const looks = (alerts: string): string => `Office-12 ana 1024 Sat\n\tStatus: \n\tAlerts: ${alerts}\n\tqueued for Office`
  const waits = '“Office” has not printed “Brief” yet.'
  const [idle, paused] = ['printer Office is idle.', 'printer Office disabled since Sat -\n\tPaused']
  for (const [first, second, printer, last, told] of [
    [looks('job-printing'), looks('resources-are-not-ready'), idle, 5, waits],
    [looks('job-printing'), looks('job-completed-with-errors'), idle, 6, waits],
    [looks('none'), looks('none'), paused, 3, waits],
    ['hangs', looks('resources-are-not-ready'), idle, 5, waits],
    [looks('job-printing'), '', idle, 9, undefined],
    // The user has cancelled it there.
    [looks('none'), other, idle, 7, undefined],
    [looks('job-printing'), '', idle, 8, '“Office” has given up “Brief” without printing it.'],
  ] as const) {
    state = last
    writeFileSync(join(folder, 'first'), first)
    writeFileSync(join(folder, 'second'), second)
    writeFileSync(join(folder, 'printer'), printer)
    const next = `cp '${folder}/second' '${folder}/first'; echo >> '${folder}/asked'`
    const queue = `if grep -q hangs '${folder}/first'; then ${next}; kill $$; fi; cat '${folder}/first'; ${next}`
    const stateThen = `[ $(wc -l < '${folder}/asked') = 2 ] && cat '${folder}/printer'`
    install('lpstat', `case "$1" in -e) echo Office;; -l) ${queue};; -p) ${stateThen};; -H) echo ${place};; esac`)
    expect(await printing.toPaper(undefined, { title: 'Brief', pdf: Buffer.from('%PDF') })).toBe(true)
    const asked = (): string => (existsSync(join(folder, 'asked')) ? readFileSync(join(folder, 'asked'), 'utf8') : '')
    await expect.poll(asked).toBe('\n\n')
    if (!told) await expect.poll(() => answered).toBe(last)
    await expect.poll(() => shown).toMatchObject(told ? [{}, { message: told }] : [{}])
    rmSync(join(folder, 'asked'))
    shown.length = 0
  }
})

function install(name: string, script: string): void {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`)
  chmodSync(join(folder, name), 0o755)
}
