// Tables in the XML of their frames: where their columns, rows and cells are.

import { ElementFinder, editFirst, findElements, intAttr, setAttrs, startTags, type MarkupElement } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'

/** What a cell says when it is merged with others. */
export const SPANS = ['gridSpan', 'rowSpan', 'hMerge', 'vMerge']

export interface TableMarkup {
  xml: string
  columns: readonly MarkupElement[]
  rows: readonly RowMarkup[]
}

export interface RowMarkup extends MarkupElement {
  /** One for each column, also those that a merged cell covers. */
  cells: readonly MarkupElement[]
}

/** `xml` is a frame with a table. */
export function readTable(xml: string): TableMarkup {
  const finder = new ElementFinder(xml)
  const cells = ({ contentFrom, contentTo }: MarkupElement): MarkupElement[] => [...finder.all('a:tc', contentFrom, contentTo)]
  return { xml, columns: findElements(xml, 'a:gridCol'), rows: Array.from(finder.all('a:tr'), row => ({ ...row, cells: cells(row) })) }
}

/** Edits cells by their places. Nothing when one of them is not there, or cannot be edited. */
export function editCells(
  { xml, rows }: TableMarkup,
  edits: readonly { row: number; col: number; edit: (cell: string) => string }[],
): string | undefined {
  const splices = edits.flatMap(({ row, col, edit }): Splice | [] => {
    const cell = rows[row]?.cells[col]
    return cell ? { from: cell.from, to: cell.to, insert: edit(xml.slice(cell.from, cell.to)) } : []
  })
  return splices.length === edits.length ? applySplices(xml, splices) : undefined
}

/** A frame is as large as its table. */
export function withFrameSize(xml: string): string {
  const sum = (name: string, attribute: string): number =>
    startTags(xml, name).reduce((total, tag) => total + (intAttr(tag, attribute) ?? 0), 0)
  const size = { cx: Math.max(1, sum('a:gridCol', 'w')), cy: Math.max(1, sum('a:tr', 'h')) }
  return editFirst(xml, 'p:xfrm', place => editFirst(place, 'a:ext', extent => setAttrs(extent, size)))
}
