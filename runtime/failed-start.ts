// A message in a window of its own, for a program that cannot open its real one. What the browser writes goes to the temporary folder,
// since the program's own may be the trouble.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type RuntimeOptions, launchOptions } from './begin'
import type { FrameStart } from './frame/frame'
import type { MessageBox } from './frame/message-box'
import { launchBrowser } from './launch'
import { type Session, ignoreGone } from './protocol'
import { linkFrame } from './screen'
import type { RuntimeTexts } from './texts'

const SIZE = { width: 600, height: 360 }

/** Resolves when the user has read it; fails when no window can be opened at all. */
export async function tellFailedStart(options: RuntimeOptions, message: string, detail: string, texts: RuntimeTexts): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'failed-start-'))
  try {
    const browser = launchBrowser(launchOptions({ ...options, windowSize: SIZE }, join(folder, 'browser')))
    const box: MessageBox = { type: 'error', message, detail, buttons: [texts.ok], defaultButton: 0, cancelButton: 0 }
    await Promise.race([show(browser.session, options.name, box, texts), browser.ended])
    await browser.end()
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function show(browser: Session, title: string, box: MessageBox, texts: RuntimeTexts): Promise<void> {
  const session = await new Promise<Session>(resolve => {
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => targetInfo.type === 'page' && resolve(browser.child(sessionId)))
    browser.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }).catch(ignoreGone)
  })
  // The window's close button answers too.
  session.on('Page.javascriptDialogOpening', () => void session.send('Page.handleJavaScriptDialog', { accept: true }).catch(ignoreGone))
  const frame = linkFrame(session)
  frame.listen('start', (): FrameStart => ({ title, pages: [] }))
  await frame.ask('dialogs.message', box, texts).catch(ignoreGone)
}
