// The frames of the window's pages. A page that is not shown stays loaded and keeps its timers at full speed, which only
// `visibility` allows; its frame is never moved within the document, because that would load it again.

import { answer, ask } from './document'
import { areKeysKept, getKeyboardPage, hasNobodyKeyboard, keepKeys, setKeyboardPage } from './early-keys'
import { giveFocus, giveIfLost, hasFocus, onFocusTaken, restoreIn } from '../focus'
import { type Modal, createModal } from './modal'

export interface FramedPage {
  id: number
  address: string
  /** The window's own page has none: it fills the content area. */
  bounds?: { x: number; y: number; width: number; height: number }
  isVisible: boolean
  /** It stands in a box with this title, over all others. */
  dialogTitle?: string
  /** The box has come by itself. */
  leavesKeys?: boolean
  /** 1 is the natural size. */
  zoom: number
  fillsScreen?: boolean
}

/** Without "allow-popups" and "allow-top-navigation" a page can neither open a window nor replace this document. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-modals'
/** What others have copied reaches a page only when the user pastes, and his screen only when he chooses it in the browser's dialog. */
const ALLOWED = 'clipboard-write; display-capture; loopback-network'

/** Of thirty documents named at once, the one in sight would wait for all the others. */
const HIDDEN_AT_ONCE = 2
/** After a page in sight has loaded, it still has to show its document. */
const HEAD_START_MS = 2_000

/** Pages opened at once come into sight one after the other. Only the last stays, so none loads before it is clear which that is. */
const CALM_MS = 80

/** A press of the mouse has reached every page by then. */
const PRESS_MS = 100

const frames = new Map<number, HTMLIFrameElement>()
const boxes = new Map<number, Modal>()
/** Frames whose page has not been asked for yet, with its address. */
const waiting = new Map<HTMLIFrameElement, string>()
const loading = new Set<HTMLIFrameElement>()
/** Until then the pages out of sight wait. */
let headStartEnds = 0
/** Until then another page may take the place of the one in sight. */
let calmFrom = 0

/** Answers a function that puts a page into its place, or changes that. */
export function startPages(place: HTMLElement): (page: FramedPage) => void {
  const setPage = (page: FramedPage): void => {
    const known = frames.get(page.id)
    const frame = known ?? newFrame(page)
    const isPassedOver = isInSight(frame) && !page.isVisible && (waiting.has(frame) || loading.has(frame))
    if (isPassedOver) calmFrom = Date.now() + CALM_MS
    setPlace(frame, page)
    if (known) return loadNext()
    // A frame that knows its address when it comes into the document does not load an empty page first.
    waiting.set(frame, page.address)
    loadNext()
    if (page.dialogTitle === undefined) place.append(frame)
    else boxes.set(page.id, openBox(page, page.dialogTitle, frame))
    if (!page.bounds) void showWhenSized(frame)
  }
  answer('setPage', setPage)
  // Answers whether it had the keyboard, which goes to nobody.
  answer('leavePage', (id: number) => {
    const frame = frames.get(id)
    if (!frame || document.activeElement !== frame) return false
    frame.style.visibility = 'hidden'
    frame.blur()
    return true
  })
  answer('removePage', (id: number) => {
    const frame = frames.get(id)
    if (!frame) return
    frame.remove()
    void boxes.get(id)?.close()
    boxes.delete(id)
    frames.delete(id)
    waiting.delete(frame)
    loaded(frame)
  })
  answer('loadPage', loadPage)
  // A page with keys that wait for it may take the keyboard when no other has it. One that has it after a press on a tab loses it here. A
  // menu or dialog keeps it, and the page gets it afterwards.
  answer('mayTakeKeys', async (id: number) => {
    const { activeElement } = document
    const isUnseen = activeElement instanceof HTMLIFrameElement && !isInSight(activeElement)
    if (isUnseen || hasNobodyKeyboard()) keepKeys()
    setKeyboardPage(frames.get(id))
    // Until it has answered, the main process knows that the page has not taken the keyboard itself.
    if (!isUnseen && activeElement instanceof HTMLIFrameElement) await focusPage(id)
    return areKeysKept()
  })
  // It gets the keyboard back to its field. A page that has lost it would take it from whoever has it now.
  answer('pageHasKeyboard', async (id: number) => {
    const frame = frames.get(id)
    if (!frame || (document.activeElement !== frame && !(await hasFocus(frame)))) return false
    setKeyboardPage(frame)
    return restoreIn(frame)
  })
  answer('focusPage', focusPage)
  onFocusTaken(taker => {
    const frame = [...frames.values()].find(({ contentWindow }) => contentWindow === taker)
    if (!frame) return
    if (isInSight(frame)) return setKeyboardPage(frame)
    // A dialog that closes after another page has come into sight returns the keyboard to its own: the user would write unseen.
    const page = getKeyboardPage()
    if (page?.isConnected && isInSight(page)) void giveFocus(page)
    else keepKeys()
  })
  answer('boundsOfPage', (id: number) => frames.get(id)?.getBoundingClientRect().toJSON() as unknown)
  document.addEventListener('fullscreenchange', () => {
    const shown = [...frames].find(([, frame]) => frame === document.fullscreenElement)
    void ask('pageFullScreen', shown?.[0])
  })
  return setPage
}

