// The things on the page that belong to one open workbook, made together and handed to whoever needs them.

import { valueWriting } from '../../../main/xlsx/number-format'
import type { Texts } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import type { Refusal } from '../editing/guard'
import type { SheetsEditor } from '../editor/sheets-editor'
import { formatHere, type FormatHere } from '../editor/format-here'
import { entryCheck } from '../features/protection/entry-check'
import { growTable } from '../features/tables/grow-table'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import { CellEntry } from '../entry/cell-entry'
import { Completion } from '../entry/completion'
import type { TypingRules } from '../entry/typed-value'
import type { Grid } from '../grid/grid'
import type { SheetsSession } from '../saving/session'
import type { SelectionKeys } from '../selection/keys'
import type { Observed, Store } from '../../shared'
import type { SheetsKey } from '../strings'
import {
  createClipboard,
  createPointing,
  createPrinting,
  createViewState,
  type ClipboardState,
  type PointingState,
  type PrintingState,
  type ViewState,
} from './view-state'

/**
 * Functions take it whole or in picked parts: goToName asks for the editor alone, entryFrames uses
 * the editor and the entry. The place is the one member that createDesk leaves open.
 */
export interface Desk {
  session: SheetsSession
  editor: SheetsEditor
  entry: CellEntry
  completion: Completion
  format: Observed<FormatHere>
  view: Store<ViewState>
  clipboard: Store<ClipboardState>
  pointing: Store<PointingState>
  printing: Store<PrintingState>
  /**
   * A function and not a value, so that a call reads the locale and the date settings as they are
   * at that moment.
   */
  rules: () => TypingRules
  /** Missing until the grid stands on the page. */
  readonly place: { grid: Grid; keys: SelectionKeys } | undefined
  setPlace: (place: Desk['place']) => void
  /** At once, or when the keys have selected what they lead to: people press the next ones before that. */
  whenSelected: (run: () => void) => void
  /** Says why something was not done. */
  refuse: (refusal: Refusal) => void
  t: Texts<SheetsKey>
}

/**
 * The order of the steps counts: the entry needs the rules, and the completion needs the entry.
 */
export function createDesk(session: SheetsSession, editor: SheetsEditor, t: Texts<SheetsKey>): Desk {
  const rules = (): TypingRules => typingRules(editor)
  const entry = new CellEntry(editor, rules)
  entry.check = entryCheck(editor, t)
  // An entry into several cells at once leaves the tables as they are.
  entry.entered = edits => void (edits.length === 1 && growTable(editor, edits[0]!))
  let place: Desk['place']
  return {
    session,
    editor,
    entry,
    completion: new Completion(editor, entry),
    format: formatHere(editor),
    view: createViewState(),
    clipboard: createClipboard(),
    pointing: createPointing(),
    printing: createPrinting(),
    rules,
    refuse: refusal => showMessage(t(REFUSAL_WORDS[refusal])),
    t,
    // Reads the variable at the time of asking, so that a desk handed out early also sees the grid
    // that setPlace brings later.
    get place() {
      return place
    },
    setPlace: next => (place = next),
    // Without a place, or with nothing to wait for, run is called before this returns. Otherwise
    // it runs later, so callers must not count on its effects in the next line. If the promise
    // fails, run is not called.
    whenSelected: run => {
      const settled = place?.keys.settled
      if (settled) void settled.then(run)
      else run()
    },
  }
}

/**
 * Joins the locale of the editor's format with the workbook's own short date format and date
 * system, so the same typed date can be written differently in two workbooks.
 */
function typingRules({ file, format }: SheetsEditor): TypingRules {
  const { shortDateFormat, date1904 } = file.record
  return valueWriting(format.locale!, shortDateFormat, date1904)
}
