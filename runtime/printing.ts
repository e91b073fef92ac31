// Prints HTML to PDF in a second browser without windows, because the one with windows cannot. It starts with the first document
// and ends when there has been nothing to print for a while. On paper a PDF comes by the system's own print program.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { OwnDialogs } from './dialogs'
import type { PrintOrder } from './frame/print-dialog'
import { askPrintSystem, jobIn, troubleWith } from './print-jobs'
import { partsByPaper, usualPaper } from './printed-pages'
import { type Browser, type Session, ignoreGone, startBrowser } from './protocol'
import { runProgram } from './run-program'
import type { RuntimeTexts } from './texts'
import type { AppWindow, PdfOptions, PrintedDocument, Printing } from './types'

export interface PrintingOptions {
  /** Of the program. Each PDF says what made it, and would else tell of the browser and the user's system. */
  name: string
  /** A folder with fonts for the documents, beside those of the system. */
  fonts: string
  dialogs: OwnDialogs
  texts: () => RuntimeTexts
  openPath: (path: string) => Promise<void>
  /** How long the browser waits for the next document. */
  idleMs?: number
  /** How long after each other printers are asked what has become of a document. */
  looksAfterMs?: readonly number[]
}

export interface OwnPrinting extends Printing {
  /** Ends the browser if it runs. */
  end(): Promise<void>
}

interface Printers {
  names: string[]
  usual?: string
}

interface Printer {
  browser: Browser
  folder: string
}

const A4 = { width: 8.27, height: 11.69 }
const NOTHING = '<span></span>'
const IDLE_MS = 60_000
const LOOKS_AFTER_MS = [3_000, 7_000, 20_000, 60_000]
/** With more the queue would belong to nobody else. */
const MOST_JOBS = 100
/** Of documents and of their PDFs, in letters and bytes. */
const PIECE = 2_000_000

const FLAGS = ['--no-startup-window', '--host-resolver-rules=MAP * ~NOTFOUND', '--disable-gpu']

