import { SYSTEM_FAILURES, errorCode, toldText } from '../../common'
import { textsOf } from './locale'
import { PAGE_WORDS } from './page-words'

/** What the user reads of a failure: the sentence that came with it, else that nobody foresaw it. The rest is for the log. */
export function failureText(error: unknown): string {
  const told = toldText(error)
  if (told !== undefined) return told
  console.error(error)
  const code = errorCode(error) ?? ''
  return textsOf(PAGE_WORDS)(code in SYSTEM_FAILURES ? SYSTEM_FAILURES[code as keyof typeof SYSTEM_FAILURES] : 'unforeseen')
}
