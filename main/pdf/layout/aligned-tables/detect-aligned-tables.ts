// Tables without rules: only the alignment of their text shows rows and columns.

import { mergeIntervals, rectCenterX, type Rect } from '../measures'
import type { PageShapes, TextUnit } from '../records'
import { detectPass, type FoundTables, type PassOptions } from './detect-pass'
import { ROW_GAP_MAX_RATIO, STREAM_MIN_ROWS } from './runs'

const WHOLE_PAGE: PassOptions = {
  maxRowGapRatio: ROW_GAP_MAX_RATIO,
  strongRunsOnly: true,
  relaxKeyValue: false,
  minRows: STREAM_MIN_ROWS,
  minColumns: 2,
}

/** Beside other text only what is plainly a table counts, and its rows may stand further apart. */
const REGION: PassOptions = { maxRowGapRatio: 3.5, strongRunsOnly: false, relaxKeyValue: false, minRows: 3, minColumns: 3 }
const REGION_VALLEY_MIN_PT = 40
const REGION_MAX_DEPTH = 3

/**
 * `relaxKeyValue`, for workbooks, also takes labels with values, and cells that stand close to each other; `slideRegions` also looks for
 * tables that stand beside text, as on slides. Nothing is found within `claimedBoxes`.
 */
export function detectStreamTables(
  units: TextUnit[],
  shapes: PageShapes,
  claimedBoxes: readonly Rect[],
  { relaxKeyValue = false, slideRegions = false } = {},
): FoundTables {
  const found = detectPass(units, shapes, claimedBoxes, { ...WHOLE_PAGE, relaxKeyValue })
  if (!slideRegions) return found
  const beside = regionPass(found.remainingUnits, shapes, [...claimedBoxes, ...found.tables.map(table => table.box)], 0)
  if (beside.tables.length === 0) return found
  return { ...beside, tables: [...found.tables, ...beside.tables].toSorted((a, b) => b.box.y1 - a.box.y1) }
}

/** Rows reach across the page, so a table beside text is seen only when the two are parted. */
function regionPass(units: TextUnit[], shapes: PageShapes, claimedBoxes: readonly Rect[], depth: number): FoundTables {
  const found = detectPass(units, shapes, claimedBoxes, REGION)
  const halves = found.tables.length > 0 || depth >= REGION_MAX_DEPTH ? undefined : splitAtWidestValley(units)
  if (!halves) return found
  const [left, right] = halves.map(half => regionPass(half, shapes, claimedBoxes, depth + 1)) as [FoundTables, FoundTables]
  return { tables: [...left.tables, ...right.tables], remainingUnits: [...left.remainingUnits, ...right.remainingUnits] }
}

function splitAtWidestValley(units: readonly TextUnit[]): [TextUnit[], TextUnit[]] | undefined {
  const spans = mergeIntervals(units.map(({ box }) => ({ lo: box.x0, hi: box.x1 })))
  const valleys = spans.slice(1).map(({ lo }, index) => ({ width: lo - spans[index]!.hi, x: (lo + spans[index]!.hi) / 2 }))
  const widest = valleys.toSorted((a, b) => b.width - a.width)[0]
  if (!widest || widest.width < REGION_VALLEY_MIN_PT) return undefined
  const isLeft = ({ box }: TextUnit) => rectCenterX(box) < widest.x
  return [units.filter(isLeft), units.filter(unit => !isLeft(unit))]
}
