// Menus as a user meets them: drawn over the pages, by mouse and by keyboard.

import type { Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AppWindow, MenuItem, Menus } from '../../runtime'
import { createClipboard } from '../../runtime/clipboard'
import { createMenus } from '../../runtime/menus'
import { ENGLISH } from '../../runtime/texts'
import { boxOf } from '../fakes/box-of'
import { type TestScreen, startScreen, testPage } from './harness'

/**
 * One window and its page serve all tests of this file in turn, so a menu left open, a view left
 * in place or a changed bar is passed on to the next test. Only `chosen` and `texts` are set back
 * before each one.
 */
let running: TestScreen
let window: AppWindow
let document: Page
let frame: Frame
let menus: Menus
let texts = ENGLISH
let chosen: string[] = []
/**
 * The item 'Another page' awaits this, so the test that sets it decides when the command ends.
 */
let answer: Promise<void>

/**
 * Choosing an item adds its label to `chosen`, which is how the tests see what has run. `more` is
 * spread last, so it could replace even `run`.
 */
const item = (label: string, more: Partial<MenuItem> = {}): MenuItem => ({ label, run: () => void chosen.push(label), ...more })

const BAR: MenuItem[] = [
  {
    label: 'File',
    items: [
      item('New', { shortcut: 'Control+N' }),
      item('Open', { shortcut: 'Control+Shift+O' }),
      item('Save', { shortcut: 'Control+S', isDisabled: true }),
      item('Another page', {
        leadsAway: true,
        // Notes the choice at once but ends only with `answer`, so that a test can look at the
        // time in between.
        run: async () => {
          chosen.push('Another page')
          await answer
        },
      }),
      { label: 'Recent', items: [item('first.docx'), item('second.docx')] },
    ],
  },
  { label: 'Edit', items: [{ label: 'Paste', role: 'paste' }, item('Find')] },
]

beforeAll(async () => {
  running = await startScreen()
  // `texts` is handed over as a function, so a test can assign another value to the variable later
  // without making the menus anew.
  menus = createMenus(running.screen, { texts: () => texts, resources: () => '', isBlocked: () => false, quit: async () => undefined })
  menus.setApplicationMenu(BAR)
  ;({ window, document, frame } = await running.open())
  // The page keeps a record of the keys and clicks that reach it. It lies in a global, because it
  // has to outlive this call.
  await frame.evaluate(() => {
    const seen: string[] = []
    Object.assign(globalThis, { seen })
    addEventListener('keydown', event => seen.push(event.key))
    addEventListener('click', () => seen.push('click'))
  })
})

beforeEach(() => {
  chosen = []
  texts = ENGLISH
})

afterAll(() => running.end())

/**
 * Hands over what the page has noted and empties the record in the same step, so each call tells
 * only what came since the last one. The array is cut in place because the listeners hold the same
 * one.
 */
const seenByPage = (): Promise<string[]> => frame.evaluate(() => (globalThis as unknown as { seen: string[] }).seen.splice(0))

/**
 * Waits until the focused element of the window's own document has exactly this text. The text of
 * an item includes its shortcut without a space between, as in 'NewCtrl+N'.
 */
const focusIn = (name: string): Promise<void> =>
  expect.poll(() => document.evaluate(() => globalThis.document.activeElement?.textContent)).toBe(name)

/** The browser learns only with a new picture what lies over the pages. */
const nextPicture = (): Promise<void> =>
  document.evaluate(() => new Promise<void>(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve()))))

test('a menu is chosen from by mouse or keyboard, and the field that had the keyboard has it again', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  // The letters a to d are typed before the menus, after a choice by mouse, after one by keyboard
  // and after leaving the bar. 'abcd' at the end shows that the field got the keyboard back each
  // time and that no letter went to a menu.
  await field.press('a')
  await document.getByRole('menuitem', { name: 'File' }).click()
  await document.getByRole('menuitem', { name: 'New' }).click()
  await expect.poll(() => chosen).toEqual(['New'])
  await document.keyboard.press('b')

  // Without a look whether the menu is there.
  await document.keyboard.press('F10')
  // Goes to Edit and back to File, down into the items of File, by letter to Recent, into its
  // submenu, by letter to second.docx, and chooses that.
  for (const key of ['ArrowRight', 'ArrowLeft', 'ArrowDown', 'r', 'ArrowRight', 's', 'Enter']) await document.keyboard.press(key)
  await expect.poll(() => chosen).toEqual(['New', 'second.docx'])
  await document.keyboard.press('c')

  for (const key of ['Alt', 'Escape', 'd']) await document.keyboard.press(key)
  await expect.poll(() => field.inputValue()).toBe('abcd')
})

