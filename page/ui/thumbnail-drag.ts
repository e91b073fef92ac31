// Thumbnails, and rows of other lists with `data-movable`, are dragged to another place: a line shows where they will land.

import type { CSSProperties, PointerEvent } from 'react'

const DRAG_PX = 4
/** So near to its edges the list scrolls. */
const EDGE_PX = 40
const SCROLL_PX = 10

export interface ThumbnailDrag {
  list: HTMLElement
  isGrid: boolean
  /** Nothing when the drag has ended. */
  showLine: (line: CSSProperties | undefined) => void
  /** `place` tells how many thumbnails stand before. */
  drop: (place: number) => void
}

/** Begins with a press, which may still turn out to be a click. Escape ends it without a change. */
export function dragThumbnails(press: PointerEvent, { list, isGrid, showLine, drop }: ThumbnailDrag): void {
  let [x, y] = [press.clientX, press.clientY]
  let hasMoved = false
  const show = (): void => showLine(lineAt(list, placeAt(list, x, y, isGrid), isGrid))
  const scroll = (): void => {
    const { top, bottom } = list.getBoundingClientRect()
    const step = y < top + EDGE_PX ? -SCROLL_PX : y > bottom - EDGE_PX ? SCROLL_PX : 0
    if (!hasMoved || step === 0) return
    list.scrollBy({ top: step })
    show()
  }
  const timer = setInterval(scroll, 16)
  const listening = new AbortController()
  const { signal } = listening
  const end = (): void => {
    clearInterval(timer)
    listening.abort()
    showLine(undefined)
  }
  const listen = <Name extends keyof WindowEventMap>(name: Name, listener: (event: WindowEventMap[Name]) => void): void =>
    window.addEventListener(name, listener, { signal, capture: true })

  listen('pointermove', event => {
    ;[x, y] = [event.clientX, event.clientY]
    hasMoved ||= Math.hypot(x - press.clientX, y - press.clientY) > DRAG_PX
    if (hasMoved) show()
  })
  listen('pointerup', () => {
    end()
    if (hasMoved) drop(placeAt(list, x, y, isGrid))
  })
  listen('pointercancel', end)
  listen('keydown', event => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    end()
  })
}

export function optionsOf(list: Element): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>('[role=option], [data-movable]')]
}

function placeAt(list: HTMLElement, x: number, y: number, isGrid: boolean): number {
  const isForward = !list.matches(':dir(rtl)')
  const boxes = optionsOf(list).map(option => option.getBoundingClientRect())
  const next = boxes.findIndex(({ top, bottom, left, right }) => {
    if (!isGrid) return y < (top + bottom) / 2
    const isBefore = isForward ? x < (left + right) / 2 : x > (left + right) / 2
    return y < top || (y <= bottom && isBefore)
  })
  return next < 0 ? boxes.length : next
}

/** Between two thumbnails, in the list's own coordinates. */
function lineAt(list: HTMLElement, place: number, isGrid: boolean): CSSProperties {
  const options = optionsOf(list)
  const isEnd = place === options.length
  const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = options[isEnd ? place - 1 : place]!
  const halfGap = (parseFloat(getComputedStyle(list).rowGap) || 0) / 2
  if (!isGrid) return { left, width, top: isEnd ? top + height + halfGap : top - halfGap, height: 2 }
  const isAfter = isEnd === !list.matches(':dir(rtl)')
  return { top, height, left: isAfter ? left + width + halfGap : left - halfGap, width: 2 }
}
