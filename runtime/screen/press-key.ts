// Presses a key as the user would, in whatever the session shows.

import type { Session } from '../protocol'
import type { EarlyKey } from '../presses/press'

/** Long ago: pages tell by it that the program has pressed the key, which is nobody's consent (`isPressedByProgram`). */
export const NO_TIME = 1

export async function pressKey(session: Session, key: EarlyKey): Promise<void> {
  if ('written' in key) {
    await session.send('Input.insertText', { text: key.written })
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
    session.send('Input.dispatchKeyEvent', { ...press, type: text === undefined ? 'rawKeyDown' : 'keyDown', text }),
    session.send('Input.dispatchKeyEvent', { ...press, type: 'keyUp' }),
  ])
}
