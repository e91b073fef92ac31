// Office files with a password, of any kind, are OLE containers that hold the encrypted file.

import { CodedError, errorCode, errorText } from '../../../common'
import { isCompoundFile } from '../compound/signature'
import { workerCaller } from '../worker-call'
import type { DocumentPasswordHash } from './channels'
import type { EncryptionJobs } from './office-encryption.worker'

export class OfficeDecryptError extends CodedError<'wrong-password' | 'damaged'> {}

/** What the format holds; other programs open nothing that has a longer one. */
export const MAX_PASSWORD_LENGTH = 255

const ENCRYPTED_PART = Buffer.from('EncryptedPackage', 'utf16le')

/**
 * Where only the structure or the writing of a file is protected, programs encrypt it with this password, which the format's description
 * names, and open it without a question.
 */
const PASSWORD_OF_ALL = 'VelvetSweatshop'

const inWorker = workerCaller<EncryptionJobs>(import.meta.url, 'office-encryption')

export function isEncryptedOfficeFile(bytes: Uint8Array): boolean {
  return isCompoundFile(bytes) && Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).includes(ENCRYPTED_PART)
}

/** The hash of the password that a document asks for before it may be changed. `like` is what the document says of its own. */
export function hashDocumentPassword(password: string, like?: Omit<DocumentPasswordHash, 'hash'>): Promise<DocumentPasswordHash> {
  return inWorker('documentPasswordHash', password, like)
}

export function encryptOfficeFile(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return inWorker('encrypt', bytes, password)
}

export async function decryptOfficeFile(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  try {
    return await inWorker('decrypt', bytes, password)
  } catch (cause) {
    const code = errorCode(cause) === 'wrong-password' ? 'wrong-password' : 'damaged'
    throw new OfficeDecryptError(code, errorText(cause), { cause })
  }
}

/** Undefined when the user's own password is needed. Old binary workbooks come as such. */
export async function decryptOpenWorkbook(bytes: Uint8Array): Promise<Uint8Array | undefined> {
  try {
    return await inWorker('decrypt', bytes, PASSWORD_OF_ALL)
  } catch {
    return undefined
  }
}

/** Of a file that needs no question; undefined when only the user's own password opens it. */
export async function knownPassword(bytes: Uint8Array): Promise<string | undefined> {
  return (await decryptOpenWorkbook(bytes)) && PASSWORD_OF_ALL
}
