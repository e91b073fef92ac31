// Where a rule stands below every row of a table, the rules tell its rows. The lines of a long cell stand above and below the other cells then,
// which are in the middle of their row.

import { mergeIntervals, rectCenterY, rectUnionAll } from '../measures'
import type { ShapeStroke, TextUnit, UnitRow } from '../records'
import { clusterUnitRows, makeUnit, splitAtGaps } from '../units'

/** Rules may be drawn cell by cell. */
const SAME_RULE_PT = 1
const SAME_END_PT = 2
/** One above and one below two rows. */
const LEAST_RULES = 3
const MOST_PITCH_EMS = 1.4
const LEAST_HEADS = 3
/** More than a space. */
const CELL_GAP_EMS = 0.4

interface Rule {
  y: number
  lo: number
  hi: number
}

/** Rows come from the top. */
export function rowsBetweenRules(rows: readonly UnitRow[], strokes: readonly ShapeStroke[]): UnitRow[] {
  const rules = tableRules(strokes)
  const joined = new Map<UnitRow, UnitRow | undefined>()
  for (const [index, top] of rules.entries()) {
    const bottom = rules.slice(index + 1).find(rule => isSameTable(rule, top))
    if (!bottom) continue
    const own = rows.filter(
      ({ box }) => box.y1 <= top.y + SAME_END_PT && box.y0 >= bottom.y - SAME_END_PT && box.x0 >= top.lo && box.x1 <= top.hi,
    )
    const whole = own.filter(({ units }) => units.length > 1)
    // Several whole rows have no rules between them.
    if (own.length < 2 || whole.length !== 1 || !areCloseLines(own)) continue
    const units = own.flatMap(row => row.units).toSorted((a, b) => a.box.x0 - b.box.x0)
    for (const row of own) joined.set(row, undefined)
    joined.set(own[0]!, { units, baseline: whole[0]!.baseline, box: rectUnionAll(own.map(({ box }) => box)) })
  }
  return rows.flatMap(row => (joined.has(row) ? (joined.get(row) ?? []) : row))
}

/** Cells may stand as close as words. Below its heads, each is known by the one above it. */
export function splitBelowHeads(units: TextUnit[], strokes: readonly ShapeStroke[]): TextUnit[] {
  const rules = tableRules(strokes)
  if (rules.length === 0) return units
  const pieces = new Map<TextUnit, TextUnit[]>()
  const rows = clusterUnitRows(units)
  for (const top of rules) {
    const bottom = rules.findLast(rule => isSameTable(rule, top))!
    const heads = rows.findLast(({ box }) => box.y0 >= top.y - SAME_END_PT)?.units ?? []
    if (heads.length < LEAST_HEADS || heads[0]!.baseline - top.y > MOST_PITCH_EMS * heads[0]!.fontSize) continue
    const headOf = ({ box }: TextUnit): TextUnit | undefined => heads.find(head => head.box.x0 < box.x1 && head.box.x1 > box.x0)
    for (const unit of units) {
      if (pieces.has(unit) || unit.box.y1 > top.y + SAME_END_PT || unit.box.y0 < bottom.y - SAME_END_PT) continue
      const cells: TextUnit[] = []
      for (const chars of splitAtGaps(unit.chars, CELL_GAP_EMS * unit.fontSize)) {
        const cell = makeUnit(chars, unit.lineIndex)
        const [before, own] = [cells.at(-1), headOf(cell)]
        const isCell = !before || (own !== undefined && headOf(before) !== undefined && headOf(before) !== own)
        if (isCell) cells.push(cell)
        else cells[cells.length - 1] = makeUnit([...before.chars, ...chars], unit.lineIndex)
      }
      if (cells.length > 1) pieces.set(unit, cells)
    }
  }
  return pieces.size === 0 ? units : units.flatMap(unit => pieces.get(unit) ?? unit)
}

/** As in a paragraph, or closer: the lines of one cell between those of another. */
function areCloseLines(rows: readonly UnitRow[]): boolean {
  const sizePt = Math.max(...rows.flatMap(({ units }) => units.map(({ fontSize }) => fontSize)))
  return rows.slice(1).every((row, index) => rows[index]!.baseline - row.baseline <= MOST_PITCH_EMS * sizePt)
}

/** From the top: those of which several are alike. */
function tableRules(strokes: readonly ShapeStroke[]): Rule[] {
  const pieces: { y: number; spans: { lo: number; hi: number }[] }[] = []
  const across = strokes.filter(({ orientation }) => orientation === 'h').toSorted((a, b) => rectCenterY(b.box) - rectCenterY(a.box))
  for (const { box } of across) {
    const y = rectCenterY(box)
    const last = pieces.at(-1)
    const span = { lo: box.x0, hi: box.x1 }
    if (last && last.y - y <= SAME_RULE_PT) last.spans.push(span)
    else pieces.push({ y, spans: [span] })
  }
  const rules = pieces.flatMap(({ y, spans }) => mergeIntervals(spans, SAME_END_PT).map(span => ({ y, ...span })))
  return rules.filter(rule => rules.filter(other => isSameTable(rule, other)).length >= LEAST_RULES)
}

function isSameTable(one: Rule, other: Rule): boolean {
  return Math.abs(one.lo - other.lo) <= SAME_END_PT && Math.abs(one.hi - other.hi) <= SAME_END_PT
}
