// What a bridge script stands on. It runs before the page's own scripts, and the page sees only what it publishes.

export interface PageLink {
  /** Sends a request and gives its answer; fails with the message, and the code if there is one, of what the main process threw. */
  ask(channel: string, ...args: unknown[]): Promise<unknown>
  /** Sends a message that wants no answer. */
  tell(channel: string, ...args: unknown[]): void
  /** Hears a pushed event; answers a function that ends the listening. */
  listen(channel: string, handler: (payload: unknown) => void): () => void
  /** Answers a question of the main process, in the form that it wants; answers a function that ends this. */
  answer(channel: string, handler: (...args: readonly unknown[]) => unknown): () => void
  /** The place of a file that the user dropped or picked; empty for one that a script made. */
  pathOf(file: File): Promise<string>
}

/** Puts operations on the page's global scope, frozen. */
export type Publish = (name: string, operations: object) => void
