// The requests and messages that pages may send, and who answers them.

import type { Channels, Page } from '../types'

type Handler = (from: Page, ...values: unknown[]) => unknown

export interface CallTable extends Channels {
  /** Fails as the answerer does, and where the page may not use the channel. */
  call(from: Page, allowed: readonly string[], channel: string, values: unknown[]): Promise<unknown>
  tell(from: Page, allowed: readonly string[], channel: string, values: unknown[]): void
}

export function createChannels(): CallTable {
  const answerers = new Map<string, Handler>()
  const listeners = new Map<string, Handler>()

  const check = (from: Page, allowed: readonly string[], channel: string): void => {
    if (!allowed.includes(channel)) throw new Error(`pages of the kind "${from.kind}" may not use "${channel}"`)
  }

  return {
    answer: answers => addAll(answerers, answers),
    listen: handlers => addAll(listeners, handlers),
    call: async (from, allowed, channel, values) => {
      check(from, allowed, channel)
      const answerer = answerers.get(channel)
      if (!answerer) throw new Error(`nobody answers "${channel}"`)
      return answerer(from, ...values)
    },
    tell: (from, allowed, channel, values) => {
      try {
        check(from, allowed, channel)
        // A handler may be an async function all the same.
        Promise.resolve(listeners.get(channel)?.(from, ...values)).catch(logFailure)
      } catch (error) {
        logFailure(error)
      }
    },
  }
}

/** Two parts of the program that name a channel alike would otherwise answer for each other, unnoticed. */
function addAll(handlers: Map<string, Handler>, added: object): void {
  for (const [channel, handler] of Object.entries(added)) {
    if (handlers.has(channel)) throw new Error(`"${channel}" has an answerer already`)
    handlers.set(channel, handler as Handler)
  }
}

function logFailure(error: unknown): void {
  console.error(error)
}
