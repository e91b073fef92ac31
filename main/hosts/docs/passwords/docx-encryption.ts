// Documents with a password are OLE containers that hold the encrypted DOCX.

import { CodedError, errorCode, errorText } from '../../../../common'
import { workerCaller } from '../../../files'
import type { EncryptionJobs } from './docx-encryption.worker'

export class DocxDecryptError extends CodedError<'wrong-password' | 'damaged'> {}

/** What the format holds; other programs open nothing that has a longer one. */
export const MAX_PASSWORD_LENGTH = 255

const OLE_SIGNATURE = Buffer.from('d0cf11e0a1b11ae1', 'hex')
const ENCRYPTED_PART = Buffer.from('EncryptedPackage', 'utf16le')

const inWorker = workerCaller<EncryptionJobs>(import.meta.url, 'docx-encryption')

export function isEncryptedDocx(bytes: Uint8Array): boolean {
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return buffer.subarray(0, OLE_SIGNATURE.length).equals(OLE_SIGNATURE) && buffer.includes(ENCRYPTED_PART)
}

export function encryptDocx(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return inWorker('encrypt', bytes, password)
}

export async function decryptDocx(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  try {
    return await inWorker('decrypt', bytes, password)
  } catch (cause) {
    const code = errorCode(cause) === 'wrong-password' ? 'wrong-password' : 'damaged'
    throw new DocxDecryptError(code, errorText(cause), { cause })
  }
}
