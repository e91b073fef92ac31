// The colours that a document's theme gives: shapes, charts and text name their slots.

export type ThemeColorSlot =
  | 'dk1'
  | 'lt1'
  | 'dk2'
  | 'lt2'
  | 'accent1'
  | 'accent2'
  | 'accent3'
  | 'accent4'
  | 'accent5'
  | 'accent6'
  | 'hlink'
  | 'folHlink'

/** Six hexadecimal digits for each slot that the theme fills. */
export type ThemeColors = Partial<Record<ThemeColorSlot, string>>
