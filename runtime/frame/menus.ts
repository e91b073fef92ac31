// The menu bar above the pages, and the menus that open over them. While one is open it has the keyboard; afterwards the page
// that had it before gets it back.

import './tokens.css'
import './menus.css'
import { answer, ask } from './document'
import { giveKeyboardBack, keepKeysAfter, keyboardHolder, keysForMenu, keysNotForMenu } from './early-keys'
import { element } from './elements'
import { isRightToLeft, setLanguage } from './language'
import { type Anchor, type MenuEntry, type MenuList, openMenuList } from './menu-list'
import { watchPresses } from '../pointer'
import type { RuntimeTexts } from '../texts'

interface OpenMenus {
  layer: HTMLElement
  holderBefore: () => Element | null
  list?: MenuList
  /** The item or list that has the keyboard. */
  focused?: HTMLElement
  /** The opened button of the bar. */
  button?: HTMLElement
  /** Then Escape goes back to the bar; a hand on the mouse wants the page. */
  isByKeyboard: boolean
  /** Told what was chosen, or nothing. */
  done: (key: string | undefined) => void
  /** For whoever has opened them by a key. */
  closed?: () => void
}

const bar = element('div', { role: 'menubar', className: 'menu-bar' })
let shown: readonly MenuEntry[] = []
let buttons: readonly HTMLElement[] = []
let waiting: readonly MenuEntry[] | undefined
let open: OpenMenus | undefined
let pointer = (): { x: number; y: number } => ({ x: 0, y: 0 })

/** The bar goes into the document's first row and takes no place while there is no menu. */
export function startMenus(place: HTMLElement): void {
  place.append(bar)
  answer('menus.setBar', setBar)
  answer('menus.enterBar', enterBar)
  answer('menus.enterMenu', enterMenu)
  answer('menus.popup', popup)

  bar.addEventListener('pointerdown', event => {
    event.preventDefault()
    const button = buttonAt(event.target)
    if (event.button !== 0 || !button || open?.button === button) finish()
    else openBarMenu(button)
  })
  bar.addEventListener('pointermove', event => {
    const button = buttonAt(event.target)
    if (button && open?.button && open.button !== button) openBarMenu(button)
  })
  // Assistive technology clicks without a pointer.
  bar.addEventListener(
    'click',
    event => event.detail === 0 && buttonAt(event.target)?.ariaExpanded === 'false' && openBarMenu(buttonAt(event.target)!, 'first'),
  )
  bar.addEventListener('keydown', onBarKey)
  // While the browser still moves the keyboard it cannot be moved back.
  window.addEventListener('blur', () => void setTimeout(keepKeyboard))
  window.addEventListener('resize', () => finish())
  pointer = watchPresses()
}

/** An open menu stays as it is, and a choice in it goes to the item of the same name. */
function setBar(entries: readonly MenuEntry[], texts: RuntimeTexts): void {
  setLanguage(texts)
  showBar(entries)
}

function showBar(entries: readonly MenuEntry[]): void {
  if (open) return void (waiting = entries)
  if (JSON.stringify(entries) === JSON.stringify(shown)) return
  shown = entries
  buttons = entries.map(({ label }) =>
    element('div', { role: 'menuitem', className: 'menu-button', tabIndex: -1, 'aria-haspopup': 'menu', 'aria-expanded': 'false' }, label),
  )
  bar.replaceChildren(...buttons)
}

/** From the page to the bar, and from the bar back to the page. */
function enterBar(): Promise<void> {
  keysForMenu()
  const isOpen = open !== undefined
  finish()
  if (isOpen || buttons.length === 0) return closed()
  begin(chooseInBar, true)
  waitInBar(buttons[0]!)
  return closed()
}

function enterMenu(index: number): Promise<void> {
  keysForMenu()
  finish()
  if (buttons[index]) openBarMenu(buttons[index], 'first')
  return closed()
}

/** Resolves when no menu is open. */
function closed(): Promise<void> {
  if (open) return new Promise(resolve => (open!.closed = resolve))
  keysNotForMenu()
  return Promise.resolve()
}

function chooseInBar(key: string | undefined): void {
  if (key !== undefined) void ask('menus.choose', key)
}

/** At a point of the pages' area, or where the pointer was pressed. */
function popup(entries: readonly MenuEntry[], at: { x: number; y: number } | null, texts: RuntimeTexts): Promise<string | undefined> {
  setLanguage(texts)
  return openContextMenu(entries, at ? { x: at.x, y: at.y + bar.getBoundingClientRect().height } : pointer())
}

/** At a point of the window; answers what was chosen. */
export function openContextMenu(entries: readonly MenuEntry[], { x, y }: { x: number; y: number }): Promise<string | undefined> {
  finish()
  return new Promise(resolve => {
    begin(resolve)
    openList(entries, { left: x, right: x, top: y, bottom: y }).focus()
  })
}

export function closeMenus(): void {
  finish()
}

