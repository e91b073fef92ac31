// The colours that a document's theme gives: shapes, charts and text name their slots.

export const ACCENT_SLOTS = ['accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6'] as const
/** In the order of a theme's part. */
export const THEME_SLOTS = ['dk1', 'lt1', 'dk2', 'lt2', ...ACCENT_SLOTS, 'hlink', 'folHlink'] as const
export type ThemeColorSlot = (typeof THEME_SLOTS)[number]

/** Six hexadecimal digits for each slot that the theme fills. */
export type ThemeColors = Partial<Record<ThemeColorSlot, string>>

/** Shapes, charts and text effects call text and paper by their role. */
const SCHEME_SLOTS = new Map<string, ThemeColorSlot>([
  ['tx1', 'dk1'],
  ['bg1', 'lt1'],
  ['tx2', 'dk2'],
  ['bg2', 'lt2'],
  ...THEME_SLOTS.map(slot => [slot, slot] as const),
])

/** Nothing for names that stand for no colour of the theme, such as the placeholder of a style. */
export function schemeSlotOf(name: string | undefined): ThemeColorSlot | undefined {
  return SCHEME_SLOTS.get(name ?? '')
}
