// What crosses between pages and the main process, stated once for both sides. A table names every request, message and event
// together with its form:
//
//   export const NOTES = channelTable('notes', {
//     requests: { rename: form<(name: string) => boolean>() },
//     leading: { openNext: form<() => void>() },
//     messages: { reportLength: form<(characters: number) => void>() },
//     events: { renamed: form<string>() },
//     questions: { mayClose: form<() => boolean>() },
//   })
//
//   bridge          publish('notesApi', operationsOf(link, NOTES))
//   page            await api.rename('Minutes')    api.reportLength(17)    api.onRenamed(name => ...)    api.answerMayClose(() => true)
//   main process    answerPages(channels, NOTES, notes, { rename: checked([text], (note, name) => ...), ... })
//                   page.push(NOTES.events.renamed, 'Minutes')    await page.ask(NOTES.questions.mayClose, { check: flag })

import type { Channel, PageOptions } from '../types'

export interface TableParts {
  /** Functions that the page calls and that the main process answers. */
  readonly requests?: object
  /** The same, where the page wants no answer. */
  readonly messages?: object
  /** Requests that open another page or a dialog: what the user types from then on belongs there. */
  readonly leading?: object
  /** Requests that ask the user for the place of a file: what he types from then on is for that question. */
  readonly asking?: object
  /** What the main process tells the page: the type of the payload. */
  readonly events?: object
  /** Functions that the main process calls and that the page answers. */
  readonly questions?: object
}

/** Stands for a channel until its table gives it a name, unless it has one of its own. */
export function form<Form>(name = ''): Channel<Form> {
  return name as Channel<Form>
}

/** The same parts, in which each entry is the name of its channel, such as "notes:rename". */
export function channelTable<Parts extends TableParts>(name: string, parts: Parts): Parts {
  const named = (part: object): object => Object.fromEntries(Object.entries(part).map(([key, own]) => [key, own || `${name}:${key}`]))
  return Object.fromEntries(Object.entries(parts).map(([kind, part]) => [kind, named(part as object)])) as unknown as Parts
}

/** On which a page is heard that may use everything in the table. */
export function channelsOf({ requests, leading, asking, messages }: TableParts): string[] {
  return Object.values({ ...requests, ...leading, ...asking, ...messages }) as string[]
}

/** The options of a page that may use everything in these tables. */
export function heardOn(tables: readonly TableParts[]): Pick<PageOptions, 'channels' | 'leadingChannels'> {
  return {
    channels: tables.flatMap(channelsOf),
    leadingChannels: tables.flatMap(({ leading = {} }) => Object.values(leading) as string[]),
  }
}
