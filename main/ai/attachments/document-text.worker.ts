// Reads the text of office documents and PDF files, in a thread that may be ended at any time.

import { readFile } from 'node:fs/promises'
import WordExtractor from 'word-extractor'
import { CodedError } from '../../../common'
import { docxToText } from '../../docx'
import { answerWorkerCall } from '../../files'
import { pdfToText } from './pdf-text'
import { pptToText } from './ppt-text'
import { pptxToText } from './pptx-text'
import { xlsxToText } from './xlsx-text'

const READERS = new Map<string, (bytes: Uint8Array) => string | Promise<string>>([
  ['doc', async bytes => (await new WordExtractor().extract(Buffer.from(bytes))).getBody()],
  ['docx', docxToText],
  ['ppt', pptToText],
  ['pptx', pptxToText],
  ['xlsx', xlsxToText],
  ['xlsm', xlsxToText],
  ['pdf', pdfToText],
])

const jobs = {
  async read(path: string, ext: string): Promise<string> {
    const read = READERS.get(ext)
    if (!read) throw new CodedError('unsupported', `No reader for .${ext}`)
    return read(await readFile(path))
  },
}

export type DocumentTextJobs = typeof jobs

answerWorkerCall(jobs)
