// What a cell says to a model: as it may write it back, in the same form.

import { toldNumber, type FormatSettings } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { plainText } from '../saving/sheet-text'

export function toldCell(cell: Cell, format: FormatSettings): string {
  const { value, style } = cell
  // English, as the formulas beside them: what is written back as "VERDADEIRO" or "1,5" would be a text.
  const settings = { ...format, separators: undefined, truthWords: undefined, errorNames: undefined }
  return (typeof value === 'number' ? toldNumber(value, style.numberFormat ?? '', settings) : undefined) ?? plainText(cell, settings)
}
