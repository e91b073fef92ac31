// The page's side: each entry of a table becomes an operation of its bridge.

import type { PageLink } from '../bridge'
import type { Channel } from '../types'
import type { TableParts } from './table'

type Asking<Requests> = {
  [Name in keyof Requests]: Requests[Name] extends Channel<(...args: infer Args) => infer Answer>
    ? (...args: Args) => Promise<Awaited<Answer>>
    : never
}

type Telling<Messages> = {
  [Name in keyof Messages]: Messages[Name] extends Channel<(...args: infer Args) => void> ? (...args: Args) => void : never
}

type Hearing<Events> = {
  [Name in keyof Events & string as `on${Capitalize<Name>}`]: Events[Name] extends Channel<infer Payload>
    ? (handler: (payload: Payload) => void) => () => void
    : never
}

type PartOf<Table, Kind extends keyof TableParts> = Table extends Record<Kind, infer Part> ? Part : object

/** Requests and messages under their names; an event "renamed" is heard by `onRenamed`, which answers what ends the listening. */
export type OperationsOf<Table extends TableParts> = Asking<PartOf<Table, 'requests'>> &
  Telling<PartOf<Table, 'messages'>> &
  Hearing<PartOf<Table, 'events'>>

export function operationsOf<Table extends TableParts>(link: PageLink, { requests, messages, events }: Table): OperationsOf<Table> {
  type Values = readonly unknown[]
  return {
    ...eachChannel(requests, (name, channel) => [name, (...args: Values) => link.ask(channel, ...args)]),
    ...eachChannel(messages, (name, channel) => [name, (...args: Values) => link.tell(channel, ...args)]),
    ...eachChannel(events, (name, channel) => [
      `on${name[0]!.toUpperCase()}${name.slice(1)}`,
      (handler: (payload: unknown) => void) => link.listen(channel, handler),
    ]),
  } as OperationsOf<Table>
}

function eachChannel(part: object = {}, operationOf: (name: string, channel: string) => [string, unknown]): object {
  return Object.fromEntries(Object.entries(part).map(([name, channel]) => operationOf(name, channel as string)))
}
