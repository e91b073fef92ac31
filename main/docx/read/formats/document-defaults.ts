// What the styles part gives to all text that says nothing else.

import { attrsOf, findChild, type XNode } from '../../../office-graphics/xml'
import { presentOrNone, tableOf, type DocDefaults, type ThemeColors, type ThemeFonts } from '../../model'
import { lineSpacingOf } from './line-spacing'
import { colorFrom } from './property-color'
import { boolProp, intValOf, nonZero, onOffOf, valOf } from './property-values'
import { spacingAroundOf } from './style-display'
import { themedRFonts, themeLangEaSlotFont } from './theme-fonts'

/**
 * Keys are in lower case because `defaultFontsOf` lowers the language before it looks here.
 */
const DEFAULT_EA_FONTS = tableOf<string>({
  ko: 'Malgun Gothic',
  'ko-kr': 'Malgun Gothic',
  ja: 'MS Mincho',
  'ja-jp': 'MS Mincho',
  'zh-cn': 'SimSun',
  'zh-tw': 'PMingLiU',
  'zh-hk': 'PMingLiU',
})

/**
 * Run and paragraph defaults are read independently, so either may be missing. A toggle that is
 * switched off is treated like one that is not there, as nothing lies beneath the defaults to be
 * overridden.
 */
export function readDefaults(docDefaults: XNode, themeColors?: ThemeColors, themeFonts?: ThemeFonts): DocDefaults | undefined {
  const rPr = findChild(findChild(docDefaults, 'w:rPrDefault') ?? {}, 'w:rPr')
  const pPr = findChild(findChild(docDefaults, 'w:pPrDefault') ?? {}, 'w:pPr')
  return presentOrNone<DocDefaults>({
    ...(rPr && {
      sizeHalfPoints: nonZero(intValOf(rPr, 'w:sz')),
      ...defaultFontsOf(rPr, themeFonts),
      bold: boolProp(rPr, 'w:b') || undefined,
      italic: boolProp(rPr, 'w:i') || undefined,
      color: colorFrom(rPr, themeColors),
      lang: valOf(rPr, 'w:lang'),
    }),
    ...(pPr && {
      ...lineSpacingOf(attrsOf(findChild(pPr, 'w:spacing') ?? {})),
      ...spacingAroundOf(pPr),
      suppressAutoHyphens: onOffOf(pPr, 'w:suppressAutoHyphens') || undefined,
    }),
  })
}

/** Where no East Asian font is named, the document's language chooses it. */
function defaultFontsOf(rPr: XNode, themeFonts?: ThemeFonts): DocDefaults {
  const rFonts = attrsOf(findChild(rPr, 'w:rFonts') ?? {})
  const fonts = themedRFonts(rFonts, themeFonts)
  const asciiFont = fonts.ascii ?? fonts.hAnsi
  // A font that is really named ends the search. An empty theme slot goes on to the language.
  if (fonts.eastAsia && !fonts.eaSlotEmpty) return { asciiFont, eastAsiaFont: fonts.eastAsia }
  const language = attrsOf(findChild(rPr, 'w:lang') ?? {})['w:eastAsia']?.toLowerCase()
  // `ja-JP` is looked up as `ja-jp` and gives MS Mincho. A language outside the table, such as
  // `en-us`, leaves just the `asciiFont`.
  const usualFont = DEFAULT_EA_FONTS[language ?? '']
  if (!language || !usualFont) return { asciiFont }
  // The theme is asked first, with the document's language put in place of its own. The usual font
  // serves where it has no answer.
  const themeFont =
    fonts.eaSlotEmpty && themeFonts ? themeLangEaSlotFont({ ...themeFonts, eaLang: language }, rFonts['w:eastAsiaTheme']) : undefined
  return { asciiFont, eastAsiaFont: themeFont ?? usualFont, eaSlotEmpty: fonts.eaSlotEmpty }
}
