// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { LocaleProvider } from '../../page/strings'
import { drawForTests } from '../../test/fakes/react-page'
import { FindBar } from './FindBar'

drawForTests()

test('the bar tells how many were replaced, until something else is looked for', async () => {
  function Bar({ answer }: { answer?: number }) {
    const [total, setTotal] = useState(3)
    const replaceAll = (): void | Promise<number> => {
      setTotal(0)
      return answer === undefined ? undefined : Promise.resolve(answer)
    }
    const none = (): void => undefined
    const matches = { current: 0, total }
    return (
      <FindBar
        initialText="fee"
        matches={matches}
        onQuery={none}
        onNext={none}
        onPrevious={none}
        onReplace={none}
        onReplaceAll={replaceAll}
        onClose={none}
      />
    )
  }
  for (const [answer, told] of [
    [undefined, 'Replaced: 3'],
    [2, 'Replaced: 2'],
  ] as const) {
    const { unmount } = render(
      <LocaleProvider initial="en">
        <Bar {...(answer !== undefined && { answer })} />
      </LocaleProvider>,
    )
    await act(async () => fireEvent.click(screen.getByText('Replace all')))
    expect(screen.getByRole('status').textContent).toBe(told)
    fireEvent.change(screen.getByPlaceholderText('Find'), { target: { value: 'fees' } })
    expect(screen.getByRole('status').textContent).toBe('No matches')
    unmount()
  }
})

test('Tab leads from what is looked for to what replaces it', () => {
  const none = (): void => undefined
  const actions = { onQuery: none, onNext: none, onPrevious: none, onClose: none }
  const bar = (replacing: object) => (
    <LocaleProvider initial="en">
      <FindBar initialText="fee" matches={undefined} {...actions} {...replacing} />
    </LocaleProvider>
  )
  const { rerender } = render(bar({ onReplace: none, onReplaceAll: none }))
  const tab = (): boolean => fireEvent.keyDown(screen.getByPlaceholderText('Find'), { key: 'Tab' })
  const replacement = screen.getByPlaceholderText<HTMLInputElement>('Replace with')
  fireEvent.change(replacement, { target: { value: 'cost' } })
  expect(tab()).toBe(false)
  expect(document.activeElement).toBe(replacement)
  // What was put there the last time gives way to what is typed.
  expect([replacement.selectionStart, replacement.selectionEnd]).toEqual([0, 'cost'.length])
  // Where nothing can be replaced, the browser goes on to the buttons.
  rerender(bar({}))
  expect(tab()).toBe(true)
})
