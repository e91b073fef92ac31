// Presses a key, or the mouse, as the user would, in whatever the session shows.

import type { Session } from '../protocol'
import { activityOf } from '../page-keys'
import type { EarlyKey } from '../presses/press'

/** Long ago: pages tell by it that the program has pressed the key, which is nobody's consent (`isPressedByProgram`). */
const NO_TIME = 1

/** Nothing for keys that write nothing. */
export function textOf(key: EarlyKey): string | undefined {
  if ('click' in key) return undefined
  return 'written' in key ? key.written : 'accent' in key ? key.accent : key.text
}

/** The page has nothing to tell of such a key: it changes nothing but a text. */
export function isText(key: EarlyKey): boolean {
  return !('click' in key) && (!('key' in key) || /^.$/u.test(key.text ?? ''))
}

export function isVisible(key: EarlyKey): boolean {
  return activityOf(textOf(key)) === 'writes'
}

/** The browser carries out `command`, an editing command, where the page has no use of its own for the key. */
export async function pressKey(session: Session, key: EarlyKey, command?: string): Promise<void> {
  if ('click' in key) {
    const { from, to, count: clickCount, modifiers } = key.click
    const press = { clickCount, modifiers, button: 'left', timestamp: NO_TIME } as const
    const steps = [
      { ...press, ...from, type: 'mousePressed' },
      { ...press, ...to, type: 'mouseMoved', buttons: 1 },
      { ...press, ...to, type: 'mouseReleased' },
    ] as const
    await Promise.all(steps.map(step => session.send('Input.dispatchMouseEvent', step)))
    return
  }
  if (!('key' in key)) {
    await session.send('Input.insertText', { text: textOf(key)! })
    return
  }
  const { text, keyCode: windowsVirtualKeyCode } = key
  const press = {
    key: key.key,
    code: key.code,
    modifiers: key.modifiers,
    isKeypad: key.isKeypad,
    windowsVirtualKeyCode,
    timestamp: NO_TIME,
  }
  await Promise.all([
    session.send('Input.dispatchKeyEvent', {
      ...press,
      type: text === undefined ? 'rawKeyDown' : 'keyDown',
      text,
      commands: command === undefined ? [] : [command],
    }),
    session.send('Input.dispatchKeyEvent', { ...press, type: 'keyUp' }),
  ])
}
