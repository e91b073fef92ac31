// The page's document, and the PDFium in which it lies. PDFium's memory never gets smaller, and a damaged page may leave it in disorder:
// then the document moves to a new one, and nobody notices more than a moment.

import type { Pdfium } from '../../../main/pdf/pdfium'
import type { ShownPdf } from './messages'
import { OpenPdf } from './open-pdf'

/** Beyond the file itself. Pictures on pages are unpacked there, and a large page takes 100 MB. */
const MOST_BYTES = 512 * 1024 * 1024

export class DocumentOwner {
  #pdfium: Promise<Pdfium>
  #pdf: OpenPdf | undefined
  #fileBytes = 0

  /** `start` gives a new PDFium each time. */
  constructor(
    private readonly start: () => Promise<Pdfium>,
    private readonly mostBytes = MOST_BYTES,
  ) {
    this.#pdfium = start()
  }

  /** In place of the one that was open. */
  async open(bytes: Uint8Array, password: string | undefined): Promise<ShownPdf> {
    const pdfium = await this.#pdfium
    this.#pdf?.close()
    this.#pdf = undefined
    this.#pdf = new OpenPdf(pdfium, bytes, password)
    this.#fileBytes = bytes.length
    return this.#pdf.describe()
  }

  async use<Result>(work: (pdf: OpenPdf) => Result): Promise<Result> {
    const pdf = this.#pdf
    if (!pdf) throw new Error('no document is open')
    let isSound = true
    try {
      return work(pdf)
    } catch (error) {
      // A stack that has overflowed, and whatever WebAssembly itself stops at.
      isSound = !(error instanceof WebAssembly.RuntimeError || error instanceof RangeError)
      throw error
    } finally {
      const { memory } = await this.#pdfium
      if (!isSound || memory.HEAPU8.length > this.#fileBytes + this.mostBytes) {
        this.#pdfium = this.start()
        this.#pdf = pdf.copyTo(await this.#pdfium)
      }
    }
  }
}
