// The letters on pictures of pages, as this computer reads them.

import { bytes, wholeNumber, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import { isLegible } from '../../pdf/ocr'
import { findOcrEngine } from '../../pdf/recognition'
import { PDF, type ScanText } from './channels'
import type { PdfView } from './context'
import { textOfScan } from './scan-text'

/**
 * This is 67,108,864 bytes; a picture of exactly that size still passes.
 */
const MOST_BYTES = 64 * 1024 * 1024
/**
 * Every PNG file begins with these four bytes.
 */
const PNG = [0x89, 0x50, 0x4e, 0x47]

/**
 * Data shorter than four bytes fails too, since a missing byte equals none of those expected.
 */
const picture: Check<Uint8Array> = value => {
  const png = bytes(value)
  if (png.length > MOST_BYTES || PNG.some((byte, at) => png[at] !== byte)) throw new TypeError('pdf: this is no picture of a page')
  return png
}

/** `resources` is the folder of the program's own files. */
export function answerScans(resources: string) {
  // The engine is looked up once, and all views share it.
  const read = findOcrEngine(resources)
  /** By the page's own numbers. */
  const running = new WeakMap<PdfView, Map<number, AbortController>>()
  return {
    readScan: checked([wholeNumber, picture], async (view: PdfView, reading: number, png: Uint8Array): Promise<ScanText | undefined> => {
      // The numbers are kept apart by view, so two pages may both use number 1. Within one page a
      // number must not be used again until its reading has ended.
      const controllers = running.get(view) ?? new Map<number, AbortController>()
      const controller = new AbortController()
      running.set(view, controllers.set(reading, controller))
      // When the page goes, its reading is stopped, as nobody is left to take the result.
      const endListening = view.page.destroyed.listen(() => controller.abort())
      const onProgress = (share: number): void => view.page.push(PDF.events.scanProgress, { reading, share })
      try {
        const result = await read(png, { index: 0, widthPt: 0, heightPt: 0 }, { signal: controller.signal, onProgress })
        // No result stays undefined. `isDoubtful` is present only when the lines are not legible.
        return result && { ...textOfScan(result), ...(!isLegible(result.lines) && { isDoubtful: true }) }
      } finally {
        // This also runs after a failure or a stop, so neither the listener nor the controller is
        // left behind.
        endListening()
        controllers.delete(reading)
      }
    }),
    stopReading: checked([wholeNumber], (view: PdfView, reading: number) => running.get(view)?.get(reading)?.abort()),
  }
}
