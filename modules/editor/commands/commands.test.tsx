// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { Dialog, NumberField } from '../../../page/ui'
import { answerMenu, runByKey, type Commands } from './commands'

drawForTests()

test('undo is for the field while something is typed there, and for the document once the field has acted', () => {
  let undone = 0
  // runByKey reads nothing of a command but its shortcuts and run, so the cast stub is enough.
  const commands = { undo: { shortcuts: ['Control+Z'], run: () => (undone += 1) } } as unknown as Commands
  render(<NumberField aria-label="Space above" value={12} onApply={() => undefined} />)
  const field = screen.getByRole('textbox', { name: 'Space above' })
  field.addEventListener('keydown', event => void runByKey(commands, event))
  const undo = (): boolean => fireEvent.keyDown(field, { key: 'z', code: 'KeyZ', ctrlKey: true })
  fireEvent.change(field, { target: { value: '1' } })
  undo()
  // The typed 1 is not yet applied, so runByKey returns false and leaves the key to the field.
  expect(undone).toBe(0)
  fireEvent.keyDown(field, { key: 'Enter' })
  undo()
  // After Enter the field is marked as applied, and isForField no longer claims the undo for it.
  expect(undone).toBe(1)
})

test('behind a dialog the menu bar leaves the document as it is, and saves it all the same', () => {
  const done: string[] = []
  let choose!: (name: 'bold' | 'save') => void
  // The fake api keeps the listener as choose, so that the test can speak as the menu bar; the
  // function it returns has nothing to unsubscribe.
  answerMenu({ onCommand: hear => ((choose = hear), () => undefined) }, { bold: () => done.push('bold'), save: () => done.push('save') })
  const { unmount } = render(<Dialog title="Word count" onClose={() => undefined} />)
  choose('bold')
  choose('save')
  // Bold was dropped and not put off: once the dialog has gone, only the new request for it runs.
  expect(done).toEqual(['save'])
  unmount()
  choose('bold')
  expect(done).toEqual(['save', 'bold'])
})

test('a digit that needs Shift is told from the one without it, on each keyboard', () => {
  const ran: string[] = []
  const command = (name: string, shortcut: string): unknown => ({ shortcuts: [shortcut], run: () => ran.push(name) })
  const commands = { hide: command('hide', 'Control+9'), show: command('show', 'Control+Shift+9') } as unknown as Commands
  // The code stays Digit9 while the key differs by keyboard, so the character alone could not tell
  // the two shortcuts apart.
  const press = (key: string, shiftKey: boolean): boolean =>
    runByKey(commands, new KeyboardEvent('keydown', { key, code: 'Digit9', ctrlKey: true, shiftKey }))
  // A French keyboard has the digit above the letter.
  for (const [plain, withShift] of ['9(', 'ç9']) {
    // Each string is taken apart into its two characters: "ç9" gives ç without Shift and 9 with
    // it.
    press(plain!, false)
    press(withShift!, true)
  }
  expect(ran).toEqual(['hide', 'show', 'hide', 'show'])
})