test('what is typed right after a menu has closed reaches the page, however busy that is', async () => {
  const field = frame.locator('textarea')
  for (const close of [() => document.keyboard.press('Escape'), () => document.getByRole('menuitem', { name: 'New' }).click()]) {
    await field.fill('')
    await document.getByRole('menuitem', { name: 'File' }).click()
    await document.getByRole('menu').waitFor()
    // Blocks the script of the page for 200 ms. It is not awaited here, so that the menu closes
    // and the five letters are typed while the page cannot react; awaiting it first would test an
    // idle page.
    const work = frame.evaluate(() => {
      for (const end = performance.now() + 200; performance.now() < end;);
    })
    await close()
    for (const letter of 'abcde') await document.keyboard.press(letter)
    await work
    await expect.poll(() => field.inputValue()).toBe('abcde')
    // It is pressed when it is released alone.
    await document.getByRole('menuitem', { name: 'File' }).click()
    await close()
    // After a menu has closed, Alt alone must still bring the keyboard to the bar. The Escape that
    // follows leaves the bar again, so the second round starts like the first.
    await document.keyboard.press('Alt')
    await focusIn('File')
    await document.keyboard.press('Escape')
  }
})

test('keys that follow a command for another page do not reach the one in sight', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await field.press('a')
  let noneComes = (): void => undefined
  // The executor runs at once, so `noneComes` holds the real `resolve` before the command can
  // begin to wait.
  answer = new Promise<void>(resolve => (noneComes = resolve))
  await document.getByRole('menuitem', { name: 'File' }).click()
  await document.getByRole('menuitem', { name: 'Another page' }).click()
  // Typed while the command is still under way, so it may be meant for the page to come. It must
  // be dropped, which is why the field holds 'ac' at the end.
  await document.keyboard.press('b')
  await expect.poll(() => chosen).toEqual(['Another page'])
  noneComes()
  // The command has ended and no other page has come, so this one gets the keyboard back. Without
  // this wait 'c' could be dropped as 'b' was.
  await expect.poll(() => field.evaluate(element => element.ownerDocument.hasFocus())).toBe(true)
  await document.keyboard.press('c')
  await expect.poll(() => field.inputValue()).toBe('ac')
})

test('Escape leaves a menu that the mouse has opened, and a press into the page leaves the bar', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await document.getByRole('menuitem', { name: 'File' }).click()
  await document.getByRole('menu').waitFor()
  await document.keyboard.press('Escape')
  await expect.poll(() => field.evaluate(element => element === element.ownerDocument.activeElement)).toBe(true)
  await document.keyboard.press('a')
  await expect.poll(() => field.inputValue()).toBe('a')

  await document.keyboard.press('F10')
  await focusIn('File')
  // Opened by keyboard, a menu is left in steps: this Escape closes the menu but keeps the
  // keyboard on File in the bar. After opening by mouse, above, one Escape led straight back to
  // the page.
  for (const key of ['ArrowDown', 'Escape']) await document.keyboard.press(key)
  await focusIn('File')
  await seenByPage()
  // Without a new picture the browser might still send the click to the menu that has just closed.
  await nextPicture()
  await document.mouse.click(500, 400)
  await expect.poll(seenByPage).toEqual(['click'])
})

test('Paste of a menu brings what the program has put on the clipboard', async () => {
  const clipboard = createClipboard(running.screen)
  const field = frame.locator('textarea')
  await field.fill('')
  // The HTML lacks the last letter of the text, so the value of the field shows which of the two
  // forms was pasted. Both hold a letter outside ASCII.
  await clipboard.write({ text: 'Straße ж', html: '<b>Straße</b>' })
  expect(await clipboard.readText()).toBe('Straße ж')
  await document.getByRole('menuitem', { name: 'Edit' }).click()
  await document.getByRole('menuitem', { name: 'Paste' }).click()
  await expect.poll(() => field.inputValue()).toBe('Straße ж')
})

