// One search for tables among pieces of text.

import { intersectArea, type Rect } from '../measures'
import type { IrTable, PageShapes, TextUnit, UnitRow } from '../records'
import { clusterUnitRows } from '../units'
import { buildTable, buildVerseTable, isVerseColumns, withLastLine, withVerseOrphans } from './build-table'
import { joinCentredRows } from './centred-rows'
import { COL_ALIGN_MIN_ROW_RATIO, collectCandidates, isKeyValueGrid, minAlignment, type Candidate } from './candidates'
import { STREAM_CONF_MIN, confidenceOf, isLabelledList, isMajorityFullProse, isProseColumns, isTooDense } from './judge'
import { rowsBetweenRules } from './rows-between-rules'
import { findRuns, type RunOptions } from './runs'

export interface PassOptions extends RunOptions {
  minRows: number
  minColumns: number
}

export interface FoundTables {
  /** From the top. */
  tables: IrTable[]
  /** In their order. */
  remainingUnits: TextUnit[]
}

export function detectPass(units: TextUnit[], shapes: PageShapes, claimedBoxes: readonly Rect[], options: PassOptions): FoundTables {
  // Rows are joined before runs are sought, so that a cell of several lines counts as one row with
  // all its pieces.
  const rows = joinCentredRows(rowsBetweenRules(clusterUnitRows(units), shapes.strokes))
  const taken = new Set<UnitRow>()
  const tables: IrTable[] = []
  for (const candidate of findRuns(rows, options).flatMap(run => collectCandidates(run, options.relaxKeyValue))) {
    const confidence = judge(candidate, shapes, claimedBoxes, units.length, options)
    // A rejected candidate has confidence 0 and ends here together with the weak ones. Two rows
    // with an alignment of 1 get 0.3 + 0.15 = 0.45 and need a rule or shading as well; three get
    // 0.6.
    if (confidence < STREAM_CONF_MIN) continue
    const isVerse = isVerseColumns(candidate)
    if (!isVerse && isMajorityFullProse(candidate)) continue
    const free = rows.filter(row => !taken.has(row) && !candidate.rows.includes(row))
    const whole = isVerse ? withVerseOrphans(candidate, free) : withLastLine(candidate, free)
    tables.push(isVerse ? buildVerseTable(whole, confidence) : buildTable(whole, shapes.fills, confidence, options.relaxKeyValue))
    // Goes by `whole`, not by `candidate`: a line that was added just above must not be added to a
    // later table or return among the remaining units.
    for (const row of whole.rows) taken.add(row)
  }
  // Units are told apart by identity, so whatever rebuilds rows has to carry the same unit objects
  // along.
  const claimed = new Set([...taken].flatMap(row => row.units))
  return { tables: tables.toSorted((a, b) => b.box.y1 - a.box.y1), remainingUnits: units.filter(unit => !claimed.has(unit)) }
}

/** The candidate's confidence; 0 when something shows that it is no table. */
function judge(
  candidate: Candidate,
  shapes: PageShapes,
  claimedBoxes: readonly Rect[],
  unitCount: number,
  { minRows, minColumns, relaxKeyValue }: PassOptions,
): number {
  const { rows, columns, box } = candidate
  if (rows.length < minRows || columns.length < minColumns || claimedBoxes.some(claimed => intersectArea(box, claimed) > 0)) return 0
  // A key-value grid below the least alignment is lifted to it. That adds nothing to its
  // confidence, so without rules or shading it needs six rows: 0.3 + 0.15 + 0.06 = 0.51, where
  // five give 0.49.
  const alignment =
    relaxKeyValue && isKeyValueGrid(candidate) ? Math.max(COL_ALIGN_MIN_ROW_RATIO, minAlignment(candidate)) : minAlignment(candidate)
  const isText = isLabelledList(candidate) || isProseColumns(candidate, unitCount) || (!relaxKeyValue && isTooDense(candidate))
  const isTable = alignment >= COL_ALIGN_MIN_ROW_RATIO && !isText
  return isTable ? confidenceOf(candidate, alignment, shapes) : 0
}