function focusPage(id: number): Promise<void> {
  const frame = frames.get(id)
  setKeyboardPage(frame)
  // The press on its tab may take the keyboard away again, and leave it with nobody.
  setTimeout(() => frame && document.activeElement === frame && void giveIfLost(frame), PRESS_MS)
  return giveFocus(frame ?? null)
}

function newFrame({ id, fillsScreen }: FramedPage): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', SANDBOX)
  frame.allow = fillsScreen ? `${ALLOWED}; fullscreen` : ALLOWED
  // What got the keyboard before it was there has lost it with its first page.
  frame.addEventListener('load', () => {
    if (document.activeElement !== frame) return
    frame.blur()
    frame.focus({ preventScroll: true })
  })
  frames.set(id, frame)
  return frame
}

/**
 * The browser gives a page its final size only after the window has been painted around it. A window that has shown the frame by then
 * waits for a picture in the old size, and the page's first one is seen a twentieth of a second late.
 */
async function showWhenSized(frame: HTMLIFrameElement): Promise<void> {
  frame.style.opacity = '0'
  // The empty document is there until the page's own process has taken over.
  do await nextPicture()
  while (frame.contentDocument)
  await nextPicture()
  frame.style.opacity = ''
}

function nextPicture(): Promise<number> {
  return new Promise(requestAnimationFrame)
}

function openBox({ id, leavesKeys }: FramedPage, title: string, frame: HTMLIFrameElement): Modal {
  const modal = createModal({ title, className: 'page-box', leavesKeys, dismiss: () => void ask('pageDismissed', id) })
  modal.box.append(frame)
  modal.show(leavesKeys ? modal.box : frame)
  return modal
}

/** The page in sight loads at once, the others when it has no more to do. */
function loadNext(): void {
  const calmMs = calmFrom - Date.now()
  if (calmMs > 0) return void setTimeout(loadNext, calmMs)
  for (const [frame, address] of waiting) if (isInSight(frame)) load(frame, address)
  if ([...loading].some(isInSight) || waiting.size === 0) return
  const waitMs = headStartEnds - Date.now()
  if (waitMs > 0) return void setTimeout(loadNext, waitMs)
  for (const [frame, address] of waiting) if (loading.size < HIDDEN_AT_ONCE) load(frame, address)
}

function load(frame: HTMLIFrameElement, address: string): void {
  waiting.delete(frame)
  loading.add(frame)
  frame.addEventListener('load', () => loaded(frame), { once: true })
  frame.src = address
}

function loaded(frame: HTMLIFrameElement): void {
  if (!loading.delete(frame)) return
  if (isInSight(frame)) headStartEnds = Date.now() + HEAD_START_MS
  loadNext()
}

function isInSight({ style }: HTMLIFrameElement): boolean {
  return style.visibility === 'visible'
}

function setPlace(frame: HTMLIFrameElement, { bounds, isVisible, zoom }: FramedPage): void {
  const { style } = frame
  style.visibility = isVisible ? 'visible' : 'hidden'
  // Zoom enlarges the frame's own measures as well as its page.
  const pixels = (length: number): string => `${length / zoom}px`
  style.left = pixels(bounds?.x ?? 0)
  style.top = pixels(bounds?.y ?? 0)
  style.width = bounds ? pixels(bounds.width) : '100%'
  style.height = bounds ? pixels(bounds.height) : '100%'
  style.zoom = String(zoom)
}

function loadPage(id: number): Promise<void> {
  return new Promise(resolve => {
    const frame = frames.get(id)
    // One that waits for its turn is new in any case.
    if (!frame || waiting.has(frame)) return resolve()
    frame.addEventListener('load', () => resolve(), { once: true })
    // The same address again loads the page again.
    frame.setAttribute('src', frame.src)
  })
}
