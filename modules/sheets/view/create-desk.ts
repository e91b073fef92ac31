/*
 * Builds the set of objects that one open workbook needs on the page and ties its cell entry to
 * the session. The session gets two hooks: finishEntry commits the entry once its turn has come,
 * and withEntry gives the workbook as it would be with the unfinished text in it. A watch on the
 * entry's store tells the session about typing. The place stays undefined until setPlace is
 * called, so whoever reads it must expect it to be missing.
 */
import { valueWriting } from '../../../main/xlsx/number-format'
import type { Texts } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import type { SheetsEditor } from '../editor/sheets-editor'
import { formatHere } from '../editing/format-here'
import { refusalOf } from '../editing/guard'
import { entryCheck } from '../features/protection/entry-check'
import { growTable } from '../features/tables/grow-table'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import { CellEntry } from '../entry/cell-entry'
import { Completion } from '../entry/completion'
import type { TypingRules } from '../entry/typed-value'
import { editCells } from '../model/edits/cells'
import { areaOf } from '../model/selection'
import type { SheetsSession } from '../saving/session'
import { Turns } from '../selection/turns'
import type { SheetsKey } from '../strings'
import { createClipboard, createPointing, createViewState } from '../desk/view-state'
import type { Desk } from '../desk/desk'

export function createDesk(session: SheetsSession, editor: SheetsEditor, t: Texts<SheetsKey>): Desk {
  const rules = (): TypingRules => typingRules(editor)
  const entry = new CellEntry(editor, rules)
  entry.check = entryCheck(editor, t)
  // Tables grow only after an entry that changed exactly one cell; that check is also what makes
  // edits[0] certain to exist.
  entry.entered = edits => void (edits.length === 1 && growTable(editor, edits[0]!))
  const turns = new Turns()
  session.finishEntry = () => new Promise(resolve => turns.take(() => resolve(entry.commit())))
  session.withEntry = () => {
    const { unfinished } = entry
    if (!unfinished) return editor.snapshot.workbook
    const { sheetId, edits } = unfinished
    const areas = edits.map(one => areaOf(one, one))
    const isRefused = refusalOf({ book: editor.book, sheet: editor.book.sheet(sheetId) }, areas) !== undefined
    // Where the guard refuses the cells, the unfinished text is left out instead of being
    // previewed.
    return isRefused ? editor.snapshot.workbook : editor.preview(workbook => editCells(workbook, sheetId, edits))
  }
  entry.store.watch(
    ({ isOpen, text }) => (isOpen ? text : undefined),
    () => session.typed(entry.isChange),
  )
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
    rules,
    refuse: refusal => showMessage(t(REFUSAL_WORDS[refusal])),
    t,
    // A getter, since the variable is assigned after this object is made; a plain property would
    // stay undefined.
    get place() {
      return place
    },
    setPlace: next => (place = next),
    turns,
  }
}

function typingRules({ file, format }: SheetsEditor): TypingRules {
  const { shortDateFormat, date1904 } = file.record
  return valueWriting(format.locale!, shortDateFormat, date1904)
}
