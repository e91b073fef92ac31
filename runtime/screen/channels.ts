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

  const find = (handlers: Map<string, Handler>, from: Page, allowed: readonly string[], channel: string): Handler => {
    if (!allowed.includes(channel)) throw new Error(`pages of the kind "${from.kind}" may not use "${channel}"`)
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`nobody answers "${channel}"`)
    return handler
  }

  return {
    answer: answers => Object.entries(answers).forEach(([channel, handler]) => answerers.set(channel, handler as Handler)),
    listen: handlers => Object.entries(handlers).forEach(([channel, handler]) => listeners.set(channel, handler as Handler)),
    call: async (from, allowed, channel, values) => find(answerers, from, allowed, channel)(from, ...values),
    tell: (from, allowed, channel, values) => {
      try {
        // A handler may be an async function all the same.
        Promise.resolve(find(listeners, from, allowed, channel)(from, ...values)).catch(logFailure)
      } catch (error) {
        logFailure(error)
      }
    },
  }
}

function logFailure(error: unknown): void {
  console.error(error)
}
