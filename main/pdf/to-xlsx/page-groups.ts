// Pages over which one table runs on share a sheet.

import type { IrPage, IrTable } from '../layout'
import { cellText } from './cell-texts'

const SAME_PT = 2
const MIN_HEADER_CELLS = 2

export function planPageGroups(pages: readonly IrPage[]): IrPage[][] {
  const groups: IrPage[][] = []
  for (const page of pages) {
    const group = groups.at(-1)
    if (group && runsOn(group.at(-1)!, page)) group.push(page)
    else groups.push([page])
  }
  return groups
}

export function tablesOf({ blocks }: IrPage): IrTable[] {
  return blocks.filter(block => block.kind === 'table')
}

function runsOn(page: IrPage, next: IrPage): boolean {
  const [table, continuation] = [tablesOf(page).at(-1), tablesOf(next)[0]]
  return table !== undefined && continuation !== undefined && continuesIn(table, continuation)
}

/** It has the same columns, and repeats the header. */
function continuesIn(table: IrTable, next: IrTable): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_PT
  const header = headerTexts(table)
  const places = placesOf(next)
  return (
    table.colWidthsPt.length === next.colWidthsPt.length &&
    placesOf(table).every((x, index) => isNear(x, places[index]!)) &&
    header.filter(text => text !== '').length >= MIN_HEADER_CELLS &&
    header.join('\n') === headerTexts(next).join('\n')
  )
}

/** Where the columns are. Without rules they are as wide as what is in them on each page, and only the header stands where it stood. */
function placesOf({ box, colWidthsPt, confidence, rows: [header = []] }: IrTable): number[] {
  if (confidence === undefined) return [box.x0, box.x1, ...colWidthsPt]
  return header.flatMap(({ blocks }) => blocks.flatMap(block => [block.box.x0, block.box.x1]))
}

function headerTexts({ rows: [header = []] }: IrTable): string[] {
  return header.map(cell => cellText(cell).replaceAll(/\s+/g, ' ').trim())
}
