// PDF knows no highlights and underlines: they are areas behind words, and lines under and through them.

import {
  median,
  overlapRatio,
  rectArea,
  rectCenterX,
  rectCenterY,
  rectHeight,
  rectHolds,
  rectUnionAll,
  rectWidth,
  touchingGroups,
  type Rect,
} from '../measures'
import { isWhite } from '../backgrounds'
import type { ExtractedChar, PageShapes, ShapeFill, ShapeStroke } from '../records'

/** A share of the character. */
const HIGHLIGHT_COVER_MIN = 0.6
const LINE_COVER_MIN = 0.6
const HIGHLIGHT_MAX_HEIGHT_EMS = 2.5
const HIGHLIGHT_MAX_FONT_PT = 36
const HIGHLIGHT_MAX_PAGE_RATIO = 0.5

/** Above the baseline, in ems. */
const STRIKE_BAND_EMS = [0.15, 0.62] as const
const UNDERLINE_BAND_EMS = [-0.35, 0.12] as const
const LINE_MAX_WIDTH_EMS = 0.25
/** Beyond the words on either side: longer lines are rules. */
const LINE_EXTEND_MAX_EMS = 1.5
/** In tables, where rules may be as short: a blank that goes with a word has its line, too. */
const CELL_LINE_EXTEND_MAX_EMS = 0.35
/** Between the words over a rule of a table. */
const CELL_LINE_GAP_MAX_EMS = 1
const TABLE_EXCLUDE_TOL = 2
/** Between the parts of one line, and between the rules of a table. */
const JOINED_PT = 0.5

const COLOR_WARNING = 'underline/strikethrough color differs from text color (not representable, ignored)'

interface Decorated {
  /** In their order; those with a decoration are copies. */
  chars: ExtractedChar[]
  warnings: string[]
  /** Strokes that are explained. */
  consumedStrokes: Set<ShapeStroke>
}

type Decoration = Pick<ExtractedChar, 'highlight' | 'underline' | 'strike'>

/** Areas within `tableBoxes` belong to tables, and so do lines that are more than their words have. */
export function applyTextShapeStyles(
  chars: readonly ExtractedChar[],
  { fills, strokes }: PageShapes,
  tableBoxes: readonly Rect[],
  pageArea: number,
): Decorated {
  const isFree = ({ box }: ShapeFill | ShapeStroke) =>
    !tableBoxes.some(table => rectHolds(table, rectCenterX(box), rectCenterY(box), TABLE_EXCLUDE_TOL))
  const highlights = fills.filter(
    fill => isFree(fill) && !isWhite(fill.color) && !(pageArea > 0 && rectArea(fill.box) > HIGHLIGHT_MAX_PAGE_RATIO * pageArea),
  )
  const stylable = chars.filter(char => !char.isGenerated && char.code > 32 && rectWidth(char.box) > 0)
  const inTables = strokes.filter(stroke => !isFree(stroke))
  const lines = [...strokes.filter(stroke => stroke.orientation === 'h' && isFree(stroke)), ...linesInCells(inTables, stylable)]
  if (highlights.length === 0 && lines.length === 0) return { chars: [...chars], warnings: [], consumedStrokes: new Set() }
  const decorations = new Map<ExtractedChar, Decoration>()
  const decorate = (char: ExtractedChar, decoration: Decoration) => decorations.set(char, { ...decorations.get(char), ...decoration })
  for (const fill of highlights) for (const char of stylable) if (isHighlighted(char, fill)) decorate(char, { highlight: fill.color })

  const consumedStrokes = new Set<ShapeStroke>()
  let hasOtherColor = false
  for (const stroke of lines) {
    const underlined = stylable.filter(char => isInBand(char, stroke, UNDERLINE_BAND_EMS))
    const struck = stylable.filter(char => isInBand(char, stroke, STRIKE_BAND_EMS))
    const words = [...underlined, ...struck]
    if (words.length === 0 || reachesBeyond(stroke.box, words, LINE_EXTEND_MAX_EMS)) continue
    for (const char of underlined) decorate(char, { underline: true })
    for (const char of struck) decorate(char, { strike: true })
    consumedStrokes.add(stroke)
    hasOtherColor ||= words.some(char => char.color !== stroke.color)
  }
  return {
    chars: chars.map(char => (decorations.has(char) ? { ...char, ...decorations.get(char) } : char)),
    warnings: hasOtherColor ? [COLOR_WARNING] : [],
    consumedStrokes,
  }
}

/** Rules of a table meet others; lines of words stand alone, and end with their words. */
function linesInCells(strokes: readonly ShapeStroke[], chars: readonly ExtractedChar[]): ShapeStroke[] {
  return touchingGroups(strokes, JOINED_PT).flatMap(group => {
    if (group.some(({ orientation }) => orientation === 'v')) return []
    const words = chars.filter(char =>
      group.some(line => isInBand(char, line, UNDERLINE_BAND_EMS) || isInBand(char, line, STRIKE_BAND_EMS)),
    )
    if (words.length === 0 || reachesBeyond(rectUnionAll(group.map(({ box }) => box)), words, CELL_LINE_EXTEND_MAX_EMS)) return []
    const inOrder = words.toSorted((a, b) => a.box.x0 - b.box.x0)
    const isTorn = inOrder.some((char, index) => index > 0 && char.box.x0 - inOrder[index - 1]!.box.x1 > CELL_LINE_GAP_MAX_EMS * emOf(char))
    return isTorn ? [] : group
  })
}

function emOf({ fontSize }: ExtractedChar): number {
  return Math.max(1, fontSize)
}

function isHighlighted(char: ExtractedChar, { box }: ShapeFill): boolean {
  return (
    char.fontSize <= HIGHLIGHT_MAX_FONT_PT &&
    rectHeight(box) <= HIGHLIGHT_MAX_HEIGHT_EMS * emOf(char) &&
    overlapRatio(char.box, box) >= HIGHLIGHT_COVER_MIN
  )
}

function isInBand(char: ExtractedChar, { box, widthPt }: ShapeStroke, [low, high]: readonly [number, number]): boolean {
  const height = (rectCenterY(box) - char.originY) / emOf(char)
  const covered = Math.min(box.x1, char.box.x1) - Math.max(box.x0, char.box.x0)
  return height >= low && height <= high && widthPt <= LINE_MAX_WIDTH_EMS * emOf(char) && covered >= LINE_COVER_MIN * rectWidth(char.box)
}

function reachesBeyond(box: Rect, words: readonly ExtractedChar[], mostEms: number): boolean {
  const reach = mostEms * (median(words.map(char => char.fontSize)) || 12)
  const left = Math.min(...words.map(char => char.box.x0))
  const right = Math.max(...words.map(char => char.box.x1))
  return box.x0 < left - reach || box.x1 > right + reach
}