test('shortcuts come before the page, on every keyboard, and leave it all other keys', async () => {
  await frame.locator('textarea').focus()
  // The events are sent as raw protocol messages so that `key` and `code` can be set apart from
  // each other, as they are on keyboards with another layout.
  const session = await document.context().newCDPSession(document)
  // The protocol's bits for modifier keys, which add up: Control with Shift is 10, Control with
  // Alt is 3.
  const [control, shift, alt] = [2, 8, 1]
  // `wanted` is the item that has to run, or undefined where the page has to get the key. The
  // Cyrillic letter at KeyN runs New by its place on the keyboard, while 'b' at the same place
  // does not.
  for (const [key, code, modifiers, wanted] of [
    ['n', 'KeyN', control, 'New'],
    ['т', 'KeyN', control, 'New'],
    ['O', 'KeyO', control + shift, 'Open'],
    ['n', 'KeyN', control + alt, undefined],
    // Disabled: the page may have a use for it.
    ['s', 'KeyS', control, undefined],
    // The letter counts where there is one, whatever stands at this place on other keyboards.
    ['b', 'KeyN', control, undefined],
  ] as const) {
    chosen = []
    await seenByPage()
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code, modifiers })
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code, modifiers })
    // Either effect arrives some time after the key was sent, so the expected one is waited for
    // first.
    if (wanted) await expect.poll(() => chosen, { message: key }).toEqual([wanted])
    else await expect.poll(seenByPage, { message: key }).toEqual([key])
    // Checks both cases without waiting: a key left to the page has run nothing, and a shortcut
    // has run its item just once.
    expect(chosen, key).toEqual(wanted ? [wanted] : [])
  }
})

