// Turns text files into workbooks, and back, beside the event loop: some have a million rows.

import { answerWorkerCall } from '../../files'
import type { CellScalar, WorkbookWarning } from '../../xlsx/contract'
import {
  csvToXlsxBuffer,
  decodeCsvBuffer,
  exportedTable,
  parseCsv,
  partCsv,
  rewriteCsv,
  sheetCsvToXlsxBuffer,
  updateCsv,
  type CsvChanges,
} from '../../xlsx/csv'
import { unpackEdits } from './saving/packed-request'

/** The cells are those that the edits of a save request write into this sheet. */
interface RequestedCsvChanges extends Omit<CsvChanges, 'cells'> {
  /**
   * Still packed as the save request carried them; `unpackEdits` opens them here in the worker,
   * not on the event loop.
   */
  editTexts: readonly string[]
  sheetId: string
}

async function workbookOf(text: string, sheetName: string, shortDate: string, locale: string) {
  const warnings: WorkbookWarning[] = []
  // Called while the workbook is being made, so the list is complete only once `csvToXlsxBuffer`
  // has resolved.
  const onCut = () => warnings.push('cells-not-shown')
  return { workbook: await csvToXlsxBuffer(text, sheetName, shortDate, locale, onCut), warnings }
}

const jobs = {
  toWorkbook: (file: Uint8Array, charset: string | undefined, ...writing: [sheetName: string, shortDate: string, locale: string]) =>
    workbookOf(decodeCsvBuffer(file, charset).text, ...writing),
  /** Undefined when the file is no exported table. */
  async exportToWorkbook(
    file: Uint8Array,
    charset: string | undefined,
    ...writing: [sheetName: string, shortDate: string, locale: string]
  ) {
    const text = exportedTable(decodeCsvBuffer(file, charset).text)
    return text === undefined ? undefined : workbookOf(text, ...writing)
  },
  csvToXlsxBuffer,
  sheetCsvToXlsxBuffer,
  rewriteCsv,
  updateCsv(
    file: Uint8Array,
    sheet: string,
    { editTexts, sheetId, ...changes }: RequestedCsvChanges,
    charset: string | undefined,
    locale: string,
  ) {
    const { edits, valueRows } = unpackEdits(editTexts)
    // "12" gives only `isText: true`, 12 gives `isText: false, number: 12`, and null or a boolean
    // gives `isText: false` alone. No wording is passed on, so what a text says has to come from
    // `sheet`.
    const kindOf = (value: CellScalar) => ({ isText: typeof value === 'string', ...(typeof value === 'number' && { number: value }) })
    // Edits that write no value, such as those of style alone, must not touch the file. A formula
    // counts as neither text nor number, whatever value stands beside it.
    const cells = edits
      .filter(edit => edit.sheetId === sheetId && edit.writeValue)
      .map(({ row, column, value, formula }) => ({ row, column, ...(formula === undefined ? kindOf(value) : { isText: false }) }))
    // One row of values runs to the right from its first column: column 3 with ["x", 5] gives a
    // text in column 3 and the number 5 in column 4.
    for (const { sheetId: id, row, column, values } of valueRows) {
      if (id === sheetId) cells.push(...values.map((value, at) => ({ row, column: column + at, ...kindOf(value) })))
    }
    return updateCsv(file, sheet, { ...changes, cells }, charset, locale)
  },
  /** The first text that an edit has entered and the file lacks. */
  missingText(file: Uint8Array, editTexts: readonly string[], sheetId: string, charset: string | undefined): string | undefined {
    const { delimiter, content } = partCsv(decodeCsvBuffer(file, charset).text)
    const rows = parseCsv(content, delimiter)
    // Keyed by place, so a later edit of a cell replaces the earlier one and only the last entry
    // is looked for. A formula becomes null here, which also clears a text entered before it.
    const texts = new Map<string, { row: number; column: number; value: CellScalar }>()
    for (const edit of unpackEdits(editTexts).edits) {
      if (edit.sheetId === sheetId && edit.writeValue)
        texts.set(`${edit.row} ${edit.column}`, edit.formula ? { ...edit, value: null } : edit)
    }
    for (const { row, column, value } of texts.values()) {
      // Rows and fields beyond the end of the file count as empty.
      const field = rows[row]?.[column] ?? ''
      // Half of a surrogate pair cannot be written as UTF-8 and becomes U+FFFD. The entered text
      // takes the same way through bytes, or it would seem to be missing.
      if (typeof value === 'string' && Buffer.from(value).toString() !== field) return value
    }
    return undefined
  },
}

export type CsvJobs = typeof jobs

answerWorkerCall(jobs)
