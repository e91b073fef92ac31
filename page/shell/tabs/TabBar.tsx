// The top band of the window: a tab for the home screen and for every open document. The main process owns the list; only a tab
// that the user drags is moved here at once, until the next list confirms it.

import { ChevronDown, House, Plus, X } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type MouseEvent, type PointerEvent } from 'react'
import type { TabInfo } from '../../../main/shell/channels'
import { useI18n } from '../strings'
import { IconButton, KindIcon, placeAfterKey } from '../../ui'
import { dragTab, moveItem, shiftOf, type Drag, type TabBox } from './tab-drag'
import './tab-bar.css'

/**
 * In pixels, either way from where the press began: 3 is still a plain press, 4 begins a drag.
 * Once a drag has begun this is no longer asked, so the tab can be led back to its place.
 */
const DRAG_THRESHOLD_PX = 4

/**
 * One pointer held down on a document's tab. It lives in a ref, so the handlers read the newest
 * state without waiting for a drawing.
 */
interface Press {
  pointerId: number
  tabId: string
  from: number
  startX: number
  /**
   * Empty until the drag begins, then measured once. The places must be those at rest: a later
   * measurement would include the shifts that the drag itself has caused.
   */
  boxes: readonly TabBox[]
  /**
   * Unset while the press is still a plain one. `endPress` tells the two apart by it.
   */
  drag?: ShownDrag
}

/** Distances grow along the writing direction; on the screen that may be leftwards. */
type ShownDrag = Drag & { direction: 1 | -1 }

