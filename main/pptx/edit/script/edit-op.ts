// Edit scripts as the editor and the assistant send them: outside input, of which nothing is known but that it names operations.

import type { OpenedDeck, Slide, SlideElement } from '../../model'

export interface EditOp {
  op: string
  target?: OpTarget
  /** A group, whose child `target.el` then names. */
  group?: unknown
  /** The operation's own fields. A check may put bytes in the place of their base64 text. */
  [field: string]: unknown
}

export interface OpTarget {
  /** An index, or a name that outlives the session. */
  slide?: unknown
  el?: unknown
  /** The path of a master or layout, in place of a slide. */
  part?: unknown
}

/** Checks an op against the deck, changing nothing, and answers what makes the change. */
export type Operation = (op: EditOp, ctx: OpContext) => () => OpResult

export interface OpResult {
  before?: unknown
  after?: unknown
  /** Ids of new elements, or names of new slides. */
  created?: string[]
}

export interface OpContext {
  opened: OpenedDeck
  /** Masters and layouts by path. */
  parts: Map<string, Slide>
  touchedParts: Set<string>
  /** What the op at hand has found by `target.el`. */
  named?: { slide: Slide; el: SlideElement }
  now: Date
}
