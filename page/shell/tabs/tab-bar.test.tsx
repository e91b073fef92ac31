// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { TabInfo } from '../../../main/shell/channels'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { mockMain, unmockMain } from '../mock'
import { TabBar } from './TabBar'

afterEach(unmockMain)
drawForTests()

/**
 * The ids equal the titles, so the calls below can be compared with titles. Home cannot be closed,
 * and the first document is in front.
 */
const tabs = ['Home', 'Lease.docx', 'Fees.xlsx'].map((title, at): TabInfo => ({
  id: title,
  title,
  kind: (['home', 'docs', 'sheets'] as const)[at]!,
  closable: at > 0,
  active: at === 1,
}))

/** Answers the titles. */
function show(): HTMLElement[] {
  // Comes before the drawing, and the tests spy on `ruVadazeTabs` only after it.
  mockMain(0)
  render(
    <LocaleProvider initial="en">
      <TabBar tabs={tabs} />
    </LocaleProvider>,
  )
  return tabs.map(({ title }) => screen.getByRole('button', { name: title }))
}

test('the Tab key stops at the tab in front, and arrow keys lead to the others', () => {
  const titles = show()
  const close = vi.spyOn(ruVadazeTabs, 'close').mockResolvedValue()
  expect(titles.map(({ tabIndex }) => tabIndex)).toEqual([-1, 0, -1])
  titles[1]!.focus()
  // Starting from place 1: right to 2, right again round to Home at 0, then End to the last at 2.
  for (const [key, next] of [
    ['ArrowRight', 2],
    ['ArrowRight', 0],
    ['End', 2],
  ] as const) {
    fireEvent.keyDown(document.activeElement!, { key })
    expect(document.activeElement).toBe(titles[next])
  }
  fireEvent.keyDown(titles[2]!, { key: 'Delete' })
  expect(close.mock.calls).toEqual([['Fees.xlsx']])
})

test('the document in front keeps the keyboard, wherever beside its tab the user presses', () => {
  const titles = show()
  const activate = vi.spyOn(ruVadazeTabs, 'activate').mockResolvedValue()
  // Answers the ids activated by this one press; calls of earlier presses are cleared first.
  const press = (element: Element, button = 0): string[] => {
    activate.mockClear()
    fireEvent.pointerDown(element, { button })
    return activate.mock.calls.map(([id]) => id)
  }
  // Home has no close button, so `closing[0]` belongs to Lease.docx and `closing[1]` to Fees.xlsx.
  const [newTab, ...closing] = [screen.getByRole('button', { name: 'New tab' }), ...screen.getAllByRole('button', { name: 'Close tab' })]
  for (const element of [newTab, closing[1]!, screen.getByRole('banner')]) expect(press(element)).toEqual(['Lease.docx'])
  // The secondary button on another tab does not choose it; the primary one below does, and
  // exactly once.
  expect(press(titles[2]!, 2)).toEqual(['Lease.docx'])
  expect(press(titles[2]!)).toEqual(['Fees.xlsx'])
})
