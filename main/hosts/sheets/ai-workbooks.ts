// Tables that the assistant writes are files from the start.

import { errorText } from '../../../common'
import { nameFromTitle } from '../../files'
import { writeGeneratedFile } from '../shared'
import type { AiDocumentRequest } from '../shared/assistant-files/channels'
import type { EditorShell, TabPlace } from '../../shell'
import { sheetNameSchema } from '../../xlsx/contract'
import { markedUtf8 } from '../../xlsx/csv'
import { inCsvWorker } from './in-csv-worker'

/** Other programs calculate them as they open the file, and some start whatever they name. */
const FORMULA_IN_CSV = /(?:^|[\n\r,;\t])"? *(?:=|[-+@][^\n\r,;\t]*(?:\||[a-z]\())/i

export async function createAiWorkbook(
  shell: EditorShell,
  { type, title, content, sheetName }: AiDocumentRequest,
  place?: () => TabPlace,
): Promise<{ ok: true; path: string } | { ok: false; error: string }> {
  const name = nameFromTitle(title) || 'Untitled'
  if (type === 'csv' && FORMULA_IN_CSV.test(content)) return { ok: false, error: 'A text file takes no formulas. Write what they give' }
  try {
    const bytes =
      type === 'csv' ? markedUtf8(content) : await inCsvWorker('sheetCsvToXlsxBuffer', content, sheetNameSchema.safeParse(sheetName).data)
    return { ok: true, path: await writeGeneratedFile(shell, `${name}.${type}`, bytes, place?.()) }
  } catch (error) {
    console.error('[sheets] a table of the assistant could not be made:', error)
    return { ok: false, error: errorText(error) }
  }
}
