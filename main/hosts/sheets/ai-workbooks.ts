// Tables that the assistant writes are files from the start.

import { errorText } from '../../../common'
import { nameFromTitle } from '../../files'
import { writeGeneratedFile } from '../shared'
import type { AiDocumentRequest } from '../shared/assistant-files/channels'
import type { EditorShell, TabPlace } from '../../shell'
import { sheetNameSchema } from '../../xlsx/contract'
import { userShortDate } from '../../xlsx/package'
import { markedUtf8, partCsv } from '../../xlsx/csv'
import { inCsvWorker } from './in-csv-worker'

/** Other programs calculate them as they open the file, and some start whatever they name. */
const FORMULA_IN_CSV = /(?:^|[\n\r,;\t])"? *(?:=|[-+@][^\n\r,;\t]*(?:\||[a-z]\())/i

/** It would stand there as a text, and a total be none. */
const FORMULA = /(?:^|[\n\r,;])[ \t]*"?=[ \t]*[a-z$(]/i

/** Within quotation marks, or else in two fields: "1.250,50" would be a text, or 1.25 beside 50. */
const DECIMAL_COMMA = /"-?\d{1,3}(?:\.?\d{3})*,\d+"|(?:^|,)\s*-?\d{1,3}(?:\.\d{3})+,\d\d(?=\s*(?:,|$))/m

export async function createAiWorkbook(
  shell: EditorShell,
  { type, title, content, sheetName }: AiDocumentRequest,
  place?: () => TabPlace,
): Promise<{ ok: true; path: string } | { ok: false; error: string }> {
  const name = nameFromTitle(title) || 'Untitled'
  if (type === 'csv' && FORMULA_IN_CSV.test(content)) return { ok: false, error: 'A text file takes no formulas. Write what they give' }
  if (type === 'xlsx' && FORMULA.test(content)) {
    return {
      ok: false,
      error: 'A new table takes no formulas. Write what they give; the assistant beside the open workbook can write formulas',
    }
  }
  // Models also write rows as Portuguese programs do, with ";" between fields and commas in numbers.
  const hasCommas = partCsv(content).delimiter === ','
  if (type === 'xlsx' && hasCommas && DECIMAL_COMMA.test(content)) {
    return { ok: false, error: 'Some numbers have a decimal comma. Write only digits and a point, as 1250.50' }
  }
  try {
    const make = hasCommas ? 'sheetCsvToXlsxBuffer' : 'csvToXlsxBuffer'
    const shortDate = userShortDate(shell.runtime.desktop.locale)
    const bytes =
      type === 'csv' ? markedUtf8(content) : await inCsvWorker(make, content, sheetNameSchema.safeParse(sheetName).data, shortDate)
    return { ok: true, path: await writeGeneratedFile(shell, `${name}.${type}`, bytes, place?.()) }
  } catch (error) {
    console.error('[sheets] a table of the assistant could not be made:', error)
    return { ok: false, error: errorText(error) }
  }
}
