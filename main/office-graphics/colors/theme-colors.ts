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

/** Shapes, charts and text effects call text and paper by their role. */
const SCHEME_SLOTS = new Map<string, ThemeColorSlot>([
  ['tx1', 'dk1'],
  ['bg1', 'lt1'],
  ['tx2', 'dk2'],
  ['bg2', 'lt2'],
  ...(['dk1', 'lt1', 'dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6', 'hlink', 'folHlink'] as const).map(
    slot => [slot, slot] as const,
  ),
])

/** Nothing for names that stand for no colour of the theme, such as the placeholder of a style. */
export function schemeSlotOf(name: string | undefined): ThemeColorSlot | undefined {
  return SCHEME_SLOTS.get(name ?? '')
}
