// Pages over which one table runs on share a sheet.

import { rectUnionAll, type IrPage, type IrTable, type IrTableCell, type Rect } from '../layout'
import { cellText } from './cell-texts'

const SAME_PT = 2
const MIN_HEADER_CELLS = 2
const MIN_COLUMNS_WITHOUT_HEAD = 3
const LETTER = /\p{L}/u
/** An amount, a date, a number. */
const VALUE = /^[^\p{L}]*\d[^\p{L}]*$/u
const YEAR = /^(?:19|20)\d\d$/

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

/** Two months may begin with the same entry, but only a head says nothing except what its columns hold. */
export function repeatsHead({ rows: [head] }: IrTable, { rows: [other] }: IrTable): boolean {
  return isHead(head) && textsOf(head).join('\n') === textsOf(other).join('\n')
}

function isHead(row: readonly IrTableCell[] | undefined): boolean {
  const texts = textsOf(row).filter(text => text !== '')
  return (
    texts.length >= MIN_HEADER_CELLS && texts.some(text => LETTER.test(text)) && !texts.some(text => VALUE.test(text) && !YEAR.test(text))
  )
}

/** Columns without rules are as wide as what is in them on each page, and only one of their edges stands where it stood. */
function haveSameColumns(table: IrTable, next: IrTable): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_PT
  if (table.colWidthsPt.length !== next.colWidthsPt.length) return false
  if (table.confidence === undefined) {
    const places = placesOf(next)
    return placesOf(table).every((x, index) => isNear(x, places[index]!))
  }
  const [spans, others] = [spansOf(table), spansOf(next)]
  return spans.every((span, column) => {
    const other = others[column]
    return !span || !other || isNear(span.x0, other.x0) || isNear(span.x1, other.x1)
  })
}

function placesOf({ box, colWidthsPt }: IrTable): number[] {
  return [box.x0, box.x1, ...colWidthsPt]
}

/** Of the texts in each column; nothing for an empty one. */
function spansOf({ rows, colWidthsPt }: IrTable): (Rect | undefined)[] {
  return colWidthsPt.map((_, column) => {
    const boxes = rows.flatMap(row => {
      const cell = row.length === colWidthsPt.length ? row[column] : undefined
      return cell?.blocks.map(block => block.box) ?? []
    })
    return boxes.length > 0 ? rectUnionAll(boxes) : undefined
  })
}

function textsOf(row: readonly IrTableCell[] = []): string[] {
  return row.map(cell => cellText(cell).replaceAll(/\s+/g, ' ').trim())
}
