// What a cell says to a model: as it may write it back, in the same form.

import { toldNumber, type FormatSettings } from '../../../main/xlsx/number-format'
import { plainText, type Formatted } from '../saving/csv-text'
import { staysText } from './written-field'

export function toldCell(cell: Formatted, format: FormatSettings): string {
  const { value, style } = cell
  // English, as the formulas beside them: what is written back as "VERDADEIRO" or "1,5" would be a text.
  const settings = { ...format, separators: undefined, truthWords: undefined, errorNames: undefined }
  const text = (typeof value === 'number' ? toldNumber(value, style.numberFormat ?? '', settings) : undefined) ?? plainText(cell, settings)
  // Sums leave out amounts that are texts, and nothing else tells them from the others. Errors are texts here as well.
  const looksLikeValue = typeof value === 'string' && text.trim() !== '' && !value.startsWith('#') && !staysText(text)
  return looksLikeValue ? `'${text}` : text
}