/** No press gets past an open list to a page. One that takes the keyboard has only come into sight late, and has it again afterwards. */
function keepKeyboard(): void {
  if (!open) return
  const holder = document.activeElement
  const isTaken = holder instanceof HTMLIFrameElement
  if (isTaken && open.list) {
    open.holderBefore = () => holder
    open.focused?.focus({ preventScroll: true })
  } else if (isTaken || !document.hasFocus()) finish()
}

function begin(done: OpenMenus['done'], isByKeyboard = false): OpenMenus {
  const holderBefore = keyboardHolder()
  // Menus must stand inside an open dialog, since all else is out of reach then.
  const place = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document.body
  const layer = element('div', { className: 'menu-layer' })
  layer.addEventListener('pointerdown', event => {
    if (event.target !== layer) return
    event.preventDefault()
    // The release belongs to this click as well, so the layer catches it before it goes.
    open?.list?.close()
    layer.addEventListener('pointerup', () => finish(), { once: true })
    layer.addEventListener('pointercancel', () => finish(), { once: true })
  })
  layer.addEventListener('contextmenu', event => event.preventDefault())
  const menus: OpenMenus = { layer, holderBefore, isByKeyboard, done }
  layer.addEventListener('focusin', event => (menus.focused = event.target as HTMLElement))
  place.append(layer)
  bar.classList.add('is-active')
  return (open = menus)
}

function finish(chosen?: MenuEntry): void {
  if (!open) return
  const { layer, list, button, holderBefore, done, closed: tell } = open
  open = undefined
  if (tell) keysNotForMenu()
  button?.setAttribute('aria-expanded', 'false')
  list?.close()
  layer.remove()
  bar.classList.remove('is-active')
  // What is typed at once is meant for the page that comes, and would change the old one unseen.
  if (chosen?.leadsAway) keepKeysAfter()
  // A page that has taken the keyboard meanwhile keeps it.
  else if (!(document.activeElement instanceof HTMLIFrameElement)) void giveKeyboardBack(holderBefore())
  if (waiting) {
    const entries = waiting
    waiting = undefined
    showBar(entries)
  }
  // At once: the next key is on its way to the page as well.
  done(chosen?.key)
  tell?.()
}

function openBarMenu(button: HTMLElement, focus?: 'first'): void {
  const entry = shown[buttons.indexOf(button)]!
  const menus = open ?? begin(chooseInBar, focus === 'first')
  menus.layer.classList.remove('is-idle')
  menus.list?.close()
  menus.button?.setAttribute('aria-expanded', 'false')
  menus.button = button
  button.setAttribute('aria-expanded', 'true')
  const { left, right, top } = button.getBoundingClientRect()
  const list = openList(entry.items ?? [], { left, right, top, bottom: bar.getBoundingClientRect().bottom + 1 }, entry.label)
  if (focus === 'first') list.focusFirst()
  else list.focus()
}

function openList(entries: readonly MenuEntry[], anchor: Anchor, name?: string): MenuList {
  const menus = open!
  return (menus.list = openMenuList({
    entries,
    name,
    anchor,
    side: 'below',
    layer: menus.layer,
    choose: finish,
    leave: () => finish(),
    goBack: () => (menus.button && menus.isByKeyboard ? closeToButton(menus.button) : finish()),
    goSideways: step => menus.button && openBarMenu(neighbour(menus.button, step), 'first'),
  }))
}

function closeToButton(button: HTMLElement): void {
  open!.list?.close()
  open!.list = undefined
  open!.button = undefined
  button.setAttribute('aria-expanded', 'false')
  waitInBar(button)
}

/** No menu is open, so a press beside the bar is one into the page. */
function waitInBar(button: HTMLElement): void {
  open!.layer.classList.add('is-idle')
  button.focus()
}

function onBarKey(event: KeyboardEvent): void {
  const button = buttonAt(event.target)
  if (!button || !open) return
  event.preventDefault()
  event.stopPropagation()
  const { key } = event
  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    neighbour(button, (key === 'ArrowRight') === isRightToLeft() ? -1 : 1).focus()
  } else if (key === 'Home') buttons[0]!.focus()
  else if (key === 'End') buttons.at(-1)!.focus()
  else if (key === 'ArrowDown' || key === 'Enter' || key === ' ') openBarMenu(button, 'first')
  else if (key === 'ArrowUp') {
    openBarMenu(button)
    open.list?.focusLast()
  } else if (key === 'Escape' || key === 'Tab') finish()
  else {
    const named = buttons.find(({ textContent }) => textContent.toLocaleLowerCase().startsWith(key.toLocaleLowerCase()))
    if (named && /^.$/u.test(key)) openBarMenu(named, 'first')
  }
}

function neighbour(button: HTMLElement, step: 1 | -1): HTMLElement {
  return buttons[(buttons.indexOf(button) + step + buttons.length) % buttons.length]!
}

function buttonAt(target: EventTarget | null): HTMLElement | undefined {
  return (target instanceof Element && target.closest<HTMLElement>('.menu-button')) || undefined
}
