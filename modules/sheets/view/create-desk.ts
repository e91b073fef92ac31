import { valueWriting } from '../../../main/xlsx/number-format'
import type { Texts } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import type { SheetsEditor } from '../editor/sheets-editor'
import { formatHere } from '../editing/format-here'
import { entryCheck } from '../features/protection/entry-check'
import { growTable } from '../features/tables/grow-table'
import { REFUSAL_WORDS } from '../features/protection/refusal-words'
import { CellEntry } from '../entry/cell-entry'
import { Completion } from '../entry/completion'
import type { TypingRules } from '../entry/typed-value'
import type { SheetsSession } from '../saving/session'
import { Turns } from '../selection/turns'
import type { SheetsKey } from '../strings'
import { createClipboard, createPointing, createViewState } from '../desk/view-state'
import type { Desk } from '../desk/desk'

export function createDesk(session: SheetsSession, editor: SheetsEditor, t: Texts<SheetsKey>): Desk {
  const rules = (): TypingRules => typingRules(editor)
  const entry = new CellEntry(editor, rules)
  entry.check = entryCheck(editor, t)
  entry.entered = edits => void (edits.length === 1 && growTable(editor, edits[0]!))
  const turns = new Turns()
  session.finishEntry = () => new Promise(resolve => turns.take(() => resolve(entry.commit())))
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
