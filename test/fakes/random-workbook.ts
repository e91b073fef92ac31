// The law of workbooks: whatever is done, undoing all of it leads back, and the file holds what the page has shown.

import { expect } from 'vitest'
import type { SheetsEditor } from '../../modules/sheets/editor/sheets-editor'
import { problemsOfFile } from './package-problems'
import type { SheetsDesk } from './sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from './sheets-editor'

interface RandomActs {
  steps: number
  /** Answers what it has done. */
  act: (editor: SheetsEditor) => Promise<string>
  contentOf: (editor: SheetsEditor) => Promise<unknown>
}

export async function expectSavedAsShown(desk: SheetsDesk, path: string, { steps, act, contentOf }: RandomActs): Promise<void> {
  const log: string[] = []
  const editor = await openSheetsEditor(desk, path, code => log.push(`refused: ${code}`))
  const opened = await contentOf(editor)
  for (let step = 0; step < steps; step++) {
    log.push(await act(editor))
    // A change that no save could write is taken back.
    await editor.calculation.accepted()
  }
  while (editor.snapshot.canRedo) editor.redo()
  const shown = await contentOf(editor)
  while (editor.snapshot.canUndo) editor.undo()
  expect(await contentOf(editor), `undone:\n${log.join('\n')}`).toEqual(opened)
  while (editor.snapshot.canRedo) editor.redo()
  expect(await contentOf(editor), `redone:\n${log.join('\n')}`).toEqual(shown)
  await saveSheetsEditor(editor)
  expect(await problemsOfFile(path), log.join('\n')).toEqual([])
  expect(await contentOf(await openSheetsEditor(desk, path)), log.join('\n')).toEqual(shown)
}
