// The cells of a table, written in Markdown or in HTML, and the table of a Word document that they make.

import type { Token } from 'markdown-it'
import type { DocRun, TableCellModel, TableModel } from '../../../main/docx'
import { beginsFromRight, directed } from './directions'
import { attributeOf, inlineRuns, isSeen, type Inline, type PictureHere, type Places } from './inline-runs'
import { TEXT_WIDTH_TWIPS, TWIPS_PER_PX, type Pictures } from './pictures'

export interface Cell {
  inline: Inline[]
  isHeader: boolean
  align?: 'left' | 'center' | 'right'
  columns?: number
  /** How far it reaches down, with its own row. */
  rows?: number
  /** The cell above reaches down to here. */
  isCovered?: boolean
}

const LINE = { style: 'single', szEighths: 4, color: 'BFBFBF' }
const BORDERS = { top: LINE, left: LINE, bottom: LINE, right: LINE, insideH: LINE, insideV: LINE }
/** Columns that the format allows. */
const MOST_COLUMNS = 63
/** A longer text is broken into lines before it takes more room from other columns. */
const WIDEST_COLUMN_CHARS = 50
const TEXT_HALF_POINTS = 22
/** Smaller letters cannot be read. */
const SMALLEST_SCALE = 0.6
/** Longer ones are broken. */
const LONGEST_WORD_CHARS = 20
/** The room around a text. */
const CELL_MARGIN_CHARS = 3
/** On average. */
const LETTER_PX = 7
const TEXT_WIDTH_CHARS = TEXT_WIDTH_TWIPS / TWIPS_PER_PX / LETTER_PX

/** By rows. */
export function cellsOf(tokens: readonly Token[], places: Places): Cell[][] {
  const rows: Cell[][] = []
  tokens.forEach((token, index) => {
    const isHeader = token.type === 'th_open'
    if (token.type === 'tr_open') rows.push([])
    if (!isHeader && token.type !== 'td_open') return
    const inline = inlineRuns(tokens[index + 1]!.children!, places, isHeader ? { bold: true } : {})
    const [, align] = /text-align:(left|center|right)/.exec(String(token.attrGet('style'))) ?? []
    rows.at(-1)!.push({ inline, isHeader, ...(align && { align: align as Cell['align'] }) })
  })
  return rows
}

export function cellOfTag(tag: string, name: 'td' | 'th'): Cell {
  const count = (attribute: string): number => Math.min(MOST_COLUMNS, Math.max(1, Number.parseInt(attributeOf(tag, attribute)) || 1))
  return { inline: [], isHeader: name === 'th', columns: count('colspan'), rows: count('rowspan') }
}

/** In Word a cell that reaches down has another one below it in each of its rows. */
export function withCoveredCells(rows: readonly Cell[][]): Cell[][] {
  let above = new Map<number, Cell>()
  return rows.map(row => {
    const cells = [...row]
    const reaching = new Map<number, Cell>()
    for (let index = 0, column = 0; index < cells.length || above.has(column); index++) {
      const upper = above.get(column)
      if (upper) cells.splice(index, 0, { ...upper, inline: [], rows: upper.rows! - 1, isCovered: true })
      const cell = cells[index]!
      if ((cell.rows ?? 1) > 1) reaching.set(column, cell)
      column += cell.columns ?? 1
    }
    above = reaching
    return cells
  })
}

