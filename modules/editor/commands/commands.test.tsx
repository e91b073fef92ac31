// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { NumberField } from '../../../page/ui'
import { runByKey, type Commands } from './commands'

drawForTests()

test('undo is for the field while something is typed there, and for the document once the field has acted', () => {
  let undone = 0
  const commands = { undo: { shortcuts: ['Control+Z'], run: () => (undone += 1) } } as unknown as Commands
  render(<NumberField aria-label="Space above" value={12} onApply={() => undefined} />)
  const field = screen.getByRole('textbox', { name: 'Space above' })
  field.addEventListener('keydown', event => void runByKey(commands, event))
  const undo = (): boolean => fireEvent.keyDown(field, { key: 'z', code: 'KeyZ', ctrlKey: true })
  fireEvent.change(field, { target: { value: '1' } })
  undo()
  expect(undone).toBe(0)
  fireEvent.keyDown(field, { key: 'Enter' })
  undo()
  expect(undone).toBe(1)
})
