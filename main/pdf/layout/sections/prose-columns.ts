// The columns that a page sets its text in, as against those of a table.

import { rectCenterX, rectHeight, sum } from '../measures'
import type { IrTable, TextUnit } from '../records'
import { wordCountOf } from '../units'
import { detectSections } from './detect-sections'
import type { LayoutElement, LayoutSection } from './elements'

/** A share of the page's height. */
const MIN_HEIGHT_RATIO = 0.2
const MIN_WORDS = 4
/** A share of a column's words, in pieces of so many. */
const MIN_PROSE_SHARE = 0.75

/** The units of each such column, after those that stand in none. */
export function splitByProseColumns(
  units: readonly TextUnit[],
  tables: readonly IrTable[],
  pageHeightPt: number,
  pageWidthPt: number,
): TextUnit[][] {
  const elements: LayoutElement[] = [
    ...units.map(unit => ({ box: unit.box, unit })),
    ...tables.map(table => ({ box: table.box, block: table })),
  ]
  const sections = detectSections(elements, pageHeightPt, pageWidthPt)
  const groups: TextUnit[][] = []
  const placed = new Set<LayoutSection>()
  for (const [index, section] of sections.entries()) {
    if (placed.has(section) || !isProse(section, pageHeightPt)) continue
    const bounds = section.gutters.map(({ lo, hi }) => (lo + hi) / 2)
    // Next to the prose a column may hold a table, which looks like more columns.
    const isOpen = (other: LayoutSection) =>
      !placed.has(other) && unitsOf(other).every(({ box }) => !bounds.some(bound => box.x0 < bound && box.x1 > bound))
    const before = sections.slice(0, index).findLastIndex(other => !isOpen(other)) + 1
    const after = sections.findIndex((other, place) => place > index && !isOpen(other))
    const run = sections.slice(before, after < 0 ? undefined : after)
    for (const other of run) placed.add(other)
    groups.push(...splitAt(run.flatMap(unitsOf), bounds))
  }
  return [sections.filter(section => !placed.has(section)).flatMap(unitsOf), ...groups]
}

function unitsOf({ columns }: LayoutSection): TextUnit[] {
  return columns.flatMap(column => column.elements.flatMap(element => element.unit ?? []))
}

function isProse({ box, columns }: LayoutSection, pageHeightPt: number): boolean {
  // A table has more pieces than the text around it, but fewer words.
  const isText = (column: LayoutSection['columns'][number]) => {
    const counts = column.elements.flatMap(({ unit }) => (unit ? wordCountOf(unit) : []))
    return sum(counts.filter(count => count >= MIN_WORDS)) >= MIN_PROSE_SHARE * sum(counts)
  }
  return columns.length > 1 && rectHeight(box) >= MIN_HEIGHT_RATIO * pageHeightPt && columns.every(isText)
}

function splitAt(units: readonly TextUnit[], bounds: readonly number[]): TextUnit[][] {
  const edges = [-Infinity, ...bounds, Infinity]
  return edges.slice(1).map((edge, index) => units.filter(({ box }) => rectCenterX(box) >= edges[index]! && rectCenterX(box) < edge))
}
