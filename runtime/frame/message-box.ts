// A message, and the buttons that answer it.

import { drawing, element } from './elements'
import { isRightToLeft } from './language'
import { button, createModal } from './modal'

export interface MessageBox {
  type: 'information' | 'warning' | 'error' | 'question'
  title?: string
  message: string
  detail?: string
  buttons: readonly string[]
  defaultButton: number
  cancelButton: number
  /** The number of one that may be over before it is answered. */
  passing?: number
  /** The index of a button that opens another page. */
  leading?: number
}

const SIGNS: Record<MessageBox['type'], string> = {
  information: 'M8 7.5v4M8 4.6v.1M14.5 8a6.5 6.5 0 1 1-13 0a6.5 6.5 0 0 1 13 0z',
  warning: 'M8 6v3.5M8 11.6v.1M8 1.8L15 14H1z',
  error: 'M5.6 5.6l4.8 4.8M10.4 5.6l-4.8 4.8M14.5 8a6.5 6.5 0 1 1-13 0a6.5 6.5 0 0 1 13 0z',
  question: 'M6.2 6.2a1.8 1.8 0 1 1 2.6 1.6c-.6.3-.8.6-.8 1.2M8 11.3v.1M14.5 8a6.5 6.5 0 1 1-13 0a6.5 6.5 0 0 1 13 0z',
}

/** Whoever presses on what he pressed before has not read the question yet. */
const REST_MS = 500

const passingBoxes = new Map<number, () => void>()

/** Answers the index of the button. */
export function showMessage({
  type,
  title,
  message,
  detail,
  buttons,
  defaultButton,
  cancelButton,
  passing,
  leading,
}: MessageBox): Promise<number> {
  return new Promise(resolve => {
    const answer = (index: number): void => {
      if (passing !== undefined) passingBoxes.delete(passing)
      void modal.close(index === leading).then(() => resolve(index))
    }
    const modal = createModal({
      title: title ?? message,
      className: 'message-box',
      role: 'alertdialog',
      leavesKeys: passing !== undefined,
      dismiss: () => answer(cancelButton),
    })
    if (passing !== undefined) passingBoxes.set(passing, () => answer(cancelButton))
    const lines = [title === undefined ? undefined : message, detail].filter(line => line !== undefined && line !== '')
    const choices = buttons.map((label, index) => button(label, index === defaultButton ? 'primary' : 'plain', () => answer(index)))
    const row = element('div', { className: 'dialog-actions' }, ...choices.toReversed())
    modal.box.addEventListener('keydown', event => focusNeighbour(event, choices))
    modal.box.prepend(drawing(SIGNS[type], `message-sign is-${type}`))
    const text = element(
      'div',
      { id: `${modal.box.getAttribute('aria-labelledby')}-text`, className: 'message-text' },
      ...lines.map(line => element('p', {}, line)),
    )
    modal.box.setAttribute('aria-describedby', text.id)
    modal.box.append(text, row)
    if (buttons.length > 1 && defaultButton === cancelButton) {
      modal.show(modal.box)
      void untilRest(modal.box, row).then(() => choices[defaultButton]!.focus())
    } else modal.show(choices[defaultButton]!)
  })
}

/** Nothing shall happen unless the user wants it: an arrow and Enter that were meant for his text would agree. */
function untilRest(box: HTMLElement, buttons: HTMLElement): Promise<void> {
  buttons.inert = true
  return new Promise(resolve => {
    const end = (): void => {
      box.removeEventListener('keydown', wait)
      buttons.inert = false
      resolve()
    }
    let timer = setTimeout(end, REST_MS)
    const wait = (): void => {
      clearTimeout(timer)
      timer = setTimeout(end, REST_MS)
    }
    box.addEventListener('keydown', wait)
  })
}

export function messageIsOver(passing: number): void {
  passingBoxes.get(passing)?.()
}

/** The first button stands last in the row. */
function focusNeighbour({ key }: KeyboardEvent, buttons: HTMLButtonElement[]): void {
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return
  const step = (key === 'ArrowRight') === isRightToLeft() ? 1 : -1
  const at = buttons.indexOf(document.activeElement as HTMLButtonElement)
  buttons[(at + step + buttons.length) % buttons.length]!.focus()
}
