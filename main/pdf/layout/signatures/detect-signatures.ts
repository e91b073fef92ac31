// Places to sign that stand side by side: rules, or rows of underscores, with names below them, and whom they are for above. As text of one line they would run together.

import { intersectArea, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { IrTable, IrTableCell, PageShapes, ShapeStroke, TextUnit, UnitRow } from '../records'
import { spaceTexts } from '../spacing'
import { analyzeChars, groupIntoBlocks } from '../text'
import { clusterUnitRows, lineBoxOf } from '../units'

const LEAST_LENGTH_PT = 60
const MOST_THICK_PT = 2
const SAME_HEIGHT_PT = 1.5
const LEAST_GAP_PT = 12
const UNDERSCORES = /^[_\s]{8,}$/
/** How far a name may reach over its line. */
const OVERHANG_PT = 12
/** From one baseline to the next, and from the line to the first one, in font sizes. */
const MOST_PITCH_EMS = 2
/** From whom signs down to his line. */
const MOST_ROOM_EMS = 6
const MOST_ROWS = 5
const CONFIDENCE = 0.9

/** Where somebody signs. */
interface Line {
  box: Rect
  stroke?: ShapeStroke
  unit?: TextUnit
}

export function detectSignatures(
  units: TextUnit[],
  shapes: PageShapes,
  claimedBoxes: readonly Rect[],
): { tables: IrTable[]; remainingUnits: TextUnit[]; consumedStrokes: ShapeStroke[] } {
  const hasUnderscores = units.some(unit => unit.chars[0]?.text === '_')
  const strokes = linesOfStrokes(shapes.strokes)
  if (!hasUnderscores && strokes.length === 0) return { tables: [], remainingUnits: units, consumedStrokes: [] }
  const rows = clusterUnitRows(units)
  const taken = new Set<TextUnit>()
  const consumedStrokes: ShapeStroke[] = []
  const tables: IrTable[] = []
  const groups = [...strokes, ...linesOfUnderscores(rows)]
  const heights = groups.map(heightOf)
  for (const [index, lines] of groups.entries()) {
    // What stands below the next lines belongs to those.
    const next = Math.max(...heights.filter(height => height < heights[index]!))
    const aboveNext = rows.filter(row => row.baseline > next)
    const below = namesBelow(lines, aboveNext)
    const above = namesAbove(lines, rows, below.flat()).filter(unit => !taken.has(unit))
    const isNamed = below.every(column => column.length > 0) || (above.length > 0 && below.flat().length === 0)
    const own = [...lines.flatMap(line => line.unit ?? []), ...above, ...below.flat()]
    const box = rectUnionAll([...lines.map(line => line.box), ...(own.length > 0 ? [lineBoxOf(own)] : [])])
    if (!isNamed || claimedBoxes.some(claimed => intersectArea(claimed, box) > 0)) continue
    tables.push(tableOf(lines, above, below, box))
    for (const unit of own) taken.add(unit)
    consumedStrokes.push(...lines.flatMap(line => line.stroke ?? []))
  }
  return { tables, remainingUnits: units.filter(unit => !taken.has(unit)), consumedStrokes }
}

/** Rules at one height that are parted. */
function linesOfStrokes(strokes: readonly ShapeStroke[]): Line[][] {
  const groups: Line[][] = []
  const rules = strokes.filter(
    ({ box, orientation, widthPt }) => orientation === 'h' && widthPt <= MOST_THICK_PT && rectWidth(box) >= LEAST_LENGTH_PT,
  )
  for (const stroke of rules.toSorted((a, b) => b.box.y0 - a.box.y0)) {
    const group = groups.at(-1)
    if (group && group[0]!.box.y0 - stroke.box.y0 <= SAME_HEIGHT_PT) group.push({ box: stroke.box, stroke })
    else groups.push([{ box: stroke.box, stroke }])
  }
  return groups.map(fromLeft).filter(areParted)
}

function linesOfUnderscores(rows: readonly UnitRow[]): Line[][] {
  return rows
    .filter(row => row.units.every(unit => UNDERSCORES.test(unit.chars.map(char => char.text).join(''))))
    .map(row => row.units.map(unit => ({ box: unit.box, unit })))
    .filter(areParted)
}

function fromLeft(lines: readonly Line[]): Line[] {
  return lines.toSorted((a, b) => a.box.x0 - b.box.x0)
}

function areParted(lines: readonly Line[]): boolean {
  return lines.length > 1 && lines.slice(1).every((line, index) => line.box.x0 - lines[index]!.box.x1 >= LEAST_GAP_PT)
}

function heightOf(lines: readonly Line[]): number {
  return Math.min(...lines.map(line => line.unit?.baseline ?? line.box.y0))
}

/** For each line what is written below it, row after row, as long as everything has its place there. */
function namesBelow(lines: readonly Line[], rows: readonly UnitRow[]): TextUnit[][] {
  const names: TextUnit[][] = lines.map(() => [])
  let last = heightOf(lines)
  for (const { units, baseline } of rows.filter(row => row.baseline < last).slice(0, MOST_ROWS)) {
    const columns = units.map(unit => lines.findIndex(line => isInLine(unit, line)))
    const isNear = last - baseline <= MOST_PITCH_EMS * Math.max(...units.map(unit => unit.fontSize))
    if (!isNear || columns.includes(-1)) break
    for (const [index, unit] of units.entries()) names[columns[index]!]!.push(unit)
    last = baseline
  }
  return names
}

/**
 * "The landlord," stands far enough above to sign below it. Only the next row, since others belong to the text. Rules may be anything where
 * no names stand below them.
 */
function namesAbove(lines: readonly Line[], rows: readonly UnitRow[], below: readonly TextUnit[]): TextUnit[] {
  const own = lines.flatMap(line => line.unit ?? [])
  if (own.length < lines.length && below.length === 0) return []
  const height = heightOf(lines)
  const next = rows.filter(row => row.baseline > height).toSorted((a, b) => a.baseline - b.baseline)[0]
  const mostRoom = MOST_ROOM_EMS * Math.max(...[...own, ...below].map(unit => unit.fontSize))
  if (next?.units.length !== lines.length || next.baseline - height > mostRoom) return []
  return next.units.every((unit, index) => isInLine(unit, lines[index]!)) ? next.units : []
}

function isInLine({ box }: TextUnit, line: Line): boolean {
  return box.x0 >= line.box.x0 - OVERHANG_PT && box.x1 <= line.box.x1 + OVERHANG_PT
}

function tableOf(lines: readonly Line[], above: readonly TextUnit[], below: readonly TextUnit[][], box: Rect): IrTable {
  const between = lines.slice(1).map((line, index) => (lines[index]!.box.x1 + line.box.x0) / 2)
  const xs = [box.x0, ...between, box.x1]
  const cells = lines.map((line, column): IrTableCell => {
    const edges = { bodyLeft: line.box.x0, bodyRight: line.box.x1 }
    // A name and an office below it are no sentence.
    const blocksOf = (units: readonly TextUnit[]) => units.flatMap(unit => groupIntoBlocks(analyzeChars(unit.chars), edges))
    const party = blocksOf(above.slice(column, column + 1))
    const blocks = [...party, ...blocksOf(line.unit ? [line.unit, ...below[column]!] : below[column]!)]
    spaceTexts(blocks)
    const first = blocks[party.length]
    if (line.stroke && first) {
      const { color, widthPt } = line.stroke
      const [indentLeftPt, indentRightPt] = [line.box.x0 - xs[column]!, xs[column + 1]! - line.box.x1]
      first.border = { side: 'top', color, widthPt, spacePt: Math.max(0, line.box.y0 - first.box.y1), indentLeftPt, indentRightPt }
    }
    return { box: { ...box, x0: xs[column]!, x1: xs[column + 1]! }, gridSpan: 1, blocks }
  })
  return { kind: 'table', box, colWidthsPt: cells.map(cell => rectWidth(cell.box)), rows: [cells], confidence: CONFIDENCE }
}
