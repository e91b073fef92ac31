// The colours and fonts of a workbook's theme.

import { ElementFinder, element, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import type { WorkbookThemeState } from '../../contract'
import { RefusedError } from '../../package'

/** Slots of the part with their places in a palette, where light and dark have changed places. */
const SCHEME_SLOTS = [
  ['dk1', 1],
  ['lt1', 0],
  ['dk2', 3],
  ['lt2', 2],
  ['accent1', 4],
  ['accent2', 5],
  ['accent3', 6],
  ['accent4', 7],
  ['accent5', 8],
  ['accent6', 9],
  ['hlink', 10],
  ['folHlink', 11],
] as const

/** Nothing of the save is written. */
class ThemeStateError extends RefusedError {}

/**
 * Positions in both lists refer to the XML as it came in, so they are applied together in one
 * pass. A half that the state does not name stays untouched, and an error in either half leaves no
 * result at all.
 */
export function applyThemeState(themeXml: string, { colors, fonts }: WorkbookThemeState): string {
  const theme = { xml: themeXml, finder: new ElementFinder(themeXml) }
  return applySplices(themeXml, [...(colors ? paletteSplices(theme, colors) : []), ...(fonts ? fontSplices(theme, fonts) : [])])
}

/**
 * The finder works on this same `xml`, so its positions can be used to slice it.
 */
interface Theme {
  xml: string
  finder: ElementFinder
}

function paletteSplices({ xml, finder }: Theme, { name, values }: NonNullable<WorkbookThemeState['colors']>): Splice[] {
  if (values.length !== SCHEME_SLOTS.length) throw new ThemeStateError('A theme palette needs 12 colors.')
  const scheme = finder.next('a:clrScheme')
  // Without a colour scheme the list is empty, and the search for dk1 below reports the missing
  // slot. That is why `scheme!` holds at the end.
  const slots = scheme ? [...finder.children(scheme.contentFrom, scheme.contentTo)] : []
  const colors = SCHEME_SLOTS.map(([slot, index]): Splice => {
    // Takes six hex digits with or without the #, and neither names, short forms nor an alpha
    // value: "#1a2b3c" is written as 1A2B3C, while "red" is refused.
    const color = /^#?([0-9a-f]{6})$/i.exec(values[index]!)?.[1]
    if (!color) throw new ThemeStateError(`Theme color ${slot} is not a valid #RRGGBB value.`)
    const old = slots.find(child => child.name === `a:${slot}`)
    if (!old) throw new ThemeStateError(`The theme has no ${slot} color scheme slot.`)
    // Replaces the slot as a whole, since the old one may hold a system colour instead of an RGB
    // value.
    return { from: old.from, to: old.to, insert: element(`a:${slot}`, {}, element('a:srgbClr', { val: color.toUpperCase() })) }
  })
  return [changeTag(xml, scheme!, { name }), ...colors]
}

function fontSplices({ xml, finder }: Theme, { name, major, minor }: NonNullable<WorkbookThemeState['fonts']>): Splice[] {
  const scheme = finder.next('a:fontScheme')
  const latinOf = (font: string): MarkupElement | undefined => {
    // Each search stays within the element found before it. Otherwise a major font without a Latin
    // face could pick up the one of the minor font.
    const found = scheme && finder.next(font, scheme.contentFrom, scheme.contentTo)
    return found && finder.next('a:latin', found.contentFrom, found.contentTo)
  }
  const [majorFont, minorFont] = [latinOf('a:majorFont'), latinOf('a:minorFont')]
  if (!scheme || !majorFont || !minorFont) throw new ThemeStateError('The theme has no font scheme to rewrite.')
  // Changes the typeface of the Latin faces alone, so the faces for other scripts stay as they
  // are.
  return [changeTag(xml, scheme, { name }), changeTag(xml, majorFont, { typeface: major }), changeTag(xml, minorFont, { typeface: minor })]
}

/**
 * The range runs from the start of the element to the start of its content, which is its start
 * tag. The children are not touched.
 */
function changeTag(xml: string, { from, contentFrom }: MarkupElement, changes: Record<string, string>): Splice {
  return { from, to: contentFrom, insert: setAttrs(xml.slice(from, contentFrom), changes) }
}
