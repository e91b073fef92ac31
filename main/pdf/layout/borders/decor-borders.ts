// Rules above, below and beside text become borders of its blocks.

import { rectCenterX, rectCenterY, rectHeight, rectHolds, rectUnion, rectWidth, type Rect } from '../measures'
import { isInFlow, type IrBorder, type IrColumn, type IrSection, type IrTextBlock, type ShapeStroke } from '../records'

/**
 * Strokes that belong to no table and were not used elsewhere are tried first on the text blocks
 * they lie next to, and each match writes a border straight into the block. Horizontal strokes
 * that find no block wait until all strokes have been tried, and then the longest of them enter a
 * column as blocks of their own. The list of hosts is built once, but it holds the blocks
 * themselves, so a border set by one stroke is seen by the next. Distances rely on y growing
 * upwards: y1 is the top of a box.
 */
const DECOR_MAX_THICK_PT = 3
const DECOR_MIN_LEN_PT = 30
const RELIEF_PT = 1.5
/** From the rule to the text it belongs to. */
const DECOR_ATTACH_MAX_PT = 24
/**
 * Tried only when nothing lies within the near limit, and with less overlap asked for.
 */
const DECOR_ATTACH_FAR_PT = 100
const ATTACH_OVERLAP_TOL_PT = 1
/** A share of the shorter of rule and text. */
const DECOR_X_OVERLAP_MIN = 0.5
const DECOR_X_OVERLAP_FAR = 0.3
const TABLE_EXCLUDE_TOL = 2
/** A multiple of a column's width. */
const ACROSS_MIN_RATIO = 1.5
/**
 * Text may be up to 100 pt from its rule, so the measured space is cut to this.
 */
const BORDER_SPACE_MAX_PT = 31
const COLUMN_EDGE_TOL_PT = 2
const MIN_INDENT_PT = 1

/**
 * From the right edge of the bar to the left edge of the text.
 */
const LEFT_BAR_MAX_GAP_PT = 30
/**
 * Both shares must hold: the first keeps a short bar from marking a tall block, the second keeps a
 * long bar from marking one small block beside it.
 */
const LEFT_BAR_MIN_BLOCK_COVER = 0.55
const LEFT_BAR_MIN_BAR_COVER = 0.45
/**
 * Bars have limits of their own, so one of 5 pt, or one only 20 pt long, can still mark a block
 * though it is no decor by the limits above.
 */
const LEFT_BAR_MAX_THICK_PT = 6
const LEFT_BAR_MIN_LEN_PT = 14
const MAX_STANDALONE_BARS = 2

interface Host {
  block: IrTextBlock
  column: IrColumn
}

/** Changes the sections, and counts the rules that end up nowhere. Those within `excludeBoxes` belong to tables. */
export function applyDecorBorders(
  sections: readonly IrSection[],
  strokes: readonly ShapeStroke[],
  excludeBoxes: readonly Rect[],
  consumedStrokes: ReadonlySet<ShapeStroke>,
): { ignoredVertical: number; droppedBars: number } {
  // Horizontal rules without a host. They are placed last, so the blocks made for them are never
  // hosts.
  const standalone: ShapeStroke[] = []
  let ignoredVertical = 0
  const hosts = sections.flatMap(section => section.columns.flatMap(hostsIn))
  const seen: ShapeStroke[] = []
  for (const stroke of strokes) {
    // The centre decides, so a rule that sticks out of a table a little still counts as part of
    // it.
    const isOfTable = excludeBoxes.some(box => rectHolds(box, rectCenterX(stroke.box), rectCenterY(stroke.box), TABLE_EXCLUDE_TOL))
    if (consumedStrokes.has(stroke) || isOfTable || seen.some(other => areRelief(stroke, other))) continue
    // Remembered before its size is checked, so the twin of a stroke is skipped whatever became of
    // the first, and is not counted either.
    seen.push(stroke)
    const isDecor = stroke.widthPt <= DECOR_MAX_THICK_PT && lengthOf(stroke) >= DECOR_MIN_LEN_PT
    if (stroke.orientation === 'v') {
      // Only a bar with the size of decor counts as ignored; shorter or thicker ones are passed
      // over silently.
      if (!attachLeftBar(stroke, hosts) && isDecor) ignoredVertical++
    } else if (isDecor && !attachRule(stroke, hosts)) standalone.push(stroke)
  }
  // There is room for two only, so the longest get the first chance.
  const longestFirst = standalone.toSorted((a, b) => lengthOf(b) - lengthOf(a))
  let placed = 0
  for (const stroke of longestFirst) if (placed < MAX_STANDALONE_BARS && placeRuleBlock(stroke, sections)) placed++
  // Counts both the rules that found no place and those beyond the limit: of five, with two
  // placed, three are dropped.
  return { ignoredVertical, droppedBars: standalone.length - placed }
}

