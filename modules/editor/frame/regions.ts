// Who has the keys. The document has them whenever nothing else asks for them; F6 walks through the regions of the page: whatever has
// the attribute `data-region`, in the page's order.

import { firstStop } from '../../../page/ui'

/** The region of the document: the editor itself says what in it takes the keys. */
export const CONTENT = 'content'
/** Buttons in regions of this kind keep the focus only while the user walks through them by keyboard. */
export const BAR = 'bar'
/** So do those of this kind after a press with the mouse; commands and keys may lead into it. */
export const PANEL = 'panel'

/** What lies over the page takes care of the focus itself. */
const OVERLAY = '.ui-dialog, .ui-popup'
const TEXT_FIELD = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=color])'
const WALKING = /^(?:Tab|F6|Arrow\w+|Home|End)$/
const MODIFIER = /^(?:Shift|Control|Alt|Meta)$/
const LEAVING = /^(?:Escape|Tab)$/

export function regionOf(element: Element): string | undefined {
  return element.closest<HTMLElement>('[data-region]')?.dataset.region
}

/** Fields around the document have a text of their own. */
export function isOtherTextField(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(TEXT_FIELD) && regionOf(target) !== CONTENT
}

/** Answers what ends it. */
export function keepFocusInContent(focusContent: () => void): () => void {
  /** The element of each region that had the focus last. */
  const visited = new WeakMap<Element, HTMLElement>()
  let isWalking = false
  /** What lies over the page now was opened by a key. */
  let isOpenedByKey = false
  let isPressed = false
  /** The last thing that the user did was a press in a panel. */
  let isInPanel = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const givesBack = (region: string | undefined): boolean => region === BAR || (region === PANEL && isInPanel)
  const settle = (): void => {
    if (isPressed || !document.hasFocus() || hasOverlay()) return
    const { activeElement } = document
    if (!activeElement || activeElement === document.body) {
      if (!hasSelectedWords()) focusContent()
    } else if (!isWalking && givesBack(regionOf(activeElement)) && !activeElement.matches(TEXT_FIELD)) focusContent()
  }
  // What was pressed, closed or removed may still give the focus to something.
  const settleSoon = (): void => {
    clearTimeout(timer)
    timer = setTimeout(settle)
  }
  const walk = (step: 1 | -1): void => {
    const regions = regionsInOrder()
    const at = regions.findIndex(region => region === document.activeElement?.closest('[data-region]'))
    for (let moves = 1; moves <= regions.length; moves++) {
      const region = regions[(at + moves * step + regions.length) % regions.length]!
      if (region.dataset.region === CONTENT) return focusContent()
      const last = visited.get(region)
      // A list may have gone on to another of its entries. A field can be a region of its own.
      const target = last?.isConnected && last.tabIndex >= 0 ? last : region.tabIndex >= 0 ? region : firstStop(region)
      if (target) return target.focus()
    }
  }

  /** Escape leads back, unless a field, a list or a tool had a use for it. */
  const leave = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.defaultPrevented || hasOverlay()) return
    if (regionOf(event.target as Element) !== CONTENT) focusContent()
  }

  /** By now the page has answered the click, and on a busy machine the next key comes before any timer. Enter clicks as well, and may be held. */
  const settleClick = ({ detail }: MouseEvent): void => {
    if (detail > 0) settle()
  }

  const listeners: { [Name in keyof DocumentEventMap]?: (event: DocumentEventMap[Name]) => void } = {
    keydown(event) {
      // A modifier is only held for the key that comes next.
      if (MODIFIER.test(event.key)) return
      isInPanel = false
      // Long documents are not searched at every letter.
      isOpenedByKey ||= !hasOverlay()
      // Who leaves a menu is back at its button, and walks on from there.
      if (LEAVING.test(event.key) && hasOverlay()) isWalking = isOpenedByKey
      else isWalking = WALKING.test(event.key) && !hasOverlay()
      // The first letter after a change of tabs may come before the focus: it is written where that is by then.
      const isLetter = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey
      if (isLetter && document.activeElement === document.body && !hasOverlay() && !hasSelectedWords()) focusContent()
      if (event.key !== 'F6' || event.ctrlKey || event.altKey || event.metaKey || document.querySelector('.ui-dialog')) return
      event.preventDefault()
      walk(event.shiftKey ? -1 : 1)
    },
    keyup: ({ key }) => /^(?:Enter| |Escape)$/.test(key) && settleSoon(),
    pointerdown: ({ target }) => {
      isPressed = true
      isInPanel = regionOf(target as Element) === PANEL
      isWalking = false
      isOpenedByKey = false
    },
    pointerup: () => {
      isPressed = false
      settleSoon()
    },
    pointercancel: () => (isPressed = false),
    focusin({ target }) {
      const region = (target as Element).closest('[data-region]')
      if (region) visited.set(region, target as HTMLElement)
      // A menu that has closed returns the focus to its button, and the next key may come at once.
      queueMicrotask(settle)
      settleSoon()
    },
    focusout({ target }) {
      // What had the focus is gone from the page, a search bar that was closed for one.
      queueMicrotask(() => (target as Element).isConnected || settle())
      settleSoon()
    },
  }
  for (const [name, listener] of Object.entries(listeners)) document.addEventListener(name, listener as EventListener, true)
  document.addEventListener('keydown', leave)
  document.addEventListener('click', settleClick)
  return () => {
    clearTimeout(timer)
    document.removeEventListener('keydown', leave)
    document.removeEventListener('click', settleClick)
    for (const [name, listener] of Object.entries(listeners)) document.removeEventListener(name, listener as EventListener, true)
  }
}

/** A list of pages at the side of the document stands inside its region, and comes before it. */
function regionsInOrder(): HTMLElement[] {
  const regions = [...document.querySelectorAll<HTMLElement>('[data-region]')].filter(region => region.checkVisibility())
  const list = regions.findIndex(region => region.matches(`[data-region=${CONTENT}] > :first-child`))
  return list > 0 ? regions.toSpliced(list - 1, 2, regions[list]!, regions[list - 1]!) : regions
}

function hasOverlay(): boolean {
  return document.querySelector(OVERLAY) !== null
}

/** Whether words are selected in a text that cannot be written, where they are about to be copied. */
function hasSelectedWords(): boolean {
  const selection = getSelection()
  const place = selection?.anchorNode
  const element = place instanceof HTMLElement ? place : place?.parentElement
  return selection?.isCollapsed === false && !element?.isContentEditable
}
