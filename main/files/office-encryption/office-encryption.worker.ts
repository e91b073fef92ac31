// Encrypts and decrypts documents with a password.

import { answerWorkerCall } from '../worker-call'
import { decryptAgile, encryptAgile, isAgile } from './agile-document'
import { decryptBinaryWorkbook } from './binary-workbook'
import { readContainer, writeContainer } from './container'
import { documentPasswordHash } from './document-password'
import { decryptStandard } from './standard-document'

/**
 * The keys are the names by which office-encryption.ts calls the jobs.
 */
const jobs = {
  documentPasswordHash,

  encrypt: (bytes: Uint8Array, password: string): Uint8Array => writeContainer(encryptAgile(bytes, password)),

  // Old workbooks come first, as they lack the two streams that readContainer demands. A wrong
  // password for one throws here and does not lead on to the other formats.
  decrypt(bytes: Uint8Array, password: string): Uint8Array {
    const workbook = decryptBinaryWorkbook(bytes, password)
    if (workbook) return workbook
    const streams = readContainer(bytes)
    return isAgile(streams) ? decryptAgile(streams, password) : decryptStandard(streams, password)
  },
}

/**
 * Lets the calling side check names and arguments by type alone.
 */
export type EncryptionJobs = typeof jobs

answerWorkerCall(jobs)
