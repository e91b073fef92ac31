// Where an element stands. Lengths are EMU.

export interface Offset {
  x: number
  y: number
  cx: number
  cy: number
}

export interface ElementTransform {
  offset: Offset
  /** 60000ths of a degree, clockwise. */
  rot: number
  flipH: boolean
  flipV: boolean
}

/** The handles of a preset shape, by the names of their guides. */
export type AdjustValues = Record<string, number>
