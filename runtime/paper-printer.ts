// Puts PDFs on paper, by the system's own print program.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { OwnDialogs } from './dialogs'
import type { PrintOrder } from './frame/print-dialog'
import { askPrintSystem, jobIn, troubleWith } from './print-jobs'
import { partsByPaper, usualPaper } from './printed-pages'
import { runProgram } from './run-program'
import type { RuntimeTexts } from './texts'
import type { AppWindow, PrintedDocument } from './types'

export interface PaperPrinterOptions {
  dialogs: OwnDialogs
  texts: () => RuntimeTexts
  openPath: (path: string) => Promise<void>
  /** How long after each other printers are asked what has become of a document. */
  looksAfterMs?: readonly number[]
}

interface Printers {
  names: string[]
  usual?: string
}

const LOOKS_AFTER_MS = [3_000, 7_000, 20_000, 60_000]
/** With more the queue would belong to nobody else. */
const MOST_JOBS = 100

export class PaperPrinter {
  readonly #options: PaperPrinterOptions
  /** Whoever has several prints most on one, which need not be that of the system. */
  #chosenLast: string | undefined

  constructor(options: PaperPrinterOptions) {
    this.#options = options
  }

  /** The user is told when there is none. */
  async hasPrinter(window: AppWindow | undefined): Promise<boolean> {
    return process.platform === 'win32' || (await this.#printersOrWord(window)) !== undefined
  }

  async toPaper(window: AppWindow | undefined, document: PrintedDocument): Promise<boolean> {
    const { title, pdf, pages } = document
    const { dialogs, openPath } = this.#options
    if (process.platform === 'win32') return printByViewer(pdf, openPath)
    const printers = await this.#printersOrWord(window)
    if (!printers) return false
    const pageCount = pages?.length || undefined
    const usualPrinter = printers.names.find(printer => printer === this.#chosenLast) ?? printers.usual
    const order = await dialogs.print(window, { title, printers: printers.names, usualPrinter, pageCount })
    if (!order) return false
    this.#chosenLast = order.printer
    try {
      const jobs = await sendToPrinter(document, order)
      void this.#tellTrouble(window, order.printer, jobs, title)
      return true
    } catch (error) {
      // It was removed meanwhile, or takes nothing at present: an office's broken printer.
      console.warn('[printing] refused:', error)
      const { printerRefuses, printerRefusesHelp } = this.#options.texts()
      const message = printerRefuses.replace('{printer}', () => order.printer)
      await dialogs.message(window, { type: 'warning', message, detail: printerRefusesHelp })
      return false
    }
  }

  /** Without one the user is told so. */
  async #printersOrWord(window: AppWindow | undefined): Promise<Printers | undefined> {
    const [list, usual, service] = await Promise.all(['-e', '-d', '-r'].map(question => askPrintSystem(question)))
    const names = list?.split('\n').filter(Boolean) ?? []
    if (names.length > 0) return { names, usual: /: (\S+)\s*$/.exec(usual ?? '')?.[1] }
    const [message, detail] = whyNoPrinter(this.#options.texts(), list, service)
    await this.#options.dialogs.message(window, { type: 'information', message, detail })
    return undefined
  }

  async #tellTrouble(window: AppWindow | undefined, printer: string, jobs: readonly string[], title: string): Promise<void> {
    const trouble = await troubleWith(printer, jobs, this.#options.looksAfterMs ?? LOOKS_AFTER_MS)
    if (!trouble || window?.isDestroyed) return
    const { printerWaits, printerWaitsHelp, printerGaveUp, printerRefusesHelp } = this.#options.texts()
    const [told, detail] = trouble === 'waits' ? [printerWaits, printerWaitsHelp] : [printerGaveUp, printerRefusesHelp]
    const message = told.replace('{printer}', () => printer).replace('{title}', () => title)
    await this.#options.dialogs.message(window, { type: 'warning', message, detail })
  }
}

/** What the user is told, by what the print system says of its printers and of itself. */
function whyNoPrinter(texts: RuntimeTexts, list: string | undefined, service: string | undefined): [message: string, detail: string] {
  // Then it knows of no printers, however many there are.
  if (service?.includes('not running')) return [texts.noPrintService, texts.noPrintServiceHelp]
  if (list === undefined || service === undefined) return [texts.noPrintAnswer, texts.noPrintServiceHelp]
  return [texts.noPrinter, texts.noPrinterHelp]
}

/** Answers what the print system calls the jobs. */
async function sendToPrinter(document: PrintedDocument, order: PrintOrder): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), 'printing-'))
  const taken: string[] = []
  try {
    const file = join(folder, 'document.pdf')
    for (const { pdf, copies, paper, pages } of await jobsOf(document, order)) {
      await writeFile(file, pdf, { mode: 0o600 })
      const options = [
        // One copy after the other.
        '-o',
        'collate=true',
        ...(paper ? ['-o', `media=${paper}`] : []),
        ...(pages ? ['-P', pages] : []),
      ]
      const answer = await runProgram('lp', ['-d', order.printer, '-n', String(copies), ...options, '-t', document.title, file])
      const job = jobIn(answer)
      if (job !== undefined) taken.push(job)
    }
    return taken
  } finally {
    await rm(folder, { recursive: true, force: true })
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

/** Windows prints PDFs only through the program that shows them. The file stays as long as that one needs it. */
async function printByViewer(pdf: Uint8Array, openPath: PaperPrinterOptions['openPath']): Promise<boolean> {
  const file = join(await mkdtemp(join(tmpdir(), 'printing-')), 'document.pdf')
  await writeFile(file, pdf)
  await openPath(file)
  return true
}
