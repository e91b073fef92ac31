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

test('the Tab key stops at the tab in front, and arrow keys lead to the others', () => {
  mockMain(0)
  const close = vi.spyOn(ruVadazeTabs, 'close').mockResolvedValue()
  const tabs = ['Home', 'Lease.docx', 'Fees.xlsx'].map((title, at): TabInfo => ({
    id: title,
    title,
    kind: (['home', 'docs', 'sheets'] as const)[at]!,
    closable: at > 0,
    active: at === 1,
  }))
  render(
    <LocaleProvider initial="en">
      <TabBar tabs={tabs} />
    </LocaleProvider>,
  )
  const titles = tabs.map(({ title }) => screen.getByRole('button', { name: title }))
  expect(titles.map(({ tabIndex }) => tabIndex)).toEqual([-1, 0, -1])
  titles[1]!.focus()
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
