// Pieces of text lines, which detectors of columns and tables work with.

import type { Rect } from '../measures'
import type { ExtractedChar } from './extracted-page'

/** A line as the page drew it. */
export interface RawLine {
  /** In the order of the page's content, spaces among them. */
  chars: ExtractedChar[]
  baseline: number
  box: Rect
  endsWithHyphen: boolean
  /** To the edge of its column: gaps part no cells there. */
  isStretched?: true
}

/** A piece of a line that wide gaps separate from the rest. */
export interface TextUnit {
  /** From left to right, with the spaces after them. */
  chars: ExtractedChar[]
  box: Rect
  baseline: number
  /** Index of its raw line. */
  lineIndex: number
  fontSize: number
}

/** Units on one baseline, from left to right. */
export interface UnitRow {
  units: TextUnit[]
  box: Rect
  baseline: number
}
