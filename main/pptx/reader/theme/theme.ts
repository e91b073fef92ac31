// A theme part to its record.

import { joined, present } from '../../../../common'
import { schemeSlotOf, type ThemeColorSlot } from '../../../office-graphics/colors'
import { at, attr, childrenOf, nameOf, rootOf, xmlParser, type XNode } from '../../../office-graphics/xml'
import type { Theme } from '../../model'

/** Text that is no XML fails with the parser's error. */
export function parseTheme(xml: string): Theme {
  const root = xmlParser.parse(xml).find(node => 'a:theme' in node || 'theme' in node) ?? {}
  return themeOf(at(root, 'a:themeElements'))
}

/** The theme of a chart that brings colours, fonts or styles of its own. The slide's colour map holds for it too. */
export function themeWithOverride(base: Theme | undefined, overrideXml: string): Theme {
  const root = rootOf(overrideXml)
  const own = 'a:themeOverride' in root ? themeOf(root) : { colors: {} }
  return { ...joined<Theme>(base ?? {}, own), colors: { ...base?.colors, ...own.colors } }
}

function themeOf(elements: XNode): Theme {
  const fonts = at(elements, 'a:fontScheme')
  const styles = at(elements, 'a:fmtScheme')
  const typeface = (font: string, script: string): string | undefined => attr(at(fonts, font, script), 'typeface') || undefined
  return present<Theme>({
    colors: slotColors(at(elements, 'a:clrScheme')),
    majorFont: typeface('a:majorFont', 'a:latin'),
    minorFont: typeface('a:minorFont', 'a:latin'),
    majorEaFont: typeface('a:majorFont', 'a:ea'),
    minorEaFont: typeface('a:minorFont', 'a:ea'),
    majorCsFont: typeface('a:majorFont', 'a:cs'),
    minorCsFont: typeface('a:minorFont', 'a:cs'),
    fillStyles: styleList(at(styles, 'a:fillStyleLst')),
    lnStyles: styleList(at(styles, 'a:lnStyleLst')),
    effectStyles: styleList(at(styles, 'a:effectStyleLst')),
    bgFillStyles: styleList(at(styles, 'a:bgFillStyleLst')),
  })
}

/** A slot that is defined by anything but a value stays open, so that whoever needs it falls back. */
function slotColors(scheme: XNode): Theme['colors'] {
  const colors: Theme['colors'] = {}
  for (const slot of childrenOf(scheme)) {
    const name = nameOf(slot)?.replace(/^a:/, '')
    const value = attr(at(slot, 'a:srgbClr'), 'val') ?? systemColor(at(slot, 'a:sysClr'))
    if (value && schemeSlotOf(name) === name) colors[name as ThemeColorSlot] = `#${value.toUpperCase()}`
  }
  return colors
}

function systemColor(color: XNode): string | undefined {
  return nameOf(color) && (attr(color, 'lastClr') ?? '000000')
}

/** Each style stands alone in an element, as fills and lines stand in shape properties: the same readers take both. */
function styleList(list: XNode): XNode[] | undefined {
  const styles = childrenOf(list).filter(style => nameOf(style) !== undefined)
  return styles.length > 0 ? styles.map(style => ({ style: [style] })) : undefined
}
