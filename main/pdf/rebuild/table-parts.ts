// Whether the table at the head of a page is the rest of the one before it.

import { hasFiguresAlone, rectUnionAll, type IrTable, type IrTableCell, type IrTextBlock, type Rect } from '../layout'
import { joinedSpans } from './joined-lines'

const SAME_PT = 2
const MIN_HEADER_CELLS = 2
const LETTER = /\p{L}/u
const YEAR = /^(?:19|20)\d\d$/

/** Two months may begin with the same entry, but only a head says nothing except what its columns hold. */
export function repeatsHead({ rows: [head] }: IrTable, { rows: [other] }: IrTable): boolean {
  return isHead(head) && textsOf(head).join('\n') === textsOf(other).join('\n')
}

export function isHead(row: readonly IrTableCell[] | undefined): boolean {
  const texts = textsOf(row).filter(text => text !== '')
  return (
    texts.length >= MIN_HEADER_CELLS &&
    texts.some(text => LETTER.test(text)) &&
    !texts.some(text => hasFiguresAlone(text) && !YEAR.test(text))
  )
}

/** Columns without rules are as wide as what is in them on each page, and only one of their edges stands where it stood. */
export function haveSameColumns(table: IrTable, next: IrTable): boolean {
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

/** Where the texts in each column stand; nothing for an empty one. */
export function spansOf({ rows, colWidthsPt }: IrTable): (Rect | undefined)[] {
  return colWidthsPt.map((_, column) => {
    const boxes = rows.flatMap(row => {
      const cell = row.length === colWidthsPt.length ? row[column] : undefined
      return cell?.blocks.map(block => block.box) ?? []
    })
    return boxes.length > 0 ? rectUnionAll(boxes) : undefined
  })
}

function textsOf(row: readonly IrTableCell[] = []): string[] {
  return row.map(({ blocks }) => blocks.map(textOf).join(' ').replaceAll(/\s+/g, ' ').trim())
}

function textOf(block: IrTextBlock): string {
  const spans = joinedSpans(block).map(({ text }) => text)
  return (block.list?.marker ?? '') + spans.join('')
}
