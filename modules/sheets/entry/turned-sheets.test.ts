// @vitest-environment happy-dom
import { EditorState, type TransactionSpec } from '@codemirror/state'
import type { EditorView, ViewUpdate } from '@codemirror/view'
import { expect, test } from 'vitest'
import { valueWriting } from '../../../main/xlsx/number-format'
import type { SheetsEditor } from '../editor/sheets-editor'
import { cellSelection, FIRST_CELL } from '../model/selection'
import { CellEntry } from './cell-entry'

// The fourth turn repeats the second, so coming back to a sheet that was left has to give the same
// text again.
test('cells that are typed while another sheet is shown are those of that sheet', () => {
  const sheets = ['Costs', 'Fees 2026', 'Rates'].map(name => ({ id: name, name }))
  const snapshot = { sheetId: 'Costs', selection: FIRST_CELL }
  const book = { workbook: { sheets }, sheet: (wanted: string) => sheets.find(({ id }) => id === wanted) }
  const nothing = (): void => undefined
  const editor = { snapshot, book, calculation: { prepare: nothing }, sheet: {}, selectDrawing: nothing } as unknown as SheetsEditor
  // The rules come as a function, so the entry asks for them when it needs them.
  const entry = new CellEntry(editor, () => valueWriting('en'))
  // Each dispatch replaces this state, so `view.state` has to be a getter: a plain property would
  // keep the empty first state.
  let state = EditorState.create()
  const view = {
    get state() {
      return state
    },
    dom: document.body,
    focus: () => undefined,
    dispatch(spec: TransactionSpec) {
      const transaction = state.update(spec)
      state = transaction.state
      const { docChanged, selection, changes } = transaction
      // As in a real view, the new state is in place before the entry hears of the update.
      // `selectionSet` is true only where the transaction sets a selection itself.
      const update = { docChanged, selectionSet: selection !== undefined, changes, transactions: [transaction] }
      entry.updated(view, update as unknown as ViewUpdate)
    },
  } as unknown as EditorView
  entry.attach('cell', view)
  const turnTo = (name: string): string => {
    // The shown sheet changes first, as the entry compares with it when it turns.
    snapshot.sheetId = name
    entry.turnToShown()
    return entry.snapshot.text
  }
  entry.insert('=SUM(')
  // A name with a space needs quotes, and back on the sheet where the formula began the prefix
  // goes away.
  expect([turnTo('Rates'), turnTo('Fees 2026'), turnTo('Costs'), turnTo('Fees 2026')]).toEqual([
    '=SUM(Rates!',
    "=SUM('Fees 2026'!",
    '=SUM(',
    "=SUM('Fees 2026'!",
  ])
  // Rows and columns count from 0: row 1 and column 4 are E2.
  entry.point(cellSelection({ row: 1, column: 4 }).active)
  expect(entry.snapshot.text).toBe("=SUM('Fees 2026'!E2")
  entry.insert('+2')
  // After "+2" no reference is open at the end, so turning back leaves the text alone.
  expect(turnTo('Costs')).toBe("=SUM('Fees 2026'!E2+2")
})
