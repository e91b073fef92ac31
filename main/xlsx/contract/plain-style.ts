import type { CellStyle } from './workbook-file'

/** Of a cell that says nothing of its look. */
export const PLAIN_STYLE: CellStyle = {
  bold: false,
  italic: false,
  underline: false,
  strikethrough: false,
  wrapText: false,
  diagonalUp: false,
  diagonalDown: false,
}
