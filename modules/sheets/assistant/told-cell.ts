// What a cell says to a model: as it may write it back, in the same form.

import { toldNumber, type FormatSettings } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { plainText } from '../saving/sheet-text'

export function toldCell(cell: Cell, settings: FormatSettings): string {
  const { value, style } = cell
  return (typeof value === 'number' ? toldNumber(value, style.numberFormat ?? '', settings) : undefined) ?? plainText(cell, settings)
}
