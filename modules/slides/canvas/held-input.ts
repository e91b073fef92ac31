// Whoever asks for a new slide goes on without waiting for it. Until it is there his keys and presses are held, and made again afterwards.

import { flushSync } from 'react-dom'
import { OWN_SHORTCUT } from '../../../runtime/page-keys'
import { isOtherTextField, regionOf } from '../../editor'
import type { SlidesDesk } from '../desk/desk'
import type { FieldText } from './field-text'
import { fillClipboard, isFillingClipboard, keptData, lastCopied } from './late-copy'

/** The clipboard answers only to keys that were really pressed. What it tells of them waits instead. */
const CLIPBOARD_KEYS = /^[cvx]$/i
const HISTORY_KEYS = /^[yz]$/i

/** What belongs to a press, until the next one. */
const FOLLOWING = ['pointermove', 'pointerup', 'pointercancel', 'mousedown', 'mouseup', 'click', 'dblclick', 'contextmenu'] as const

/** `field` has the keys of the canvas. Answers what ends it. */
export function holdInput({ editor }: SlidesDesk, field: HTMLTextAreaElement, fieldText: FieldText): () => void {
  const { held } = editor
  /** As long as it is held. */
  let press: MouseEvent[] | undefined
  /** The user has clicked elsewhere meanwhile: what has the keyboard there was not opened by a command that waited. */
  let isLeft = false

  // The end of a composed letter does not count as trusted, though the browser itself tells of it.
  const mustWait = ({ target }: Pick<Event, 'target'>): boolean => {
    if (held.isActing) return false
    // Slides that are only passed by need not be drawn first.
    return target === field ? held.isHolding || !editor.isThere : isOnSlides(target) && (held.isHolding || editor.snapshot.coming > 0)
  }
  const holdKey = (event: KeyboardEvent): void => {
    if (event.target === field) isLeft = false
    event.preventDefault()
    event.stopImmediatePropagation()
    held.hold(() => {
      flushSync(() => undefined)
      const opened = event.target === field ? openedField() : undefined
      const isUnused = makeAgain(event, opened)
      if (event.target === field && isUnused && isLetter(event)) write(event.key)
    })
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    const { key, ctrlKey, metaKey, isComposing } = event
    // The letter itself follows there.
    const isForSlide = meansSlide(event)
    if (isForSlide) field.focus({ preventScroll: true })
    if (!mustWait(event) || isComposing || key === 'Process' || key === 'Dead' || ((ctrlKey || metaKey) && CLIPBOARD_KEYS.test(key))) return
    if (event.target === field || !(isForSlide || key === 'Tab')) holdKey(event)
  }
  /** Menus have undoing too, and would do it before the keys that wait. */
  const onShortcut = (event: Event): void => {
    const { detail: key } = event as CustomEvent<KeyboardEvent>
    if (!HISTORY_KEYS.test(key.key) || !mustWait(key)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    holdKey(key)
  }
  const onText = (event: Event): void => {
    if (event.target !== field || !mustWait(event)) return
    event.stopImmediatePropagation()
    if (event.type === 'compositionupdate' || (event as InputEvent).isComposing) return
    const written = fieldText.takeWritten(field)
    const text = event instanceof CompositionEvent ? event.data : written
    if (text !== '') held.hold(() => write(text))
  }
  const onClipboard = (event: ClipboardEvent): void => {
    const { type } = event
    // The whole page is told where no words are selected.
    const target = document.activeElement
    if (!target || isFillingClipboard() || !mustWait({ target })) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const tell = (clipboardData: DataTransfer): void => {
      flushSync(() => undefined)
      target.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }))
    }
    if (type !== 'paste') return held.hold(() => fillClipboard(tell))
    const [pasted, before] = [keptData(event.clipboardData!), lastCopied()]
    // A copy that was asked for earlier may have come only now.
    held.hold(() => tell(lastCopied() === before ? pasted : lastCopied()!))
  }
  /** The field that a command before has opened: what is typed behind that is for it. */
  const openedField = (): Element | undefined => {
    const { activeElement } = document
    return !isLeft && activeElement !== field && isOtherTextField(activeElement) ? activeElement! : undefined
  }
  const write = (text: string): void => {
    if (openedField()) return void document.execCommand('insertText', false, text)
    field.setRangeText(text)
    field.dispatchEvent(new InputEvent('input', { data: text, bubbles: true }))
  }
  const onPress = (event: PointerEvent): void => {
    if (held.isActing) return
    press = undefined
    if (!mustWait(event)) {
      isLeft = held.isHolding
      return
    }
    isLeft = false
    const own = (press = [event] as MouseEvent[])
    event.stopImmediatePropagation()
    if (!isListed(event.target)) {
      // The next keys are for the canvas.
      event.preventDefault()
      field.focus({ preventScroll: true })
    }
    held.hold(() => {
      // The button may still be down.
      if (press === own) press = undefined
      for (const part of own) makeAgain(part)
    })
  }
  const onFollowing = (event: MouseEvent): void => {
    if (!press || held.isActing || (event.type === 'pointermove' && event.buttons === 0)) return
    event.stopImmediatePropagation()
    if (event.type === 'contextmenu') event.preventDefault()
    press.push(event)
  }

  const ending = new AbortController()
  // Before commands hear of them.
  const first = { capture: true, signal: ending.signal }
  window.addEventListener('keydown', onKeyDown, first)
  window.addEventListener(OWN_SHORTCUT, onShortcut, first)
  window.addEventListener('pointerdown', onPress, first)
  for (const type of FOLLOWING) window.addEventListener(type, onFollowing, first)
  for (const type of ['input', 'compositionupdate', 'compositionend']) window.addEventListener(type, onText, first)
  for (const type of ['copy', 'cut', 'paste'] as const) window.addEventListener(type, onClipboard, first)
  const endWatch = editor.store.subscribe(() => held.go())
  return () => {
    endWatch()
    ending.abort()
  }
}

/** Answers whether nobody had a use for it. */
function makeAgain(event: KeyboardEvent | MouseEvent, target?: EventTarget): boolean {
  // What has come has to be seen by whoever hears it.
  flushSync(() => undefined)
  const { constructor, type, timeStamp } = event
  const again = new (constructor as typeof MouseEvent)(type, event)
  // Double clicks are told by it.
  Object.defineProperty(again, 'timeStamp', { value: timeStamp })
  return (target ?? targetNow(event)).dispatchEvent(again)
}

/** A press on the canvas is for what is there by now, and a key in the list for the slide that has come into the place of another. */
function targetNow(event: KeyboardEvent | MouseEvent): EventTarget {
  const target = event.target as Element
  if (event instanceof KeyboardEvent) return target.isConnected ? target : document.activeElement!
  return isListed(target) ? target : (document.elementFromPoint(event.clientX, event.clientY) ?? document.body)
}

/** Not in the fields and on the buttons beside them. */
function isOnSlides(target: EventTarget | null): boolean {
  return (
    isListed(target) ||
    (target instanceof Element && target.closest('.slide-canvas') !== null && !target.closest('button, input, video, audio'))
  )
}

function isListed(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('.slide-list [role=option]') !== null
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
