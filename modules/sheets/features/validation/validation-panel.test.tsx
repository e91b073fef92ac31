// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LocaleProvider } from '../../../../page/strings'
import { MessageBox } from '../../../../page/ui'
import { drawForTests } from '../../../../test/fakes/react-page'
import { Store } from '../../../editor'
import type { Desk } from '../../desk/desk'
import { ValidationPanel } from './ValidationPanel'

drawForTests()

test('a list that no rule can hold is refused once, however often its field is left', () => {
  const cell = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
  const rule = { ranges: [cell], ruleType: 'list', formulas: ['"Yes,No"'], allowBlank: true }
  const selection = { ranges: [cell], active: { row: 0, column: 0 } }
  const book = { feature: () => [rule], fileSheet: () => undefined }
  const desk = { pointing: new Store({}) }
  const editor = Object.assign(new Store({ sheetId: 'One', workbook: {}, selection }), { book, file: { record: {} } })
  render(
    <LocaleProvider initial="en">
      <ValidationPanel desk={{ ...desk, editor } as unknown as Desk} />
      <MessageBox />
    </LocaleProvider>,
  )
  // The field holds one choice per line; the query folds the line break into a space.
  const field = screen.getByDisplayValue('Yes No')
  const told = (): boolean => screen.queryByText(/commas/) !== null
  const leave = (text: string): void => {
    fireEvent.change(field, { target: { value: text } })
    fireEvent.blur(field)
  }
  // A comma separates the choices of a written list, so "In court, since May" would be read back
  // as two. The second text differs from the first, so it has to be refused anew.
  for (const text of ['Paid\nIn court, since May', 'Paid\nIn court, since June']) {
    leave(text)
    // Left again while the message is still open: a second message waiting behind it would show
    // after OK and fail the last check.
    fireEvent.blur(field)
    expect(told()).toBe(true)
    fireEvent.click(screen.getByRole('button', { name: 'OK' }))
    // The text is unchanged since its refusal, so leaving the field must stay silent.
    fireEvent.blur(field)
    expect(told()).toBe(false)
  }
})
