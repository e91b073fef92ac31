// One opened menu: a list of items, each of which may open a list of its own beside it.

import { drawing, element } from './elements'
import { isRightToLeft } from './language'
import { createTypedName } from './typed-name'

/** A menu item as the frame document shows it. One without a label is a separator. */
export interface MenuEntry {
  /** What the main process is told when the user chooses it. */
  key?: string
  label?: string
  tip?: string
  /** As people write it: "Ctrl+S". */
  shortcut?: string
  /** The address of a picture. */
  icon?: string
  isChecked?: boolean
  isDisabled?: boolean
  isHeading?: boolean
  /** To another page, which gets the keyboard. */
  leadsAway?: boolean
  items?: readonly MenuEntry[]
}

export interface Anchor {
  left: number
  right: number
  top: number
  bottom: number
}

export interface MenuListOptions {
  entries: readonly MenuEntry[]
  name?: string
  /** The list opens below or beside this, or at it when it is a point. */
  anchor: Anchor
  side: 'below' | 'beside'
  /** Where the element goes. */
  layer: HTMLElement
  choose(entry: MenuEntry): void
  /** Escape, and the arrow that leads back. */
  goBack(): void
  /** The arrow key that leads out of a first list: on to the next menu of the bar (1), or to the one before (-1). */
  goSideways?(step: 1 | -1): void
  /** Tab leaves all menus. */
  leave(): void
  /** The pointer has reached this list. */
  entered?(): void
}

export interface MenuList {
  /** On no item yet, but for a list where one is ticked: that is where the user is. */
  focus(): void
  focusFirst(): void
  focusLast(): void
  close(): void
}

const EDGE = 4
const SUBMENU_DELAY_MS = 180
/** The button that opened a context menu may be let go over its first item; that chooses nothing. */
const RELEASE_GUARD_MS = 350

const TICK = 'M3.5 8.5l3 3 6-7'
const ARROW = 'M6 4l4 4-4 4'

export function openMenuList(options: MenuListOptions): MenuList {
  const { entries, layer } = options
  const menu = element('div', { role: 'menu', className: 'menu', tabIndex: -1, 'aria-label': options.name })
  const hasPictures = entries.some(entry => entry.icon !== undefined)
  const hasTicks = entries.some(entry => entry.isChecked !== undefined)
  const rows = new Map<HTMLElement, MenuEntry>()
  const openedAt = performance.now()
  let submenu: { row: HTMLElement; list: MenuList } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let hovered: HTMLElement | undefined
  const typedName = createTypedName()

  for (const part of inGroups(entries)) menu.append(part.heading ? groupOf(part) : lineOf(part))

  function groupOf({ heading, members }: Group): HTMLElement {
    const group = element('div', { role: 'group', 'aria-label': heading!.label })
    group.append(element('div', { className: 'menu-heading', 'aria-hidden': 'true' }, heading!.label), ...members.map(rowOf))
    return group
  }

  function lineOf({ members }: Group): DocumentFragment {
    const fragment = document.createDocumentFragment()
    fragment.append(...members.map(rowOf))
    return fragment
  }

  function rowOf(entry: MenuEntry): HTMLElement {
    if (entry.label === undefined) return element('div', { role: 'separator', className: 'menu-line' })
    const row = rowElement(entry, { hasPictures, hasTicks })
    rows.set(row, entry)
    return row
  }

  const rowAt = (target: EventTarget | null): HTMLElement | undefined => {
    const row = target instanceof Element ? target.closest<HTMLElement>('.menu-item') : null
    return row && rows.has(row) ? row : undefined
  }

  const closeSubmenu = (): void => {
    clearTimeout(timer)
    submenu?.row.setAttribute('aria-expanded', 'false')
    submenu?.list.close()
    submenu = undefined
  }

  const openSubmenu = (row: HTMLElement): void => {
    clearTimeout(timer)
    const entry = rows.get(row)!
    if (submenu?.row === row || !entry.items || entry.isDisabled) return
    closeSubmenu()
    row.setAttribute('aria-expanded', 'true')
    const list = openMenuList({
      ...options,
      entries: entry.items,
      name: entry.label,
      anchor: row.getBoundingClientRect(),
      side: 'beside',
      goBack: () => {
        closeSubmenu()
        row.focus()
      },
      entered: () => clearTimeout(timer),
      goSideways: step => (step === -1 ? (closeSubmenu(), row.focus()) : options.goSideways?.(1)),
    })
    submenu = { row, list }
  }

  const activate = (row: HTMLElement): void => {
    const entry = rows.get(row)!
    if (entry.isDisabled) return
    if (!entry.items) return options.choose(entry)
    openSubmenu(row)
    submenu?.list.focusFirst()
  }

  menu.addEventListener('pointermove', event => {
    options.entered?.()
    const row = rowAt(event.target)
    if (!row || row === hovered || (event.movementX === 0 && event.movementY === 0)) return
    hovered = row
    if (rows.get(row)!.isDisabled) menu.focus({ preventScroll: true })
    else row.focus({ preventScroll: true })
    clearTimeout(timer)
    // Late enough that the pointer can cut the corner on its way into an open submenu.
    timer = setTimeout(() => (rows.get(row)!.items ? openSubmenu(row) : closeSubmenu()), SUBMENU_DELAY_MS)
  })
  menu.addEventListener('pointerup', event => {
    const row = rowAt(event.target)
    if (row && (event.button === 0 || event.button === 2) && performance.now() - openedAt > RELEASE_GUARD_MS) activate(row)
  })
  // A quick click, or one that assistive technology made. The list is gone when the release has chosen already.
  menu.addEventListener('click', event => {
    const row = rowAt(event.target)
    if (row && menu.isConnected && submenu?.row !== row) activate(row)
  })

  menu.addEventListener('keydown', event => {
    event.stopPropagation()
    event.preventDefault()
    hovered = undefined
    const row = rowAt(document.activeElement)
    const isForward = event.key === (isRightToLeft() ? 'ArrowLeft' : 'ArrowRight')
    if (event.key === 'ArrowDown') focusBy(1)
    else if (event.key === 'ArrowUp') focusBy(-1)
    else if (event.key === 'Home' || event.key === 'PageUp') focusFirst()
    else if (event.key === 'End' || event.key === 'PageDown') focusLast()
    else if (event.key === 'Escape') options.goBack()
    else if (event.key === 'Tab') options.leave()
    else if (isForward && row && rows.get(row)!.items) activate(row)
    else if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') options.goSideways?.(isForward ? 1 : -1)
    else if (row && (event.key === 'Enter' || (event.key === ' ' && !typedName.isBegun))) activate(row)
    else if (/^.$/u.test(event.key) && !event.ctrlKey && !event.metaKey) focusByName(event.key)
  })

  const usable = (): HTMLElement[] => [...rows.keys()].filter(row => !rows.get(row)!.isDisabled)
  const soleTicked = (): HTMLElement | undefined => {
    const ticked = usable().filter(row => rows.get(row)!.isChecked)
    return ticked.length === 1 && usable().every(row => rows.get(row)!.isChecked !== undefined) ? ticked[0] : undefined
  }
  const focusFirst = (): void => (usable()[0] ?? menu).focus()
  const focusLast = (): void => (usable().at(-1) ?? menu).focus()

  function focusBy(step: 1 | -1): void {
    const list = usable()
    const at = list.indexOf(document.activeElement as HTMLElement)
    if (at < 0) return step === 1 ? focusFirst() : focusLast()
    list[(at + step + list.length) % list.length]!.focus()
  }

  function focusByName(letter: string): void {
    const list = usable()
    const at = list.indexOf(document.activeElement as HTMLElement)
    typedName.find(letter, list, at, row => rows.get(row)!.label!)?.focus()
  }

  layer.append(menu)
  place(menu, options.anchor, options.side)
  return {
    focus: () => (soleTicked() ?? menu).focus(),
    focusFirst,
    focusLast,
    close: () => {
      closeSubmenu()
      menu.remove()
    },
  }
}

