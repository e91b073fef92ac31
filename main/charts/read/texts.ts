// Titles and labels of a chart: their words and how they look.

import {
  at,
  attr,
  childrenOf,
  collectNodes,
  findChild,
  findChildren,
  flagAttr,
  intAttr,
  stated,
  textOf,
  valOf,
  type XNode,
} from '../../office-graphics/xml'
import type { ChartModel } from '../model'
import { PositionRoom } from '../parts'
import { rgbHex, schemeColor } from '../../office-graphics/colors'
import { resolveFontRef } from '../../office-graphics/themes'
import { colorIn, type ChartTheme } from './colors'
import { readStrPoints } from './points'

/** Labels at this baseline lie far below the chart: they are not meant to be seen. */
const GARBAGE_BASELINE = '-2147483648'

export interface TextLook {
  sizePt?: number
  bold?: boolean
  italic?: boolean
  /** The properties that the colour stands in. */
  properties?: XNode
}

/** The properties that all text of a chart's element starts from. */
export function defaultRunProperties(holder: XNode): XNode {
  return at(holder, 'c:txPr', 'a:p', 'a:pPr', 'a:defRPr')
}

/**
 * What holds for all texts of a chart. What it does not say comes from the theme, but for the font: many charts name theirs only at
 * each axis and legend.
 */
export function chartText(chartSpace: XNode, theme: ChartTheme | undefined): Partial<ChartModel> {
  const text = defaultRunProperties(chartSpace)
  const chart = at(chartSpace, 'c:chart')
  const holders = [chartSpace, ...childrenOf(at(chart, 'c:plotArea')), at(chart, 'c:legend')]
  const fonts = holders.flatMap(holder => attr(at(defaultRunProperties(holder), 'a:latin'), 'typeface') ?? [])
  return {
    defaultTextPt: pointSize(text),
    textColor: textColor(text, theme) ?? textOfTheme(theme),
    textFont: resolveFontRef(fonts[0], theme) ?? theme?.minorFont,
  }
}

function textOfTheme(theme: ChartTheme | undefined): string | undefined {
  const color = theme && schemeColor('tx1', { theme: theme.colors, colorMap: theme.clrMap })
  return color && `#${rgbHex(color)}`
}

export function textColor(runProperties: XNode, theme: ChartTheme | undefined): string | undefined {
  return colorIn(findChild(runProperties, 'a:solidFill'), theme)
}

export function isGarbage(runProperties: XNode): boolean {
  return attr(runProperties, 'baseline') === GARBAGE_BASELINE
}

export function pointSize(runProperties: XNode): number | undefined {
  const size = intAttr(runProperties, 'sz') ?? 0
  return size > 0 ? size / 100 : undefined
}

/** What somebody has typed, or a cell holds. */
export function titleText(title: XNode): string | undefined {
  return typedText(title) ?? readStrPoints(at(title, 'c:tx'), new PositionRoom())[0]
}

/** In lines. White space alone is none. */
export function typedText(holder: XNode): string | undefined {
  const paragraphs = findChildren(at(holder, 'c:tx', 'c:rich'), 'a:p')
  const wordsOf = (part: XNode): string => ('a:br' in part ? '\n' : 'a:r' in part || 'a:fld' in part ? textOf(at(part, 'a:t')) : '')
  const text = paragraphs.map(paragraph => childrenOf(paragraph).map(wordsOf).join('')).join('\n')
  return text.trim() ? text : undefined
}

/** The place of a title, measured from the edges of the chart. */
export function edgePlace(title: XNode): { x: number; y: number } | undefined {
  const layout = at(title, 'c:layout', 'c:manualLayout')
  const [x, y] = ['c:x', 'c:y'].map(name => Number.parseFloat(valOf(layout, name) ?? ''))
  const isEdge = valOf(layout, 'c:xMode') === 'edge' && valOf(layout, 'c:yMode') === 'edge'
  return isEdge && Number.isFinite(x) && Number.isFinite(y) ? { x: x!, y: y! } : undefined
}

/** What the first run does not say comes from its paragraph, then from the title's defaults. */
export function titleLook(title: XNode): TextLook {
  const paragraph = at(title, 'c:tx', 'c:rich', 'a:p')
  // A run often says no more than its language.
  const sources = [
    stated(paragraph, 'a:r', 'a:rPr'),
    stated(paragraph, 'a:pPr', 'a:defRPr'),
    stated(title, 'c:txPr', 'a:p', 'a:pPr', 'a:defRPr'),
  ].filter(source => source !== undefined)
  const first = <Value>(read: (source: XNode) => Value | undefined): Value | undefined =>
    sources.map(read).find(value => value !== undefined)
  return {
    sizePt: first(pointSize),
    bold: first(source => flagAttr(source, 'b')),
    italic: first(source => flagAttr(source, 'i')) || undefined,
    properties: sources.find(source => stated(source, 'a:solidFill')) ?? sources[0],
  }
}

/** All text below an element, in document order. */
export function collectAT(node: XNode): string {
  return collectNodes(childrenOf(node), 'a:t').map(textOf).join('')
}
