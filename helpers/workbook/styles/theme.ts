// A workbook's theme: its twelve colours and its two fonts.

import { ACCENT_SLOTS, schemeSlotOf, type ThemeColorSlot, type ThemeColors } from '../../../main/office-graphics/colors'
import { child, type Element } from '../package'

export interface Theme {
  colors: ThemeColors
  /** Whether the colours are the workbook's own. */
  hasOwnColors: boolean
  fonts?: { major: string; minor: string; minorEa?: string }
  /** Outlines, fills and effects that shapes name by number. */
  formats?: Element
}

/** Cells name theme colours by number, light before dark. */
export const THEME_ORDER: readonly ThemeColorSlot[] = ['lt1', 'dk1', 'lt2', 'dk2', ...ACCENT_SLOTS, 'hlink', 'folHlink']

/** For workbooks without a theme. */
const OFFICE_COLORS: ThemeColors = {
  lt1: 'FFFFFF',
  dk1: '000000',
  lt2: 'EEECE1',
  dk2: '1F497D',
  accent1: '4F81BD',
  accent2: 'C0504D',
  accent3: '9BBB59',
  accent4: '8064A2',
  accent5: '4BACC6',
  accent6: 'F79646',
  hlink: '0000FF',
  folHlink: '800080',
}

export function readTheme(part: Element | undefined): Theme {
  const elements = child(part, 'themeElements')
  const colors = { ...OFFICE_COLORS }
  const scheme = child(elements, 'clrScheme')
  for (const slot of scheme?.children ?? []) {
    const name = schemeSlotOf(slot.name)
    const { val = '', lastClr = val } = slot.children[0]?.attributes ?? {}
    if (name && /^[0-9a-f]{6}$/i.test(lastClr)) colors[name] = lastClr.toUpperCase()
  }
  const face = (font: string, script: string): string => child(elements, 'fontScheme', font, script)?.attributes['typeface'] ?? ''
  const [major, minor, minorEa] = [face('majorFont', 'latin'), face('minorFont', 'latin'), face('minorFont', 'ea')]
  return {
    colors,
    hasOwnColors: scheme !== undefined,
    ...(major && minor && { fonts: { major, minor, ...(minorEa && { minorEa }) } }),
    formats: child(elements, 'fmtScheme'),
  }
}

/** As the workbook's record lists them: exactly twelve. */
export function themeColorList({ colors }: Theme): string[] {
  return THEME_ORDER.map(slot => `#${colors[slot]}`)
}
