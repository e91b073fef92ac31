// Where the text of a document has gone in an edit.

import { isHistoryTransaction } from 'prosemirror-history'
import type { Transaction } from 'prosemirror-state'
import { Mapping, ReplaceStep } from 'prosemirror-transform'
import { ManyEdits, textMap } from './many-edits'

/** Nothing when no text was changed, or when undo brings back whatever belongs to it. */
export function textWay(transactions: readonly Transaction[]): Mapping | undefined {
  const steps = transactions.flatMap(one => one.steps)
  const isText = steps.some(step => step instanceof ReplaceStep || step instanceof ManyEdits)
  return isText && !transactions.some(isHistoryTransaction) ? new Mapping(steps.map(textMap)) : undefined
}

export function wayOf({ steps }: Transaction): Mapping {
  return new Mapping(steps.map(textMap))
}
