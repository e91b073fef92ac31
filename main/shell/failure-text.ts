// What a user is told of failures that nobody can prevent, such as a full disk.

import { SYSTEM_FAILURES, ToldError, createI18n, errorCode, getUiLang, toldText } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import { wordsOf, type HostWords } from '../texts'

const WRITE_FAILURES: Readonly<Record<string, keyof HostWords['files']>> = {
  ENOENT: 'errFolderGone',
  ENOTDIR: 'errFolderGone',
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

/** The sentence that came with it, else that something unexpected has happened. The rest is for the log. */
export function failureText(error: unknown): string {
  const told = toldText(error)
  if (told !== undefined) return told
  const code = errorCode(error) ?? ''
  if (code in SYSTEM_FAILURES) return SHARED_WORDS[getUiLang()][SYSTEM_FAILURES[code as keyof typeof SYSTEM_FAILURES]]
  console.error('[main] not foreseen:', error)
  return SHARED_WORDS[getUiLang()].unforeseen
}

/** For `catch`, where a file was written that a page asked for: it shows the sentence. */
export function tellWriteFailure(error: unknown): never {
  throw new ToldError(writeFailureText(error), { cause: error })
}
