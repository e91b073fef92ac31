// Pages over which one table runs on share a sheet.

import type { IrPage, IrTable } from '../layout'
import { haveSameColumns, isHead, repeatsHead } from '../rebuild'

const MIN_COLUMNS_WITHOUT_HEAD = 3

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
  if (!table || !continuation || !haveSameColumns(table, continuation)) return false
  if (repeatsHead(table, continuation)) return true
  const isNext = page.blocks.at(-1) === table && next.blocks[0] === continuation
  return isNext && table.colWidthsPt.length >= MIN_COLUMNS_WITHOUT_HEAD && !isHead(continuation.rows[0])
}
