// Documents with a password are OLE containers that hold the encrypted DOCX.

import { CodedError, errorCode, errorText } from '../../../../common'
import { workerCaller } from '../../../files'
import type { EncryptionJobs } from './docx-encryption.worker'
import type { DocPasswords } from '../passwords'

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

/**
 * What may be kept of unsaved work: never in the clear when the file has a password, which opens the copy too. Nothing while the
 * first password waits for its save, since nobody could be asked for it when the copy is opened.
 */
export async function prepareRecoveryDocx(
  passwords: DocPasswords,
  path: string | null,
  bytes: Uint8Array,
): Promise<Uint8Array | undefined> {
  const password = path === null ? undefined : passwords.docPasswordFor(path)
  if (password) return encryptDocx(bytes, password)
  return passwords.awaitsFirstPassword(path) ? undefined : bytes
}
