/*
 * Pairs each upload error code with the key of its text.
 */
import type { CloudErrorCode } from '../../../main/service/records/cloud-documents'
import type { ShellKey } from '../strings'

/** The most that the service takes in one file. */
export const MAX_UPLOAD_MB = 50

/**
 * `Record` demands an entry for every code, so a new one without a text fails to compile.
 */
export const UPLOAD_ERROR_KEYS: Record<CloudErrorCode, ShellKey> = {
  'signed-out': 'ktDocsSignInHint',
  reauthorize: 'ktErrReauthorize',
  offline: 'ktErrNetwork',
  'too-large': 'ktErrTooLarge',
  limit: 'ktErrDocLimit',
  'disk-full': 'ktErrDiskFull',
  failed: 'ktErrUploadFailed',
}
