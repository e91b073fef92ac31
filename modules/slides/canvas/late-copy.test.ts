// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { copyWhenThere } from './late-copy'

test('what comes late fills the clipboard, unless something else was copied meanwhile', async () => {
  let clipboard = ''
  const copy = (words: string): void => {
    const event = new Event('copy', { bubbles: true }) as ClipboardEvent
    Object.assign(event, { clipboardData: { setData: (_: string, data: string) => (clipboard = data) } })
    const onCopy = (): string => (clipboard = words)
    document.addEventListener('copy', onCopy, { once: true })
    document.body.dispatchEvent(event)
    document.removeEventListener('copy', onCopy)
  }
  document.execCommand = () => {
    copy('what has the keyboard')
    return true
  }
  const shape = copyWhenThere(async () => data => data.setData('text/plain', 'shape'))
  await shape
  expect(clipboard).toBe('shape')
  const slow = copyWhenThere(async () => data => data.setData('text/plain', 'photograph'))
  copy('words')
  await slow
  expect(clipboard).toBe('words')
  copy('others')
  expect(clipboard).toBe('others')
})
