// Requests to the main process, typed by the channel tables of the hosts that answer them.

import type { PageLink } from '../../runtime/bridge'

type ArgsOf<Request> = Request extends (...args: infer Args) => unknown ? Args : never

/** The answer's form is checked by whoever passes it on to the page. */
export function asking<Requests>(link: PageLink) {
  return <Channel extends keyof Requests & string>(channel: Channel, ...args: ArgsOf<Requests[Channel]>): Promise<unknown> =>
    link.ask(channel, ...args)
}

/** For requests whose answer tells nothing. */
export async function done(answer: Promise<unknown>): Promise<void> {
  await answer
}

/** Refuses before anything is sent; the page shows the message as it stands. */
export function must(isRight: boolean, refusal: string): void {
  if (!isRight) throw new Error(refusal)
}

/** As the channel's table says of its items. */
export function listOf<Item>(answer: unknown): Item[] {
  return Array.isArray(answer) ? (answer as Item[]) : []
}
