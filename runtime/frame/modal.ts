// A box over the window's pages, which cannot be reached while it is open. The one who had the keyboard gets it back.

import './tokens.css'
import './dialogs.css'
import {
  areKeysKept,
  dialogAsks,
  dialogCloses,
  giveKeyboardBack,
  keepForDialog,
  keepKeysAfter,
  keyboardHolder,
  keysForDialog,
  keysForPageBelow,
} from './early-keys'
import { element } from './elements'
import { editByMenu } from './field-menu'
import { closeMenus } from './menus'

export interface ModalOptions {
  title: string
  className: string
  /** "alertdialog" for a question or message that wants an answer at once. */
  role?: 'dialog' | 'alertdialog'
  /** What was typed before it came is for its fields. */
  takesEarlyKeys?: boolean
  /** It has come by itself, and has no fields: what its buttons have no use for is for the page below. */
  leavesKeys?: boolean
  /** Escape, or the browser closing it. */
  dismiss: () => void
}

export interface Modal {
  readonly box: HTMLDialogElement
  /** Shows it with the keyboard on this element. What was typed before it came waits until it is ready. */
  show(first: { focus(): void }, whenReady?: Promise<unknown>): void
  /** Resolves when the keyboard is back. `leadsAway`: it is for a page that comes. */
  close(leadsAway?: boolean): Promise<void>
}

let lastId = 0

export function createModal({
  title,
  className,
  role = 'dialog',
  takesEarlyKeys = false,
  leavesKeys = false,
  dismiss,
}: ModalOptions): Modal {
  const heading = element('h1', { id: `title-${++lastId}`, className: 'dialog-title' }, title)
  const box = element('dialog', { className: `dialog ${className}`, tabIndex: -1, role, 'aria-labelledby': heading.id }, heading)
  let holderBefore: () => Element | null = () => null
  box.addEventListener('cancel', event => {
    event.preventDefault()
    dismiss()
  })
  // The browser closes it without asking when Escape is pressed twice.
  box.addEventListener('close', () => box.isConnected && dismiss())
  // A click beside the box changes nothing, not even who has the keyboard.
  box.addEventListener('mousedown', event => event.target === box && event.preventDefault())
  editByMenu(box)

  let focused: { focus(): void }
  box.addEventListener('focusin', event => (focused = event.target as HTMLElement))
  // Pages can take the keyboard by script even now. A dialog over this one takes care of itself.
  const keepKeyboard = (): void => {
    const isOnTop = [...document.querySelectorAll('dialog[open]')].at(-1) === box
    const holder = document.activeElement
    if (!isOnTop || !(holder instanceof HTMLIFrameElement) || box.contains(holder)) return
    focused.focus()
    // The page may have got the last keys that were for this dialog.
    if (!leavesKeys && !(focused instanceof HTMLIFrameElement)) keepForDialog()
  }
  // While the browser still moves the keyboard it cannot be moved back.
  const keepKeyboardLater = (): void => void setTimeout(keepKeyboard)
  return {
    box,
    show: (first, whenReady = Promise.resolve()) => {
      closeMenus()
      // A frame does not tell when it gets the keyboard.
      focused = first
      holderBefore = keyboardHolder()
      const isForPage = leavesKeys && !document.querySelector('dialog[open]')
      const hasEarlyKeys = areKeysKept()
      document.body.append(box)
      box.showModal()
      first.focus()
      if (isForPage) keysForPageBelow(box)
      else if (hasEarlyKeys) keysForDialog(takesEarlyKeys, whenReady)
      else dialogAsks()
      window.addEventListener('blur', keepKeyboardLater)
    },
    close: async leadsAway => {
      window.removeEventListener('blur', keepKeyboardLater)
      dialogCloses()
      box.remove()
      if (leadsAway) keepKeysAfter()
      else await giveKeyboardBack(holderBefore())
    },
  }
}

export function button(label: string, look: 'plain' | 'primary' | 'quiet', press: () => void): HTMLButtonElement {
  const made = element('button', { type: 'button', className: `button is-${look}` }, label)
  // Without the event: some take an answer.
  made.addEventListener('click', () => press())
  return made
}

export function field(label: string, control: HTMLElement): HTMLElement {
  return element('label', { className: 'field' }, element('span', { className: 'field-label' }, label), control)
}
