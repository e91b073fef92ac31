// Whoever asks for a new slide writes on without waiting for it. Until it is there its keys are held, and pressed again afterwards.

import { OWN_SHORTCUT } from '../../../runtime/page-keys'
import { isOtherTextField, regionOf } from '../../editor'
import type { SlidesDesk } from '../desk/desk'
import type { FieldText } from './field-text'

/** What an input method or a dead key hands over comes as text. */
type Held = KeyboardEvent | string

/** The clipboard answers only to keys that were really pressed. */
const CLIPBOARD_KEYS = /^[cvx]$/i
const HISTORY_KEYS = /^[yz]$/i
/** A slide that never comes takes no keys for good. */
const PATIENCE_MS = 5_000

/** `field` has the keys of the canvas. Answers what ends it. */
export function holdKeys({ editor }: SlidesDesk, field: HTMLTextAreaElement, fieldText: FieldText): () => void {
  const held: Held[] = []
  let isPressing = false
  let patience: ReturnType<typeof setTimeout> | undefined
  let tellPressed = (): void => undefined

  // The end of a composed letter does not count as trusted, though the browser itself tells of it.
  const mustWait = ({ target }: Event): boolean => !isPressing && target === field && (held.length > 0 || !editor.isThere)
  const hold = (what: Held): void => {
    held.push(what)
    editor.heldKeys ??= new Promise(resolve => (tellPressed = resolve))
    patience ??= setTimeout(() => pressAgain(() => true), PATIENCE_MS)
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    const { key, ctrlKey, metaKey, isComposing } = event
    // The letter itself follows there.
    if (meansSlide(event)) field.focus({ preventScroll: true })
    if (!mustWait(event) || isComposing || key === 'Process' || key === 'Dead' || ((ctrlKey || metaKey) && CLIPBOARD_KEYS.test(key))) return
    event.preventDefault()
    event.stopImmediatePropagation()
    hold(event)
  }
  /** Menus have undoing too, and would do it before the keys that wait. */
  const onShortcut = (event: Event): void => {
    const { detail: press } = event as CustomEvent<KeyboardEvent>
    if (!HISTORY_KEYS.test(press.key) || !mustWait(press)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    hold(press)
  }
  const onText = (event: Event): void => {
    if (!mustWait(event)) return
    event.stopImmediatePropagation()
    if (event.type === 'compositionupdate' || (event as InputEvent).isComposing) return
    const written = fieldText.takeWritten(field)
    const text = event instanceof CompositionEvent ? event.data : written
    if (text !== '') hold(text)
  }
  const pressAgain = (mayPress = () => editor.isThere): void => {
    if (isPressing) return
    isPressing = true
    while (held.length > 0 && mayPress()) {
      const next = held.shift()!
      if (typeof next === 'string') write(next)
      else if (field.dispatchEvent(new KeyboardEvent('keydown', next)) && isLetter(next)) write(next.key)
    }
    isPressing = false
    if (held.length === 0) end()
  }
  const end = (): void => {
    clearTimeout(patience)
    patience = undefined
    editor.heldKeys = undefined
    tellPressed()
  }
  const write = (text: string): void => {
    field.setRangeText(text)
    field.dispatchEvent(new InputEvent('input', { data: text, bubbles: true }))
  }

  const texts = ['input', 'compositionupdate', 'compositionend']
  // Before commands hear of them.
  window.addEventListener('keydown', onKeyDown, true)
  window.addEventListener(OWN_SHORTCUT, onShortcut, true)
  for (const type of texts) window.addEventListener(type, onText, true)
  const endWatch = editor.store.subscribe(() => pressAgain())
  return () => {
    endWatch()
    end()
    window.removeEventListener('keydown', onKeyDown, true)
    window.removeEventListener(OWN_SHORTCUT, onShortcut, true)
    for (const type of texts) window.removeEventListener(type, onText, true)
  }
}

export function focusCanvas(): void {
  document.querySelector<HTMLElement>('.slide-keys')?.focus({ preventScroll: true })
}

/**
 * Whoever writes after a click on a tool means the slide. Not so beside a chat, comments and words to look for; blanks press buttons, an
 * open list is searched by letters, and what lies over the page has no region.
 */
function meansSlide(event: KeyboardEvent): boolean {
  const { target, key } = event
  if (!isLetter(event) || key === ' ' || !(target instanceof Element) || isOtherTextField(target)) return false
  if (target.matches('[role="combobox"][aria-expanded="true"]')) return false
  const region = regionOf(target)
  return region === 'bar' || region === 'slides'
}

/** AltGr counts as Control and Alt at once. */
function isLetter({ key, ctrlKey, metaKey, altKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>): boolean {
  return /^.$/u.test(key) && !metaKey && ctrlKey === altKey
}
