// What is typed before a page can take it: nothing is lost, nothing changes its order, and nobody else hears of it.

import type { Frame, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AppWindow, View } from '../../runtime'
import { KEEPS_KEYS, KEEPS_PRESSES, REFUSES_KEYS, TAKES_KEYS } from '../../runtime/page-keys'
import { boxOf } from '../fakes/box-of'
import { type TestScreen, startScreen, testPage } from './harness'

let running: TestScreen
let window: AppWindow
let document: Page
let own: Frame
/** The command of the window's own page that leads away lasts until this is called. */
let end: () => void
let opened: View
let command: () => unknown

beforeAll(async () => {
  running = await startScreen()
  // The handler looks up command at the moment of the call, so a test can put its own command
  // there without answering the channel again. beforeEach puts the default one back.
  running.screen.channels.answer({ 'test:ask': () => command() })
  ;({ window, document, frame: own } = await running.open({ leadingChannels: ['test:ask'] }))
})

afterAll(() => running.end())

beforeEach(async () => {
  // By default the command opens a view that covers x 0 to 900 and y 300 to 600 of the window. The
  // fixed mouse positions in the tests below, such as 850, 550, rely on these bounds.
  command = () => {
    opened = window.addView(testPage({ kind: 'opened', opensDocument: true }))
    opened.setBounds({ x: 0, y: 300, width: 900, height: 300 })
    opened.show()
    opened.focus()
  }
  window.page.focus()
  // All tests share one window, so the text that the last one wrote has to go first, and the page
  // must have the keyboard again before the next test types.
  await own.locator('body textarea').fill('')
  // A key does that, which waits when the page has just got the keyboard.
  await expect.poll(() => textOf(own)).toBe('')
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(true)
})

afterEach(async () => {
  // Some tests have closed the view themselves, and others put a command in place that opens none,
  // so this can also be a second close of the same view.
  opened.close()
  // The next test would find it.
  await expect.poll(() => document.frames().some(frame => frame.url().startsWith('https://opened-'))).toBe(false)
})

/**
 * The void keeps evaluate from waiting for the answer. Without it a test could type only after the
 * command had finished, and the time in which keys have to wait would be over.
 */
const give = (): Promise<void> => own.evaluate(() => void bridge.ask('test:ask'))
const say = (frame: Frame, name: string): Promise<void> => frame.evaluate(event => void dispatchEvent(new Event(event)), name)
const textOf = (frame: Frame): Promise<string> => frame.locator('body textarea').inputValue()
/**
 * Empties the field of the opened page and puts the cursor into it as soon as its window gets the
 * focus. It does not tell the page to take keys: each test says that itself, when it has typed
 * what shall wait.
 */
const openedFrame = async (): Promise<Frame> => {
  const frame = await running.frameOf('opened')
  await frame.locator('body textarea').evaluate((field: HTMLTextAreaElement) => {
    field.value = ''
    addEventListener('focus', () => field.focus(), { once: true })
  })
  return frame
}

test('keys wait for the page that a command opens, with what an input method writes', async () => {
  await give()
  await document.keyboard.type('Sen')
  const frame = await openedFrame()
  // insertText sends the text without any key event, as an input method does, so it has to be kept
  // in its place among the real keys.
  await document.keyboard.insertText('hor')
  await document.keyboard.type('io')
  await document.keyboard.press('ArrowLeft')
  await document.keyboard.type('.')
  expect(await textOf(frame)).toBe('')
  await say(frame, TAKES_KEYS)
  await document.keyboard.type('!')
  // "Sen", "hor" and "io" make "Senhorio". ArrowLeft goes back before the last "o", the full stop
  // makes "Senhori.o", and the "!", typed only after the page takes keys, comes behind it. Any key
  // that overtook another would give a different text.
  await expect.poll(() => textOf(frame)).toBe('Senhori.!o')
  expect(await textOf(own)).toBe('')
})

/** It has a field in its corner, and is busy with the first key that the program presses in it. */
async function beBusyBeside(frame: Frame, value = ''): Promise<void> {
  await frame.evaluate(text => {
    const other = globalThis.document.body.appendChild(globalThis.document.createElement('input'))
    // With these sizes the field covers x 800 to 900 and y 500 to 600 of the window when it stands
    // in an opened view. The mouse positions of the click and the drag below are meant for that
    // square.
    other.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 100px; height: 100px; padding: 0; border: 0; font: 20px monospace'
    other.value = text
    const beBusy = ({ timeStamp }: Event): void => {
      removeEventListener('keydown', beBusy)
      // An empty loop holds up the whole page for 300 ms, so that whatever comes after this key
      // has to queue. It does so only for an event whose timeStamp is 0; for any other it ends at
      // once. The listener is gone after the first key in both cases.
      for (const end = performance.now() + 300; performance.now() < end && timeStamp === 0;);
    }
    addEventListener('keydown', beBusy)
  }, value)
}

