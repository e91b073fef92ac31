// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { focusWhenActive } from './focus-when-active'

test('a document that gets its turn late takes the keyboard, but from no field in which the user writes by then', () => {
  // Without the page's focus, focusWhenActive waits for the window's focus event instead of
  // focusing at once.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  const [text, question] = [document.createElement('textarea'), document.createElement('textarea')]
  document.body.append(text, question)
  focusWhenActive(() => text.focus())
  window.dispatchEvent(new Event('focus'))
  expect(document.activeElement).toBe(text)
  // Now the body is active when the second wait begins; the question field has taken its place by
  // the event, so the focus stays there.
  text.blur()
  focusWhenActive(() => text.focus())
  question.focus()
  window.dispatchEvent(new Event('focus'))
  expect(document.activeElement).toBe(question)
})
