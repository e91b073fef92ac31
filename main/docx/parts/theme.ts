// The theme part: the document's fonts and colours, read, looked up by their names in the text, and written.

import type { ZipArchive } from '../../files/zip'
import { hexRgb, rgbHex, shadeRgb, tintRgb } from '../../office-graphics/colors'
import { A_NS, XML_DECLARATION } from '../../office-graphics/package'
import { editFirst, element, elementsOf, firstElement, readAttr, setAttrs, startTagOf } from '../../office-graphics/markup'
import { present, tableOf, type ThemeColorSlot, type ThemeColors, type ThemeFonts } from '../model'
import { readThemeFontLangEa } from './theme-language'

export const THEME_PART_PATH = 'word/theme/theme1.xml'

export const DEFAULT_THEME_COLORS: Record<ThemeColorSlot, string> = {
  dk1: '000000',
  lt1: 'FFFFFF',
  dk2: '44546A',
  lt2: 'E7E6E6',
  accent1: '4472C4',
  accent2: 'ED7D31',
  accent3: 'A5A5A5',
  accent4: 'FFC000',
  accent5: '5B9BD5',
  accent6: '70AD47',
  hlink: '0563C1',
  folHlink: '954F72',
}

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
  const slot = THEME_COLOR_SLOTS[name]
  const base = slot && hexRgb(colors[slot] ?? SLOT_FALLBACK[slot])
  return base && rgbHex(tintRgb(shadeRgb(base, factorOf(shade)), factorOf(tint)))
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

/** A theme part with everything that the schema demands. */
export function buildThemeXml(fonts: ThemeFonts, colors: ThemeColors): string {
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
  const rgb = (slot: ThemeColorSlot, color = DEFAULT_THEME_COLORS[slot]): string =>
    element(`a:${slot}`, {}, element('a:srgbClr', { val: color }))
  const colorScheme = element(
    'a:clrScheme',
    { name: colors.name ?? 'Office' },
    '<a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>' +
      COLOR_TAGS.map(slot => rgb(slot, colors[slot])).join('') +
      rgb('hlink') +
      rgb('folHlink'),
  )
  const group = (name: string, latin: string): string =>
    element(
      name,
      {},
      element('a:latin', { typeface: latin }) + element('a:ea', { typeface: fonts.eastAsia ?? '' }) + element('a:cs', { typeface: '' }),
    )
  const fontScheme = element('a:fontScheme', { name: 'Office' }, group('a:majorFont', fonts.major) + group('a:minorFont', fonts.minor))
  const lines = [6350, 12700, 19050].map(width => element('a:ln', { w: width }, fill)).join('')
  const formatScheme = element(
    'a:fmtScheme',
    { name: 'Office' },
    `<a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${lines}</a:lnStyleLst>` +
      `<a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>` +
      `<a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst>`,
  )
  const root = { 'xmlns:a': A_NS, name: 'Office' }
  return `${XML_DECLARATION}\n${element('a:theme', root, element('a:themeElements', {}, colorScheme + fontScheme + formatScheme))}`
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
