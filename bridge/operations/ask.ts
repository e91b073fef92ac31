// Requests to the main process, typed by the channel tables of the hosts that answer them.

import type { PageLink } from '../../runtime/bridge'

/** The answer's form is checked by whoever passes it on to the page. */
export type Ask<Requests> = <Channel extends keyof Requests & string>(
  channel: Channel,
  ...args: Requests[Channel] extends (...args: infer Args) => unknown ? Args : never
) => Promise<unknown>

export function asking<Requests>(link: PageLink): Ask<Requests> {
  return (channel, ...args) => link.ask(channel, ...args)
}

/** For requests whose answer tells nothing. */
export async function done(answer: Promise<unknown>): Promise<void> {
  await answer
}

/** Refuses before anything is sent; the page shows the message as it stands. */
export function must(isRight: boolean, refusal: string): void {
  if (!isRight) throw new Error(refusal)
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}

export function listOf<Item>(answer: unknown): Item[] {
  return Array.isArray(answer) ? (answer as Item[]) : []
}

export function textOf(answer: unknown): string {
  return typeof answer === 'string' ? answer : ''
}
