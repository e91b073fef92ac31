import { workerCaller } from '../../files'
import type { PdfDrawingJobs } from './pdf-drawing.worker'

/** Each page as a PNG, drawn without holding up the program. `scale` is the number of pixels for a point. */
export function drawPdfPages(pdf: Uint8Array, scale: number): Promise<Uint8Array[]> {
  return workerCaller<PdfDrawingJobs>(import.meta.url, 'pdf-drawing')('draw', pdf, scale)
}
