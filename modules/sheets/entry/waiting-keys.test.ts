// @vitest-environment happy-dom
import type { EditorView } from '@codemirror/view'
import { expect, test, vi } from 'vitest'
import { valueWriting } from '../../../main/xlsx/number-format'
import type { SheetsEditor } from '../editor/sheets-editor'
import { Turns } from '../selection/turns'
import { CellEntry } from './cell-entry'
import { pressInTurn } from './waiting-keys'

test('keys that had to wait are written into their cell, and leave the keyboard to the field in which their user writes since', async () => {
  const editor = { sheet: {}, snapshot: {} } as SheetsEditor
  const entry = new CellEntry(editor, () => valueWriting('en'))
  // The second field is where the user goes on writing while the key waits.
  const [cell, nameBox] = [1, 2].map(() => document.body.appendChild(document.createElement('input')))
  entry.attach('cell', {
    dom: cell,
    focus: () => cell!.focus(),
    state: { replaceSelection: (text: string) => text },
    // `replaceSelection` above answers the bare text, so what is dispatched is the text itself,
    // added at the end of the field.
    dispatch: (text: string) => (cell!.value += text),
  } as unknown as EditorView)
  const turns = new Turns()
  // In the first round the focus stays in the cell, in the second it moves to the other field
  // before the key gets its turn.
  for (const goneTo of [undefined, nameBox]) {
    entry.focus()
    let endPaste = (): void => undefined
    // The turn lasts until `endPaste` is called, so the "8" finds the turns taken and has to wait
    // behind it.
    turns.take(() => new Promise<void>(resolve => (endPaste = resolve)))
    pressInTurn(turns, entry, new KeyboardEvent('keydown', { key: '8' }), () => false)
    goneTo?.focus()
    endPaste()
    // The waiting key has a turn of its own, so the focus is looked at only when all turns are
    // over.
    await expect.poll(() => turns.areTaken).toBe(false)
    expect(document.activeElement).toBe(goneTo ?? cell)
  }
  // One "8" from each round: the key reaches the cell even when the focus has gone elsewhere.
  expect(cell!.value).toBe('88')
})

test("the number pad's key for decimals writes the sign of the user's language", () => {
  const entry = new CellEntry({ sheet: {}, snapshot: {} } as SheetsEditor, () => valueWriting('pt'))
  const insert = vi.spyOn(entry, 'insert').mockReturnValue()
  // Nothing holds these turns and `press` answers false, so only the rule for the decimal key can
  // make this true.
  const press = (code: string): boolean => pressInTurn(new Turns(), entry, new KeyboardEvent('keydown', { key: '.', code }), () => false)
  expect([press('NumpadDecimal'), press('Period')]).toEqual([true, false])
  // The ordinary point key answers false and inserts nothing here: its character is left to the
  // browser.
  expect(insert.mock.calls).toEqual([[',']])
})