export function TabBar({ tabs: listed }: { tabs: readonly TabInfo[] }) {
  const { t } = useI18n()
  const strip = useRef<HTMLDivElement>(null)
  // The order after a drop, kept with the very list it was made from. A new list from the main
  // process is another array, so the comparison fails and the local order lapses without being
  // cleared.
  const [moved, setMoved] = useState<{ of: readonly TabInfo[]; tabs: readonly TabInfo[] }>()
  const tabs = moved?.of === listed ? moved.tabs : listed
  const press = useRef<Press>(undefined)
  const [drag, setDrag] = useState<ShownDrag>()
  const shown = tabs.find(({ active }) => active)
  const activeId = shown?.id

  useReportedPresses()
  useSidewaysWheel(strip)
  // Without dependencies, so after each drawing: a changed title or order may alter what lies
  // below Home. Scrolling draws nothing and is handled by `onScroll`.
  useLayoutEffect(() => markCovered(strip.current!))
  // The tab under the pointer may be closed while it is held. Its press ends here, so that no drag
  // of a missing tab stays on the screen.
  useLayoutEffect(() => {
    if (!press.current || listed.some(tab => tab.id === press.current!.tabId)) return
    press.current = undefined
    setDrag(undefined)
  }, [listed])
  // Not during a press, where scrolling would pull the tab from under the pointer. `endPress`
  // catches up on it when there was no drag.
  useEffect(() => {
    if (!press.current) showActiveTab(strip.current)
  }, [activeId])
  // A narrower strip could otherwise leave the tab in front out of sight.
  useEffect(() => {
    const observer = new ResizeObserver(() => showActiveTab(strip.current))
    observer.observe(strip.current!)
    return () => observer.disconnect()
  }, [])

  const onDown = (event: PointerEvent<HTMLDivElement>, tab: TabInfo, from: number): void => {
    // Other buttons neither choose nor drag a tab; `onPress` has dealt with them by now.
    if (event.button !== 0) return
    // Also a document that is in front: the press has taken the keyboard from it.
    if (!tab.active || tab.kind !== 'home') void ruVadazeTabs.activate(tab.id)
    if (tab.kind === 'home') return
    press.current = { pointerId: event.pointerId, tabId: tab.id, from, startX: event.clientX, boxes: [] }
    // Moves keep coming to this tab when the pointer leaves it. Losing the capture ends the press
    // without a drop.
    event.currentTarget.setPointerCapture(event.pointerId)
  }
  const onMove = (event: PointerEvent): void => {
    const pressed = press.current
    // Without a press the left side is undefined, so this also turns away mere hovering, as well
    // as a second finger.
    if (pressed?.pointerId !== event.pointerId || !strip.current) return
    // From the beginning of the press, not from the last event, so that what `dragTab` cuts off at
    // the ends does not add up.
    const distance = event.clientX - pressed.startX
    if (!pressed.drag) {
      if (Math.abs(distance) < DRAG_THRESHOLD_PX) return
      pressed.boxes = measureTabs(strip.current)
    }
    const direction = directionOf(strip.current)
    // Turns screen pixels into a distance along the writing direction: 30 to the left is -30 from
    // left to right, but 30 from right to left.
    pressed.drag = { ...dragTab(pressed.boxes, pressed.from, distance * direction), direction }
    setDrag(pressed.drag)
  }
  // `isMeant` is true for a released pointer only; a cancelled one or a lost capture puts the tab
  // back.
  const endPress = (event: PointerEvent, isMeant: boolean): void => {
    const pressed = press.current
    if (pressed?.pointerId !== event.pointerId) return
    // Cleared first: after a release the browser also reports the lost capture, and that second
    // call must find no press.
    press.current = undefined
    if (!pressed.drag) return showActiveTab(strip.current)
    setDrag(undefined)
    const { from, target } = pressed.drag
    if (!isMeant || target === from) return
    // Shows the new order at once, so the tab does not jump back while the main process is
    // answering. Places count Home as 0.
    setMoved({ of: listed, tabs: moveItem(tabs, from, target) })
    void ruVadazeTabs.reorder(pressed.tabId, target)
  }

  /** The Tab key stops here once: at the tab in front. */
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    // One title for each tab in the same order, so `at` is a place in `tabs` too. With the focus
    // on another button it is -1, and the key is left alone.
    const titles = [...event.currentTarget.querySelectorAll<HTMLElement>('.tab-title')]
    const at = titles.indexOf(event.target as HTMLElement)
    if (at < 0) return
    const next = placeAfterKey(event, at, titles.length)
    if (next !== undefined) titles[next]!.focus()
    else if (event.key === 'Delete' && tabs[at]!.closable) void ruVadazeTabs.close(tabs[at]!.id)
    else return
    // Reached only when the key has done something here; others keep their usual effect.
    event.preventDefault()
  }

  /** Every press here takes the keyboard from the document in front. One on a tab gives it to that tab. */
  const onPress = ({ button, target }: PointerEvent): void => {
    // Runs in the capture phase, thus before the close button stops the event. A press with
    // another button counts as beside the tab, even on its title.
    const isOnTab = button === 0 && (target as Element).closest('.tab') && !(target as Element).closest('.tab-close')
    if (!isOnTab && shown && shown.kind !== 'home') void ruVadazeTabs.activate(shown.id)
  }

  /** Back to the document, as from everything else around it. */
  const onLeave = ({ key }: KeyboardEvent): void => {
    if ((key === 'Escape' || key === 'F6') && shown) void ruVadazeTabs.activate(shown.id)
  }

  // `shiftOf` answers distances along the writing direction; the factor turns them back into
  // screen pixels, so 100 becomes -100px from right to left. A click with `detail` 0 comes from
  // the keyboard.
  return (
    <header className="tab-bar" data-dragging={drag ? '' : undefined} onPointerDownCapture={onPress} onKeyDown={onLeave}>
      <div className="tab-strip" ref={strip} onKeyDown={onKeyDown} onScroll={({ currentTarget }) => markCovered(currentTarget)}>
        {tabs.map((tab, index) => (
          <div
            key={tab.id}
            className="tab"
            data-kind={tab.kind}
            data-active={tab.active ? '' : undefined}
            data-dragged={drag?.from === index ? '' : undefined}
            style={drag && { translate: `${shiftOf(index, drag) * drag.direction}px` }}
            onPointerDown={event => onDown(event, tab, index)}
            onPointerMove={onMove}
            onPointerUp={event => endPress(event, true)}
            onPointerCancel={event => endPress(event, false)}
            onLostPointerCapture={event => endPress(event, false)}
          >
            {/* The press has activated it already; the click serves the keyboard. */}
            <button
              type="button"
              className="tab-title"
              tabIndex={tab.active ? 0 : -1}
              aria-current={tab.active ? 'page' : undefined}
              title={tab.title}
              onClick={event => event.detail === 0 && void ruVadazeTabs.activate(tab.id)}
            >
              {tab.kind === 'home' ? <House aria-hidden /> : <KindIcon kind={tab.kind} sizePx={16} />}
              <span dir="auto">{tab.title}</span>
            </button>
            {tab.closable && (
              <button
                type="button"
                className="tab-close"
                tabIndex={-1}
                title={t('closeTab')}
                aria-label={t('closeTab')}
                aria-description={tab.title}
                onPointerDown={event => event.stopPropagation()}
                onClick={() => void ruVadazeTabs.close(tab.id)}
              >
                <X aria-hidden />
              </button>
            )}
          </div>
        ))}
        <IconButton className="tab-new" size="small" icon={<Plus />} label={t('newTab')} onClick={below(ruVadazeTabs.showNewMenu)} />
      </div>
      <IconButton size="small" icon={<ChevronDown />} label={t('tabList')} onClick={below(ruVadazeTabs.showMenu)} />
    </header>
  )
}