/** Browsers draw a rule as two lines, a dark one and a light one. */
function areRelief({ box: a, orientation }: ShapeStroke, { box: b, orientation: other }: ShapeStroke): boolean {
  // All four edges must be close, so two rules of different length at the same height stay two
  // rules.
  return orientation === other && [a.x0 - b.x0, a.x1 - b.x1, a.y0 - b.y0, a.y1 - b.y1].every(apart => Math.abs(apart) <= RELIEF_PT)
}

/**
 * Entries of a table of contents take no borders. The column goes along because widths and indents
 * are measured against it.
 */
function hostsIn(column: IrColumn): Host[] {
  return column.blocks.flatMap(block => (block.kind === 'text' && !block.tocEntry ? { block, column } : []))
}

function lengthOf({ box, orientation }: ShapeStroke): number {
  return orientation === 'h' ? rectWidth(box) : rectHeight(box)
}

/** The text below a rule comes first, then the text above it, then text far below. */
function attachRule(stroke: ShapeStroke, hosts: readonly Host[]): boolean {
  const y = rectCenterY(stroke.box)
  const below = ({ block }: Host) => y - block.box.y1
  const above = ({ block }: Host) => block.box.y0 - y
  const nearest = (distance: (host: Host) => number, maxDistance: number, minOverlap: number) =>
    leastOf(
      hosts.filter(host => xOverlapRatio(host.block.box, stroke.box) >= minOverlap && !isAcross(stroke, host.column)),
      distance,
      maxDistance,
    )
  // With the rule at y 500, a block whose top is at 490 has distance 10 and qualifies; one whose
  // top is at 470 has 30 and is left to the far search.
  const under = nearest(below, DECOR_ATTACH_MAX_PT, DECOR_X_OVERLAP_MIN)
  const over = under ? undefined : nearest(above, DECOR_ATTACH_MAX_PT, DECOR_X_OVERLAP_MIN)
  const host = under ?? over ?? nearest(below, DECOR_ATTACH_FAR_PT, DECOR_X_OVERLAP_FAR)
  // No second choice is tried when the nearest block has a border already; the rule then goes on
  // to stand alone.
  if (!host || host.block.border) return false
  host.block.border = borderOf(stroke, over ? 'bottom' : 'top', host)
  return true
}

/** A rule over several columns is none of theirs. */
function isAcross(stroke: ShapeStroke, { box }: IrColumn): boolean {
  // In a column 200 pt wide, a rule of more than 300 pt is across.
  return lengthOf(stroke) > ACROSS_MIN_RATIO * rectWidth(box)
}

/** A bar beside a quotation. */
function attachLeftBar(stroke: ShapeStroke, hosts: readonly Host[]): boolean {
  const { box, widthPt, color } = stroke
  const length = lengthOf(stroke)
  if (widthPt > LEFT_BAR_MAX_THICK_PT || length < LEFT_BAR_MIN_LEN_PT) return false
  const isBeside = ({ block }: Host) => {
    // Negative when the two don't overlap in height, which fails both shares.
    const shared = Math.min(block.box.y1, box.y1) - Math.max(block.box.y0, box.y0)
    // Blocks with a border are left out before the nearest is chosen, so a second bar can go to
    // another block. A bar of 100 pt beside a block of 40 pt finds no host, since 45 pt would have
    // to be shared.
    return !block.border && shared >= LEFT_BAR_MIN_BLOCK_COVER * rectHeight(block.box) && shared >= LEFT_BAR_MIN_BAR_COVER * length
  }
  const gapTo = ({ block }: Host) => block.box.x0 - box.x1
  const host = leastOf(hosts.filter(isBeside), gapTo, LEFT_BAR_MAX_GAP_PT)
  if (!host) return false
  host.block.border = { side: 'left', color, widthPt, spacePt: spaceOf(gapTo(host)) }
  return true
}

