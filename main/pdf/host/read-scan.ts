// The letters on pictures of pages, as a program of this computer reads them.

import { bytes, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import type { Runtime } from '../../../runtime/types'
import { KeptWorker } from '../../files'
import type { PdfView } from './context'
import type { PageScanJobs } from './page-scan.worker'

const MOST_BYTES = 64 * 1024 * 1024
const PNG = [0x89, 0x50, 0x4e, 0x47]

const picture: Check<Uint8Array> = value => {
  const png = bytes(value)
  if (png.length > MOST_BYTES || PNG.some((byte, at) => png[at] !== byte)) throw new TypeError('pdf: this is no picture of a page')
  return png
}

/** Pages are read while somebody turns them. */
const IDLE_MS = 60_000

/** Each takes seconds; a page that asks for many must not take the whole machine. */
export function scanReader({ program }: Runtime): KeptWorker<PageScanJobs> {
  return new KeptWorker(import.meta.url, 'page-scan', { given: () => program.folders.resources, idleMs: IDLE_MS })
}

export function answerScans(scans: KeptWorker<PageScanJobs>) {
  return checked([picture], (_view: PdfView, png: Uint8Array) => scans.call('readScan', png))
}
