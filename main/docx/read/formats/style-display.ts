// What the properties of a paragraph or character style give, before it inherits anything.

import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import { presentOrNone, tableOf, type StyleDisplay, type ThemeColors, type ThemeFonts } from '../../model'
import { autoSpacingOf, lineSpacingOf } from './line-spacing'
import { autoSpaceOf, bordersOf, tabStopsOf } from './paragraph-format'
import { colorFrom, colorToneOf } from './property-color'
import { intValOf, nonZero, onOffOf, positive, underlineStyleOf, valOf } from './property-values'
import { shdDisplayFill } from './shading'
import { themedRFonts } from './theme-fonts'

/**
 * Collects what a style element itself says about text and paragraphs into one flat StyleDisplay.
 * styleDisplayOf joins the run half and the paragraph half, and undefined fields leave room for
 * the values of a parent style. For that reason the readers keep an explicit off or zero apart
 * from a missing property. Alignment is coarser here than in the record of a paragraph:
 * distributed text counts as justified.
 */
const ALIGNS = tableOf<StyleDisplay['align']>({
  left: 'left',
  center: 'center',
  right: 'right',
  justify: 'justify',
  both: 'justify',
  distribute: 'justify',
})

export function styleDisplayOf(style: XNode, themeColors?: ThemeColors, themeFonts?: ThemeFonts): StyleDisplay | undefined {
  const rPr = findChild(style, 'w:rPr')
  const pPr = findChild(style, 'w:pPr')
  // Either half may be missing: spreading undefined adds nothing.
  return presentOrNone({
    ...(rPr && runDisplayOf(rPr, themeColors, themeFonts)),
    ...(pPr && paragraphDisplayOf(pPr)),
  })
}

/** Spacing before and after, as styles and document defaults have it. */
export function spacingAroundOf(
  pPr: XNode,
): Pick<StyleDisplay, 'spaceBeforeTwips' | 'spaceAfterTwips' | 'spaceBeforeAuto' | 'spaceAfterAuto'> {
  const spacing = attrsOf(findChild(pPr, 'w:spacing') ?? {})
  // A value that is present but unreadable counts as 0, and only a missing one stays undefined.
  const twips = (value: string | undefined): number | undefined => (value === undefined ? undefined : (integerOf(value) ?? 0))
  return {
    spaceBeforeTwips: twips(spacing['w:before']),
    spaceAfterTwips: twips(spacing['w:after']),
    spaceBeforeAuto: autoSpacingOf(spacing['w:beforeAutospacing']),
    spaceAfterAuto: autoSpacingOf(spacing['w:afterAutospacing']),
  }
}

/** "none" says that capitals are switched off, which a style may do for what it is based on. */
export function capsOf(rPr: XNode): 'all' | 'small' | 'none' | undefined {
  const caps = onOffOf(rPr, 'w:caps')
  const smallCaps = onOffOf(rPr, 'w:smallCaps')
  // Capitals that are on win over small capitals that are on. "none" needs at least one explicit
  // off and neither of the two on; with both missing the result is undefined.
  if (caps) return 'all'
  if (smallCaps) return 'small'
  return caps === false || smallCaps === false ? 'none' : undefined
}

export function raisedOf(rPr: XNode): 'superscript' | 'subscript' | undefined {
  const place = valOf(rPr, 'w:vertAlign')
  // Other values, such as "baseline", give undefined, just as a missing element does.
  return place === 'superscript' || place === 'subscript' ? place : undefined
}

function runDisplayOf(rPr: XNode, themeColors?: ThemeColors, themeFonts?: ThemeFonts): StyleDisplay {
  const fonts = themedRFonts(attrsOf(findChild(rPr, 'w:rFonts') ?? {}), themeFonts)
  // Kept apart from underlineStyleOf so that an explicit "none" becomes false, while a missing
  // element or value stays undefined.
  const underline = valOf(rPr, 'w:u')
  // Sizes and character spacing of 0 count as unset. The general font prefers the East Asian one,
  // then falls back to those for Latin text. With `w:specVanish` on, `vanish` is left unset even
  // if `w:vanish` is on.
  return {
    sizeHalfPoints: nonZero(intValOf(rPr, 'w:sz')),
    color: colorFrom(rPr, themeColors),
    tone: colorToneOf(rPr, themeColors),
    bold: onOffOf(rPr, 'w:b'),
    italic: onOffOf(rPr, 'w:i'),
    boldCs: onOffOf(rPr, 'w:bCs'),
    italicCs: onOffOf(rPr, 'w:iCs'),
    sizeCsHalfPoints: nonZero(intValOf(rPr, 'w:szCs')),
    rtl: onOffOf(rPr, 'w:rtl'),
    underline: underline === undefined ? undefined : underline !== 'none',
    underlineStyle: underlineStyleOf(rPr),
    strike: onOffOf(rPr, 'w:strike'),
    fontAscii: fonts.ascii ?? fonts.hAnsi,
    csFont: fonts.cs,
    font: fonts.eastAsia ?? fonts.ascii ?? fonts.hAnsi,
    eaSlotEmpty: fonts.eaSlotEmpty,
    charSpacingTwips: nonZero(intValOf(rPr, 'w:spacing')),
    caps: capsOf(rPr),
    vertAlign: raisedOf(rPr),
    vanish: onOffOf(rPr, 'w:specVanish') ? undefined : onOffOf(rPr, 'w:vanish'),
  }
}

function paragraphDisplayOf(pPr: XNode): StyleDisplay {
  const indent = attrsOf(findChild(pPr, 'w:ind') ?? {})
  // Both are read up front because the first-line indent depends on the two together: hanging 360
  // gives -360, firstLine 240 alone gives 240, and a 0 in either without a positive value gives 0.
  const [hanging, firstLine] = [integerOf(indent['w:hanging']), integerOf(indent['w:firstLine'])]
  // Unlike in the record of a paragraph, `shadingFill` here holds the colour as shown, with any
  // pattern already mixed in.
  return {
    ...lineSpacingOf(attrsOf(findChild(pPr, 'w:spacing') ?? {})),
    ...spacingAroundOf(pPr),
    keepNext: onOffOf(pPr, 'w:keepNext'),
    keepLines: onOffOf(pPr, 'w:keepLines'),
    suppressLineNumbers: onOffOf(pPr, 'w:suppressLineNumbers'),
    widowControl: onOffOf(pPr, 'w:widowControl'),
    pageBreakBefore: onOffOf(pPr, 'w:pageBreakBefore'),
    suppressAutoHyphens: onOffOf(pPr, 'w:suppressAutoHyphens'),
    contextualSpacing: onOffOf(pPr, 'w:contextualSpacing'),
    autoSpace: autoSpaceOf(pPr),
    align: ALIGNS[valOf(pPr, 'w:jc') ?? ''],
    bidi: onOffOf(pPr, 'w:bidi'),
    shadingFill: shdDisplayFill(findChild(pPr, 'w:shd')),
    tabStops: tabStopsOf(pPr),
    // One of 0 takes back that of the style below.
    indentLeftTwips: integerOf(indent['w:left'] ?? indent['w:start']),
    indentRightTwips: integerOf(indent['w:right'] ?? indent['w:end']),
    indentFirstLineTwips: positive(hanging) ? -hanging! : (positive(firstLine) ?? (firstLine === 0 || hanging === 0 ? 0 : undefined)),
    ...bordersOf(pPr),
  }
}
