// Encrypts and decrypts documents with a password.

import officeCrypto from 'officecrypto-tool'
import { CodedError, errorText } from '../../../common'
import { answerWorkerCall } from '../worker-call'
import { decryptAgile, encryptAgile, isAgile } from './agile-document'
import { readContainer, writeContainer } from './container'
import { documentPasswordHash } from './document-password'

const jobs = {
  documentPasswordHash,

  encrypt: (bytes: Uint8Array, password: string): Uint8Array => writeContainer(encryptAgile(bytes, password)),

  async decrypt(bytes: Uint8Array, password: string): Promise<Uint8Array> {
    const streams = readContainer(bytes)
    // Binary documents are no packages, and their container stays.
    if (!streams) return decryptOlderScheme(bytes, password)
    return isAgile(streams) ? decryptAgile(streams, password) : decryptOlderScheme(writeContainer(streams), password)
  },
}

export type EncryptionJobs = typeof jobs

answerWorkerCall(jobs)

/** Of office programs from 2007. */
async function decryptOlderScheme(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return officeCrypto.decrypt(Buffer.from(bytes), { password }).catch((cause: unknown) => {
    const isWrong = errorText(cause) === 'The password is incorrect'
    throw new CodedError(isWrong ? 'wrong-password' : 'damaged', errorText(cause), { cause })
  })
}
