/**
 * Why a change cannot be written, for a page to say in the user's language. "not-taken" is whatever a user cannot help: a damaged part, or
 * a fault of this program.
 */
export const REFUSAL_CODES = [
  'table-columns',
  'table-header',
  'table-totals',
  'table-emptied',
  'table-merge',
  'table-place',
  'name-taken',
  'name-invalid',
  'off-sheet',
  'cells-in-use',
  'range-torn',
  'sheet-in-use',
  'sheet-kept',
  'sheet-copy',
  'pivot-room',
  'pivot-cells',
  'validation-kept',
  'list-too-long',
  'text-too-long',
  'format-kept',
  'password',
  'drawing-kept',
  'too-large',
  'not-taken',
] as const

export interface WorkbookRefusal {
  code: (typeof REFUSAL_CODES)[number]
  /** The table, sheet, name or cells that the sentence names. */
  about?: string
}
