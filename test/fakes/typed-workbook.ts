// Cells as a user types them, in the language that the program speaks.

import { getUiLang } from '../../common'
import { valueWriting } from '../../main/xlsx/number-format'
import { readTyped, type TypedValue } from '../../modules/sheets/entry/typed-value'
import { localWriting } from '../../modules/sheets/formula/local-writing'

/** Formulas, which begin with "=", come in English, and are typed as the user would. `shortDate`: his system's. */
export function typedAs(text: string, shortDate: string): TypedValue {
  const writing = valueWriting(getUiLang(), shortDate)
  return readTyped(text.startsWith('=') ? localWriting(text, writing.separators.decimal) : text, writing)
}
