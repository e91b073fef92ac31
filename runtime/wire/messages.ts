// What a page and the main process tell each other.

import type { Shortcuts } from '../keys'

/** To an "ask" of the other side. Pages learn a failure's code, too. */
type Reply = { kind: 'answer'; id: number; values: [value: unknown] } | { kind: 'failure'; id: number; message: string; code?: string }

export type FromPage =
  | { kind: 'ask'; id: number; channel: string; values: unknown[] }
  | { kind: 'tell'; channel: string; values: unknown[] }
  | Reply
  /** The file lies ready in `fileForMain` until the answer comes. */
  | { kind: 'path'; id: number }
  | { kind: 'focus'; hasFocus: boolean }
  | { kind: 'key'; chord: string; leadsAway: boolean }
  | { kind: 'menu'; x: number; y: number; isEditable: boolean; selectedText: string }
  /** A link to a mail program or the like; addresses of the web come by as requests. */
  | { kind: 'leaving'; url: string }
  | { kind: 'socketRefused' }

export type ToPage =
  | { kind: 'push'; channel: string; values: [payload: unknown] }
  | { kind: 'ask'; id: number; channel: string; values: readonly unknown[] }
  | Reply
  | { kind: 'shortcuts'; shortcuts: Shortcuts }

/** A page that asks the user something blocking requests this of its own address, and waits for "true" or "false". */
export const QUESTION_PATH = '/question-to-the-user'

/** What a page's bridge is given before it starts. */
export interface PageStart {
  /** Address of the socket for large bytes, with this page's token. */
  socket: string
  shortcuts: Shortcuts
  leadingChannels: readonly string[]
}
