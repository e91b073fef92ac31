// The application menu and pop-up menus: templates with actions stay here, the frame document of a window gets what is to be
// seen of them and tells what was chosen.

import { readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { MenuEntry } from './frame/menu-list'
import { ignoreGone } from './protocol'
import type { Screen } from './screen'
import { chordOf, shownShortcut } from './shortcuts'
import type { RuntimeTexts } from './texts'
import type { AppWindow, MenuItem, MenuRole, Menus, Page, PageAction } from './types'

export interface MenuOptions {
  texts(): RuntimeTexts
  resources(): string
  /** A dialog has the keyboard, so shortcuts wait. */
  isBlocked(window: AppWindow): boolean
  quit(): Promise<void>
}

interface Command {
  item: MenuItem
  chord?: string
}

/** Items by what the frame document calls them: their labels from the bar down, so that a rebuilt menu keeps its names. */
type Commands = Map<string, Command>

const IS_MAC = process.platform === 'darwin'

/** What these actions are reached by; the browser does the editing ones itself. */
const ROLE_SHORTCUTS: Partial<Record<MenuRole, string>> = {
  undo: 'Control+Z',
  redo: process.platform === 'win32' ? 'Control+Y' : 'Control+Shift+Z',
  cut: 'Control+X',
  copy: 'Control+C',
  paste: 'Control+V',
  pastePlain: 'Control+Shift+V',
  selectAll: 'Control+A',
  zoomReset: 'Control+0',
  zoomIn: 'Control+=',
  zoomOut: 'Control+-',
  fullScreen: IS_MAC ? 'Control+Shift+F' : 'F11',
  close: 'Control+W',
  quit: 'Control+Q',
}

const EDITED_BY_BROWSER: ReadonlySet<MenuRole | undefined> = new Set<MenuRole>([
  'undo',
  'redo',
  'cut',
  'copy',
  'paste',
  'pastePlain',
  'selectAll',
])

export function createMenus(screen: Screen, options: MenuOptions): Menus {
  const pictures = new Map<string, string>()
  let application: readonly MenuItem[] = []
  let commands: Commands = new Map()
  let bar: readonly MenuEntry[] = []
  /** "Alt+F" and the like, with the place of the menu that they open. */
  let menuKeys = new Map<string, number>()

  const pictureOf = (icon: string): string => {
    const known = pictures.get(icon) ?? readPicture(join(options.resources(), icon))
    pictures.set(icon, known)
    return known
  }

  const choose = (command: Command, window: AppWindow, from?: Page): void => {
    const { page, isDisabled } = command.item
    if (page && !isDisabled) screen.carryOut(page, () => run(command, window), from)
    else run(command, window, from)
  }

  const run = ({ item }: Command, window: AppWindow, from?: Page): void => {
    if (item.isDisabled) return
    screen.commanded(item.page ?? screen.pageWithKeyboard(window))
    if (item.role) runRole(item.role, window)
    if (item.leadsAway) void screen.lead(window, () => item.run?.(window), from)
    else item.run?.(window)
  }

  const runRole = (role: MenuRole, window: AppWindow): void => {
    if (role === 'quit') void options.quit()
    else if (role === 'close') void window.close()
    else if (role === 'minimize') window.minimize()
    else if (role === 'fullScreen') window.setFullScreen(!window.isFullScreen)
    else screen.pageWithKeyboard(window).run(role satisfies PageAction)
  }

  const show = (): void => {
    commands = new Map()
    bar = entriesOf(application, pictureOf, commands)
    const shortcuts = [...commands.values()].flatMap(({ item, chord }) =>
      chord && !EDITED_BY_BROWSER.has(item.role) ? [[chord, item.leadsAway === true || item.asks === true] as const] : [],
    )
    const chords = shortcuts.map(([chord]) => chord)
    menuKeys = IS_MAC ? new Map() : keysOfMenus(bar, chords)
    const keysOfBar = [...menuKeys.keys(), ...(IS_MAC || bar.length === 0 ? [] : ['Alt', 'F10'])]
    // Of two items with the same key the first is meant.
    screen.setShortcuts(Object.fromEntries([...keysOfBar.map(chord => [chord, true] as const), ...shortcuts.toReversed()]))
    for (const window of screen.windows.all()) sendBar(window)
  }

  const sendBar = (window: AppWindow): void => {
    // A window that closes meanwhile needs no menu.
    screen
      .frameOf(window)
      .ask('menus.setBar', window.hasMenuBar ? bar : [], options.texts())
      .catch(ignoreGone)
  }

  screen.frameLoaded.listen(({ window, frame }) => {
    frame.listen('menus.choose', (key: string) => {
      const command = commands.get(key)
      if (!command) return
      try {
        // At once: the next key may have come together with the choice, and is for what it opens.
        choose(command, window)
      } catch (error) {
        // It is the program's, and not the frame document's.
        setImmediate(() => {
          throw error
        })
      }
    })
    sendBar(window)
  })

  screen.shortcutPressed.listen(({ window, shortcut, page }) => {
    if (options.isBlocked(window)) return
    const command = [...commands.values()].find(({ chord }) => chord === shortcut)
    const menu = menuKeys.get(shortcut)
    if (command) return (command.item.asks ? choose : run)(command, window, page)
    const frame = screen.frameOf(window)
    // It ends when the menus have closed.
    const enter = () => (menu === undefined ? frame.ask('menus.enterBar') : frame.ask('menus.enterMenu', menu))
    screen.lead(window, enter, page).catch(ignoreGone)
  })

  return {
    setApplicationMenu(items) {
      application = items
      show()
    },
    update(id, change) {
      application = changed(application, id, change)
      show()
    },
    popup(window, items, at) {
      const offered: Commands = new Map()
      const entries = entriesOf(items, pictureOf, offered)
      if (entries.length === 0) return
      void screen
        .frameOf(window)
        .ask('menus.popup', entries, at ? { x: at.x, y: at.y } : null, options.texts())
        .catch(ignoreGone)
        .then(key => {
          const command = offered.get(String(key))
          if (command) choose(command, window)
        })
    },
  }
}

/** What the frame document shows; what can be chosen is added to `commands`. */
function entriesOf(items: readonly MenuItem[], pictureOf: (icon: string) => string, commands: Commands, path = ''): MenuEntry[] {
  const entries = items.flatMap((item): MenuEntry[] => {
    if (item.label === undefined) return item.isHidden ? [] : [{}]
    if (item.isHeading) return item.isHidden ? [] : [{ label: item.label, isHeading: true }]
    let key = `${path}/${item.label}`
    while (commands.has(key)) key += "'"
    const shortcut = item.shortcut ?? usualShortcut(item.role, commands)
    commands.set(key, { item, chord: shortcut && !item.isDisabled ? chordOf(shortcut) : undefined })
    if (item.isHidden) return []
    return [
      {
        key,
        label: item.label,
        tip: item.tip,
        shortcut: shortcut && shownShortcut(shortcut, IS_MAC),
        icon: item.icon && pictureOf(item.icon),
        isChecked: item.isChecked,
        isDisabled: item.isDisabled,
        leadsAway: item.leadsAway === true || item.page !== undefined,
        items: item.items && entriesOf(item.items, pictureOf, commands, key),
      },
    ]
  })
  // Hidden items leave separators behind that part nothing.
  const isLine = (entry: MenuEntry | undefined): boolean => entry === undefined || entry.label === undefined
  return entries.filter((entry, at) => !isLine(entry) || (!isLine(entries[at - 1]) && entries.slice(at).some(later => !isLine(later))))
}

/** Nothing when an earlier item has the key: it does that one's work. */
function usualShortcut(role: MenuRole | undefined, commands: Commands): string | undefined {
  const shortcut = role && ROLE_SHORTCUTS[role]
  const isTaken = shortcut && [...commands.values()].some(({ chord }) => chord === chordOf(shortcut))
  return isTaken ? undefined : shortcut
}

/** Alt with the first letter of a menu opens it, unless an item or an earlier menu has that key. */
function keysOfMenus(bar: readonly MenuEntry[], taken: readonly string[]): Map<string, number> {
  const keys = new Map<string, number>()
  for (const [index, { label }] of bar.entries()) {
    const chord = chordOf(`Alt+${label!.slice(0, 1)}`)
    if (!taken.includes(chord) && !keys.has(chord)) keys.set(chord, index)
  }
  return keys
}

function changed(items: readonly MenuItem[], id: string, change: Partial<MenuItem>): readonly MenuItem[] {
  return items.map(item => {
    if (item.id === id) return { ...item, ...change }
    return item.items ? { ...item, items: changed(item.items, id, change) } : item
  })
}

/** The picture of double size when there is one beside it: the frame document shows either at the same size. */
function readPicture(path: string): string {
  const extension = extname(path)
  const type = extension === '.svg' ? 'svg+xml' : extension.slice(1)
  const large = `${path.slice(0, -extension.length)}@2x${extension}`
  return `data:image/${type};base64,${(readIfThere(large) ?? readFileSync(path)).toString('base64')}`
}

function readIfThere(path: string): Buffer | undefined {
  try {
    return readFileSync(path)
  } catch {
    return undefined
  }
}
