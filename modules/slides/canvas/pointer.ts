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

  painted({ clientX, clientY }: MouseEvent): Element[] {
    return document.elementsFromPoint(clientX, clientY).filter(element => element.closest('.painted-slide'))
  }
}

const DOUBLE_CLICK_MS = 500
const SAME_PLACE_PX = 5

let last = { time: -Infinity, x: 0, y: 0, count: 0 }

/** Browsers count them for the events of mice only, which come after those of pointers. */
export function countClicks({ timeStamp: time, clientX: x, clientY: y }: PointerEvent): number {
  const isNext = time - last.time < DOUBLE_CLICK_MS && Math.hypot(x - last.x, y - last.y) < SAME_PLACE_PX
  last = { time, x, y, count: isNext ? last.count + 1 : 1 }
  return last.count
}
