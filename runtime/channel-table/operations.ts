// The page's side: each entry of a table becomes an operation of its bridge.

import type { PageLink } from '../bridge'
import { whileAsking } from '../page-keys'
import type { Channel } from '../types'
import type { TableParts } from './table'

/**
 * `Awaited` keeps a form that already answers a promise from becoming a promise of a promise.
 */
type Asking<Requests> = {
  [Name in keyof Requests]: Requests[Name] extends Channel<(...args: infer Args) => infer Answer>
    ? (...args: Args) => Promise<Awaited<Answer>>
    : never
}

type Telling<Messages> = {
  [Name in keyof Messages]: Messages[Name] extends Channel<(...args: infer Args) => void> ? (...args: Args) => void : never
}

/**
 * `& string` leaves out symbol and number keys, which `Capitalize` does not take.
 */
type Hearing<Events> = {
  [Name in keyof Events & string as `on${Capitalize<Name>}`]: Events[Name] extends Channel<infer Payload>
    ? (handler: (payload: Payload) => void) => () => void
    : never
}

/**
 * The handler may answer at once or later, since the link awaits what it gives.
 */
type Answering<Questions> = {
  [Name in keyof Questions & string as `answer${Capitalize<Name>}`]: Questions[Name] extends Channel<(...args: infer Args) => infer Answer>
    ? (handler: (...args: Args) => Answer | Promise<Answer>) => () => void
    : never
}

/**
 * A missing part becomes `object`, which adds no keys to an intersection; `never` would swallow
 * the parts that are there.
 */
type PartOf<Table, Kind extends keyof TableParts> = Table extends Record<Kind, infer Part> ? Part : object

/**
 * Requests and messages under their names. An event "renamed" is heard by `onRenamed`, and a question "mayClose" answered by
 * `answerMayClose`: both answer a function that ends this.
 */
export type OperationsOf<Table extends TableParts> = Asking<
  PartOf<Table, 'requests'> & PartOf<Table, 'leading'> & PartOf<Table, 'asking'>
> &
  Telling<PartOf<Table, 'messages'>> &
  Hearing<PartOf<Table, 'events'>> &
  Answering<PartOf<Table, 'questions'>>

/**
 * All parts end up in one flat object, so names must differ across them: of two equal ones the
 * later spread wins. Leading requests are sent like others, as the link knows them by their
 * channel. Those in `asking` are wrapped in `whileAsking`, which has to surround the whole
 * request.
 */
export function operationsOf<Table extends TableParts>(
  link: PageLink,
  { requests, leading, asking, messages, events, questions }: Table,
): OperationsOf<Table> {
  // Values pass through unchecked here; the checks stand on the answering side.
  type Values = readonly unknown[]
  return {
    ...eachChannel({ ...requests, ...leading }, (name, channel) => [name, (...args: Values) => link.ask(channel, ...args)]),
    ...eachChannel(asking, (name, channel) => [name, (...args: Values) => whileAsking(() => link.ask(channel, ...args))]),
    ...eachChannel(messages, (name, channel) => [name, (...args: Values) => link.tell(channel, ...args)]),
    ...eachChannel(events, (name, channel) => [
      `on${capitalized(name)}`,
      (handler: (payload: unknown) => void) => link.listen(channel, handler),
    ]),
    ...eachChannel(questions, (name, channel) => [
      `answer${capitalized(name)}`,
      (handler: (...args: Values) => unknown) => link.answer(channel, handler),
    ]),
  } as OperationsOf<Table>
}

/**
 * Has to agree with `Capitalize` in the types above: "mayClose" gives "MayClose", and so
 * `answerMayClose`. The name must not be empty.
 */
function capitalized(name: string): string {
  return `${name[0]!.toUpperCase()}${name.slice(1)}`
}

/**
 * The default serves tables that leave a part out. A channel is a plain string at run time, and
 * its form exists only in the types, hence the cast.
 */
function eachChannel(part: object = {}, operationOf: (name: string, channel: string) => [string, unknown]): object {
  return Object.fromEntries(Object.entries(part).map(([name, channel]) => operationOf(name, channel as string)))
}
