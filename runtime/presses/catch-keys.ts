// Keeps keys from a document, and tells of them instead. What accents and input methods write goes past every listener, into the field that
// has the keyboard. So a field of this module has it meanwhile, and the document does not notice.

import { isAccent } from './accents'
import { type EarlyKey, IS_MAC, type KeyPress, isComposed, isPressedByProgram, modifiersOf, placeOf, pressOf, pressOfText } from './press'
import { keepFocusQuiet, quietly, wayBackTo } from './quiet-focus'

const LOOK = { position: 'fixed', top: '0', width: '1px', height: '1px', padding: '0', border: '0', opacity: '0', pointerEvents: 'none' }

/** As modifiers are added up. */
const ALT = 1

const WRITING_EVENTS = ['beforeinput', 'input', 'compositionstart', 'compositionupdate', 'compositionend'] as const

/**
 * To be called before anybody else listens. `at` is the time of the press, counted from the document's start. The answered field can have the
 * keyboard also when the document has no use for it.
 */
export function catchKeys(isKept: (event: KeyboardEvent) => boolean, tell: (key: EarlyKey, at: number) => void): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.tabIndex = -1
  Object.assign(field.style, LOOK)
  /** What it writes is still to come. */
  let begun: KeyboardEvent | undefined
  let giveBack: (() => void) | undefined
  /** Released alone, it leads to the menus. */
  let alt: KeyboardEvent | undefined

  const borrowKeyboard = (): void => {
    const lender = document.activeElement
    if (lender === field || !(lender instanceof HTMLElement) || !(lender.isContentEditable || lender.matches('input, textarea'))) return
    const goBack = wayBackTo(lender)
    giveBack = () => {
      giveBack = undefined
      if (document.activeElement === field) goBack()
      field.remove()
    }
    // All else is out of reach while a dialog is open.
    ;(lender.closest('dialog') ?? document.documentElement).append(field)
    quietly(() => field.focus({ preventScroll: true }))
  }

  /** `isAlone`: an accent, without its letter. */
  const takeWritten = (isAlone = false): void => {
    const text = field.value
    field.value = ''
    if (text === '') return
    const letter = /^.$/u.test(text) ? pressOfText(text) : { written: text }
    // The document that had the keyboard before may have heard the key.
    const place = begun ? placeOf(begun) : ''
    tell(isAlone ? { accent: text, place } : letter, begun?.timeStamp ?? performance.now())
    begun = undefined
    if (giveBack) giveBack()
    // The browser would add it to the next letter, which may be pressed elsewhere.
    else if (isAlone && document.activeElement === field)
      quietly(() => {
        field.blur()
        field.focus({ preventScroll: true })
      })
  }

  addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted) return
      // The keyboard has moved before the browser could write an accent, or moves now, since the program presses a key.
      if (begun && isComposed(begun)) tell({ accent: '', place: placeOf(begun) }, begun.timeStamp)
      if (!isComposed(event)) giveBack?.()
      begun = alt = undefined
      if (isPressedByProgram(event) || !isKept(event)) return
      event.stopImmediatePropagation()
      if (event.key === 'Alt' && modifiersOf(event) <= ALT) alt = event
      // So it is called where the browser writes nothing until the letter comes, or does not know yet that there is a field.
      if (event.key === 'Dead' && !IS_MAC) return tell({ accent: '', place: placeOf(event) }, event.timeStamp)
      if (isComposed(event)) {
        begun = event
        return borrowKeyboard()
      }
      const key = pressOf(event)
      // An accent before it may have changed what it writes. Enter and the space bar would press a button.
      if (key?.text?.trim()) return void (begun = event)
      event.preventDefault()
      if (key) tell(key, event.timeStamp)
    },
    true,
  )
  const tellAlt = ({ key, code, keyCode, timeStamp }: KeyboardEvent, half?: KeyPress['half']): void =>
    tell({ key, code, keyCode, modifiers: 0, isKeypad: false, chords: [key], half }, timeStamp)
  addEventListener(
    'keyup',
    event => {
      if (event.key === 'Alt' && event.isTrusted && !isPressedByProgram(event)) {
        if (alt) tellAlt(alt)
        else if (isKept(event)) tellAlt(event, 'released')
      }
      alt = undefined
    },
    true,
  )
  addEventListener(
    'keypress',
    event => {
      if (!begun || !event.isTrusted || isPressedByProgram(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      tell(isComposed(begun) ? pressOfText(event.key) : { ...pressOf(begun)!, key: event.key, text: event.key }, begun.timeStamp)
      begun = undefined
    },
    true,
  )
  // When the keyboard goes on to another page between the press of a letter and what it writes, the browser drops that.
  addEventListener('blur', ({ target }) => {
    if (target !== window) return
    if (alt) tellAlt(alt, 'pressed')
    alt = undefined
    if (!begun || isComposed(begun)) return
    tell(pressOf(begun)!, begun.timeStamp)
    begun = undefined
  })
  keepFocusQuiet()
  for (const name of WRITING_EVENTS)
    addEventListener(
      name,
      event => {
        if (event.target !== field) return
        event.stopImmediatePropagation()
        if (name === 'compositionend') takeWritten()
        if (name !== 'input') return
        const { isComposing } = event as InputEvent
        if (!isComposing || isAccent(field.value)) takeWritten(isComposing)
      },
      true,
    )
  // Half a word of an input method, too.
  field.addEventListener('blur', () => takeWritten())
  return field
}
