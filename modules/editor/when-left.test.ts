// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { whenLeft } from './when-left'

afterEach(() => void vi.useRealTimers())

test('a field that gets the keyboard back at once and goes then does not end what has been opened since', () => {
  vi.useFakeTimers()
  const field = document.body.appendChild(document.createElement('textarea'))
  const end = vi.fn()
  field.focus()
  field.blur()
  whenLeft(field, null, end)
  // This comes before the wait is over and clears the timer. Otherwise `end` would run after it,
  // as the field is no longer in the document.
  field.focus()
  field.remove()
  vi.runAllTimers()
  expect(end).not.toHaveBeenCalled()
})
