import { workerCaller } from '../../files'
import type { PdfDrawingJobs } from './pdf-drawing.worker'

export interface DrawingTask {
  signal: AbortSignal
  tell: (pagesDone: number, pagesTotal: number) => void
}

/** Each page as a PNG, drawn without holding up the program. `scale` is the number of pixels for a point. */
export function drawPdfPages(pdf: Uint8Array, scale: number, task?: DrawingTask): Promise<Uint8Array[]> {
  const inWorker = workerCaller<PdfDrawingJobs>(import.meta.url, 'pdf-drawing', {
    signal: task?.signal,
    onProgress: progress => task?.tell(...(progress as [number, number])),
  })
  return inWorker('draw', pdf, scale)
}
