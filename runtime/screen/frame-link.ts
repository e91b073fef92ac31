// This process's end of the link to the frame document of a window (see frame/document.ts).

import type { FrameLink } from '../frame/link'
import { type Session, ignoreGone } from '../protocol'

const BINDING = 'tellMain'

interface Asked {
  id: number
  name: string
  args: unknown[]
}

/** `ready` resolves once the document has got what it asks for by "start"; `restart` waits for that anew. */
export interface OpenFrameLink extends FrameLink {
  readonly ready: Promise<void>
  restart(): void
  /** The document will not come any more: whoever waits for it learns that it is gone. */
  giveUp(): void
}

export function linkFrame(session: Session): OpenFrameLink {
  const handlers = new Map<string, (...args: never[]) => unknown>()
  let setReady = (): void => undefined
  const untilReady = (): Promise<void> => new Promise(resolve => (setReady = resolve))
  let ready = untilReady()

  const call = async (expression: string): Promise<unknown> => {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  const answer = async ({ id, name, args }: Asked): Promise<void> => {
    const settled = await Promise.resolve()
      .then(() => handlers.get(name)?.(...(args as never[])))
      .then(
        value => ({ value }),
        (error: unknown) => ({ failure: error instanceof Error ? error.message : String(error) }),
      )
    const told = call(`settleAsk(${id}, ${JSON.stringify(settled)})`)
    // Whatever is asked from now on comes after this answer.
    if (name === 'start') setReady()
    await told
  }

  session.on('Runtime.bindingCalled', ({ payload }) => {
    // The document may go before its answer comes.
    answer(JSON.parse(payload) as Asked).catch(() => undefined)
  })
  for (const method of ['Page.enable', 'Runtime.enable'] as const) session.send(method).catch(ignoreGone)
  session.send('Runtime.addBinding', { name: BINDING }).catch(ignoreGone)

  return {
    session,
    get ready() {
      return ready
    },
    restart: () => void (ready = untilReady()),
    giveUp: () => setReady(),
    ask: async (name, ...args) => {
      await ready
      return call(`askFrame(${JSON.stringify(name)}, ${JSON.stringify(args)})`)
    },
    listen: (name, handler) => void handlers.set(name, handler),
  }
}
