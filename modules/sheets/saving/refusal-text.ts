import { createI18n, type Lang } from '../../../common'
import type { WorkbookRefusal } from '../../../main/xlsx/contract'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'

const WORDS: Record<WorkbookRefusal['code'], SheetsKey> = {
  'table-columns': 'tableColumnsFixed',
  'table-header': 'tableHeaderFixed',
  'table-totals': 'tableTotalsFixed',
  'table-emptied': 'tableNeedsRows',
  'table-merge': 'tableNotMerged',
  'table-place': 'tableOverlaps',
  'name-taken': 'nameDefined',
  'name-invalid': 'nameInvalid',
  'off-sheet': 'pushedOffSheet',
  'cells-in-use': 'cellsInFormula',
  'range-torn': 'cellsTorn',
  'pivot-cells': 'pivotResult',
  'sheet-in-use': 'sheetInUse',
  'sheet-kept': 'sheetNotDeleted',
  'sheet-copy': 'sheetNotCopied',
  'pivot-room': 'pivotNoRoom',
  'validation-kept': 'fixedValidation',
  'list-too-long': 'listInCells',
  'text-too-long': 'textTooLong',
  'format-kept': 'formatsFixed',
  password: 'passwordGuards',
  'drawing-kept': 'drawingFixed',
  'too-large': 'tooLargeToChange',
  'not-taken': 'changeNotSaved',
}

const translate = createI18n(SHEETS_STRINGS)

/** What a user reads when the workbook cannot be written with his change. */
export function refusalText({ code, about = '' }: WorkbookRefusal, lang: Lang): string {
  return translate(lang, WORDS[code], { name: about })
}