test('a click waits for the letters before it that are still on their way', async () => {
  await give()
  await document.keyboard.type('Dear Sir')
  const frame = await openedFrame()
  await beBusyBeside(frame)
  await say(frame, TAKES_KEYS)
  // The page is still busy with the "D" here. A click that did not wait would move the cursor to
  // the corner, and the rest of "Dear Sir" would be written there.
  await document.mouse.click(850, 550)
  await document.keyboard.type('Madam')
  await expect.poll(() => frame.locator('input').last().inputValue()).toBe('Madam')
  expect(await textOf(frame)).toBe('Dear Sir')
})

test('so does a drag, which takes what it went over', async () => {
  await give()
  await document.keyboard.type('Dear Sir')
  const frame = await openedFrame()
  await beBusyBeside(frame, 'Madam')
  await say(frame, TAKES_KEYS)
  await document.mouse.move(895, 550)
  await document.mouse.down()
  // From the right end of the field to one pixel inside its left edge, so all of "Madam" is
  // selected and "Mr" replaces it. Were only the press or only the release repeated, some of the
  // old letters would remain beside the new ones.
  await document.mouse.move(801, 550)
  await document.mouse.up()
  await document.keyboard.type('Mr')
  await expect.poll(() => frame.locator('input').last().inputValue()).toBe('Mr')
  expect(await textOf(frame)).toBe('Dear Sir')
})

/**
 * Sends only the key event of a dead key, as a keyboard with an input method does, and no
 * composition. pressAccent adds that; a test that calls this alone shows a browser which had no
 * time to write the accent.
 */
async function pressDead(code: string): Promise<void> {
  const keyboard = await document.context().newCDPSession(document)
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Process', code, windowsVirtualKeyCode: 229 })
}

async function pressAccent(accent: string): Promise<void> {
  await pressDead(accent === '~' ? 'Backslash' : 'BracketRight')
  const keyboard = await document.context().newCDPSession(document)
  // The accent stands there as an unfinished composition with the cursor behind it. Nothing here
  // ends it: the letter that is typed next has to do so.
  await keyboard.send('Input.imeSetComposition', { text: accent, selectionStart: 1, selectionEnd: 1 })
}

test('an accent that the browser has forgotten before its letter is written all the same', async () => {
  await give()
  const frame = await openedFrame()
  await say(frame, TAKES_KEYS)
  await document.keyboard.type('Vou ')
  await expect.poll(() => textOf(frame)).toBe('Vou ')
  // The composition is never completed, and the "a" comes as a plain key. Yet "à" must be written,
  // neither "a" alone nor the accent and the letter side by side.
  await pressAccent('`')
  await document.keyboard.type('as dez')
  await expect.poll(() => textOf(frame)).toBe('Vou às dez')
})

test('an accent finds its letter, wherever the keyboard is by then', async () => {
  await give()
  // In the page that he leaves, in the frame document, and in the page that comes.
  await pressAccent('´')
  const frame = await openedFrame()
  await document.keyboard.type('E s')
  await pressAccent('´')
  await say(frame, TAKES_KEYS)
  // The second accent is already pressed but has no letter yet, so it must not show. The "o" that
  // follows goes directly to the page and still has to become "ó".
  await expect.poll(() => textOf(frame)).toBe('É s')
  await document.keyboard.type('o')
  await expect.poll(() => textOf(frame)).toBe('É só')
  await say(frame, KEEPS_KEYS)
  await document.keyboard.type(' p')
  await pressAccent('~')
  await document.keyboard.type('ao n')
  // The keyboard has moved before the browser could write it.
  await pressDead('Backslash')
  // No composition came with this last dead key. Only its code, Backslash, connects it with the
  // "~" that the same key wrote a moment ago, and that has to be enough to turn "ao" into "ão".
  await document.keyboard.type('ao')
  await say(frame, TAKES_KEYS)
  await expect.poll(() => textOf(frame)).toBe('É só pão não')
  expect(await textOf(own)).toBe('')
})

