// @vitest-environment happy-dom
import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { keepFocusInContent } from './regions'

test('a letter that comes before the focus gives it to the document, and a shortcut does not', () => {
  const focusContent = vi.fn()
  const end = keepFocusInContent(focusContent)
  // Neither key counts as a letter: one is held with Control, the name of the other is longer than
  // one character.
  fireEvent.keyDown(document.body, { key: 'c', ctrlKey: true })
  fireEvent.keyDown(document.body, { key: 'Tab' })
  expect(focusContent).toHaveBeenCalledTimes(0)
  // The body has the focus and the key is a single character, so the keydown listener calls
  // focusContent itself, without a timer.
  fireEvent.keyDown(document.body, { key: 'c' })
  expect(focusContent).toHaveBeenCalledTimes(1)
  // The listeners hang on the document that the tests share, so each test has to end its own.
  end()
})

test('a key right after a click on a tool belongs to the document, and Enter leaves its button the keys until it is let go', () => {
  const content = document.createElement('textarea')
  const end = keepFocusInContent(() => content.focus())
  const bar = document.createElement('div')
  bar.dataset.region = 'bar'
  const tool = bar.appendChild(document.createElement('button'))
  document.body.append(content, bar)
  tool.focus()
  fireEvent.keyDown(tool, { key: 'Enter' })
  // A click with `detail` 0 comes from the keyboard, and settleClick passes over it. Nothing here
  // is awaited, so the microtasks and timers that focusin starts cannot move the focus before the
  // expectations.
  fireEvent.click(tool, { detail: 0 })
  expect(document.activeElement).toBe(tool)
  fireEvent.pointerDown(tool)
  fireEvent.pointerUp(tool)
  // Pointerup has to come first: while isPressed is set, settle returns without doing anything.
  fireEvent.click(tool, { detail: 1 })
  expect(document.activeElement).toBe(content)
  end()
})

test('who presses something in a panel goes on in the document, and who comes there by a command or a key stays', () => {
  const content = document.createElement('textarea')
  const end = keepFocusInContent(() => content.focus())
  const panel = document.createElement('div')
  panel.dataset.region = 'panel'
  const [button, field] = [document.createElement('button'), document.createElement('input')]
  panel.append(button, field)
  document.body.append(content, panel)
  // Follows the order of a browser. Events made by hand do not move the focus, hence the call to
  // focus() in between.
  const press = (control: HTMLElement): void => {
    fireEvent.pointerDown(control)
    control.focus()
    fireEvent.pointerUp(control)
    fireEvent.click(control, { detail: 1 })
  }
  press(button)
  expect(document.activeElement).toBe(content)
  // The press marks the panel as it did for the button, but an element that matches TEXT_FIELD
  // keeps the focus.
  press(field)
  expect(document.activeElement).toBe(field)
  // Any key but a modifier clears isInPanel, so the button focused next is no longer one that
  // gives the keys back.
  fireEvent.keyDown(field, { key: 'Enter' })
  button.focus()
  fireEvent.click(button, { detail: 0 })
  expect(document.activeElement).toBe(button)
  end()
})
