// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../page/strings'
import { drawForTests } from '../../test/fakes/react-page'
import { FindBar } from './FindBar'
import type { LongTask } from './long-task/long-task'

drawForTests()

test('the bar tells how many were replaced, until something else is looked for', async () => {
  function Bar({ answer }: { answer?: number }) {
    const [total, setTotal] = useState(3)
    const replaceAll = (): void | Promise<number> => {
      // The matches are gone at once, before a promised number arrives, so the bar needs the count
      // from before the replacing: 3.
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
  // Without an answer the bar tells the earlier total; a promised number goes before it, here 2
  // although 3 were found.
  for (const [answer, told] of [
    [undefined, 'Replaced: 3'],
    [2, 'Replaced: 2'],
  ] as const) {
    const { unmount } = render(
      <LocaleProvider initial="en">
        <Bar {...(answer !== undefined && { answer })} />
      </LocaleProvider>,
    )
    // The async act lets the promised number arrive before the status is read.
    await act(async () => fireEvent.click(screen.getByText('Replace all')))
    expect(screen.getByRole('status').textContent).toBe(told)
    fireEvent.change(screen.getByPlaceholderText('Find'), { target: { value: 'fees' } })
    // Another query takes the message away, and the total, still 0, shows again.
    expect(screen.getByRole('status').textContent).toBe('No matches')
    unmount()
  }
})

test('replacing that takes long says how far it is, and can be stopped', async () => {
  vi.useFakeTimers()
  const none = (): void => undefined
  const replaceAll = (_replacement: string, { signal, tell }: LongTask): Promise<number> => {
    // Progress is told at once, but the promise ends on abort alone: without Stop it would stay
    // open.
    tell(300, 1000)
    return new Promise(resolve => signal.addEventListener('abort', () => resolve(0)))
  }
  const actions = { onQuery: none, onNext: none, onPrevious: none, onClose: none, onReplace: none, onReplaceAll: replaceAll }
  render(
    <LocaleProvider initial="en">
      <FindBar initialText="fee" matches={{ current: 1, total: 1000 }} {...actions} />
    </LocaleProvider>,
  )
  fireEvent.click(screen.getByText('Replace all'))
  // Progress that has been told is not shown at once, but it is after 600 ms, so a quick
  // replacement need not flash a progress bar.
  expect(screen.queryByRole('progressbar')).toBeNull()
  await act(() => vi.advanceTimersByTimeAsync(600))
  expect(screen.getByRole<HTMLProgressElement>('progressbar', { name: 'Replace all' }).value).toBe(300)
  await act(async () => fireEvent.click(screen.getByText('Stop')))
  // Stopped with 0 replaced, the bar goes back to the place among the matches and does not tell a
  // count.
  expect([screen.queryByRole('progressbar'), screen.getByRole('status').textContent]).toEqual([null, '1 of 1000'])
  vi.useRealTimers()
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
  // fireEvent gives false when a handler prevented the default: the bar moved the focus itself.
  // The word "cost" is then selected from 0 to 4.
  expect(tab()).toBe(false)
  expect(document.activeElement).toBe(replacement)
  // What was put there the last time gives way to what is typed.
  expect([replacement.selectionStart, replacement.selectionEnd]).toEqual([0, 'cost'.length])
  // Where nothing can be replaced, the browser goes on to the buttons.
  rerender(bar({}))
  // Without the replace handlers the key is left to the browser. A dispatched event moves no focus
  // by itself, so the test checks just that nothing was prevented.
  expect(tab()).toBe(true)
})
