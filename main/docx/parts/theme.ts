// The theme part: the document's fonts and colours, read, looked up by their names in the text, and written.

import type { ZipArchive } from '../../files/zip'
import { fromHsl, hexRgb, rgbHex, shadeRgb, tintRgb, toHsl } from '../../office-graphics/colors'
import { DEFAULT_THEME_COLORS, newThemeXml } from '../../office-graphics/package'
import { editFirst, elementsOf, firstElement, readAttr, setAttrs, startTagOf } from '../../office-graphics/markup'
import { present, tableOf, type ThemeColorSlot, type ThemeColors, type ThemeFonts } from '../model'
import { readThemeFontLangEa } from './theme-language'

export const THEME_PART_PATH = 'word/theme/theme1.xml'

/** What `w:themeColor` calls the slots. */
const THEME_COLOR_SLOTS = tableOf<ThemeColorSlot>({
  dark1: 'dk1',
  text1: 'dk1',
  light1: 'lt1',
  background1: 'lt1',
  dark2: 'dk2',
  text2: 'dk2',
  light2: 'lt2',
  background2: 'lt2',
  accent1: 'accent1',
  accent2: 'accent2',
  accent3: 'accent3',
  accent4: 'accent4',
  accent5: 'accent5',
  accent6: 'accent6',
  hyperlink: 'hlink',
  followedHyperlink: 'folHlink',
})

/** Text and paper are black and white in a theme that does not say. */
const SLOT_FALLBACK: ThemeColors = { dk1: '000000', lt1: 'FFFFFF' }

/** A caller's record changes these; text, paper and links keep the colours of the theme. */
const COLOR_TAGS = ['dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6'] as const

const READ_TAGS = Object.keys(DEFAULT_THEME_COLORS) as ThemeColorSlot[]
const HEX_COLOR = /^[0-9a-f]{6}$/i

export async function parseTheme(zip: ZipArchive): Promise<{ fonts?: ThemeFonts; colors?: ThemeColors }> {
  const xml = await zip.text(THEME_PART_PATH)
  if (xml === undefined) return { colors: { ...DEFAULT_THEME_COLORS } }
  const fonts = readThemeFonts(xml)
  return present({
    fonts: fonts && present({ ...fonts, eaLang: await readThemeFontLangEa(zip) }),
    colors: readThemeColors(xml),
  })
}

/** Nothing when the theme names no font for headings and none for text. */
export function readThemeFonts(xml: string): ThemeFonts | undefined {
  const majorFont = firstElement(xml, 'a:majorFont') ?? ''
  const minorFont = firstElement(xml, 'a:minorFont') ?? ''
  const major = typefaceOf(majorFont, 'a:latin') ?? ''
  const minor = typefaceOf(minorFont, 'a:latin') ?? ''
  if (!major && !minor) return undefined
  return present({
    major,
    minor,
    eastAsia: typefaceOf(minorFont, 'a:ea'),
    majorEastAsia: typefaceOf(majorFont, 'a:ea'),
    minorCs: typefaceOf(minorFont, 'a:cs'),
    majorCs: typefaceOf(majorFont, 'a:cs'),
    minorScripts: scriptFontsOf(minorFont),
    majorScripts: scriptFontsOf(majorFont),
  })
}

export function readThemeColors(xml: string): ThemeColors | undefined {
  const scheme = firstElement(xml, 'a:clrScheme')
  if (scheme === undefined) return undefined
  const colors: ThemeColors = {}
  const name = readAttr(startTagOf(scheme), 'name')
  if (name) colors.name = name
  for (const slot of READ_TAGS) {
    const content = firstElement(scheme, `a:${slot}`) ?? ''
    const color = readAttr(firstElement(content, 'a:srgbClr'), 'val') ?? readAttr(firstElement(content, 'a:sysClr'), 'lastClr')
    if (color && HEX_COLOR.test(color)) colors[slot] = color.toUpperCase()
  }
  return Object.keys(colors).length > 0 ? colors : undefined
}

