// A short vertical rule with text on both sides becomes a table of two cells.

import {
  intersectArea,
  mergeIntervals,
  rectCenterX,
  rectCenterY,
  rectHeight,
  rectUnion,
  rectUnionAll,
  rectWidth,
  type Rect,
} from '../measures'
import type { IrTable, PageShapes, ShapeStroke, TextUnit } from '../records'
import { buildStackCell } from './stack-cell'

const RULE_X_MERGE_PT = 4
const RULE_MAX_WIDTH_PT = 8
const RULE_MIN_HEIGHT_PT = 48
/** A share of its height, for a rule in pieces. */
const RULE_Y_COVER_MIN = 0.7
/** A share of the page's width. */
const RULE_CENTER_MIN_RATIO = 0.2
const RULE_CENTER_MAX_RATIO = 0.8
const DOUBLE_RULE_MIN_PT = 1.5
const ZONE_Y_PAD_PT = 3
/**
 * Lets text reach slightly over the edge of the rule and still count as beside it.
 */
const ZONE_X_TOL_PT = 0.5
const ZONE_FREE_MARGIN_PT = 2
const ZONE_MIN_UNITS_PER_SIDE = 2
const ZONE_MIN_ROWS_PER_SIDE = 2
/** A share of the lower side. */
const ZONE_SIDE_OVERLAP_MIN = 0.4
const ZONE_MAX_PAGE_HEIGHT_RATIO = 0.75
/** A share of the zone's height. */
const ZONE_RULE_SPAN_MIN = 0.6
const ZONE_CONFIDENCE = 0.9

/** Strokes at nearly the same place. */
interface RuleBand {
  box: Rect
  strokes: ShapeStroke[]
}

/**
 * Tries each band of vertical strokes as a rule between two columns of text. What becomes a table
 * leaves `remainingUnits`, and its strokes are reported as consumed, so that neither need be used
 * again. The given arrays stay as they are.
 */
export function detectRuleSeparatedZones(
  units: TextUnit[],
  shapes: PageShapes,
  claimedBoxes: readonly Rect[],
  page: { pageWidthPt: number; pageHeightPt: number },
): { tables: IrTable[]; remainingUnits: TextUnit[]; consumedStrokes: Set<ShapeStroke> } {
  const tables: IrTable[] = []
  const consumedStrokes = new Set<ShapeStroke>()
  let remainingUnits = units
  // Pages wider than high get no bands, so all their units come back untouched.
  const bands = page.pageWidthPt > page.pageHeightPt ? [] : ruleBands(shapes.strokes)
  for (const band of bands.filter(({ box }) => !claimedBoxes.some(claimed => intersectArea(box, claimed) > 0))) {
    // Only units that no earlier band took are offered, so a unit never lands in two tables.
    const sides = isRule(band, page.pageWidthPt) ? sidesOf(band, remainingUnits) : undefined
    if (!sides) continue
    const all = [...sides.left, ...sides.right]
    const box = rectUnion(band.box, boxOf(all))
    // The text may reach beyond the rule, but not far: a rule of 60 points allows a zone of at
    // most 100. The zone also has to stay within three quarters of the page's height.
    const isZone =
      rectHeight(box) <= ZONE_MAX_PAGE_HEIGHT_RATIO * page.pageHeightPt &&
      rectHeight(band.box) >= ZONE_RULE_SPAN_MIN * rectHeight(box) &&
      isAlone(box, band, shapes)
    if (!isZone) continue
    tables.push(zoneTable(box, band, sides))
    for (const stroke of band.strokes) consumedStrokes.add(stroke)
    // Units are told apart by identity, so these must be the very objects that `sidesOf` was
    // given.
    remainingUnits = remainingUnits.filter(unit => !all.includes(unit))
  }
  return { tables, remainingUnits, consumedStrokes }
}

/** From the left. */
function ruleBands(strokes: readonly ShapeStroke[]): RuleBand[] {
  const bands: RuleBand[] = []
  const vertical = strokes.filter(stroke => stroke.orientation === 'v').toSorted((a, b) => rectCenterX(a.box) - rectCenterX(b.box))
  for (const stroke of vertical) {
    const band = bands.at(-1)
    // Sorted from the left, a stroke need only be compared with the last band. The band's centre
    // moves as it grows: of hairlines at 300, 303 and 306, the second joins and moves the centre
    // to 301.5, and the third, 4.5 away, starts a new band. Height plays no part here; `isRule`
    // judges the gaps.
    if (band && rectCenterX(stroke.box) - rectCenterX(band.box) <= RULE_X_MERGE_PT) {
      band.strokes.push(stroke)
      band.box = rectUnion(band.box, stroke.box)
    } else bands.push({ box: stroke.box, strokes: [stroke] })
  }
  return bands
}

