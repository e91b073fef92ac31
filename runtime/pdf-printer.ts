// Prints HTML to PDF in a second browser without windows, because the one with windows cannot. It starts with the first document
// and ends when there has been nothing to print for a while.

import { mkdtemp, rm } from 'node:fs/promises'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import pLimit from 'p-limit'
import { ignoreGone, startBrowser, type Browser, type Session } from './protocol'
import type { PdfOptions } from './types'

export interface PdfPrinterOptions {
  /** Of the program. Each PDF says what made it, and would else tell of the browser and the user's system. */
  name: string
  /** A folder with fonts for the documents, beside those of the system. */
  fonts: string
  /** How long the browser waits for the next document. */
  idleMs?: number
}

interface Printer {
  browser: Browser
  folder: string
}

const A4 = { width: 8.27, height: 11.69 }
const NOTHING = '<span></span>'
const IDLE_MS = 60_000
/** Of documents and of their PDFs, in letters and bytes. */
const PIECE = 2_000_000

const FLAGS = ['--no-startup-window', '--host-resolver-rules=MAP * ~NOTFOUND', '--disable-gpu']

export class PdfPrinter {
  readonly #options: PdfPrinterOptions
  #printer: Promise<Printer> | undefined
  #running = 0
  #idle: NodeJS.Timeout | undefined
  // Each has a process of its own: a page that prints without end must not take all memory.
  readonly #inTurn = pLimit(availableParallelism())

  constructor(options: PdfPrinterOptions) {
    this.#options = options
  }

  async toPdf(html: string, options: PdfOptions = {}): Promise<Uint8Array> {
    clearTimeout(this.#idle)
    this.#running++
    try {
      const mine = (this.#printer ??= this.#start())
      const { browser } = await mine.catch((error: unknown) => {
        if (this.#printer === mine) this.#printer = undefined
        throw error
      })
      // One that ended by itself is replaced with the next document.
      void browser.ended.then(() => (this.#printer === mine ? this.end() : undefined))
      return await this.#inTurn(() => print(browser.session, html, options))
    } finally {
      this.#running--
      if (this.#running === 0) this.#idle = setTimeout(() => void this.end(), this.#options.idleMs ?? IDLE_MS).unref()
    }
  }

  /** Ends the browser if it runs. */
  async end(): Promise<void> {
    clearTimeout(this.#idle)
    const ending = this.#printer
    this.#printer = undefined
    const { browser, folder } = (await ending?.catch(() => undefined)) ?? {}
    await browser?.end()
    if (folder) await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }

  async #start(): Promise<Printer> {
    const folder = await mkdtemp(join(tmpdir(), 'printing-'))
    const browser = startBrowser({
      profileFolder: folder,
      fonts: this.#options.fonts,
      isHeadless: true,
      flags: [...FLAGS, `--user-agent=${this.#options.name}`],
    })
    const { session } = browser
    session.on('Fetch.requestPaused', ({ requestId }) => {
      session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }).catch(ignoreGone)
    })
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    return { browser, folder }
  }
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
