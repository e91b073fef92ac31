// Cells that become one, and are several again, in the XML of a table's frame. A block is a rectangle: all of it at once, or one that
// grows by one cell at a time. Its first cell says how far it reaches; the others stay in the file, empty and marked as covered.

import { addChildren, editChild, elementsOf, intAttr, rawAttr, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { BODY_ORDER, CELL_ORDER } from '../../writer'
import { withoutText } from './structure'
import { SPANS, editCells, readTable, type TableMarkup } from './table-markup'

export const MERGE_EDITS = ['merge-right', 'merge-down', 'merge-block', 'split'] as const

export interface MergeEdit {
  kind: (typeof MERGE_EDITS)[number]
  row: number
  col: number
  /** The last cell of a whole block. Of cells that are split, the one that gets the text and the look; without it the first. */
  toRow?: number
  toCol?: number
}

/** Nothing where the cells cannot be merged or split. */
export function withMerge(xml: string, { kind, row, col, toRow = row, toCol = col }: MergeEdit): string | undefined {
  const table = readTable(xml)
  if (kind === 'merge-block') return withBlock(table, { row, col, toRow, toCol })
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
    const alone = (cell: string): string => setAttrs(cell, Object.fromEntries(SPANS.map(name => [name, null])))
    const heir = block.findIndex(place => place.row === toRow && place.col === toCol)
    if (block.length < 2 || heir < 0) return undefined
    return editCells(
      table,
      block.map((place, at) => ({
        ...place,
        edit: cell => alone(at === heir ? anchor : at === 0 ? withoutText(cell) : cell),
      })),
    )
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

/** Blocks inside of it become part of it; one that reaches out of it is in the way. */
function withBlock(table: TableMarkup, { row, col, toRow, toCol }: Required<Omit<MergeEdit, 'kind'>>): string | undefined {
  const [height, width] = [toRow - row + 1, toCol - col + 1]
  const places = table.rows.slice(row, toRow + 1).flatMap(({ cells }, down) =>
    cells.slice(col, toCol + 1).map(({ from, to }, across) => {
      const cell = table.xml.slice(from, to)
      const [right, below] = ['gridSpan', 'rowSpan'].map(name => intAttr(startTagOf(cell), name) || 1) as [number, number]
      const isCut = across + right > width || down + below > height
      return { down, across, cell, isCut: isCut || (across === 0 && hasAny(cell, ['hMerge'])) || (down === 0 && hasAny(cell, ['vMerge'])) }
    }),
  )
  if (places.length !== height * width || places.length < 2 || places.some(({ isCut }) => isCut)) return undefined
  const written = places.filter(({ cell }) => hasWords(cell))
  return editCells(
    table,
    places.map(({ down, across }, at) => ({
      row: row + down,
      col: col + across,
      edit: cell => {
        const spans = {
          gridSpan: across === 0 && width > 1 ? width : null,
          rowSpan: down === 0 && height > 1 ? height : null,
          hMerge: across > 0 ? 1 : null,
          vMerge: down > 0 ? 1 : null,
        }
        if (at > 0) return setAttrs(withoutText(cell), spans)
        const [first = cell, ...others] = written.map(one => one.cell)
        // An empty line above the words would be all that is left of an empty cell.
        const text = elementsOf(first, 'a:txBody')[0]
        const begun = text === undefined ? cell : editChild(cell, CELL_ORDER, 'a:txBody', () => text)
        return setAttrs(others.reduce(withMoreText, begun), spans)
      },
    })),
  )
}

function hasWords(cell: string): boolean {
  return elementsOf(cell, 'a:t').some(isWritten)
}

const isWritten = (text: string): boolean => /^<[^>]*>\s*\S/.test(text)

function hasAny(cell: string, names: readonly string[]): boolean {
  const tag = startTagOf(cell)
  return names.some(name => rawAttr(tag, name) !== undefined)
}

/** Empty paragraphs stay behind. */
function withMoreText(cell: string, other: string): string {
  const paragraphs = elementsOf(other, 'a:p').filter(hasWords)
  return editChild(cell, CELL_ORDER, 'a:txBody', (body = '<a:txBody><a:bodyPr/><a:lstStyle/></a:txBody>') =>
    addChildren(body, BODY_ORDER, 'a:p', paragraphs.join('')),
  )
}
