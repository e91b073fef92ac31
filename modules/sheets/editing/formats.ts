// The look of the selected cells.

import {
  LAST_COLUMN,
  LAST_ROW,
  type CellArea,
  type CellStyle,
  type StyleEditBorder,
  type WorkbookStyleEdit,
} from '../../../main/xlsx/contract'
import { showsTime } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { editCells, type CellEdit } from '../model/edits/cells'
import { setLineLook } from '../model/edits/lines'
import type { Workbook } from '../model/workbook'
import { isWholeColumns } from '../model/selection'
import { cellsIn, selectedAreas } from './selected-cells'

/**
 * Changes the look of the selected cells: single properties, number formats and borders. Most
 * changes take the active cell as their model and go through `applyStyle`, which also gives whole
 * columns the style, before the cells get theirs. Borders differ from cell to cell, so
 * `setBorders` builds its own edits with `bordersOf` and `besides`. The functions that change
 * cells collect the places first, which is awaited, and then make one edit, on the sheet that was
 * noted before the wait.
 */
export async function applyStyle(editor: SheetsEditor, style: WorkbookStyleEdit, areas = selectedAreas(editor)): Promise<void> {
  const { sheetId } = editor.snapshot
  const places = await cellsIn(editor, areas)
  const edits = places.map((place): CellEdit => ({ ...place, style }))
  editor.edit(workbook => editCells(withColumnStyle(workbook, sheetId, areas, style), sheetId, edits))
}

export function styleHere({ book, sheet, snapshot }: SheetsEditor): CellStyle {
  return book.cell(sheet, snapshot.selection.active).style
}

/** On for all when it is off at the active cell. */
export function toggleStyle(editor: SheetsEditor, name: 'bold' | 'italic' | 'underline' | 'strikethrough' | 'wrapText'): Promise<void> {
  // A selection of mixed cells becomes uniform, whatever the others had. A property that is not
  // set counts as off.
  return applyStyle(editor, { [name]: !styleHere(editor)[name] })
}

export async function clearFormats(editor: SheetsEditor): Promise<void> {
  const { sheetId } = editor.snapshot
  const places = await cellsIn(editor, selectedAreas(editor))
  editor.edit(workbook =>
    editCells(
      workbook,
      sheetId,
      places.map(place => ({ ...place, isStyleReset: true })),
    ),
  )
}

/** One decimal more or fewer than the number shows now. */
export function changeDecimals(editor: SheetsEditor, step: 1 | -1): Promise<void> {
  // All selected cells get the active cell's format with the decimal changed, not each its own.
  return applyStyle(editor, { numberFormat: withDecimals(styleHere(editor).numberFormat ?? '0', step) })
}

/** For a number that has cents, which its format might leave out. */
export function formatWithCents(value: number, code: string): string {
  // Quoted texts, escaped characters and parts in brackets are taken out first, since a dot or
  // zero in them says nothing about digits.
  const signs = code.replaceAll(/"[^"]*"|\\.|\[[^\]]*\]/g, '')
  const showsDecimals = !signs.includes('0') || /[.?/E]/.test(signs) || showsTime(code)
  // Rounding to 15 digits removes the noise of floating point: 0.57 as a percentage comes out as
  // 56.99999999999999 and has to count as the whole number 57.
  const isWhole = Number.isInteger(Number((signs.includes('%') ? value * 100 : value).toPrecision(15)))
  // The first call adds the dot and the second one more zero: 12.5 with "#,##0" gets "#,##0.0" and
  // then "#,##0.00".
  return isWhole || showsDecimals ? code : withDecimals(withDecimals(code, 1), 1)
}

/**
 * Sections, such as those for positive and negative numbers, are changed alike. One step less
 * turns "0.00" into "0.0", and "0.0" into "0" without its dot; a section without decimals stays as
 * it is.
 */
