// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../../page/strings'
import { drawForTests } from '../../../../test/fakes/react-page'
import { Store } from '../../../editor'
import type { Desk } from '../../desk/desk'
import { FindBar } from './FindBar'
import { CellSearch } from './search'

// Checks that a query reaches the search before the Enter that follows it. The bar is rendered
// with a bare desk, `CellSearch` only notes its calls in one list, and the order of that list is
// the result.
drawForTests()

test('Enter right behind the last letter asks for what it completes', async () => {
  const found: string[] = []
  vi.spyOn(CellSearch.prototype, 'find').mockImplementation(({ text }) => void found.push(text))
  vi.spyOn(CellSearch.prototype, 'go').mockImplementation(async () => void found.push('Enter'))
  const store = new Store({ sheetId: 'One', selection: { active: { row: 0, column: 0 }, ranges: [{}, {}] } })
  const editor = Object.assign(store, { store, book: { feature: () => [] } })
  // Without a `place` the bar's effect adds nothing to a grid, and `take` runs each turn at once.
  const desk = { editor, turns: { take: (turn: () => void) => turn() } } as unknown as Desk
  render(
    <LocaleProvider initial="en">
      <FindBar desk={desk} onClose={() => undefined} />
    </LocaleProvider>,
  )
  const field = screen.getByPlaceholderText<HTMLInputElement>('Find')
  // As in a page: nothing waits for what React puts off.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  // React overrides `value` on the element itself; the prototype's setter goes past that, so the
  // input event counts as a change.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, '2')
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  await Promise.resolve()
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  // The empty text is the query the bar starts with.
  expect(found).toEqual(['', '2', 'Enter'])
})