/** The main process closes the pop-overs of the other pages. */
function useReportedPresses(): void {
  // Listens in the capture phase, because the close button stops its event from bubbling. Removing
  // the listener needs the same `true`.
  useEffect(() => {
    const report = (): void => ruVadazeTabs.notifyChromePressed()
    document.addEventListener('pointerdown', report, true)
    return () => document.removeEventListener('pointerdown', report, true)
  }, [])
}

/** A wheel turns the tabs sideways when they do not fit. React's own wheel events cannot keep the page from scrolling. */
function useSidewaysWheel(strip: React.RefObject<HTMLDivElement | null>): void {
  useEffect(() => {
    const element = strip.current!
    const onWheel = (event: WheelEvent): void => {
      // Leaves the wheel to the browser when all tabs fit or when the movement is already mostly
      // sideways.
      if (element.scrollWidth <= element.clientWidth || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return
      event.preventDefault()
      // From right to left `scrollLeft` runs from 0 into negative numbers, so a turn of 100 must
      // subtract 100 to go towards the last tab.
      element.scrollLeft += event.deltaY * directionOf(element)
    }
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [strip])
}

/**
 * Makes a click handler that opens a menu at the lower left corner of the pressed button, in whole
 * pixels of the page's window.
 */
function below(showMenuAt: (x: number, y: number) => Promise<void>): (event: MouseEvent) => void {
  return ({ currentTarget }) => {
    const { left, bottom } = currentTarget.getBoundingClientRect()
    void showMenuAt(Math.round(left), Math.round(bottom))
  }
}

/**
 * With "nearest" it scrolls just as far as needed, and not at all when the tab is in full view.
 * Without a strip or an active tab nothing happens.
 */
function showActiveTab(strip: HTMLElement | null): void {
  strip?.querySelector('[data-active]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

/** Tabs whose beginning has gone below Home. */
function markCovered(strip: HTMLElement): void {
  // Home must be the first tab, as the two lists are matched by place. With Home at 0 and 60 wide,
  // a tab beginning at 40 is covered and one at 60 is not.
  const [home, ...others] = measureTabs(strip)
  const tabs = strip.querySelectorAll('.tab:not([data-kind="home"])')
  for (const [at, { start }] of others.entries()) tabs[at]!.toggleAttribute('data-covered', start < home!.start + home!.width)
}

/**
 * From right to left the right edge is the beginning, negated so that places still grow: edges at
 * 800 and 700 become -800 and -700. Scrolling and shifts are included.
 */
function measureTabs(strip: HTMLElement): TabBox[] {
  const isForward = directionOf(strip) === 1
  return [...strip.querySelectorAll('.tab')].map(tab => {
    const { left, right, width } = tab.getBoundingClientRect()
    return { start: isForward ? left : -right, width }
  })
}

/**
 * Read anew at each call, since the page's direction changes with its language.
 */
function directionOf(element: Element): 1 | -1 {
  return getComputedStyle(element).direction === 'rtl' ? -1 : 1
}
