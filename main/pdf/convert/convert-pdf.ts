// A PDF becomes a document of another kind, without holding up the program.

import { workerCaller } from '../../files'
import type { ConversionRequest, ConvertedPdf, PdfConversionJobs } from './pdf-conversion.worker'

export type { ConvertedPdf }
export type OfficeFormat = ConversionRequest['format']

export interface ConversionOptions extends ConversionRequest {
  /** Ends the work; the call fails with the signal's reason. */
  signal?: AbortSignal
  /** A page that is being read counts in part. A total of 0: all are read. */
  onProgress?: (pagesDone: number, pagesTotal: number) => void
}

/** Each character of a page is a record. */
const YOUNG_MEGABYTES = 192

/** Fails with "password-required" also when the password is wrong, with "corrupt" or "unsupported" where none would help, and with "too-large". */
export function convertPdf(pdf: Uint8Array, { signal, onProgress, ...request }: ConversionOptions): Promise<ConvertedPdf> {
  const inWorker = workerCaller<PdfConversionJobs>(import.meta.url, 'pdf-conversion', {
    signal,
    youngMegabytes: YOUNG_MEGABYTES,
    onProgress: progress => onProgress?.(...(progress as [number, number])),
  })
  return inWorker('convert', pdf, request)
}
