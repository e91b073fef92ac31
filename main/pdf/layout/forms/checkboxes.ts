// Small squares that a page draws for a person to tick, with what is in them.

import { holdsCenterOf, rectHeight, rectUnionAll, rectWidth, touchingGroups, type Rect } from '../measures'
import type { PageShapes, ShapeStroke, TextUnit } from '../records'
import { groupStrokes } from '../ruled-tables'
import { isPrintable, makeUnit } from '../units'

const CHECKBOX_MIN_PT = 5
const CHECKBOX_MAX_PT = 18
/** A share of the longer side. */
const CHECKBOX_ASPECT_TOL = 0.35
const CHECKBOX_MAX_STROKES = 8
const TOUCHING_PT = 0.3
/** A form's own field shows itself as one of these. */
const EMPTY_MARKS = ['☐', '○']

export interface Checkbox {
  box: Rect
  isTicked: boolean
}

export function findCheckboxes({ strokes, fills, ignoredPaths }: PageShapes, units: readonly TextUnit[]): Checkbox[] {
  // Boxes below each other are often closer than the sides of one that somebody has drawn by hand.
  const exact = touchingGroups(strokes, TOUCHING_PT).filter(isSquare).map(boxOf)
  const loose = groupStrokes(strokes).filter(isSquare).map(boxOf)
  const squares = [...exact, ...loose.filter(box => !exact.some(other => holdsCenterOf(box, other)))]
  if (squares.length === 0) return []
  const marks = units.flatMap(unit => unit.chars).filter(char => isPrintable(char) && !EMPTY_MARKS.includes(char.text))
  const drawn = [...ignoredPaths, ...fills.map(fill => fill.box), ...marks.map(mark => mark.box)]
  return squares.map(box => ({ box, isTicked: drawn.some(mark => holdsCenterOf(box, mark) && rectWidth(mark) < CHECKBOX_MAX_PT) }))
}

/** The unit without what stands in a checkbox; nothing when that is all. */
export function withoutMarks(unit: TextUnit, checkboxes: readonly Checkbox[]): TextUnit | undefined {
  const chars = unit.chars.filter(char => !checkboxes.some(({ box }) => holdsCenterOf(box, char.box)))
  if (chars.length === unit.chars.length) return unit
  return chars.some(isPrintable) ? makeUnit(chars, unit.lineIndex) : undefined
}

function isSquare(group: readonly ShapeStroke[]): boolean {
  const horizontal = group.filter(stroke => stroke.orientation === 'h').length
  const sides = [rectWidth(boxOf(group)), rectHeight(boxOf(group))]
  const [shorter, longer] = [Math.min(...sides), Math.max(...sides)]
  return (
    horizontal >= 2 &&
    group.length - horizontal >= 2 &&
    group.length <= CHECKBOX_MAX_STROKES &&
    shorter >= CHECKBOX_MIN_PT &&
    longer <= CHECKBOX_MAX_PT &&
    longer - shorter <= CHECKBOX_ASPECT_TOL * longer
  )
}

function boxOf(group: readonly ShapeStroke[]): Rect {
  return rectUnionAll(group.map(stroke => stroke.box))
}
