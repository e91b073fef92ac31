// Analysing a PDF of 100 pages, and making other documents of it, beside PDFium's own extraction of its plain text.

import { fileURLToPath } from 'node:url'
import { workerCaller } from '../main/files'
import { buildForNode } from '../tools/bundle'
import { row } from '../tools/measure'
import type { PdfLayoutJobs } from './pdf-layout.worker'

const BUILT = fileURLToPath(new URL('../node_modules/.cache/bench', import.meta.url))
/** As the program's own threads for this work have: with less, the garbage collector takes a good part of the time. */
const YOUNG_MEGABYTES = 192

export async function bench(): Promise<void> {
  // As in the program: run from its sources, the code takes longer.
  await buildForNode({ 'pdf-layout.worker': 'bench/pdf-layout.worker.ts' }, BUILT)
  process.env.BUILT_WORKERS = BUILT
  const inWorker = workerCaller<PdfLayoutJobs>(import.meta.url, 'pdf-layout', { youngMegabytes: YOUNG_MEGABYTES })
  const { plainText, analysis, document, presentation, workbook } = await inWorker('measureLayout')
  row('plain text of PDFium', plainText)
  row('extractIrDocument', analysis, plainText, 5)
  row('a Word document', document, plainText, 10)
  row('a presentation', presentation, plainText, 10)
  row('a workbook', workbook, plainText, 10)
}
