// How this process and the frame document of a window speak with each other. The frame document is the program's own page
// around all others: it holds their frames and draws menus and dialogs.

import type { Session } from '../protocol'

export interface FrameLink {
  /** Calls what the frame document answers under this name (`answer` in `document.ts`); it counts as the user's own action. */
  ask(name: string, ...args: unknown[]): Promise<unknown>
  /** Answers what the frame document asks (`ask` in `document.ts`), or just hears it. One handler for each name. */
  listen(name: string, handler: (...args: never[]) => unknown): void
  /** The frame document's own session, for what only the browser can do. */
  readonly session: Session
}