test('keys wait also while large bytes of the page keep its command on the way', async () => {
  // The command ignores the 30 million bytes. They only delay its arrival, so that "Sen" is typed
  // before the program can know of the command, and must not end up in the page that sent it.
  await own.evaluate(() => void bridge.ask('test:ask', new Uint8Array(30_000_000)))
  await document.keyboard.type('Sen')
  const frame = await openedFrame()
  await document.keyboard.type('hor')
  await say(frame, TAKES_KEYS)
  await expect.poll(() => textOf(frame)).toBe('Senhor')
  expect(await textOf(own)).toBe('')
  // Nothing that ends now may come before it.
  expect(opened.isWrittenIn).toBe(true)
})

test('keys reach the page in sight when the browser has left the keyboard with nobody', async () => {
  await own.locator('body textarea').focus()
  // In the frame document the active element is the frame that holds the page. Blurring it leaves
  // the focus with no page at all, though the page's own field was focused just before.
  await document.evaluate(() => (globalThis.document.activeElement as HTMLElement).blur())
  await document.keyboard.type('all')
  await expect.poll(() => textOf(own)).toBe('all')
})

test('the others follow when the browser has taken the keyboard from the page between two of them', async () => {
  await give()
  const frame = await openedFrame()
  await frame.evaluate(() => {
    // The page gives the focus away twice: at F9, between two groups of letters, and at the "M" of
    // "Madam", in the middle of one. As everything was typed before the page takes keys, both
    // happen while the waiting keys are handed over.
    const leave = (isTime: boolean): void => {
      if (isTime) globalThis.parent.focus()
    }
    addEventListener('keydown', ({ key }) => leave(key === 'F9'))
    addEventListener('input', event => leave((event as InputEvent).data === 'M'))
  })
  await document.keyboard.type('Dear')
  await document.keyboard.press('F9')
  // All letters are on their way together.
  await document.keyboard.type(' Sir or Madam, we write on behalf of')
  await say(frame, TAKES_KEYS)
  await expect.poll(() => textOf(frame)).toBe('Dear Sir or Madam, we write on behalf of')
})

test('where a command has led away from gets the keyboard back by the Tab key, and not by itself', async () => {
  await give()
  const frame = await openedFrame()
  const hasKeyboard = (page: Frame): Promise<boolean> => page.evaluate(() => globalThis.document.hasFocus())
  await say(frame, TAKES_KEYS)
  await document.keyboard.type('Dear ')
  await expect.poll(() => textOf(frame)).toBe('Dear ')
  await own.locator('body textarea').focus()
  // A script in the page has just asked for the focus and must not get it. "Sir" proves that,
  // because it still lands in the opened page.
  await expect.poll(() => hasKeyboard(own)).toBe(false)
  await document.keyboard.type('Sir')
  await expect.poll(() => textOf(frame)).toBe('Dear Sir')
  // To the last of four links, and on to the text before them.
  for (let field = 0; field < 5; field++) await document.keyboard.press('Shift+Tab')
  // Shift+Tab was pressed five times: four for the links and the fifth for the text field, so
  // "Madam" has to appear in the window's own page.
  await document.keyboard.type('Madam')
  await expect.poll(() => textOf(own)).toBe('Madam')
})

