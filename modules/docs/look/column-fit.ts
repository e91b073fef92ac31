// Columns of a table that fits itself to its contents: none is narrower than its longest word, at the cost of those with room to spare.

import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { Source } from '../records/messages'
import { formatOf, type PieceFields } from '../records/runs'
import { TWIPS_PER_PX } from './lengths'
import type { DocumentLook } from './document-look'
import type { ParagraphAttrs } from './paragraph-look'
import { CELL_MARGIN, hasOwnWidth, type CellFields, type TableFields } from './table-css'
import { canvasFont, textTwips } from './text-width'

/** Signs that a line may end behind, and letters that need no blank between words. */
const WORDS =
  /[^\s\u200b\u2010\u2013\u2014\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef-]+[\u2010\u2013\u2014-]?/g
/** What the lines at its sides take of a column. */
const LINES = 20

/** In twips. */
export function shownColumns(table: Node, look: DocumentLook): readonly number[] {
  // Each page of a long table asks, and all of its words are looked at.
  const known = look.columns.get(table) ?? fittedColumns(table, look)
  look.columns.set(table, known)
  return known
}

function fittedColumns(table: Node, look: DocumentLook): readonly number[] {
  const { columns: wanted, model, source } = table.attrs as { columns: number[]; model: TableFields; source: Source | null }
  if (model.isFixedLayout || wanted.length < 2) return wanted
  const { width, map } = TableMap.get(table)
  if (width !== wanted.length) return wanted
  const least = wanted.map(() => 0)
  table.forEach((row, start, index) => {
    let column = 0
    row.forEach((cell, offset) => {
      // Cells from above lie between those of the row.
      while (column < width - 1 && map[index * width + column] !== start + 1 + offset) column++
      if (cell.attrs.colspan === 1) least[column] = Math.max(least[column]!, leastWidth(cell, model.cellMarTwips, look))
    })
  })
  // One inside a cell has no room to grow.
  const isInCell = source?.includes('/') === true
  return fitColumns(wanted, least, hasOwnWidth(model) || isInCell ? 0 : look.textTwips)
}

/** Some rows of a table, with the columns that all of it has. */
export function withColumnsOf(table: Node, rows: Node, look: DocumentLook): Node {
  const model: TableFields = { ...rows.attrs.model, isFixedLayout: true }
  return rows.type.create({ ...rows.attrs, columns: shownColumns(table, look), model }, rows.content)
}

/** `most` is how wide the table may become before its other columns give way. */
export function fitColumns(wanted: readonly number[], least: readonly number[], most: number): readonly number[] {
  const sum = (widths: readonly number[]): number => widths.reduce((total, width) => total + width, 0)
  const grown = wanted.map((width, column) => Math.max(width, least[column]!))
  const excess = sum(grown) - Math.max(sum(wanted), Math.min(sum(grown), most))
  if (excess <= 0) return sum(grown) > sum(wanted) ? grown : wanted
  const spare = grown.map((width, column) => width - least[column]!)
  const share = Math.min(1, excess / (sum(spare) || 1))
  return grown.map((width, column) => width - spare[column]! * share)
}

function leastWidth(cell: Node, margins: TableFields['cellMarTwips'], look: DocumentLook): number {
  const known = look.measured.get(cell)
  if (known !== undefined) return known
  const { cellMarTwips = {}, bold } = cell.attrs.model as CellFields
  const side = (name: 'left' | 'right'): number => cellMarTwips[name] ?? margins?.[name] ?? CELL_MARGIN
  const widest = cell.children.reduce((most, block) => Math.max(most, block.isTextblock ? widestWord(block, bold, look) : 0), 0)
  const width = widest > 0 ? Math.ceil(widest + side('left') + side('right') + LINES) : 0
  look.measured.set(cell, width)
  return width
}

function widestWord(paragraph: Node, isBoldCell: boolean | undefined, look: DocumentLook): number {
  const attrs = paragraph.attrs as ParagraphAttrs
  const style = { ...look.styleText(attrs.styleId), ...(isBoldCell && { bold: true }) }
  let widest = 0
  paragraph.forEach(node => {
    if (node.isText) {
      const text = { ...style, ...look.themed(formatOf(node.marks)) }
      const emTwips = (text.sizeHalfPoints ?? 20) * 10
      const font = canvasFont(text)
      for (const [word] of node.text!.matchAll(WORDS)) {
        // No letter is wider than this, so most words need no measuring.
        if (word.length * emTwips > widest) widest = Math.max(widest, textTwips(text.caps === 'all' ? word.toUpperCase() : word, font))
      }
    } else if (node.type.name === 'piece') {
      const { image } = node.attrs.fields as PieceFields
      if (image && !image.wrap) widest = Math.max(widest, (image.widthPx ?? 0) * TWIPS_PER_PX)
    }
  })
  const { indentLeft, indentRight } = look.paragraph(attrs)
  return widest > 0 ? widest + indentLeft + indentRight : 0
}
