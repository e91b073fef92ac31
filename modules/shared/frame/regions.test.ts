// @vitest-environment happy-dom
import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { keepFocusInContent } from './regions'

test('a letter that comes before the focus gives it to the document, and a shortcut does not', () => {
  const focusContent = vi.fn()
  const end = keepFocusInContent(focusContent)
  fireEvent.keyDown(document.body, { key: 'c', ctrlKey: true })
  fireEvent.keyDown(document.body, { key: 'Tab' })
  expect(focusContent).toHaveBeenCalledTimes(0)
  fireEvent.keyDown(document.body, { key: 'c' })
  expect(focusContent).toHaveBeenCalledTimes(1)
  end()
})