test('a menu stays open when the page below it comes late and takes the keyboard, and the page has it afterwards', async () => {
  // Added but not shown: the page comes into sight only when the menu is already open.
  const view = window.addView(testPage({ kind: 'late' }))
  view.setBounds({ x: 0, y: 0, width: 400, height: 300 })
  const late = await running.frameOf('late')
  const field = late.locator('textarea')
  await frame.locator('textarea').focus()
  // The keyboard is taken once by the program through the view and once from within the page,
  // through its field.
  for (const take of [async () => view.focus(), () => field.focus()]) {
    await document.getByRole('menuitem', { name: 'File' }).click()
    await document.keyboard.press('ArrowDown')
    await focusIn('NewCtrl+N')
    view.show()
    await take()
    // The late page has to lose the keyboard again. ArrowDown then moves from New to Open, which
    // shows that keys still reach the menu.
    await expect.poll(() => late.evaluate(() => globalThis.document.hasFocus())).toBe(false)
    await focusIn('NewCtrl+N')
    await document.keyboard.press('ArrowDown')
    await focusIn('OpenCtrl+Shift+O')
    await document.keyboard.press('Escape')
    // On closing, the keyboard goes to the page that asked for it meanwhile, not to the one that
    // had it before the menu opened.
    await expect.poll(() => late.evaluate(() => globalThis.document.hasFocus())).toBe(true)
    // Restores the state of the start for the second round.
    view.hide()
    window.page.focus()
    await expect.poll(() => frame.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  }
  view.close()
})

test('a click beside an open menu only closes it', async () => {
  await seenByPage()
  menus.popup(window, [item('One')], { x: 100, y: 100 })
  await document.getByRole('menu').waitFor()
  await nextPicture()
  // This click only closes the menu. The second one, at the same place, reaches the page, so one
  // 'click' in the record is right and two would be wrong.
  await document.mouse.click(500, 400)
  await document.getByRole('menu').waitFor({ state: 'detached' })
  await nextPicture()
  await document.mouse.click(500, 400)
  await expect.poll(seenByPage).toEqual(['click'])
  expect(chosen).toEqual([])
})

test('without a place a menu opens where a page was pressed, enlarged or not', async () => {
  const view = window.addView(testPage({ kind: 'placed' }))
  // With its corner at 100, 150 the view is pressed at 100, 100 of its own area when the mouse
  // clicks at 200, 250. Enlarged, the page counts fewer of its own pixels to that point, yet the
  // menu has to open at 200, 250 of the window both times.
  view.setBounds({ x: 100, y: 150, width: 500, height: 400 })
  view.show()
  const placed = await running.frameOf('placed')
  for (const isEnlarged of [false, true]) {
    if (isEnlarged) view.run('zoomIn')
    // The page is 500 wide until the zoom takes effect, and narrower in its own pixels afterwards.
    // The press has to wait for that.
    await expect.poll(() => placed.evaluate(() => innerWidth < 500)).toBe(isEnlarged)
    await document.mouse.click(200, 250)
    // In the window's document a page that has the keyboard shows as a focused IFRAME. The menu is
    // asked for only then, since its place comes from the press.
    await expect.poll(() => document.evaluate(() => globalThis.document.activeElement?.tagName)).toBe('IFRAME')
    menus.popup(window, [item('Here')])
    const { x, y } = await boxOf(document.getByRole('menu'))
    expect([Math.round(x), Math.round(y)]).toEqual([200, 250])
    await document.keyboard.press('Escape')
  }
  view.close()
})

test('menus stay inside the window, and long ones scroll', async () => {
  const { width, height } = await document.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  // In a window 700 high, eighty items would have less than 9 pixels each, so the submenu cannot
  // show them all at once.
  const many = Array.from({ length: 80 }, (_, index) => item(`Item ${index + 1}`))
  for (const direction of ['ltr', 'rtl'] as const)
    for (const [x, y] of [
      [5, 5],
      [width - 5, height - 40],
    ] as const) {
      texts = { ...ENGLISH, direction }
      menus.popup(window, [{ label: 'More', items: many }], { x, y })
      await document.getByRole('menuitem', { name: 'More' }).press('Enter')
      await document.getByRole('menuitem', { name: 'Item 1', exact: true }).waitFor()
      // Two menus are open here, the one with More and its long submenu, and both have to lie
      // inside the window.
      for (const menu of await document.getByRole('menu').all()) {
        const box = await boxOf(menu)
        const case_ = `${direction} ${x} ${y}`
        expect(box.x >= 0 && box.y >= 0 && box.x + box.width <= width && box.y + box.height <= height, case_).toBe(true)
      }
      // The last item is reached by scrolling, and choosing it closes both menus for the next
      // case. `splice(0)` empties `chosen`, as `beforeEach` does not run between the cases.
      await document.keyboard.press('End')
      await document.keyboard.press('Enter')
      await expect.poll(() => chosen.splice(0)).toEqual(['Item 80'])
    }
})

test('a menu that changes while it is open does what the new one says', async () => {
  const changed: string[] = []
  await document.getByRole('menuitem', { name: 'Edit' }).click()
  // The bar is replaced while Edit is open. The new Find writes to `changed`, whereas the old one
  // would write to `chosen`. This bar stays in place after the test.
  menus.setApplicationMenu([BAR[0]!, { label: 'Edit', items: [{ label: 'Find', run: () => void changed.push('new Find') }] }])
  await document.getByRole('menuitem', { name: 'Find' }).click()
  await expect.poll(() => changed).toEqual(['new Find'])
  await document.getByRole('menuitem', { name: 'Edit' }).click()
  await expect.poll(() => document.getByRole('menu').getByRole('menuitem').allTextContents()).toEqual(['Find'])
  await document.keyboard.press('Escape')
  await document.keyboard.press('Escape')
})

test('a menu shows a key only beside the item that it works for', async () => {
  menus.setApplicationMenu([{ label: 'File', items: [item('Close', { shortcut: 'Control+W' }), { label: 'Close Window', role: 'close' }] }])
  await document.getByRole('menuitem', { name: 'File' }).click()
  // The role of Close Window may suggest the same key, but only Close has the shortcut. The
  // pattern is anchored at its end, so nothing may follow Close Window.
  expect(await document.getByRole('menu').innerText()).toMatch(/^Close\s+Ctrl\+W\s+Close Window$/)
  await document.keyboard.press('Escape')
  // Puts back the bar that this test and the one before it have replaced.
  menus.setApplicationMenu(BAR)
})

test('assistive technology is told of ticks, headings, shortcuts and what is disabled', async () => {
  // Empty items are separators. Once the hidden item between them is left out, two of them meet,
  // and the snapshot must show a single one. `isChecked: false` still makes Notes a checkbox,
  // while Close, without the property, is a plain item.
  menus.popup(window, [
    { label: 'View', isHeading: true },
    item('Ruler', { isChecked: true }),
    item('Notes', { isChecked: false, isDisabled: true }),
    {},
    { label: 'hidden', isHidden: true },
    {},
    item('Close', { shortcut: 'Control+W' }),
  ])
  await document.getByRole('menu').waitFor()
  expect(await document.getByRole('menu').ariaSnapshot()).toBe(
    `
- menu:
  - group "View":
    - menuitemcheckbox "Ruler" [checked]
    - menuitemcheckbox "Notes" [disabled]
  - separator
  - menuitem "Close"`.trim(),
  )
  await document.keyboard.press('Escape')
})
