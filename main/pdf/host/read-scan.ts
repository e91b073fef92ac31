// The letters on pictures of pages, as a program of this computer reads them.

import { join } from 'node:path'
import { bytes, getUiLang, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import { Turns, workerCaller } from '../../files'
import type { PdfContext, PdfView } from './context'
import type { PageScanJobs } from './page-scan.worker'

const MOST_BYTES = 64 * 1024 * 1024
const PNG = [0x89, 0x50, 0x4e, 0x47]

const picture: Check<Uint8Array> = value => {
  const png = bytes(value)
  if (png.length > MOST_BYTES || PNG.some((byte, at) => png[at] !== byte)) throw new TypeError('pdf: this is no picture of a page')
  return png
}

const inScanWorker = workerCaller<PageScanJobs>(import.meta.url, 'page-scan')

export function answerScans({ shell }: PdfContext) {
  const ocrFolder = join(shell.runtime.program.folders.resources, 'ocr')
  /** Each takes seconds; a page that asks for many must not take the whole machine. */
  const turns = new Turns()
  return checked([picture], (_view: PdfView, png: Uint8Array) =>
    turns.take('', () => inScanWorker('readScan', png, ocrFolder, getUiLang())),
  )
}