function withDecimals(code: string, step: 1 | -1): string {
  return code
    .split(';')
    .map(section => {
      const decimals = /\.(0+)/.exec(section)
      if (decimals)
        return step > 0
          ? section.replace(decimals[0], `${decimals[0]}0`)
          : section.replace(decimals[0], decimals[1]!.length > 1 ? decimals[0].slice(0, -1) : '')
      // The dot goes behind the last digit sign of the first run. The lookahead passes over signs
      // before a comma or another digit, so "#,##0" is not split at its start.
      return step > 0 ? section.replace(/[0#](?![0#,])/, digit => `${digit}.0`) : section
    })
    .join(';')
}

export type BorderChoice = 'all' | 'outer' | 'inner' | 'none' | 'top' | 'bottom' | 'left' | 'right'

/** Neighbours share a border: the one on the other side goes, where it would show through. */
export async function setBorders(editor: SheetsEditor, choice: BorderChoice, edge: NonNullable<StyleEditBorder>): Promise<void> {
  const { sheetId } = editor.snapshot
  const areas = selectedAreas(editor)
  const edits: CellEdit[] = []
  for (const area of areas) {
    // An area down to the sheet's last row is cut one row below the used cells, to keep the number
    // of edits small. `bordersOf` still gets the uncut area, or the cut would be taken for its
    // bottom edge.
    const shown = { ...area, endRow: Math.min(area.endRow, editor.book.usedArea(editor.sheet).endRow + 1) }
    for (const { row, column } of await cellsIn(editor, [area.endRow === LAST_ROW ? shown : area])) {
      const style = bordersOf(choice, area, row, column, choice === 'none' ? null : edge)
      // Cells in the middle have nothing to change for 'outer', nor has a single cell for 'inner'.
      if (Object.keys(style).length > 0) edits.push({ row, column, style })
    }
    if (choice === 'none') edits.push(...besides(area))
  }
  editor.edit(workbook => editCells(workbook, sheetId, edits))
}

function bordersOf(choice: BorderChoice, area: CellArea, row: number, column: number, edge: StyleEditBorder): WorkbookStyleEdit {
  const [isTop, isBottom] = [row === area.startRow, row === area.endRow]
  const [isLeft, isRight] = [column === area.startColumn, column === area.endColumn]
  // In the top left cell of a larger area, 'outer' wants top and left, and 'inner' wants bottom
  // and right.
  const wants = (side: BorderChoice, isOuter: boolean): boolean =>
    choice === 'all' ||
    choice === 'none' ||
    (choice === 'outer' && isOuter) ||
    (choice === 'inner' && !isOuter) ||
    (choice === side && isOuter)
  // A side that is not wanted is left out altogether, because null would remove its border.
  return {
    ...(wants('top', isTop) && { borderTop: edge }),
    ...(wants('bottom', isBottom) && { borderBottom: edge }),
    ...(wants('left', isLeft) && { borderLeft: edge }),
    ...(wants('right', isRight) && { borderRight: edge }),
  }
}

/** The cells around an area, whose borders lie on its edges. */
function besides({ startRow, endRow, startColumn, endColumn }: CellArea): CellEdit[] {
  const edits: CellEdit[] = []
  // At most 1,001 columns are handled, and as many rows below, so that whole rows or columns do
  // not yield an edit for all of their neighbours.
  for (let column = startColumn; column <= Math.min(endColumn, startColumn + 1_000); column++) {
    if (startRow > 0) edits.push({ row: startRow - 1, column, style: { borderBottom: null } })
    if (endRow < LAST_ROW) edits.push({ row: endRow + 1, column, style: { borderTop: null } })
  }
  for (let row = startRow; row <= Math.min(endRow, startRow + 1_000); row++) {
    if (startColumn > 0) edits.push({ row, column: startColumn - 1, style: { borderRight: null } })
    if (endColumn < LAST_COLUMN) edits.push({ row, column: endColumn + 1, style: { borderLeft: null } })
  }
  return edits
}

/** Cells that are made later in whole columns look alike. */
function withColumnStyle(workbook: Workbook, sheetId: string, areas: readonly CellArea[], style: WorkbookStyleEdit): Workbook {
  // Areas that are not whole columns add nothing here; their cells are styled by the edits alone.
  return areas
    .filter(isWholeColumns)
    .reduce((now, { startColumn, endColumn }) => setLineLook(now, sheetId, 'columns', startColumn, endColumn, { style }), workbook)
}
