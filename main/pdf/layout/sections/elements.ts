// What is arranged on a page, and how.

import type { Interval, Rect } from '../measures'
import type { Direction, IrBlock, TextUnit } from '../records'

/** A piece of a line, or a finished block. */
export type LayoutElement = { box: Rect } & ({ unit: TextUnit; block?: undefined } | { unit?: undefined; block: IrBlock })

export interface LayoutColumn {
  box: Rect
  /** In reading order. */
  elements: LayoutElement[]
}

export interface LayoutSection {
  box: Rect
  /** From left to right, whatever the direction. */
  columns: LayoutColumn[]
  /** Between the columns. */
  gutters: Interval[]
  dir: Direction
}

export function byReadingOrder(a: LayoutElement, b: LayoutElement): number {
  return b.box.y1 - a.box.y1 || a.box.x0 - b.box.x0
}
