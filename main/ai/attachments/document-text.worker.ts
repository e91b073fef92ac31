// Reads the text of office documents and PDF files, in a thread that may be ended at any time.

import { CodedError, errorCode, errorText } from '../../../common'
import { annotatedText } from '../../docx'
import { answerWorkerCall, readPlainFile } from '../../files'
import { isCompoundFile } from '../../files/compound/signature'
import { docToText } from './doc-text'
import { pdfToText } from './pdf-text'
import { pptToText } from './ppt-text'
import { pptxToText } from './pptx-text'
import { xlsToText } from './xls-text'
import { xlsxToText } from './xlsx-text'

const READERS = new Map<string, (bytes: Uint8Array) => string | Promise<string>>([
  ['doc', docToText],
  ['docx', annotatedText],
  ['ppt', pptToText],
  ['pptx', pptxToText],
  ['xls', xlsToText],
  ['xlsx', xlsxToText],
  ['xlsm', xlsxToText],
  ['pdf', pdfToText],
])

const ZIP_SIGNATURE = 'PK'

const jobs = {
  /** Fails with "encrypted", "too-large", "damaged" or the file system's code. */
  async read(path: string, ext: string): Promise<string> {
    const bytes = await readPlainFile(path)
    const isModern = ext.endsWith('x') || ext.endsWith('m')
    // A modern document with a password lies in a container of the old kind.
    if (isModern && isCompoundFile(bytes)) throw new CodedError('encrypted', 'The file has a password')
    // People rename modern documents to the old extension.
    const isRenamed = READERS.has(`${ext}x`) && bytes.toString('latin1', 0, 2) === ZIP_SIGNATURE
    try {
      return await READERS.get(isRenamed ? `${ext}x` : ext)!(bytes)
    } catch (cause) {
      const code = errorCode(cause) ?? ''
      const isLimit = code.startsWith('too-') || code.endsWith('-too-large')
      throw new CodedError(isLimit ? 'too-large' : code === 'encrypted' ? code : 'damaged', errorText(cause), { cause })
    }
  },
}

export type DocumentTextJobs = typeof jobs

answerWorkerCall(jobs)
