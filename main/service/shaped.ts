// Arguments that pages give the service's client: brought into the service's form, or refused with an answer of their own kind.

import type { Check } from '../../runtime/channel-table'
import type { Page } from '../../runtime/types'

interface Handler<Given extends readonly unknown[], Answer> {
  readonly checks: { readonly [Index in keyof Given]-?: Check<Given[Index]> }
  readonly answer: (page: Page, ...given: Given) => Answer | Promise<Answer>
}

/** For `answerPages`. When one of the shapes answers null, `refusal` is the answer and nothing is done. */
export function shaped<Given extends readonly unknown[], Args extends readonly unknown[], Refusal, Answer>(
  refusal: Refusal,
  shapes: { readonly [Index in keyof Args]: (value: unknown) => Args[Index] | null },
  answer: (page: Page, ...args: Args) => Answer | Promise<Answer>,
): Handler<Given, Refusal | Answer> {
  return {
    checks: shapes.map(() => asGiven) as never,
    answer: (page, ...given) => {
      const args = shapes.map((shape, index) => shape(given[index])) as unknown as Args
      return args.includes(null) ? refusal : answer(page, ...args)
    },
  }
}

/** For arguments that are looked at later. */
const asGiven: Check<never> = value => value as never
