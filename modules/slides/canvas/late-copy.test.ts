// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { copyWhenThere, fillClipboard } from './late-copy'

// Plays the browser's part by replacing `document.execCommand`, once with a fake that dispatches a
// copy event, once with one that refuses, and once with one whose event is told again from within.
// Each test sets its own fake before it copies.
test('what comes late fills the clipboard, unless something else was copied meanwhile', async () => {
  let clipboard = ''
  const copy = (words: string): void => {
    const clipboardData = new DataTransfer()
    const onCopy = (): void => clipboardData.setData('text/plain', words)
    document.addEventListener('copy', onCopy, { once: true })
    document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
    // When `fillClipboard` stops the event at the window, `onCopy` has not run and `once` has not
    // removed it. Left there, it would answer the next copy too.
    document.removeEventListener('copy', onCopy)
    clipboard = clipboardData.getData('text/plain')
  }
  document.execCommand = () => {
    copy('what has the keyboard')
    return true
  }
  const shape = copyWhenThere(async () => data => data.setData('text/plain', 'shape'))
  expect(await shape).toBe(true)
  expect(clipboard).toBe('shape')
  const slow = copyWhenThere(async () => data => data.setData('text/plain', 'photograph'))
  // `copyWhenThere` has added its window listeners before its first await, so this copy is noticed
  // and 'photograph' is dropped.
  copy('words')
  await slow
  expect(clipboard).toBe('words')
  copy('others')
  expect(clipboard).toBe('others')
})

test('nothing counts as copied when the browser refuses, as in a tab that the user has left: it is not cut then', async () => {
  document.execCommand = () => false
  expect(await copyWhenThere(async () => data => data.setData('text/plain', 'shape'))).toBe(false)
})

test('a copy that had to wait is told once more to whoever copies what is selected by then', () => {
  const clipboardData = new DataTransfer()
  const tell = (): boolean => document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
  document.execCommand = tell
  const told: string[] = []
  const onCopy = (): void => void told.push('shape')
  document.addEventListener('copy', onCopy)
  // `tell` is both the command and the filling, so a second copy event starts inside the first.
  // Only the second gets to the document, because the first is stopped at the window.
  expect(fillClipboard(tell)).toBe(true)
  document.removeEventListener('copy', onCopy)
  expect(told).toEqual(['shape'])
})