/** Marks stand below each other, so all rows of a list have room for those that any has. */
function rowElement(entry: MenuEntry, { hasPictures, hasTicks }: { hasPictures: boolean; hasTicks: boolean }): HTMLElement {
  const isTicked = entry.isChecked === true
  return element(
    'div',
    {
      role: entry.isChecked === undefined ? 'menuitem' : 'menuitemcheckbox',
      className: 'menu-item',
      tabIndex: -1,
      title: entry.tip ?? '',
      'aria-checked': entry.isChecked === undefined ? undefined : String(isTicked),
      'aria-disabled': entry.isDisabled && 'true',
      'aria-haspopup': entry.items && 'menu',
      'aria-expanded': entry.items && 'false',
      'aria-keyshortcuts': entry.shortcut,
    },
    hasTicks && element('span', { className: 'menu-mark' }, isTicked && drawing(TICK)),
    hasPictures && element('span', { className: 'menu-mark' }, entry.icon !== undefined && element('img', { src: entry.icon, alt: '' })),
    element('span', { className: 'menu-label' }, entry.label),
    entry.shortcut !== undefined && element('span', { className: 'menu-shortcut', 'aria-hidden': 'true' }, entry.shortcut),
    entry.items && drawing(ARROW, 'points-on'),
  )
}

interface Group {
  heading?: MenuEntry
  members: MenuEntry[]
}

/** A heading names what follows it, up to the next separator. */
function inGroups(entries: readonly MenuEntry[]): Group[] {
  const groups: Group[] = [{ members: [] }]
  for (const entry of entries) {
    if (entry.isHeading) groups.push({ heading: entry, members: [] })
    else if (entry.label === undefined && groups.at(-1)!.heading) groups.push({ members: [entry] })
    else groups.at(-1)!.members.push(entry)
  }
  return groups
}

/** Inside the window at all sides; what is longer than the window scrolls. */
function place(menu: HTMLElement, anchor: Anchor, side: 'below' | 'beside'): void {
  const { innerWidth, innerHeight } = window
  // The menu bar lies over the lists.
  const ceiling = document.querySelector('.menu-bar')?.getBoundingClientRect().bottom ?? 0
  const { width } = menu.getBoundingClientRect()
  const isRtl = isRightToLeft()
  const [start, end] = side === 'below' ? [anchor.left, anchor.right - width] : [anchor.right - EDGE, anchor.left + EDGE - width]
  const [wanted, other] = isRtl ? [end, start] : [start, end]
  const fits = (left: number) => left >= EDGE && left + width <= innerWidth - EDGE
  const left = fits(wanted) || !fits(other) ? wanted : other
  menu.style.left = `${clamp(left, EDGE, innerWidth - width - EDGE)}px`

  const top = side === 'below' ? anchor.bottom : anchor.top - EDGE
  const isDropDown = side === 'below' && anchor.bottom > anchor.top
  menu.style.maxHeight = `${innerHeight - EDGE - (isDropDown ? top : ceiling + EDGE)}px`
  menu.style.top = `${clamp(top, ceiling + EDGE, innerHeight - menu.getBoundingClientRect().height - EDGE)}px`
}

function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most))
}
