// What a user is told of failures that nobody can prevent, such as a full disk.

import { createI18n, errorCode, getUiLang, toldText } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import { wordsOf, type HostWords } from '../texts'

const WRITE_FAILURES: Readonly<Record<string, keyof HostWords['files']>> = {
  ENOSPC: 'errDiskFull',
  EDQUOT: 'errDiskFull',
  ENOENT: 'errFolderGone',
  ENOTDIR: 'errFolderGone',
  EACCES: 'errNoAccess',
  EPERM: 'errNoAccess',
  EROFS: 'errNoAccess',
  ENAMETOOLONG: 'errBadName',
  // Sticks and shares know fewer letters than the user's own disk.
  EINVAL: 'errBadName',
  unreadable: 'errUnsound',
  incomplete: 'errUnsound',
}

const translate = createI18n(wordsOf('files'))

/** A sentence, whatever has kept a file from being written. Whoever needs more looks into the log. */
export function writeFailureText(error: unknown): string {
  const text = WRITE_FAILURES[errorCode(error) ?? '']
  return text ? translate(getUiLang(), text) : failureText(error)
}

/** The sentence that came with it, else that something unexpected has happened. */
export function failureText(error: unknown): string {
  return toldText(error) ?? SHARED_WORDS[getUiLang()].unforeseen
}
