// What stands on the pages of a PDF, found without holding up the program.

import { workerCaller } from '../../files'
import type { IrDocument } from '../layout'
import type { AnalysisOptions, AnalysisProgress, PdfAnalysisJobs } from './pdf-analysis.worker'

/** Each character of a page is a record. */
const YOUNG_MEGABYTES = 192

interface AnalysisWatch {
  /** Ends the work; the call fails with the signal's reason. */
  signal?: AbortSignal
  onProgress?: (...progress: AnalysisProgress) => void
}

/** Fails with "password-required", "corrupt" or "unsupported" when the document cannot be opened. */
export function analyzePdf(
  pdf: Uint8Array,
  options: AnalysisOptions = {},
  { signal, onProgress }: AnalysisWatch = {},
): Promise<IrDocument> {
  const inWorker = workerCaller<PdfAnalysisJobs>(import.meta.url, 'pdf-analysis', {
    signal,
    youngMegabytes: YOUNG_MEGABYTES,
    onProgress: progress => onProgress?.(...(progress as AnalysisProgress)),
  })
  return inWorker('analyze', pdf, options)
}

/** Each page as a PNG. `scale` is the number of pixels for a point. */
export function drawPdfPages(pdf: Uint8Array, scale: number): Promise<Uint8Array[]> {
  return workerCaller<PdfAnalysisJobs>(import.meta.url, 'pdf-analysis')('draw', pdf, scale)
}
