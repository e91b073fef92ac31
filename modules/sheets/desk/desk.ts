// The things on the page that belong to one open workbook, made together and handed to whoever needs them.

import type { Texts } from '../../../page/strings'
import type { Refusal } from '../editing/guard'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { FormatHere } from '../editing/format-here'
import type { CellEntry } from '../entry/cell-entry'
import type { Completion } from '../entry/completion'
import type { TypingRules } from '../entry/typed-value'
import type { Grid } from '../grid/grid'
import type { SheetsSession } from '../saving/session'
import type { SelectionKeys } from '../selection/keys'
import type { Turns } from '../selection/turns'
import type { Observed, Store } from '../../editor'
import type { SheetsKey } from '../strings'
import type { ClipboardState, PointingState, ViewState } from './view-state'

export interface Desk {
  session: SheetsSession
  editor: SheetsEditor
  entry: CellEntry
  completion: Completion
  format: Observed<FormatHere>
  view: Store<ViewState>
  clipboard: Store<ClipboardState>
  pointing: Store<PointingState>
  rules: () => TypingRules
  /** Missing until the grid stands on the page. */
  readonly place: { grid: Grid; keys: SelectionKeys } | undefined
  setPlace: (place: Desk['place']) => void
  /** For what acts on the selection, which the keys before it may still look for. */
  turns: Turns
  /** Says why something was not done. */
  refuse: (refusal: Refusal) => void
  t: Texts<SheetsKey>
}
