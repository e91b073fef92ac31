// The letters on pictures of pages, as this computer reads them.

import { bytes, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import { isLegible } from '../ocr'
import { findOcrEngine } from '../recognition'
import type { ScanText } from './channels'
import type { PdfView } from './context'
import { textOfScan } from './scan-text'

const MOST_BYTES = 64 * 1024 * 1024
const PNG = [0x89, 0x50, 0x4e, 0x47]

const picture: Check<Uint8Array> = value => {
  const png = bytes(value)
  if (png.length > MOST_BYTES || PNG.some((byte, at) => png[at] !== byte)) throw new TypeError('pdf: this is no picture of a page')
  return png
}

/** `resources` is the folder of the program's own files. */
export function answerScans(resources: string) {
  const read = findOcrEngine(resources)
  return checked([picture], async (_view: PdfView, png: Uint8Array): Promise<ScanText | undefined> => {
    const result = await read(png, { index: 0, widthPt: 0, heightPt: 0 })
    return result && { ...textOfScan(result), ...(!isLegible(result.lines) && { isDoubtful: true }) }
  })
}
