// Where the text of a document has gone in an edit.

import type { Transaction } from 'prosemirror-state'
import { Mapping, ReplaceStep, StepMap } from 'prosemirror-transform'

/** Nothing when no text was changed, or when undo brings back whatever belongs to it. */
export function textWay(transactions: readonly Transaction[]): Mapping | undefined {
  const steps = transactions.flatMap(one => one.steps)
  if (transactions.some(one => one.getMeta('history$')) || !steps.some(step => step instanceof ReplaceStep)) return undefined
  // Other steps only change how paragraphs look.
  return new Mapping(steps.map(step => (step instanceof ReplaceStep ? step.getMap() : StepMap.empty)))
}