/** The first of those with the least distance from just below 0 to `maxDistance`. */
function leastOf(hosts: readonly Host[], distance: (host: Host) => number, maxDistance: number): Host | undefined {
  // Slightly negative distances pass because boxes of text and rule may overlap by a point.
  const near = hosts.filter(host => distance(host) >= -ATTACH_OVERLAP_TOL_PT && distance(host) <= maxDistance)
  // On a tie the earlier host stays.
  return near.reduce<Host | undefined>((best, host) => (best && distance(best) <= distance(host) ? best : host), undefined)
}

function borderOf({ box, color, widthPt }: ShapeStroke, side: 'top' | 'bottom', { block, column }: Host): IrBorder {
  const y = rectCenterY(box)
  const indentRightPt = column.box.x1 - box.x1
  // A rule that ends before its text does is no measure of a border.
  const isIndented = box.x1 >= block.box.x1 - COLUMN_EDGE_TOL_PT && indentRightPt > MIN_INDENT_PT
  return {
    side,
    color,
    widthPt,
    spacePt: spaceOf(side === 'top' ? y - block.box.y1 : block.box.y0 - y),
    ...(isIndented && { indentRightPt }),
  }
}

function spaceOf(distance: number): number {
  // A small overlap gives 0, and a distance of 80 gives 31.
  return Math.min(BORDER_SPACE_MAX_PT, Math.max(0, distance))
}

function xOverlapRatio(a: Rect, b: Rect): number {
  const width = Math.min(rectWidth(a), rectWidth(b))
  // A box without width gives 0 instead of a division by zero, and so never reaches a minimum.
  return width > 0 ? Math.max(0, Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)) / width : 0
}

/** A rule between texts, as a block without lines. */
function placeRuleBlock(stroke: ShapeStroke, sections: readonly IrSection[]): boolean {
  const { box, color, widthPt } = stroke
  const x = rectCenterX(box)
  const y = rectCenterY(box)
  // 0 while the rule is within the height of the column, otherwise the way to its nearer edge.
  const distance = (column: IrColumn) => Math.max(0, column.box.y0 - y, y - column.box.y1)
  // The only column of a section takes rules of any width; among several, a rule that spans them
  // belongs to none. The centre of the rule must lie over the column.
  const column = sections
    .flatMap(section => section.columns.filter(column => section.columns.length === 1 || !isAcross(stroke, column)))
    .filter(({ box: { x0, x1 } }) => x >= x0 - COLUMN_EDGE_TOL_PT && x <= x1 + COLUMN_EDGE_TOL_PT)
    .reduce<IrColumn | undefined>((best, next) => (best && distance(best) <= distance(next) ? best : next), undefined)
  const section = column && sections.find(({ columns }) => columns.includes(column))
  if (!column || !section) return false
  const flow = column.blocks.filter(isInFlow)
  // A rule that touches the height of a block, with a point to spare, can't stand between blocks.
  const crossesBlock = flow.some(block => block.box.y0 < box.y1 + 1 && block.box.y1 > box.y0 - 1)
  // Also true for a column with nothing in its flow. Only the first section takes a rule there.
  const isAboveAll = !flow.some(block => block.box.y1 >= box.y1)
  if (crossesBlock || (isAboveAll && section !== sections[0])) return false
  const border: IrBorder = {
    side: 'top',
    color,
    widthPt,
    spacePt: 0,
    indentLeftPt: Math.max(0, box.x0 - column.box.x0),
    indentRightPt: Math.max(0, column.box.x1 - box.x1),
  }
  // The blocks are expected from top to bottom: the rule goes before the first one whose top is
  // lower than its own, or to the end.
  const below = column.blocks.findIndex(block => block.box.y1 < box.y1)
  const rule: IrTextBlock = { kind: 'text', lines: [], box: { ...box }, align: 'left', firstLineIndentPt: 0, dir: 'ltr', border }
  column.blocks.splice(below < 0 ? column.blocks.length : below, 0, rule)
  // Both boxes grow, as the rule may lie outside the column it was given to.
  column.box = rectUnion(column.box, box)
  section.box = rectUnion(section.box, box)
  return true
}
