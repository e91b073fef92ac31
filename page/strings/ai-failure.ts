// Why the assistant has not answered, wherever it was asked.

import type { SharedWord } from '../../common/texts'
import type { AiErrorCode } from '../../main/ai/channels'
import { textsOf } from './locale'
import { PAGE_WORDS } from './page-words'

const WORDS: Partial<Record<AiErrorCode, SharedWord>> = {
  'key-refused': 'aiKeyRefused',
  credits: 'aiNoCredit',
  overloaded: 'aiOverloaded',
  timeout: 'aiTimeout',
  network: 'aiOffline',
  interrupted: 'aiInterrupted',
}

/** Codes that the provider's part of the program says in the user's words. */
const IS_WORDED: readonly (AiErrorCode | undefined)[] = ['not-set-up', 'refused']

export interface AiFailure {
  code?: AiErrorCode
  /** What the provider said, in its own words where nobody knows the code. */
  text: string
}

export function aiFailureText({ code, text }: AiFailure): string {
  return IS_WORDED.includes(code) ? text : textsOf(PAGE_WORDS)((code && WORDS[code]) ?? 'aiFailed')
}

/** For those who want to know more of a failure of no known kind. */
export function aiFailureDetail({ code, text }: AiFailure): string | undefined {
  return IS_WORDED.includes(code) || (code && WORDS[code]) ? undefined : text || undefined
}
