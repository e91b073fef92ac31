// PDF knows no highlights and underlines: they are areas behind words, and lines under and through them.

import { median, overlapRatio, rectArea, rectCenterX, rectCenterY, rectHeight, rectHolds, rectWidth, type Rect } from '../measures'
import { isWhite } from '../backgrounds'
import type { ExtractedChar, PageShapes, ShapeFill, ShapeStroke } from '../records'

/** Of the character. */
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
const TABLE_EXCLUDE_TOL = 2

const COLOR_WARNING = 'underline/strikethrough color differs from text color (not representable, ignored)'

interface Decorated {
  /** In their order; those with a decoration are copies. */
  chars: ExtractedChar[]
  warnings: string[]
  /** Strokes that are explained. */
  consumedStrokes: Set<ShapeStroke>
}

type Decoration = Pick<ExtractedChar, 'highlight' | 'underline' | 'strike'>

/** Shapes within `tableBoxes` belong to tables. */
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
  const lines = strokes.filter(stroke => stroke.orientation === 'h' && isFree(stroke))
  if (highlights.length === 0 && lines.length === 0) return { chars: [...chars], warnings: [], consumedStrokes: new Set() }
  const stylable = chars.filter(char => !char.isGenerated && char.code > 32 && rectWidth(char.box) > 0)
  const decorations = new Map<ExtractedChar, Decoration>()
  const decorate = (char: ExtractedChar, decoration: Decoration) => decorations.set(char, { ...decorations.get(char), ...decoration })
  for (const fill of highlights) for (const char of stylable) if (isHighlighted(char, fill)) decorate(char, { highlight: fill.color })

  const consumedStrokes = new Set<ShapeStroke>()
  let hasOtherColor = false
  for (const stroke of lines) {
    const underlined = stylable.filter(char => isInBand(char, stroke, UNDERLINE_BAND_EMS))
    const struck = stylable.filter(char => isInBand(char, stroke, STRIKE_BAND_EMS))
    const words = [...underlined, ...struck]
    if (words.length === 0 || isRule(stroke, words)) continue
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

function isRule({ box }: ShapeStroke, words: readonly ExtractedChar[]): boolean {
  const reach = LINE_EXTEND_MAX_EMS * (median(words.map(char => char.fontSize)) || 12)
  const left = Math.min(...words.map(char => char.box.x0))
  const right = Math.max(...words.map(char => char.box.x1))
  return box.x0 < left - reach || box.x1 > right + reach
}
