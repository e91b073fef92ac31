// Properties that tables, rows, cells and table styles share, reduced to what is shown.

import { attrsOf, findChild, findChildren, type XNode } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'
import {
  present,
  presentOrNone,
  type BorderLine,
  type BorderLines,
  type CellMargins,
  type TableCellModel,
  type TableLook,
} from '../../model'

type Side = keyof BorderLines

/** In the order in which they are looked at: the older names of the sides win over `start` and `end`. */
const SIDES: [element: string, side: Side][] = [
  ['w:top', 'top'],
  ['w:left', 'left'],
  ['w:bottom', 'bottom'],
  ['w:right', 'right'],
  ['w:start', 'left'],
  ['w:end', 'right'],
]
const INSIDE_LINES: [element: string, side: Side][] = [
  ['w:insideH', 'insideH'],
  ['w:insideV', 'insideV'],
]

/** An attribute that is there decides alone, then the bits of `w:val`, then the default. */
const LOOK_FLAGS: { flag: keyof TableLook; attribute: string; bit: number; isNegated: boolean; byDefault: boolean }[] = [
  { flag: 'firstRow', attribute: 'w:firstRow', bit: 0x0020, isNegated: false, byDefault: true },
  { flag: 'lastRow', attribute: 'w:lastRow', bit: 0x0040, isNegated: false, byDefault: false },
  { flag: 'firstColumn', attribute: 'w:firstColumn', bit: 0x0080, isNegated: false, byDefault: true },
  { flag: 'lastColumn', attribute: 'w:lastColumn', bit: 0x0100, isNegated: false, byDefault: false },
  { flag: 'bandedRows', attribute: 'w:noHBand', bit: 0x0200, isNegated: true, byDefault: true },
  { flag: 'bandedColumns', attribute: 'w:noVBand', bit: 0x0400, isNegated: true, byDefault: false },
]

/**
 * Walks the element names in order and keeps the first line found for each side. A w:left without
 * w:val counts as missing, so w:start can still give the left side.
 */
export function borderLinesOf(container: XNode | undefined, withInsideLines: boolean): BorderLines | undefined {
  const lines: BorderLines = {}
  for (const [element, side] of withInsideLines ? [...SIDES, ...INSIDE_LINES] : SIDES) {
    const line = lines[side] ?? borderLineOf(container, element)
    if (line) lines[side] = line
  }
  return Object.keys(lines).length > 0 ? lines : undefined
}

export function diagonalsOf(container: XNode | undefined): TableCellModel['diagonals'] {
  return presentOrNone({ down: borderLineOf(container, 'w:tl2br'), up: borderLineOf(container, 'w:tr2bl') })
}

/**
 * A border exists only when it has a w:val, and whatever that value says is kept as the style. A
 * size of 0, a missing size and one that is no number all come out as undefined.
 */
function borderLineOf(container: XNode | undefined, element: string): BorderLine | undefined {
  const { 'w:val': style, 'w:sz': size, 'w:color': color } = attrsOf(findChild(container ?? {}, element) ?? {})
  return style === undefined
    ? undefined
    : present<BorderLine>({ style, szEighths: Number(size) || undefined, color: color?.replace(/^#/, '') })
}

/** Some writers leave several containers; the sides of a later one win. */
export function mergedBorderLinesOf(properties: XNode | undefined, name: string, withInsideLines: boolean): BorderLines | undefined {
  // Containers without a usable line drop out here. The rest are laid over each other side by
  // side: a later top replaces the earlier top whole, with its size and colour, while sides that
  // only the earlier container names stay.
  const found = findChildren(properties ?? {}, name).flatMap(container => borderLinesOf(container, withInsideLines) ?? [])
  return found.length > 0 ? Object.assign({}, ...found) : undefined
}

export function cellMarginsOf(container: XNode | undefined): CellMargins | undefined {
  if (!container) return undefined
  const margins: CellMargins = {}
  for (const [element, side] of SIDES) {
    const { 'w:type': type = 'dxa', 'w:w': width } = attrsOf(findChild(container, element) ?? {})
    // Number('') is 0, so a blank width has to become NaN here, or it would pass the check below
    // as a margin of zero.
    const twips = width?.trim() ? Number(width) : Number.NaN
    // A written zero is a real margin and is kept. Because ??= fills only an unset side, w:left
    // wins over w:start here too, but a w:left with a refused type or width leaves the side open
    // for w:start.
    if (type === 'dxa' && Number.isFinite(twips) && twips >= 0) margins[side as keyof CellMargins] ??= twips
  }
  return Object.keys(margins).length > 0 ? margins : undefined
}

export function tableLookOf(tblPr: XNode | undefined): TableLook {
  const look = attrsOf(findChild(tblPr ?? {}, 'w:tblLook') ?? {})
  // Read as hexadecimal: 04A0 is 0x0400 + 0x0080 + 0x0020. That turns on firstRow and firstColumn,
  // leaves bandedRows on because 0x0200 is not set, and turns bandedColumns off because 0x0400 is.
  // A missing value gives NaN.
  const bits = Number.parseInt(look['w:val'] ?? '', 16)
  return Object.fromEntries(
    LOOK_FLAGS.map(({ flag, attribute, bit, isNegated, byDefault }) => {
      const value = look[attribute]
      if (value === undefined && Number.isNaN(bits)) return [flag, byDefault]
      const isSet = value === undefined ? (bits & bit) !== 0 : isOnValue(value)
      return [flag, isSet !== isNegated]
    }),
  ) as TableLook
}
