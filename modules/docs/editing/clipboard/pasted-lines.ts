// The lines of a pasted table. Where all of its cells tell theirs, it keeps them: invoices often have lines only below their rows.

import type { BorderLine, BorderLines } from '../../../../main/docx'
import { LINE, NO_BORDERS, TABLE_BORDERS } from '../tables'

export interface PastedLines {
  table: BorderLines
  /** Undefined where the table tells all. */
  ofCell: (cell: HTMLTableCellElement) => BorderLines | undefined
}

type CellLines = Record<Side, BorderLine>
type Side = (typeof SIDES)[number]

const SIDES = ['top', 'left', 'bottom', 'right'] as const
const STYLES: Partial<Record<string, string>> = { solid: 'single', double: 'double', dotted: 'dotted', dashed: 'dashed' }
const NONE: BorderLine = { style: 'none' }
/** The browser draws a double line three times as wide as each of its lines. */
const DOUBLE = 3

/** `hexOf` reads a colour. */
export function pastedLines(table: HTMLTableElement, hexOf: (color: string) => string | undefined): PastedLines {
  const plain = (borders: BorderLines): PastedLines => ({ table: borders, ofCell: () => undefined })
  const rows = Array.from(table.rows, ({ cells }) =>
    Array.from(cells).flatMap(cell => (cell.dataset.gap === undefined ? { cell, lines: linesOf(cell, hexOf) } : [])),
  )
  const all = rows.flat()
  if (!all.every(({ lines }) => lines)) return plain(isWithoutLines(table) ? NO_BORDERS : TABLE_BORDERS)
  const told = new Map(all.map(({ cell, lines }) => [cell, lines!]))
  const drawn = all.flatMap(({ lines }) => Object.values(lines!).filter(({ style }) => style !== 'none'))
  const [line] = drawn
  if (!line) return plain(NO_BORDERS)
  const isOneKind = drawn.every(other => JSON.stringify(other) === JSON.stringify(line))
  const hasAll = isOneKind && isGrid(rows.map(row => row.map(({ lines }) => lines!)))
  if (hasAll) return plain({ top: line, left: line, bottom: line, right: line, insideH: line, insideV: line })
  return { table: NO_BORDERS, ofCell: cell => told.get(cell) }
}

/** Undefined where the cell tells nothing. */
function linesOf({ style }: HTMLElement, hexOf: (color: string) => string | undefined): CellLines | undefined {
  const read = (side: Side, part: string): string => style.getPropertyValue(`border-${side}-${part}`)
  if (SIDES.every(side => /^(?:|initial)$/.test(read(side, 'style')))) return undefined
  const lineAt = (side: Side): BorderLine => {
    const [name, widthPt, color] = [STYLES[read(side, 'style')], pointsOf(read(side, 'width')), read(side, 'color')]
    if (!name || widthPt === 0) return NONE
    // Word processors write their thin lines twice as wide, in the colour of the system.
    if (color.toLowerCase() === 'windowtext' && widthPt === 1) return { ...LINE, style: name }
    const hex = hexOf(color)
    const szEighths = Math.max(2, Math.round((widthPt * 8) / (name === 'double' ? DOUBLE : 1)))
    return { style: name, szEighths, ...(hex && hex !== '000000' && { color: hex }) }
  }
  return { top: lineAt('top'), left: lineAt('left'), bottom: lineAt('bottom'), right: lineAt('right') }
}

function pointsOf(width: string): number {
  const number = Number.parseFloat(width)
  return Number.isNaN(number) ? 1 : width.endsWith('px') ? number * 0.75 : number
}

/** A line between two cells is that of either. */
function isGrid(rows: readonly (readonly CellLines[])[]): boolean {
  const has = (side: Side) => (cell: CellLines | undefined) => cell !== undefined && cell[side].style !== 'none'
  const isParted = rows.every(row => row.every((cell, at) => has('left')(cell) || has('right')(row[at - 1])) && has('right')(row.at(-1)))
  const isRuled = rows.every((row, at) => row.every(has('top')) || (rows[at - 1]?.every(has('bottom')) ?? false))
  return isParted && isRuled && (rows.at(-1)?.every(has('bottom')) ?? false)
}

/**
 * Where signatures stand side by side, for example. Word processors say "none" of the table, and draw the lines of its cells; spreadsheets
 * and mails have border="0" with their cellspacing, whatever their tables are.
 */
function isWithoutLines(table: HTMLTableElement): boolean {
  const cells = [...table.rows].flatMap(row => [...row.cells])
  const says = ({ style }: HTMLElement, isLine: boolean): boolean =>
    [style.borderTopStyle, style.borderRightStyle, style.borderBottomStyle, style.borderLeftStyle].some(
      line => line !== '' && line !== 'initial' && !['none', 'hidden'].includes(line) === isLine,
    )
  const isPlain = table.getAttribute('border') === '0' && !table.hasAttribute('cellspacing')
  const isNone = isPlain || says(table, false) || (cells.length > 0 && cells.every(cell => says(cell, false)))
  return isNone && !cells.some(cell => says(cell, true))
}
