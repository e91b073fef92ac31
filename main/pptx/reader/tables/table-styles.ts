// The look that a table takes from its style.

import { present, presentOrNone } from '../../../../common'
import { ElementFinder, readAttr, startTags } from '../../../office-graphics/markup'
import { at, attr, findChild, has, intAttr, rootOf, type XNode } from '../../../office-graphics/xml'
import type { SolidFill, Stroke } from '../../../office-graphics/paints'
import { resolveFontRef } from '../../../office-graphics/themes'
import type { TableStyleDef, TableStyleLines, TableStylePart, TableStylePartName, Theme } from '../../model'
import { solidStroke } from '../paint/strokes'
import { resolveColorNodeWithTheme } from '../theme/colors'
import { builtinStyle } from './builtin-styles'

const PARTS: readonly TableStylePartName[] = [
  'wholeTbl',
  'band1H',
  'band2H',
  'band1V',
  'band2V',
  'firstRow',
  'lastRow',
  'firstCol',
  'lastCol',
]

const EDGES = [
  ['l', 'a:left'],
  ['r', 'a:right'],
  ['t', 'a:top'],
  ['b', 'a:bottom'],
  ['insideH', 'a:insideH'],
  ['insideV', 'a:insideV'],
] as const

/** Says that a table has no style; older programs write it. */
const LEGACY_NO_STYLE = '{2D5ABB26-0587-4C30-8999-92F81FD0307D}'

/** Styles that this program itself writes into a presentation begin like this. */
export const OWN_STYLE_ID = '{5EC7A0B1-0000-4000-9000-'

/**
 * A presentation that defines styles of its own means these only: the gallery's then count for nothing, as other programs show
 * it. What this program added for one table must not take the look of all others away.
 */
export function resolveTableStyle(styleId: string, stylesXml: string | undefined, theme: Theme | undefined): TableStyleDef | undefined {
  if (!styleId) return undefined
  const own = stylesXml && definedStyle(stylesXml, styleId, theme)
  if (own) return own
  const defined = startTags(stylesXml ?? '', 'a:tblStyle').map(tag => readAttr(tag, 'styleId'))
  if (defined.some(id => !id?.startsWith(OWN_STYLE_ID))) return undefined
  return styleId === LEGACY_NO_STYLE ? {} : builtinStyle(styleId, theme)
}

function definedStyle(stylesXml: string, styleId: string, theme: Theme | undefined): TableStyleDef | undefined {
  if (!stylesXml.includes(styleId)) return undefined
  for (const { from, contentFrom, to } of new ElementFinder(stylesXml).all('a:tblStyle')) {
    if (readAttr(stylesXml.slice(from, contentFrom), 'styleId') === styleId) return readStyle(rootOf(stylesXml.slice(from, to)), theme)
  }
  return undefined
}

/** The four corner cells have no look of their own. */
function readStyle(style: XNode, theme: Theme | undefined): TableStyleDef | undefined {
  const background = at(style, 'a:tblBg')
  const reference = findChild(background, 'a:fillRef')
  const idx = (reference && intAttr(reference, 'idx')) ?? 0
  return presentOrNone<TableStyleDef>({
    ...Object.fromEntries(PARTS.map(part => [part, readPart(at(style, `a:${part}`), theme)])),
    tblBg: solidFill(at(background, 'a:fill'), theme),
    tblBgRef: idx > 0 ? present({ idx, phClr: resolveColorNodeWithTheme(reference, theme) }) : undefined,
  })
}

function readPart(part: XNode, theme: Theme | undefined): TableStylePart | undefined {
  const text = findChild(part, 'a:tcTxStyle')
  const cells = at(part, 'a:tcStyle')
  return presentOrNone<TableStylePart>({
    // Fills of the theme are flat enough to count as their colour.
    fill: solidFill(at(cells, 'a:fill'), theme) ?? flat(resolveColorNodeWithTheme(findChild(cells, 'a:fillRef'), theme)),
    bold: (text && attr(text, 'b')) === 'on' || undefined,
    textColor: resolveColorNodeWithTheme(text, theme),
    font: fontOf(text, theme),
    lines: presentOrNone<TableStyleLines>(
      Object.fromEntries(EDGES.map(([edge, tag]) => [edge, readLine(at(cells, 'a:tcBdr', tag), theme)])),
    ),
  })
}

function fontOf(text: XNode | undefined, theme: Theme | undefined): string | undefined {
  const reference = text && attr(at(text, 'a:fontRef'), 'idx')
  const named = text && attr(at(text, 'a:font', 'a:latin'), 'typeface')
  return reference === 'major' ? theme?.majorFont : reference === 'minor' ? theme?.minorFont : resolveFontRef(named, theme)
}

function solidFill(holder: XNode, theme: Theme | undefined): SolidFill | undefined {
  return flat(resolveColorNodeWithTheme(findChild(holder, 'a:solidFill'), theme))
}

function flat(color: string | undefined): SolidFill | undefined {
  return color ? { type: 'solid', color } : undefined
}

/** Null for an edge that is to have none. */
function readLine(edge: XNode, theme: Theme | undefined): Stroke | null | undefined {
  const line = findChild(edge, 'a:ln')
  if (line) {
    if (has(line, 'a:noFill')) return null
    const color = resolveColorNodeWithTheme(findChild(line, 'a:solidFill'), theme)
    return color ? solidStroke(color, intAttr(line, 'w')) : undefined
  }
  const reference = findChild(edge, 'a:lnRef')
  const color = resolveColorNodeWithTheme(reference, theme)
  const style = theme?.lnStyles?.[((reference && intAttr(reference, 'idx')) ?? 0) - 1]
  return color ? solidStroke(color, style && intAttr(at(style, 'a:ln'), 'w')) : undefined
}
