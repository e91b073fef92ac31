/*
 * Gives each reason for refusing a change the key of its message, where the type demands an entry
 * for every reason.
 */
import type { Refusal } from '../../editing/guard'
import type { SheetsKey } from '../../strings'

export const REFUSAL_WORDS: Record<Refusal, SheetsKey> = {
  locked: 'locked',
  pivot: 'pivotResult',
  array: 'arrayResult',
  'sheet-protected': 'sheetProtected',
  'no-room': 'noRoomOnSheet',
  'too-long': 'entryTooLong',
  'too-much': 'tooLargeToChange',
}