test('what stands in the place of the document hears none of them', async () => {
  await give()
  await document.keyboard.type('Dear')
  const frame = await openedFrame()
  await say(frame, REFUSES_KEYS)
  await expect.poll(() => frame.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  // The last of the others may be on its way.
  await expect.poll(() => 'keepsKeys' in opened && opened.keepsKeys).toBe(false)
  await document.keyboard.type('secret')
  // "Dear" was typed before the refusal and is dropped. What comes afterwards goes straight to the
  // page and has to arrive complete.
  await expect.poll(() => textOf(frame)).toBe('secret')
})

test('a command that leads away is carried out also when there is no document, and what was typed before it is for nobody', async () => {
  const pressed: string[] = []
  const stopListening = running.screen.shortcutPressed.listen(({ shortcut }) => void pressed.push(shortcut))
  // Both shortcuts are pressed while the keys wait, and after the refusal only the one set to true
  // is reported. The one set to false shares the fate of the letters, as it was meant for a
  // document that does not exist.
  running.screen.setShortcuts({ 'Control+W': true, 'Control+B': false })
  await give()
  await document.keyboard.type('Dear')
  await document.keyboard.press('Control+b')
  await document.keyboard.press('Control+w')
  const frame = await openedFrame()
  await say(frame, REFUSES_KEYS)
  await expect.poll(() => pressed).toEqual(['Control+W'])
  // The screen outlives the test, so a shortcut or listener left behind would act on the keys of
  // the next ones.
  running.screen.setShortcuts({})
  stopListening()
  expect(await textOf(frame)).toBe('')
})

test('a page that the user leaves gets its keys when he comes back, and one that closes takes them along', async () => {
  await give()
  await document.keyboard.type('late')
  const frame = await openedFrame()
  window.page.focus()
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  await own.locator('body textarea').focus()
  await document.keyboard.type('here')
  // The page is ready now, but the keyboard is elsewhere. "late" has to stay where it waits until
  // the view gets the focus again, or it would mix with "here".
  await say(frame, TAKES_KEYS)
  await expect.poll(() => textOf(own)).toBe('here')
  opened.focus()
  await expect.poll(() => textOf(frame)).toBe('late')

  opened.close()
  await give()
  // Until the second command has run, opened is still the view that was closed above. Typing or
  // closing before that would concern the wrong one.
  await expect.poll(() => opened.isDestroyed).toBe(false)
  await document.keyboard.type('gone')
  opened.close()
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  await document.keyboard.type('!')
  await expect.poll(() => textOf(own)).toBe('here!')
})

test('keys that are pressed just when a page closes are answered, and the next ones are for the page below', async () => {
  // About every fourth time they came before the browser knew that the page was gone.
  for (let round = 0; round < 8; round++) {
    await give()
    const frame = await openedFrame()
    await say(frame, TAKES_KEYS)
    await expect.poll(() => frame.evaluate(() => globalThis.document.hasFocus())).toBe(true)
    opened.close()
    // The press resolves only when the browser has answered the key. If a key went to a page that
    // is just vanishing and got no answer, the test would hang here until its time is up.
    await document.keyboard.press('F9')
    await expect.poll(() => frame.isDetached()).toBe(true)
  }
  // Whoever has opened it does not know yet.
  opened.focus()
  await document.keyboard.type('on')
  await expect.poll(() => textOf(own)).toBe('on')
})

test('a command that opens nothing gives the keyboard back, and what was typed after it is for nobody', async () => {
  // This command stays at work until the test calls end, and it opens no view.
  command = () => new Promise<void>(resolve => (end = resolve))
  await own.locator('body textarea').focus()
  await give()
  await document.keyboard.type('x')
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(false)
  end()
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  await document.keyboard.type('a')
  // The "x" was typed while the command was at work. It may neither appear now nor come later, so
  // the field holds "a" and not "xa".
  await expect.poll(() => textOf(own)).toBe('a')
})

test('whoever clicks into the page while a command of it is at work writes on there', async () => {
  command = () => new Promise<void>(resolve => (end = resolve))
  await own.locator('body textarea').focus()
  await give()
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(false)
  // The click has to bring the keyboard back although the command has not ended. That is why end
  // is called only after the text has been checked.
  await own.locator('body textarea').click()
  await document.keyboard.type('on')
  await expect.poll(() => textOf(own)).toBe('on')
  end()
})

test('whoever has waited long for a command, such as one that loads a file first, leaves it with another', async () => {
  command = () => new Promise<void>(resolve => (end = resolve))
  const pressed: string[] = []
  const stopListening = running.screen.shortcutPressed.listen(({ shortcut }) => void pressed.push(shortcut))
  running.screen.setShortcuts({ 'Control+N': true })
  await give()
  // Each attempt of the poll presses the shortcut once more, and the value stays undefined until
  // one press is reported. Several may be reported in the end, so only the first is compared.
  const press = async () => (await document.keyboard.press('Control+n'), pressed[0])
  await expect.poll(press, { timeout: 10_000 }).toBe('Control+N')
  running.screen.setShortcuts({})
  stopListening()
  end()
  await expect.poll(() => own.evaluate(() => globalThis.document.hasFocus())).toBe(true)
})

test.each([
  ['key', 'End', 'First. Last.'],
  // It opens the field for all that follow.
  ['letter', 'L', 'Last.First. '],
])('a %s that means something that is not there yet is pressed again when that has come', async (_, first, text) => {
  await give()
  const frame = await openedFrame()
  await frame.evaluate(
    ([keeps, awaited]) => {
      const field = globalThis.document.querySelector('textarea')!
      const wait = (event: KeyboardEvent): void => {
        if (event.key !== awaited) return
        // The same key will come a second time. With the listener still there it would be held
        // back and prevented again instead of doing its work.
        removeEventListener('keydown', wait)
        event.preventDefault()
        dispatchEvent(new Event(keeps))
        setTimeout(() => {
          field.value = 'First. '
          // The cursor starts before the text, which shows whether End was repeated: then "Last."
          // goes behind "First. ", otherwise before it. In the other case the "L" itself is
          // repeated at the start, and gives "Last.First. ".
          field.setSelectionRange(0, 0)
          dispatchEvent(new Event('takes-keys'))
        }, 300)
      }
      addEventListener('keydown', wait)
    },
    [KEEPS_KEYS, first] as const,
  )
  if (first === 'End') await document.keyboard.press('End')
  await document.keyboard.type('Last.')
  await say(frame, TAKES_KEYS)
  await expect.poll(() => textOf(frame)).toBe(text)
})

test('a page out of sight cannot take the keyboard by saying that it opens something', async () => {
  const hidden = window.addView(testPage({ kind: 'hidden', leadingChannels: ['test:ask'] }))
  hidden.setBounds({ x: 0, y: 300, width: 900, height: 300 })
  const frame = await running.frameOf('hidden')
  // Resolves when the command of the hidden page has really begun, so that " Sir" is typed while
  // it is at work. Typed earlier, it would prove nothing.
  const isAsked = new Promise<void>(setAsked => {
    command = () =>
      new Promise<void>(resolve => {
        end = resolve
        setAsked()
      })
  })
  await own.locator('body textarea').focus()
  await document.keyboard.type('Dear')
  await frame.evaluate(() => {
    // The hidden page sends this event itself, before it asks, to announce a command. As it was
    // never shown, the announcement must not move the keyboard.
    dispatchEvent(new Event('will-ask'))
    void bridge.ask('test:ask')
  })
  await isAsked
  await document.keyboard.type(' Sir')
  await expect.poll(() => textOf(own)).toBe('Dear Sir')
  end()
  // afterEach closes only the view in opened, so this one has to be closed here.
  hidden.close()
})

test('a page gets what was typed while a part of it was still loading', async () => {
  await own.locator('body textarea').focus()
  // No command is involved here: the page itself asks for its keys to be kept, and gets them in
  // order when it says that it takes them.
  await say(own, KEEPS_KEYS)
  await document.keyboard.type('Dear')
  expect(await textOf(own)).toBe('')
  await say(own, TAKES_KEYS)
  await document.keyboard.type(' Sir')
  await expect.poll(() => textOf(own)).toBe('Dear Sir')
})

test.each([
  [TAKES_KEYS, 'Dear Sir'],
  // There will be no field.
  [REFUSES_KEYS, ''],
])('a click waits for the field that the last one opens, and for the letters between them: %s', async (answer, written) => {
  await own.locator('body textarea').focus()
  await beBusyBeside(own)
  await say(own, KEEPS_PRESSES)
  await document.keyboard.type('Dear Sir')
  const { x, y } = await boxOf(own.locator('input').last())
  await document.mouse.click(x + 50, y + 50)
  await document.keyboard.type('Madam')
  await say(own, answer)
  // The click is carried out after either answer, so "Madam" is in the corner both times. Only the
  // letters before it depend on the answer: they are written if a field has come, and dropped if
  // not.
  await expect.poll(() => own.locator('input').last().inputValue()).toBe('Madam')
  expect(await textOf(own)).toBe(written)
})

test('a click whose button is still down when the ones before it have their turn is not lost', async () => {
  await own.locator('body textarea').fill('Dear')
  await beBusyBeside(own, 'Sir ')
  await say(own, KEEPS_PRESSES)
  const field = await boxOf(own.locator('body textarea'))
  // A double click on the only word selects its 4 letters, which the poll below waits for. Both
  // clicks must be repeated as a pair, since two single ones would select nothing.
  await document.mouse.dblclick(field.x + 10, field.y + 10)
  const { x, y } = await boxOf(own.locator('input').last())
  // Far enough to the right to be behind the text, so the cursor goes to the end of "Sir " and the
  // result is "Sir Madam".
  await document.mouse.move(x + 90, y + 50)
  await document.mouse.down()
  await say(own, TAKES_KEYS)
  const selected = () => own.locator('body textarea').evaluate((one: HTMLTextAreaElement) => one.selectionEnd - one.selectionStart)
  await expect.poll(selected).toBe(4)
  await document.mouse.up()
  await document.keyboard.type('Madam')
  await expect.poll(() => own.locator('input').last().inputValue()).toBe('Sir Madam')
  expect(await textOf(own)).toBe('Dear')
})

test('the release of a button that was pressed in another page repeats no click', async () => {
  // Called directly and not through the channel, so the view opens without a command of the page
  // being on its way.
  command()
  const other = await (await openedFrame()).frameElement()
  await own.evaluate(() => {
    const { dataset } = globalThis.document.body
    dataset.presses = ''
    // Writes one "I" for each press that the page sees. The click at 50, 50 must count once, and
    // the release further down must add none.
    addEventListener('pointerdown', () => (dataset.presses += 'I'))
  })
  const presses = (): Promise<string | null> => own.locator('body').getAttribute('data-presses')
  await say(own, KEEPS_PRESSES)
  await document.mouse.click(50, 50)
  await say(own, TAKES_KEYS)
  await expect.poll(presses).toBe('I')
  await document.mouse.move(450, 450)
  await document.mouse.down()
  opened.hide()
  await expect.poll(() => other.isVisible()).toBe(false)
  await document.mouse.up()
  window.page.focus()
  await document.keyboard.type('Dear')
  // Once these letters have arrived, a wrongly repeated click would have come before them, so the
  // count can be read without waiting.
  await expect.poll(() => textOf(own)).toBe('Dear')
  expect(await presses()).toBe('I')
})

test.each([
  ['comes after the letters', false],
  ['is not lost when the page goes before its release', true],
])('a click right behind the key that leads to another document is for that one, and %s', async (_, isHeld) => {
  running.screen.setShortcuts({ 'Control+Tab': true })
  const documents = ['left', 'opened'].map(kind => window.addView(testPage({ kind, opensDocument: true })))
  opened = documents[1]!
  const frames: Frame[] = []
  for (const view of documents) {
    view.setBounds({ x: 0, y: 300, width: 900, height: 300 })
    view.show()
    view.focus()
    const frame = await running.frameOf(view.kind)
    frames.push(frame)
    await frame.evaluate(() => addEventListener('focus', () => globalThis.document.querySelector('textarea')!.focus(), { once: true }))
    await beBusyBeside(frame)
    await say(frame, TAKES_KEYS)
    await expect.poll(() => frame.evaluate(() => globalThis.document.hasFocus())).toBe(true)
    view.hide()
  }
  const [before, next] = documents as [View, View]
  const go = (from: View, to: View): void => (from.hide(), to.show(), to.focus())
  go(next, before)
  await expect.poll(() => frames[0]!.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  const lead = async (): Promise<void> => {
    // The old document stays in sight for 600 ms after the shortcut. The letters, at 70 ms each,
    // and the mouse press fall into that time, and yet are meant for the next document.
    await new Promise(resolve => setTimeout(resolve, 600))
    go(before, next)
  }
  const stopListening = running.screen.shortcutPressed.listen(({ page }) => void running.screen.lead(window, lead, page))
  // Measured in the old document, but valid for both, because the two views have the same bounds
  // and the same field in the corner.
  const { x, y } = await boxOf(frames[0]!.locator('input').last())
  if (isHeld) await say(frames[0]!, KEEPS_PRESSES)
  await document.keyboard.press('Control+Tab')
  if (isHeld) {
    await document.mouse.move(x + 50, y + 50)
    await document.mouse.down()
    await say(frames[0]!, TAKES_KEYS)
    await expect.poll(() => frames[1]!.evaluate(() => globalThis.document.hasFocus())).toBe(true)
    // The press went to the old document and the release comes when the next one has the keyboard.
    // The next one still has to get a whole click, or "Madam" would not reach its corner field.
    await document.mouse.up()
  } else {
    await document.keyboard.type('Dear', { delay: 70 })
    await document.mouse.click(x + 50, y + 50)
  }
  await document.keyboard.type('Madam')
  const textsOf = (frame: Frame) => Promise.all([textOf(frame), frame.locator('input').last().inputValue()])
  // openedFrame is not used here, so the fields keep their "Some text". "Dear" is written at its
  // start, where the cursor is, and in the held case no letters are typed before the click.
  await expect.poll(() => textsOf(frames[1]!)).toEqual([isHeld ? 'Some text' : 'DearSome text', 'Madam'])
  expect(await textsOf(frames[0]!)).toEqual(['Some text', ''])
  running.screen.setShortcuts({})
  stopListening()
  before.close()
})
