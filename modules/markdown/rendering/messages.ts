// What the page and its renderer, a worker, tell each other.

import type { BlockChange } from './rendered-document'

export type RendererRequest =
  | { kind: 'open'; text: string }
  /** A change set of the editor, as JSON. */
  | { kind: 'change'; changes: unknown }

export interface RendererAnswer {
  change: BlockChange
  /** In the whole text. */
  words: number
  /** False while something that reaches across blocks is still to come. */
  isWhole: boolean
  /** Nobody has asked: the renderer has caught up by itself. */
  isLate?: true
}