function isRule({ box, strokes }: RuleBand, pageWidth: number): boolean {
  // Merged before they are summed, since the strokes of a double rule run side by side and would
  // count twice. Pieces from 100 to 140 and from 150 to 200 draw 90 of 100 points, which is
  // enough.
  const drawn = mergeIntervals(strokes.map(stroke => ({ lo: stroke.box.y0, hi: stroke.box.y1 })))
  const length = drawn.reduce((sum, { lo, hi }) => sum + hi - lo, 0)
  const x = rectCenterX(box) / pageWidth
  return (
    rectWidth(box) <= RULE_MAX_WIDTH_PT &&
    rectHeight(box) >= RULE_MIN_HEIGHT_PT &&
    length >= RULE_Y_COVER_MIN * rectHeight(box) &&
    x >= RULE_CENTER_MIN_RATIO &&
    x <= RULE_CENTER_MAX_RATIO
  )
}

interface Sides {
  left: TextUnit[]
  right: TextUnit[]
}

/** The text beside the rule; nothing when some runs across it, or when a side is too short. */
function sidesOf({ box }: RuleBand, units: readonly TextUnit[]): Sides | undefined {
  // The centre of a unit decides, so one that sticks out above or below the rule can still belong.
  const beside = units.filter(unit => {
    const y = rectCenterY(unit.box)
    return y >= box.y0 - ZONE_Y_PAD_PT && y <= box.y1 + ZONE_Y_PAD_PT
  })
  const left = beside.filter(unit => unit.box.x1 <= box.x0 + ZONE_X_TOL_PT)
  const right = beside.filter(unit => unit.box.x0 >= box.x1 - ZONE_X_TOL_PT)
  // Two units on one baseline are a single row, so a side needs text on at least two rounded
  // baselines.
  const isSide = (side: readonly TextUnit[]) =>
    side.length >= ZONE_MIN_UNITS_PER_SIDE && new Set(side.map(unit => Math.round(unit.baseline))).size >= ZONE_MIN_ROWS_PER_SIDE
  // A unit that is neither left nor right runs across the rule. It makes the two counts fall short
  // of the whole, and the band is given up.
  if (left.length + right.length < beside.length || !isSide(left) || !isSide(right)) return undefined
  const [a, b] = [boxOf(left), boxOf(right)]
  // Negative when one side ends below the start of the other, which then fails the test. Sides
  // from 100 to 200 and from 160 to 220 share 40 points, and 24 would do for the lower one.
  const shared = Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0)
  return shared >= ZONE_SIDE_OVERLAP_MIN * Math.min(rectHeight(a), rectHeight(b)) ? { left, right } : undefined
}

/** Whether nothing but the rule is drawn in and around the zone. */
function isAlone(zone: Rect, band: RuleBand, { fills, curvedFills = [], strokes }: PageShapes): boolean {
  // The strokes of the band itself lie inside the zone and would otherwise always rule it out.
  const others = strokes.filter(stroke => !band.strokes.includes(stroke))
  return ![...fills, ...curvedFills, ...others].some(
    ({ box }) =>
      box.x0 < zone.x1 + ZONE_FREE_MARGIN_PT &&
      box.x1 > zone.x0 - ZONE_FREE_MARGIN_PT &&
      box.y0 < zone.y1 + ZONE_FREE_MARGIN_PT &&
      box.y1 > zone.y0 - ZONE_FREE_MARGIN_PT,
  )
}

function zoneTable(box: Rect, band: RuleBand, { left, right }: Sides): IrTable {
  const split = rectCenterX(band.box)
  // Strokes centred at 299 and 301 are 2 points apart and make a double rule; a single stroke
  // gives 0.
  const centers = band.strokes.map(stroke => rectCenterX(stroke.box))
  return {
    kind: 'table',
    box,
    colWidthsPt: [split - box.x0, box.x1 - split],
    rows: [[buildStackCell(left, { ...box, x1: split }), buildStackCell(right, { ...box, x0: split })]],
    confidence: ZONE_CONFIDENCE,
    sepRule: Math.max(...centers) - Math.min(...centers) >= DOUBLE_RULE_MIN_PT ? 'double' : 'single',
  }
}

/**
 * Called only with sides that `isSide` has accepted, so the list is never empty.
 */
function boxOf(units: readonly TextUnit[]): Rect {
  return rectUnionAll(units.map(unit => unit.box))
}
