// The main process's side: who answers a table's requests and hears its messages. Pages are sandboxed because nobody vouches for what
// runs in them, so every argument is checked before a handler sees it.

import type { Channel, Channels, Page } from '../types'
import type { TableParts } from './table'

/** Answers the value in the form that was asked for, and fails for anything else. */
export type Check<Value> = (value: unknown) => Value

type Checks<Args extends readonly unknown[]> = { readonly [Index in keyof Args]-?: Check<Args[Index]> }

interface Checked<Subject, Args extends readonly unknown[], Answer> {
  readonly checks: Checks<Args>
  readonly answer: (subject: Subject, ...args: Args) => Answer | Promise<Answer>
}

type AnswerTo<Subject, Entry> =
  Entry extends Channel<(...args: infer Args) => infer Answer>
    ? Args extends readonly []
      ? (subject: Subject) => Answer | Promise<Answer>
      : Checked<Subject, Args, Answer>
    : never

type AnswersTo<Subject, Table extends TableParts> = {
  [Name in keyof Answered<Table>]: AnswerTo<Subject, Answered<Table>[Name]>
}

type Answered<Table extends TableParts> = Table['requests'] & Table['leading'] & Table['asking'] & Table['messages']

/** A handler with the checks of its arguments, in their order. */
export function checked<Subject, Args extends readonly unknown[], Answer>(
  checks: Checks<Args>,
  answer: (subject: Subject, ...args: Args) => Answer | Promise<Answer>,
): Checked<Subject, Args, Answer> {
  return { checks, answer }
}

/** Finds what the answers work on, such as the document that the page shows. It fails for pages that are not to be answered. */
export interface Subjects<Subject> {
  of(page: Page): Subject
}

/** For requests that belong to no document. */
export const ANY_PAGE: Subjects<Page> = { of: page => page }

export function answerPages<Subject, Table extends TableParts>(
  channels: Channels,
  table: Table,
  subjects: Subjects<Subject>,
  answers: AnswersTo<Subject, Table>,
): void {
  type Handler = ((subject: Subject) => unknown) | Checked<Subject, readonly unknown[], unknown>
  const handlers = answers as Record<string, Handler>
  const answerTo =
    (handler: Handler) =>
    (page: Page, ...values: unknown[]): unknown => {
      const subject = subjects.of(page)
      if (typeof handler === 'function') return handler(subject)
      return handler.answer(subject, ...handler.checks.map((check, index) => check(values[index])))
    }
  const byChannel = (part: object = {}) =>
    Object.fromEntries(Object.entries(part).map(([name, channel]) => [channel as string, answerTo(handlers[name]!)]))
  channels.answer(byChannel({ ...table.requests, ...table.leading, ...table.asking }))
  channels.listen(byChannel(table.messages))
}
