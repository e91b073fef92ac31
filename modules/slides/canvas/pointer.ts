// Between the screen and the slide.

import type { RenderSlide } from '../../../main/slides/render/channels'
import type { Point } from '../deck/places'

export class Pointer {
  readonly #rect: DOMRect
  readonly #perPx: number

  /** `sheet` is the element that the slide fills; `clicks` are 2 for the second press of a double click. */
  constructor(
    readonly sheet: HTMLElement,
    slide: RenderSlide,
    readonly clicks = 1,
  ) {
    this.#rect = sheet.getBoundingClientRect()
    this.#perPx = slide.widthPx / this.#rect.width
  }

  point({ clientX, clientY }: MouseEvent): Point {
    return { x: (clientX - this.#rect.left) * this.#perPx, y: (clientY - this.#rect.top) * this.#perPx }
  }

  /** How far the pointer has gone on the slide. */
  between(press: PointerEvent, event: PointerEvent): Point {
    const [from, to] = [this.point(press), this.point(event)]
    return { x: to.x - from.x, y: to.y - from.y }
  }

  /** So many pixels of the screen, on the slide. */
  screenPx(count: number): number {
    return count * this.#perPx
  }

  /** From the uppermost element down. A line, or the edge of an empty shape, is hard to hit, and found from beside it too. */
  painted({ clientX, clientY }: MouseEvent): Element[] {
    const hit = document.elementsFromPoint(clientX, clientY).filter(element => element.closest('.painted-slide'))
    // Letters are meant themselves.
    if (hit[0]?.closest('[data-text]')) return hit
    const beside = BESIDE.map(([x, y]) => document.elementFromPoint(clientX + x, clientY + y))
    const line = beside.find(element => element?.closest('.painted-slide') && isLine(element) && !(hit[0] && isAbove(hit[0], element)))
    return line ? [line, ...hit] : hit
  }
}

/** The nearest points first. */
const BESIDE = [1, 2, 3, 4].flatMap(px => [
  [px, 0],
  [-px, 0],
  [0, px],
  [0, -px],
]) as [number, number][]

function isLine(element: Element): boolean {
  return element.getAttribute('fill') === 'none' && element.hasAttribute('stroke')
}

function isAbove(element: Element, other: Element): boolean {
  return (other.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
}

const DOUBLE_CLICK_MS = 500
const SAME_PLACE_PX = 5

const NO_CLICK = { time: -Infinity, x: 0, y: 0, count: 0 }
let last = NO_CLICK

/** Browsers count them for the events of mice only, which come after those of pointers. */
export function countClicks({ timeStamp: time, clientX: x, clientY: y }: PointerEvent): number {
  const isNext = time - last.time < DOUBLE_CLICK_MS && Math.hypot(x - last.x, y - last.y) < SAME_PLACE_PX
  last = { time, x, y, count: isNext ? last.count + 1 : 1 }
  return last.count
}

/** The next click is a first one, wherever it is: something else was pressed. */
export function forgetClicks(): void {
  last = NO_CLICK
}
