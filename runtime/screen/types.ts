// What the other modules of the runtime (menus, dialogs, clipboard ...) stand on: the browser with its windows and pages.

import type { FrameLink } from '../frame/link'
import type { Shortcuts } from '../keys'
import type { AppWindow, Channels, Guards, Page, Schemes, Signal, Windows } from '../types'

export interface Screen {
  readonly windows: Windows
  readonly channels: Channels
  readonly schemes: Schemes
  readonly guards: Guards

  /** Starts the browser and comes back at once; windows may be opened from now on. */
  start(): void
  /** Ends the browser and every page at once, without asking. */
  end(): Promise<void>
  /** The browser has ended by itself, for this reason; nothing works any more. */
  readonly lost: Signal<string>
  readonly allWindowsClosed: Signal

  /**
   * The frame document of the given window, else of the focused one, else of any; fails when no window is open. What is asked
   * waits until the document has loaded.
   */
  frameOf(window: AppWindow | undefined): FrameLink
  /** Resolves when the user of this window, found as above, is not in the middle of writing: he would answer unread what comes then. */
  untilRest(window: AppWindow | undefined): Promise<void>
  /** A page stands in a box over the others. */
  hasDialog(window: AppWindow): boolean
  /** A window's frame document has loaded, for the first time or again after a crash: give it its menu bar. */
  readonly frameLoaded: Signal<{ window: AppWindow; frame: FrameLink }>

  /** Key presses that pages leave to the menus, such as "Control+Shift+S"; they count wherever the keyboard is in a window. */
  setShortcuts(shortcuts: Shortcuts): void
  readonly shortcutPressed: Signal<{ window: AppWindow; shortcut: string; page?: Page }>

  /** Runs a command that opens another page or a dialog: keys wait for that until it has ended. `from` is the page where it was given. */
  lead(window: AppWindow | undefined, run: () => unknown, from?: Page): Promise<unknown>
  /** Runs a command of the menus that this page carries out: keys wait until it shows what has come of it. `from` as above. */
  carryOut(page: Page, run: () => void, from?: Page): void

  /** The user has given a command: what this page asks him from now on counts anew, as after a press in it. */
  commanded(page: Page): void

  /** The page of the window that has the keyboard, or had it last, while a menu or dialog of the window has it. */
  pageWithKeyboard(window: AppWindow): Page

  setColorScheme(scheme: 'light' | 'dark' | 'system'): void

  diagnose(): Promise<{ processes: unknown; graphics: unknown }>
}
