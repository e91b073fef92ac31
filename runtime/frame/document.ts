// The frame document's side of its link to the main process.

type Handler = (...args: never[]) => unknown

declare global {
  /** The browser brings it; it takes a text to the main process. */
  var tellMain: (text: string) => void
  /** Called by the main process. */
  var askFrame: (name: string, args: unknown[]) => unknown
  var settleAsk: (id: number, answer: { value?: unknown; failure?: string }) => void
}

const handlers = new Map<string, Handler>()
const asks = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
let lastId = 0

globalThis.askFrame = (name, args) => {
  const handler = handlers.get(name)
  if (!handler) throw new Error(`the frame document does not answer ${name}`)
  return handler(...(args as never[]))
}

globalThis.settleAsk = (id, { value, failure }) => {
  const ask = asks.get(id)
  asks.delete(id)
  if (failure === undefined) ask?.resolve(value)
  else ask?.reject(new Error(failure))
}

/** Answers `FrameLink.ask`; the answer is plain data, or a promise of it. */
export function answer(name: string, handler: Handler): void {
  handlers.set(name, handler)
}

/** Reaches the handler that `FrameLink.listen` was given, and answers what it answers. */
export function ask(name: string, ...args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    asks.set(++lastId, { resolve, reject })
    globalThis.tellMain(JSON.stringify({ id: lastId, name, args }))
  })
}