/** Tint and shade are two hexadecimal digits and work on red, green and blue alike. */
export function resolveThemeColor(name: string, colors: ThemeColors, tint?: string, shade?: string): string | undefined {
  const base = themeRgb(name, colors)
  return base && rgbHex(tintRgb(shadeRgb(base, factorOf(shade)), factorOf(tint)))
}

/** The same as word processors show it: tint and shade change how light the colour is, and leave its hue and saturation. */
export function tonedThemeColor(name: string, colors: ThemeColors, tint?: string, shade?: string): string | undefined {
  const base = themeRgb(name, colors)
  if (!base) return undefined
  const { lightness, ...hue } = toHsl(base)
  const factor = factorOf(tint)
  return rgbHex(fromHsl({ ...hue, lightness: lightness * factorOf(shade) * factor + 1 - factor }))
}

/** What a document without a theme gets with its first chart. */
export const NEW_THEME_FONTS: ThemeFonts = { major: 'Calibri Light', minor: 'Calibri' }

/** A document without a theme gets one. */
export function editedThemeXml(stored: string | undefined, fonts: ThemeFonts | undefined, colors: ThemeColors | undefined): string {
  if (stored === undefined) return buildThemeXml(fonts ?? NEW_THEME_FONTS, colors ?? {})
  const withFonts = fonts ? applyThemeFonts(stored, fonts) : stored
  return colors ? applyThemeColors(withFonts, colors) : withFonts
}

/** An East Asian font counts for both groups; an empty one clears theirs. */
export function applyThemeFonts(xml: string, fonts: ThemeFonts): string {
  return applyFontGroup(applyFontGroup(xml, 'a:majorFont', fonts.major, fonts.eastAsia), 'a:minorFont', fonts.minor, fonts.eastAsia)
}

/** Slots that hold a colour of the system stay as they are. */
export function applyThemeColors(xml: string, colors: ThemeColors): string {
  return editFirst(xml, 'a:clrScheme', scheme => {
    const edited = COLOR_TAGS.reduce((text, slot) => {
      const color = colors[slot]
      if (!color) return text
      return editFirst(text, `a:${slot}`, content => editFirst(content, 'a:srgbClr', tag => setAttrs(tag, { val: color })))
    }, scheme)
    return colors.name ? setAttrs(edited, { name: colors.name }) : edited
  })
}

export function buildThemeXml({ major, minor, eastAsia }: ThemeFonts, { name, ...colors }: ThemeColors): string {
  const kept = Object.fromEntries(COLOR_TAGS.flatMap(slot => (colors[slot] ? [[slot, colors[slot]]] : [])))
  return newThemeXml({ majorFont: major, minorFont: minor, eastAsianFont: eastAsia, name, colors: kept })
}

function themeRgb(name: string, colors: ThemeColors): ReturnType<typeof hexRgb> {
  const slot = THEME_COLOR_SLOTS[name]
  return slot && hexRgb(colors[slot] ?? SLOT_FALLBACK[slot])
}

function applyFontGroup(xml: string, group: string, latin: string, eastAsia: string | undefined): string {
  const setTypeface = (text: string, name: string, typeface: string): string => editFirst(text, name, tag => setAttrs(tag, { typeface }))
  return editFirst(xml, group, fonts => {
    const edited = setTypeface(fonts, 'a:latin', latin)
    return eastAsia === undefined ? edited : setTypeface(edited, 'a:ea', eastAsia)
  })
}

function typefaceOf(group: string, name: string): string | undefined {
  return readAttr(firstElement(group, name), 'typeface') || undefined
}

function scriptFontsOf(group: string): Record<string, string> | undefined {
  const fonts = elementsOf(group, 'a:font').flatMap(tag => {
    const script = readAttr(tag, 'script')
    const typeface = readAttr(tag, 'typeface')
    return script && typeface ? [[script, typeface] as const] : []
  })
  return fonts.length > 0 ? Object.fromEntries(fonts) : undefined
}

/** Without a number the colour stays as it is. */
function factorOf(value = ''): number {
  const number = Number.parseInt(value, 16)
  return Number.isNaN(number) ? 1 : Math.min(255, Math.max(0, number)) / 255
}
