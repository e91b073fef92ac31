// What a user does in the first window of the program.

import type { Frame, Page } from 'playwright-core'
import { pageInSight, untilThere } from './steered-browser'

export interface User {
  /** Opens a document, as the home screen does, and answers its page. */
  open(path: string): Promise<Frame>
  /** One key after the other, for whoever has the keyboard. */
  press(...keys: readonly string[]): Promise<void>
  type(text: string): Promise<void>
  /** All letters at once. Those that a busy machine takes half a second for are steps of their own to undo. */
  insert(text: string): Promise<void>
  /** An item of the menu bar. */
  choose(menu: string, item: string): Promise<void>
  /** Where the program asks for a file. */
  enterPath(path: string): Promise<void>
  /** Saves the document in sight, and waits until its page says so. */
  save(): Promise<void>
  /** Closes the tab in sight, which must have nothing to ask. */
  closeTab(): Promise<void>
}

export function userOf(window: Page, homePage: () => Promise<Frame>): User {
  const press = async (...keys: readonly string[]): Promise<void> => {
    for (const key of keys) await window.keyboard.press(key)
  }
  return {
    open: async path => {
      await (await homePage()).evaluate(document => globalThis.ruVadaze.openPath(document), path)
      return pageInSight(window)
    },
    press,
    type: text => window.keyboard.type(text),
    insert: text => window.keyboard.insertText(text),
    choose: async (menu, item) => {
      // A page that has just loaded takes the keyboard, which closes menus.
      const page = await pageInSight(window)
      await untilThere(async () => (await page.evaluate(() => document.hasFocus())) || undefined, 'the page does not get the keyboard')
      await window.getByRole('menuitem', { name: menu, exact: true }).click()
      await window.getByRole('menuitem', { name: item }).click()
    },
    enterPath: async path => {
      const fields = window.getByRole('dialog').getByRole('textbox')
      // The dialog proposes a name when it knows its folder: in the middle of a text that comes all at once that would be part of it.
      await untilThere(async () => (await fields.first().inputValue()) || undefined, 'the dialog knows no folder')
      await fields.last().fill(path)
      await fields.last().press('Enter')
    },
    save: async () => {
      await press('Control+s')
      await (await pageInSight(window)).getByRole('status').getByText('Saved', { exact: true }).waitFor()
    },
    closeTab: async () => {
      const page = await pageInSight(window)
      const { keyboard } = window
      await keyboard.down('Control')
      // The browser never answers for a key that a page could not take before it went: whoever waited for that would wait for ever.
      keyboard.down('w').catch(() => undefined)
      await untilThere(() => page.isDetached() || undefined, 'the tab stays open')
      await keyboard.up('w')
      await keyboard.up('Control')
    },
  }
}
