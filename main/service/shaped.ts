// Arguments that pages give the service's client: brought into the service's form, or refused with an answer of their own kind.

import type { Check } from '../../runtime/channel-table'
import type { Page } from '../../runtime/types'

interface Handler<Given extends readonly unknown[], Answer> {
  readonly checks: { readonly [Index in keyof Given]-?: Check<Given[Index]> }
  readonly answer: (page: Page, ...given: Given) => Answer | Promise<Answer>
}

/** For `answerPages`, where the arguments are brought into another form than the page's. */
export function taken<Given extends readonly unknown[], Args extends readonly unknown[], Answer>(
  shapes: { readonly [Index in keyof Args]: (value: unknown) => Args[Index] },
  answer: (page: Page, ...args: Args) => Answer | Promise<Answer>,
): Handler<Given, Answer> {
  return {
    checks: shapes.map(() => asGiven) as never,
    answer: (page, ...given) => answer(page, ...(shapes.map((shape, index) => shape(given[index])) as unknown as Args)),
  }
}

/** The same; when one of the shapes answers null, `refusal` is the answer and nothing is done. */
export function shaped<Given extends readonly unknown[], Args extends readonly unknown[], Refusal, Answer>(
  refusal: Refusal,
  shapes: { readonly [Index in keyof Args]: (value: unknown) => Args[Index] | null },
  answer: (page: Page, ...args: Args) => Answer | Promise<Answer>,
): Handler<Given, Refusal | Answer> {
  return taken<Given, readonly unknown[], Refusal | Answer>(shapes, (page, ...args) =>
    args.includes(null) ? refusal : answer(page, ...(args as unknown as Args)),
  )
}

/** For arguments that whoever takes them looks at. */
export function asGiven(value: unknown): unknown {
  return value
}

/** Zero for anything that is no number. */
export function numberOf(value: unknown): number {
  return Number.isFinite(value) ? (value as number) : 0
}

/** Undefined: as many as usual. */
export function countOf(value: unknown): number | undefined {
  return numberOf(value) > 0 ? numberOf(value) : undefined
}
