// From the mouse to a place on a page, whatever way that is turned.

import type { PageShape } from '../engine/messages'
import { mapPoint, turnedView } from '../engine/places'

export interface PagePoint {
  page: number
  /** In points from the upper left corner of the page as the file shows it. */
  x: number
  y: number
}

export interface MousePlace {
  clientX: number
  clientY: number
}

/** `sheet` is a page in the column. With `seenTurns`, the point is one of the page after so many quarter turns. */
export function pointOnSheet(sheet: HTMLElement, shapes: readonly PageShape[], { clientX, clientY }: MousePlace, seenTurns = 0): PagePoint {
  const page = Number(sheet.dataset.page)
  const turns = Number(sheet.dataset.turns)
  const { left, top, width, height } = sheet.getBoundingClientRect()
  const shape = shapes[page]!
  const scale = (turns % 2 === 0 ? width : height) / shape.width
  const [across, down] = [clientX - left - width / 2, clientY - top - height / 2]
  const [fromMiddle, below] = [
    [across, down],
    [down, -across],
    [-across, -down],
    [-down, across],
  ][turns] as [number, number]
  const point = [fromMiddle / scale + shape.width / 2, below / scale + shape.height / 2] as const
  const [x, y] = mapPoint(turnedView(shape, seenTurns), point)
  return { page, x, y }
}

/** Between pages, the next one counts. */
export function sheetNear(column: Element, { clientX, clientY }: MousePlace): HTMLElement | undefined {
  const sheets = [...column.querySelectorAll<HTMLElement>('.pdf-sheet')]
  const distance = (sheet: HTMLElement): number => {
    const { left, top, right, bottom } = sheet.getBoundingClientRect()
    return Math.max(left - clientX, 0, clientX - right) + Math.max(top - clientY, 0, clientY - bottom)
  }
  return sheets.toSorted((one, other) => distance(one) - distance(other))[0]
}
