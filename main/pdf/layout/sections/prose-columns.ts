// The columns that a page sets its text in, as against those of a table.

import { median, rectHeight } from '../measures'
import type { IrTable, TextUnit } from '../records'
import { detectSections } from './detect-sections'
import type { LayoutElement, LayoutSection } from './elements'

/** Of the page's height. */
const MIN_HEIGHT_RATIO = 0.25
const MIN_WORDS = 4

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
  const sections = detectSections(elements, pageHeightPt, pageWidthPt).filter(section => isProse(section, pageHeightPt))
  const columns = sections.flatMap(section => section.columns.map(column => column.elements.flatMap(element => element.unit ?? [])))
  const inColumns = new Set(columns.flat())
  return [units.filter(unit => !inColumns.has(unit)), ...columns]
}

function isProse({ box, columns }: LayoutSection, pageHeightPt: number): boolean {
  const isText = (column: LayoutSection['columns'][number]) =>
    median(column.elements.flatMap(element => element.unit?.wordCount ?? [])) >= MIN_WORDS
  return columns.length > 1 && rectHeight(box) >= MIN_HEIGHT_RATIO * pageHeightPt && columns.every(isText)
}
