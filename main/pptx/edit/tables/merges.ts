// Cells that become one, and are several again, in the XML of a table's frame. A block grows by one cell at a time and stays a
// rectangle. Its first cell says how far it reaches; the others stay in the file, empty and marked as covered.

import { addChildren, editChild, elementsOf, intAttr, rawAttr, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { BODY_ORDER, CELL_ORDER } from '../../writer'
import { withoutText } from './structure'
import { SPANS, editCells, readTable } from './table-markup'

export const MERGE_EDITS = ['merge-right', 'merge-down', 'split'] as const

export interface MergeEdit {
  kind: (typeof MERGE_EDITS)[number]
  row: number
  col: number
}

/** Nothing where the cells cannot be merged or split. */
export function withMerge(xml: string, { kind, row, col }: MergeEdit): string | undefined {
  const table = readTable(xml)
  const cellAt = (place: { row: number; col: number }): string | undefined => {
    const cell = table.rows[place.row]?.cells[place.col]
    return cell && xml.slice(cell.from, cell.to)
  }
  const anchor = cellAt({ row, col })
  if (anchor === undefined || hasAny(anchor, ['hMerge', 'vMerge'])) return undefined
  const width = intAttr(startTagOf(anchor), 'gridSpan') || 1
  const height = intAttr(startTagOf(anchor), 'rowSpan') || 1
  if (kind === 'split') {
    const block = Array.from({ length: width * height }, (_, index) => ({
      row: row + Math.floor(index / width),
      col: col + (index % width),
    }))
    const edit = (cell: string): string => setAttrs(cell, Object.fromEntries(SPANS.map(name => [name, null])))
    return block.length > 1
      ? editCells(
          table,
          block.map(place => ({ ...place, edit })),
        )
      : undefined
  }
  const isRight = kind === 'merge-right'
  const next = isRight ? { row, col: col + width } : { row: row + height, col }
  const covered = cellAt(next)
  if (covered === undefined || hasAny(covered, SPANS) || (isRight ? height : width) > 1) return undefined
  const span = isRight ? { gridSpan: width + 1 } : { rowSpan: height + 1 }
  return editCells(table, [
    { row, col, edit: cell => withMoreText(setAttrs(cell, span), covered) },
    { ...next, edit: cell => setAttrs(withoutText(cell), { [isRight ? 'hMerge' : 'vMerge']: 1 }) },
  ])
}

function hasAny(cell: string, names: readonly string[]): boolean {
  const tag = startTagOf(cell)
  return names.some(name => rawAttr(tag, name) !== undefined)
}

/** Empty paragraphs stay behind. */
function withMoreText(cell: string, other: string): string {
  const paragraphs = elementsOf(other, 'a:p').filter(paragraph => elementsOf(paragraph, 'a:t').some(text => /^<[^>]*>\s*\S/.test(text)))
  return editChild(cell, CELL_ORDER, 'a:txBody', (body = '<a:txBody><a:bodyPr/><a:lstStyle/></a:txBody>') =>
    addChildren(body, BODY_ORDER, 'a:p', paragraphs.join('')),
  )
}