export function tableModel(
  rows: readonly Cell[][],
  pictures: Pictures,
  pictureRun: (picture: PictureHere, roomPx: number) => DocRun,
): TableModel {
  const { widths, scale } = widthsOf(rows, pictures)
  const sized = (run: DocRun): DocRun => (scale < 1 ? { sizeHalfPoints: Math.round(TEXT_HALF_POINTS * scale), ...run } : run)
  const cellModel = ({ inline, isHeader, align, columns = 1, rows: height = 1, isCovered }: Cell, widthTwips: number): TableCellModel => {
    const roomPx = widthTwips / TWIPS_PER_PX - CELL_MARGIN_CHARS * LETTER_PX
    const runs = withoutBlankEnds(inline).map(part => sized(directed('picture' in part ? pictureRun(part, roomPx) : part)))
    return {
      paras: [],
      richParas: [{ runs, ...(beginsFromRight(runs) && { bidi: true }), ...(align && { align }), spaceAfter: 0 }],
      ...(isHeader && { fill: 'F2F2F2' }),
      ...(columns > 1 && { colSpan: columns }),
      ...(isCovered ? { vMerge: 'continue' } : height > 1 && { vMerge: 'restart' }),
    }
  }
  return {
    // Its columns run as its first words do.
    ...(beginsFromRight(rows.flat().flatMap(({ inline }) => inline)) && { bidiVisual: true }),
    rows: rows.map(row => {
      let column = 0
      return row.map(cell => {
        const spanned = widths.slice(column, (column += cell.columns ?? 1))
        return cellModel(
          cell,
          spanned.reduce((sum, width) => sum + width),
        )
      })
    }),
    borders: BORDERS,
    colWidthsTwips: widths,
    repeatHeaderRows: rows.map((_, index) => index === 0),
    // The lower half of a picture would be cut off at the end of a page.
    rawTrPrs: rows.map(row => (row.some(hasPicture) ? '<w:trPr><w:cantSplit/></w:trPr>' : null)),
  }
}

function hasPicture({ inline }: Cell): boolean {
  return inline.some(part => 'picture' in part)
}

function withoutBlankEnds(inline: readonly Inline[]): readonly Inline[] {
  const first = inline.findIndex(isSeen)
  return first < 0 ? [] : inline.slice(first, inline.findLastIndex(isSeen) + 1)
}

/**
 * Numbers and names need less room than what is said of them. No word is broken as long as there is room for all, which smaller
 * letters make. */
function widthsOf(rows: readonly (readonly Cell[])[], pictures: Pictures): { widths: number[]; scale: number } {
  const wanted: number[] = []
  const least: number[] = []
  for (const row of rows) {
    let column = 0
    for (const { inline, columns = 1 } of row) {
      const needed = columns > 1 ? 0 : inline.reduce((sum, part) => sum + lettersOf(part, pictures), 0)
      const longest = columns > 1 ? 0 : longestWord(inline)
      for (const end = column + columns; column < end; column++) {
        wanted[column] = Math.max(wanted[column] ?? 0, CELL_MARGIN_CHARS + Math.min(WIDEST_COLUMN_CHARS, needed))
        least[column] = Math.max(least[column] ?? 0, CELL_MARGIN_CHARS + Math.min(LONGEST_WORD_CHARS, longest))
      }
    }
  }
  const all = sumOf(wanted)
  const spare = TEXT_WIDTH_CHARS - sumOf(least)
  const chars =
    all <= TEXT_WIDTH_CHARS
      ? wanted
      : spare <= 0
        ? least
        : least.map((count, at) => count + (spare * (wanted[at]! - count)) / (all - sumOf(least)))
  return {
    widths: chars.map(count => (TEXT_WIDTH_TWIPS * count) / sumOf(chars)),
    scale: Math.max(SMALLEST_SCALE, Math.min(1, TEXT_WIDTH_CHARS / sumOf(least))),
  }
}

function sumOf(numbers: readonly number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0)
}

function longestWord(inline: readonly Inline[]): number {
  const text = inline.map(part => ('picture' in part ? ' ' : part.text)).join('')
  return text.split(/\s+/).reduce((longest, { length }) => Math.max(longest, length), 0)
}

function lettersOf(part: Inline, pictures: Pictures): number {
  const image = 'picture' in part && pictures.get(part.picture)
  return image ? (part.widthPx ?? image.widthPx) / LETTER_PX : part.text.length
}
