import type { CellStyle } from './workbook-file'

/** The look of a cell that says nothing of it. */
export const PLAIN_STYLE: CellStyle = {
  bold: false,
  italic: false,
  underline: false,
  strikethrough: false,
  wrapText: false,
  diagonalUp: false,
  diagonalDown: false,
}