export function createPrinting({
  name,
  fonts,
  dialogs,
  texts,
  openPath,
  idleMs = IDLE_MS,
  looksAfterMs = LOOKS_AFTER_MS,
}: PrintingOptions): OwnPrinting {
  let printer: Promise<Printer> | undefined
  let running = 0
  let idle: NodeJS.Timeout | undefined
  /** Whoever has several prints most on one, which need not be that of the system. */
  let chosenLast: string | undefined
  // Each has a process of its own: a page that prints without end must not take all memory.
  const inTurn = pLimit(availableParallelism())

  const start = async (): Promise<Printer> => {
    const folder = await mkdtemp(join(tmpdir(), 'printing-'))
    const browser = startBrowser({ profileFolder: folder, fonts, isHeadless: true, flags: [...FLAGS, `--user-agent=${name}`] })
    const { session } = browser
    session.on('Fetch.requestPaused', ({ requestId }) => {
      session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }).catch(ignoreGone)
    })
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    return { browser, folder }
  }

  const end = async (): Promise<void> => {
    clearTimeout(idle)
    const ending = printer
    printer = undefined
    const { browser, folder } = (await ending?.catch(() => undefined)) ?? {}
    await browser?.end()
    if (folder) await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }

  /** Without one the user is told so. */
  const printersOrWord = async (window: AppWindow | undefined): Promise<Printers | undefined> => {
    const printers = await findPrinters()
    if (printers.names.length > 0) return printers
    const { noPrinter, noPrinterHelp, noPrintService, noPrintServiceHelp } = texts()
    const [message, detail] = (await isServiceStopped()) ? [noPrintService, noPrintServiceHelp] : [noPrinter, noPrinterHelp]
    await dialogs.message(window, { type: 'information', message, detail })
    return undefined
  }

  const tellTrouble = async (window: AppWindow | undefined, printer: string, jobs: readonly string[], title: string): Promise<void> => {
    const trouble = await troubleWith(printer, jobs, looksAfterMs)
    if (!trouble || window?.isDestroyed) return
    const { printerWaits, printerWaitsHelp, printerGaveUp, printerRefusesHelp } = texts()
    const [told, detail] = trouble === 'waits' ? [printerWaits, printerWaitsHelp] : [printerGaveUp, printerRefusesHelp]
    const message = told.replace('{printer}', () => printer).replace('{title}', () => title)
    await dialogs.message(window, { type: 'warning', message, detail })
  }

  return {
    async toPdf(html, options = {}) {
      clearTimeout(idle)
      running++
      try {
        const mine = (printer ??= start())
        const { browser } = await mine.catch((error: unknown) => {
          if (printer === mine) printer = undefined
          throw error
        })
        // One that ended by itself is replaced with the next document.
        void browser.ended.then(() => (printer === mine ? end() : undefined))
        return await inTurn(() => print(browser.session, html, options))
      } finally {
        running--
        if (running === 0) idle = setTimeout(() => void end(), idleMs).unref()
      }
    },

    hasPrinter: async window => process.platform === 'win32' || (await printersOrWord(window)) !== undefined,

    async toPaper(window, document) {
      const { title, pdf, pages } = document
      if (process.platform === 'win32') return printByViewer(pdf, openPath)
      const printers = await printersOrWord(window)
      if (!printers) return false
      const pageCount = pages?.length || undefined
      const usualPrinter = printers.names.find(printer => printer === chosenLast) ?? printers.usual
      const order = await dialogs.print(window, { title, printers: printers.names, usualPrinter, pageCount })
      if (!order) return false
      chosenLast = order.printer
      const folder = await mkdtemp(join(tmpdir(), 'printing-'))
      const taken: (string | undefined)[] = []
      try {
        const file = join(folder, 'document.pdf')
        for (const { pdf: printed, copies, paper, pages: wanted } of await jobsOf(document, order)) {
          await writeFile(file, printed, { mode: 0o600 })
          const options = [
            // One copy after the other.
            '-o',
            'collate=true',
            ...(paper ? ['-o', `media=${paper}`] : []),
            ...(wanted ? ['-P', wanted] : []),
          ]
          const answer = await runProgram('lp', ['-d', order.printer, '-n', String(copies), ...options, '-t', title, file])
          taken.push(jobIn(answer))
        }
        void tellTrouble(
          window,
          order.printer,
          taken.filter(job => job !== undefined),
          title,
        )
        return true
      } catch (error) {
        // It was removed meanwhile, or takes nothing at present: an office's broken printer.
        console.warn('[printing] refused:', error)
        const { printerRefuses, printerRefusesHelp } = texts()
        const message = printerRefuses.replace('{printer}', () => order.printer)
        await dialogs.message(window, { type: 'warning', message, detail: printerRefusesHelp })
        return false
      } finally {
        await rm(folder, { recursive: true, force: true })
      }
    },

    end,
  }
}

interface PrintJob {
  pdf: Uint8Array
  copies: number
  paper: string | undefined
  /** Of this PDF; empty for all. */
  pages: string
}

/** One, unless some pages need other paper: those that go together are a job each, one copy after the other. */
async function jobsOf({ pdf, pages = [], split }: PrintedDocument, { copies, pages: wanted }: PrintOrder): Promise<PrintJob[]> {
  const all = partsByPaper(pages)
  const parts = partsByPaper(pages, wanted)
  const isMixed = all.length > 1 && parts.length * copies <= MOST_JOBS
  // What the program cannot take apart is for the printer to judge.
  const notSplit = (error: unknown): void => console.warn('[printing] sent as a whole:', error)
  const files = isMixed ? await split?.(parts.map(part => part.pages)).catch(notSplit) : undefined
  if (!files) return [{ pdf, copies, paper: usualPaper(pages), pages: wanted }]
  const once = parts.map(({ paper }, at) => ({ pdf: files[at]!, copies: 1, paper, pages: '' }))
  const [only] = once
  return once.length === 1 ? [{ ...only!, copies }] : Array(copies).fill(once).flat()
}

