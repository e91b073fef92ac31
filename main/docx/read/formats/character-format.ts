// The properties of a run as character fields of its DocRun.

import { attrsOf, findChild, serializeXNode, xmlParser, type XNode } from '../../../office-graphics/xml'
import {
  present,
  presentOrNone,
  type CharacterFormat,
  type RunContext,
  type StyleDisplay,
  type ThemeColors,
  type ThemeFonts,
} from '../../model'
import { colorFrom, colorToneOf, writtenColor } from './property-color'
import { filled, intValOf, nonZero, onOffOf, underlineProp, underlineStyleOf, valOf } from './property-values'
import { revisionInfoOf } from './revision-marks'
import { capsOf, raisedOf } from './style-display'
import { w14TextFillHex } from './text-fill'
import { themedRFonts } from './theme-fonts'

/** What the paragraph's style says of its runs. */
export type ParagraphDefaults = Pick<StyleDisplay, 'rtl' | 'vanish'>

/** Links have a look of their own, which is no property of the text. */
const LINK_STYLE = 'Hyperlink'

/** Most runs of a document share a few formats: by the text of their properties each is read once. */
const known = new WeakMap<RunContext, Map<string, CharacterFormat>>()

export function characterFormatOf(rPr: XNode | undefined, context: RunContext, paragraph: ParagraphDefaults): CharacterFormat {
  if (!rPr) return present<CharacterFormat>({ cs: paragraph.rtl || undefined, vanish: paragraph.vanish || undefined })
  const formats = known.get(context) ?? new Map<string, CharacterFormat>()
  known.set(context, formats)
  const rawRPr = serializeXNode(rPr)
  const key = `${paragraph.rtl ? 'r' : ''}${paragraph.vanish ? 'v' : ''}${rawRPr}`
  const format = formats.get(key) ?? readFormat(rPr, rawRPr, context, paragraph)
  formats.set(key, format)
  return format
}

function readFormat(rPr: XNode, rawRPr: string, context: RunContext, paragraph: ParagraphDefaults): CharacterFormat {
  const styleId = valOf(rPr, 'w:rStyle')
  const style = context.styles.get(styleId ?? '')?.display
  const inheritedRtl = style?.rtl ?? paragraph.rtl ?? false
  const rtl = onOffOf(rPr, 'w:rtl')
  const isComplexScript = rtl ?? inheritedRtl
  const ownVanish = onOffOf(rPr, 'w:specVanish') ? undefined : onOffOf(rPr, 'w:vanish')
  const change = findChild(rPr, 'w:rPrChange')
  const color = colorFrom(rPr, context.themeColors) ?? w14TextFillHex(rPr, context.themeColors)
  return present<CharacterFormat>({
    rawRPr,
    styleId: styleId === LINK_STYLE ? undefined : styleId,
    vanish: (ownVanish ?? style?.vanish ?? paragraph.vanish) || undefined,
    cs: isComplexScript || undefined,
    bold: onOffOf(rPr, isComplexScript ? 'w:bCs' : 'w:b'),
    italic: onOffOf(rPr, isComplexScript ? 'w:iCs' : 'w:i'),
    strike: onOffOf(rPr, 'w:strike'),
    underline: valOf(rPr, 'w:u') === undefined ? undefined : underlineProp(rPr),
    underlineStyle: underlineStyleOf(rPr),
    color,
    tone: colorToneOf(rPr, context.themeColors),
    derivedColor: color === valOf(rPr, 'w:color') ? undefined : color,
    sizeHalfPoints: nonZero(intValOf(rPr, isComplexScript ? 'w:szCs' : 'w:sz')),
    ...fontsOf(rPr, context),
    rtl,
    caps: capsOf(rPr),
    ...plainFieldsOf(rPr),
    shading: shadingOf(rPr),
    em: unlessNone(valOf(rPr, 'w:em')),
    rPrChange: change && present({ ...revisionInfoOf(change), old: oldFormatOf(change, context, paragraph) }),
  })
}

/** Fonts and colour of a run's properties, of which the theme may say some. */
export type ThemedFormat = Pick<CharacterFormat, 'font' | 'fontAscii' | 'csFont' | 'color' | 'tone'>

/** For properties that were read under another theme. */
export function themedFormat(rawRPr: string, theme: { themeFonts: ThemeFonts | null; themeColors: ThemeColors | null }): ThemedFormat {
  const rPr = xmlParser.parse(rawRPr)[0] ?? {}
  const themeColors = theme.themeColors ?? undefined
  const { font, fontAscii, csFont } = fontsOf(rPr, { themeFonts: theme.themeFonts ?? undefined })
  const color = colorFrom(rPr, themeColors) ?? w14TextFillHex(rPr, themeColors)
  return present<ThemedFormat>({ font, fontAscii, csFont, color, tone: colorToneOf(rPr, themeColors) })
}

function fontsOf(rPr: XNode, context: Pick<RunContext, 'themeFonts'>): CharacterFormat {
  const rFonts = findChild(rPr, 'w:rFonts')
  if (!rFonts) return {}
  const attributes = attrsOf(rFonts)
  const { ascii, hAnsi, eastAsia, cs, eaSlotEmpty, themed } = themedRFonts(attributes, context.themeFonts)
  const font = eastAsia ?? ascii ?? hAnsi
  const fontAscii = ascii ?? hAnsi
  const isAsciiThemed = ascii === undefined ? themed.hAnsi : themed.ascii
  const isFontThemed = eastAsia === undefined ? isAsciiThemed : themed.eastAsia
  return {
    font,
    eaSlotEmpty,
    fontAscii,
    themeRFonts: presentOrNone({ font: isFontThemed ? font : undefined, fontAscii: isAsciiThemed ? fontAscii : undefined }),
    fontCs: filled(attributes['w:cs']),
    csFont: cs,
  }
}

/** Fields that read alike for a run and for what it was before a tracked change. */
function plainFieldsOf(rPr: XNode): CharacterFormat {
  const scale = intValOf(rPr, 'w:w') ?? 0
  return {
    charSpacingTwips: nonZero(intValOf(rPr, 'w:spacing')),
    charScalePct: scale > 0 && scale !== 100 ? scale : undefined,
    highlight: unlessNone(valOf(rPr, 'w:highlight')),
    vertAlign: raisedOf(rPr),
  }
}

/** All that is said of the run's format as it is now; an explicit off is no format that it had. */
function oldFormatOf(change: XNode, context: RunContext, paragraph: ParagraphDefaults): CharacterFormat | undefined {
  const rPr = findChild(change, 'w:rPr')
  if (!rPr) return undefined
  const { rawRPr: _, ...old } = readFormat(rPr, '', context, paragraph)
  return presentOrNone<CharacterFormat>(old)
}

function shadingOf(rPr: XNode): string | undefined {
  return filled(writtenColor(attrsOf(findChild(rPr, 'w:shd') ?? {})['w:fill']))
}

function unlessNone(value: string | undefined): string | undefined {
  return value === 'none' ? undefined : filled(value)
}
