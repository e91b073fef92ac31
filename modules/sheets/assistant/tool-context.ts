// What all tools of the assistant work with.

import type { SheetCells } from '../formula/cell-ranges'
import type { Desk } from '../desk/desk'
import { wideningFor } from '../editing/grown-lines'
import type { TypingRules } from '../entry/typed-value'
import type { KnownPlaces } from './known-places'

export interface ToolContext {
  desk: Desk
  places: KnownPlaces
  asPart: AsPart
}

/** As the descriptions of the tools tell it to write. */
export function modelRules(desk: Desk): TypingRules {
  return { ...desk.rules(), separators: { decimal: '.', group: ',' }, dateOrder: 'ymd' }
}

/** What the user does meanwhile is his own: only the change itself is a part of the answer. He is told of the cells that it touched. */
export type AsPart = <Result>(work: () => Promise<Result>, cells?: SheetCells) => Promise<Result>

/** The model does not see that numbers no longer fit. */
export async function widen({ desk, asPart }: ToolContext, { sheetId, area }: SheetCells): Promise<void> {
  const wider = desk.place && (await wideningFor(desk.editor, desk.place.grid, sheetId, area))
  if (wider) await asPart(async () => desk.editor.edit(wider))
}
