// Screen tips for every element that carries `data-tip`: one tip element and one watch for the whole page.
//
//   data-tip="Bold"  data-tip-kbd="Ctrl+B"  data-tip-detail="a second line"
//   data-tip-anchor=".icon"   a descendant that the tip is placed against
//   data-tip-place="right"    beside the element instead of below it

import './screen-tips.css'

const INITIAL_DELAY_MS = 500
const RESHOW_DELAY_MS = 100
/**
 * Counted from the moment a visible tip is hidden. A tip hidden at 2000 ms lets the next element
 * use the short delay until 2500 ms.
 */
const WARM_WINDOW_MS = 500
const AUTO_HIDE_MS = 5000
const OFFSET_PX = 6
const EDGE_PAD_PX = 4

/** Answers the function that takes the screen tips away again. */
export function installScreenTips(page: Document): () => void {
  const view = page.defaultView!
  let tip: HTMLElement | undefined
  let showTimer: number | undefined
  let autoHideTimer: number | undefined
  // The element whose tip is waiting or visible. `hide` empties it, and a waiting timer compares
  // against it before it shows anything.
  let anchor: Element | null = null
  /** The element at the pointer at the last press or key: its tip stays away until the pointer has been elsewhere. */
  let suppressed: Element | null = null
  let warmUntil = 0

  const hide = (): void => {
    view.clearTimeout(showTimer)
    view.clearTimeout(autoHideTimer)
    // Cancelling a tip that was still waiting opens no warm window, so sweeping the pointer across
    // a toolbar does not bring tips up early.
    if (tip?.hasAttribute('data-shown')) {
      tip.removeAttribute('data-shown')
      warmUntil = Date.now() + WARM_WINDOW_MS
    }
    anchor = null
  }

  const show = (element: Element): void => {
    const text = element.getAttribute('data-tip')
    if (!text) return
    if (!tip?.isConnected) tip = makeTip(page)
    fillTip(tip, [text, element.getAttribute('data-tip-kbd'), element.getAttribute('data-tip-detail')])
    placeTip(tip, element, view)
    tip.setAttribute('data-shown', '')
    view.clearTimeout(autoHideTimer)
    autoHideTimer = view.setTimeout(hide, AUTO_HIDE_MS)
  }

  const onOver = (event: Event): void => {
    const tipped = event.target instanceof view.Element ? event.target.closest('[data-tip]') : null
    if (suppressed !== tipped) suppressed = null
    // Moving between the children of one tipped element neither restarts the delay nor hides the
    // tip.
    if (tipped === anchor) return
    hide()
    if (!tipped || tipped === suppressed) return
    anchor = tipped
    const delay = Date.now() < warmUntil ? RESHOW_DELAY_MS : INITIAL_DELAY_MS
    showTimer = view.setTimeout(() => anchor === tipped && tipped.isConnected && show(tipped), delay)
  }
  const onOut = (event: Event): void => {
    // With a related target the pointer has merely gone to another element, and `onOver` deals
    // with that. Without one it has left the page.
    if ((event as PointerEvent).relatedTarget) return
    suppressed = null
    hide()
  }
  const onDown = (): void => {
    // Read before `hide`, which empties `anchor`.
    suppressed = anchor
    hide()
    // Has to follow `hide`, which may just have opened a warm window. After a press the next tip
    // waits the full delay.
    warmUntil = 0
  }

  // Scroll events of inner elements do not bubble, so the page hears them by capture.
  const onPage = { pointerover: onOver, pointerout: onOut, pointerdown: onDown, keydown: onDown, scroll: hide }
  const onWindow = { blur: hide, resize: hide }
  for (const [name, handler] of Object.entries(onPage)) page.addEventListener(name, handler, true)
  for (const [name, handler] of Object.entries(onWindow)) view.addEventListener(name, handler)
  return () => {
    for (const [name, handler] of Object.entries(onPage)) page.removeEventListener(name, handler, true)
    for (const [name, handler] of Object.entries(onWindow)) view.removeEventListener(name, handler)
    hide()
    tip?.remove()
  }
}

function makeTip(page: Document): HTMLElement {
  const tip = page.createElement('div')
  tip.className = 'ui-tip'
  tip.setAttribute('role', 'tooltip')
  // `fillTip` finds these parts by index, so their order must match its list of texts: text,
  // shortcut, detail.
  for (const name of ['ui-tip-text', 'ui-tip-shortcut', 'ui-tip-detail']) {
    const part = page.createElement('span')
    part.className = name
    tip.append(part)
  }
  page.body.append(tip)
  return tip
}

function fillTip(tip: HTMLElement, texts: readonly (string | null)[]): void {
  texts.forEach((text, index) => {
    const part = tip.children[index] as HTMLElement
    part.textContent = text
    part.hidden = !text
  })
}

function placeTip(tip: HTMLElement, element: Element, view: Window): void {
  const selector = element.getAttribute('data-tip-anchor')
  const box = ((selector && element.querySelector(selector)) || element).getBoundingClientRect()
  // Back to the corner before measuring, so that the previous place has no influence on the size.
  tip.style.left = '0px'
  tip.style.top = '0px'
  const { width, height } = tip.getBoundingClientRect()
  const furthestLeft = view.innerWidth - width - EDGE_PAD_PX
  const furthestTop = view.innerHeight - height - EDGE_PAD_PX
  let left: number
  let top: number
  if (element.getAttribute('data-tip-place') === 'right') {
    left = box.right + OFFSET_PX
    // In a window 800 wide, a tip 100 wide may start at 696 at most. Beside a box from 670 to 700
    // it would start at 706, so it goes to the left, at 564.
    if (left > furthestLeft) left = Math.max(EDGE_PAD_PX, box.left - width - OFFSET_PX)
    top = Math.max(EDGE_PAD_PX, Math.min(furthestTop, box.top + (box.height - height) / 2))
  } else {
    left = Math.max(EDGE_PAD_PX, Math.min(furthestLeft, box.left + (box.width - width) / 2))
    top = box.bottom + OFFSET_PX
    if (top > furthestTop) top = box.top - height - OFFSET_PX
  }
  tip.style.left = `${Math.round(left)}px`
  tip.style.top = `${Math.round(top)}px`
}