async function print(browser: Session, html: string, options: PdfOptions): Promise<Uint8Array> {
  const { signal } = options
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
  const stopped = new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason as Error), { once: true }))
  try {
    signal?.throwIfAborted()
    return await Promise.race([printIn(browser, targetId, html, options), stopped])
  } finally {
    browser.send('Target.closeTarget', { targetId }).catch(ignoreGone)
  }
}

async function printIn(browser: Session, targetId: string, html: string, options: PdfOptions): Promise<Uint8Array> {
  const { title, paper, isLandscape, margin = 0, scale, header, footer, isTagged = true } = options
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const page = browser.child(sessionId)
  await page.send('Page.enable')
  await page.send('Emulation.setScriptExecutionDisabled', { value: true })
  await page.send('Runtime.evaluate', { expression: 'document.open()' })
  const loaded = new Promise<void>(resolve => page.on('Page.loadEventFired', () => resolve()))
  for (const piece of piecesOf(html)) await page.send('Runtime.evaluate', { expression: `document.write(${JSON.stringify(piece)})` })
  await page.send('Runtime.evaluate', { expression: 'document.close()' })
  await loaded
  if (title !== undefined) await page.send('Runtime.evaluate', { expression: `document.title = ${JSON.stringify(title)}` })
  const { width, height } = paper ?? A4
  const { top, bottom, left, right } = typeof margin === 'number' ? { top: margin, bottom: margin, left: margin, right: margin } : margin
  const { stream } = await page.send('Page.printToPDF', {
    transferMode: 'ReturnAsStream',
    printBackground: true,
    preferCSSPageSize: !paper,
    paperWidth: width,
    paperHeight: height,
    landscape: isLandscape,
    scale,
    generateTaggedPDF: isTagged,
    marginTop: top,
    marginBottom: bottom,
    marginLeft: left,
    marginRight: right,
    // In the place of a missing one the browser would print the date and the address.
    ...((header || footer) && { displayHeaderFooter: true, headerTemplate: header ?? NOTHING, footerTemplate: footer ?? NOTHING }),
  })
  return readStream(page, stream!)
}

/** This process goes on between them, and a browser that is sent more than 100 MB at once hangs up. */
function* piecesOf(text: string): Generator<string> {
  for (let from = 0; from < text.length;) {
    // No letter of two units is cut in half.
    const isCut = /[\ud800-\udbff]/.test(text.charAt(from + PIECE - 1))
    const to = from + PIECE + (isCut ? 1 : 0)
    yield text.slice(from, to)
    from = to
  }
}

async function readStream(page: Session, handle: string): Promise<Uint8Array> {
  const pieces: Buffer[] = []
  for (let isEnd = false; !isEnd;) {
    const { data, eof } = await page.send('IO.read', { handle, size: PIECE })
    pieces.push(Buffer.from(data, 'base64'))
    isEnd = eof
  }
  await page.send('IO.close', { handle })
  return Buffer.concat(pieces)
}

/** Windows prints PDFs only through the program that shows them. The file stays as long as that one needs it. */
async function printByViewer(pdf: Uint8Array, openPath: PrintingOptions['openPath']): Promise<boolean> {
  const file = join(await mkdtemp(join(tmpdir(), 'printing-')), 'document.pdf')
  await writeFile(file, pdf)
  await openPath(file)
  return true
}

/** Then it knows of no printers, however many there are. */
async function isServiceStopped(): Promise<boolean> {
  return /not running/.test(await askPrintSystem('-r'))
}

async function findPrinters(): Promise<Printers> {
  const [names, usual] = await Promise.all([askPrintSystem('-e'), askPrintSystem('-d')])
  return { names: names.split('\n').filter(Boolean), usual: /: (\S+)\s*$/.exec(usual)?.[1] }
}
