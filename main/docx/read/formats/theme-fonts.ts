// Fonts of `w:rFonts`, whose slots may name a font of the theme, and the font that stands in for an empty East Asian theme slot.

import type { XAttributes } from '../../../office-graphics/xml'
import { present, tableOf, type ThemeFonts } from '../../model'
import { filled } from './property-values'

export interface FontSlots {
  ascii?: string
  hAnsi?: string
  eastAsia?: string
  cs?: string
  /** The theme names no font for the East Asian slot; `eastAsia` is the one that stands in. */
  eaSlotEmpty?: true
  /** Slots whose font came from the theme. */
  themed: { ascii: boolean; hAnsi: boolean; eastAsia: boolean }
}

const THEME_REFERENCES = tableOf<'major' | 'minor' | 'majorEastAsia' | 'eastAsia' | 'majorCs' | 'minorCs'>({
  majorAscii: 'major',
  majorHAnsi: 'major',
  minorAscii: 'minor',
  minorHAnsi: 'minor',
  majorEastAsia: 'majorEastAsia',
  minorEastAsia: 'eastAsia',
  majorBidi: 'majorCs',
  minorBidi: 'minorCs',
})
const EMPTY_EA_THEME_FONT = 'DengXian'
const EMPTY_EA_SLOT_BY_LANG = tableOf<{ major: string; minor: string }>({
  ja: { major: 'Yu Gothic', minor: 'Yu Mincho' },
  ko: { major: 'Malgun Gothic', minor: 'Malgun Gothic' },
})
const EA_LANG_SCRIPT = tableOf<string>({
  ko: 'Hang',
  ja: 'Jpan',
  zh: 'Hans',
  'zh-cn': 'Hans',
  'zh-sg': 'Hans',
  'zh-tw': 'Hant',
  'zh-hk': 'Hant',
  'zh-mo': 'Hant',
})

export function themedRFonts(rFonts: XAttributes, theme: ThemeFonts | undefined): FontSlots {
  const fromTheme = (attribute: string): string | undefined => {
    const field = THEME_REFERENCES[rFonts[attribute] ?? '']
    return field && filled(theme?.[field])
  }
  const ascii = fromTheme('w:asciiTheme')
  const hAnsi = fromTheme('w:hAnsiTheme')
  const eastAsia = fromTheme('w:eastAsiaTheme')
  const reference = rFonts['w:eastAsiaTheme']
  const isEmptySlot = theme !== undefined && eastAsia === undefined && (reference === 'majorEastAsia' || reference === 'minorEastAsia')
  return {
    ...present({
      ascii: ascii ?? rFonts['w:ascii'],
      hAnsi: hAnsi ?? rFonts['w:hAnsi'],
      eastAsia: eastAsia ?? (isEmptySlot ? emptyEaSlotFont(theme, reference) : rFonts['w:eastAsia']),
      cs: fromTheme('w:cstheme') ?? rFonts['w:cs'],
      eaSlotEmpty: isEmptySlot || undefined,
    }),
    themed: { ascii: ascii !== undefined, hAnsi: hAnsi !== undefined, eastAsia: eastAsia !== undefined || isEmptySlot },
  }
}

/** By the language of the document: the theme's own font for its script, else the usual one. */
export function themeLangEaSlotFont(theme: ThemeFonts, reference: string | undefined): string | undefined {
  const language = theme.eaLang?.toLowerCase()
  if (!language) return undefined
  const primary = language.split('-')[0]!
  const group = reference === 'majorEastAsia' ? 'major' : 'minor'
  const script = EA_LANG_SCRIPT[language] ?? EA_LANG_SCRIPT[primary]
  const scriptFont = script && (group === 'major' ? theme.majorScripts : theme.minorScripts)?.[script]
  return scriptFont || EMPTY_EA_SLOT_BY_LANG[primary]?.[group]
}

function emptyEaSlotFont(theme: ThemeFonts, reference: string): string {
  return themeLangEaSlotFont(theme, reference) ?? EMPTY_EA_THEME_FONT
}
