// Lines and connectors as boxes that hold nothing but a line.

import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import { present, type DocTextbox, type ThemeColors } from '../../model'
import { sizePx } from '../pictures/units'
import { colorNodeHex } from './drawing-colors'

/** Flatter lines are drawn as rules, and a box for them is as high as this. */
const FLAT_LINE_PX = 12
const ON_VALUES = ['1', 'true']

export const LINE_PRSTS: ReadonlySet<string | undefined> = new Set([
  'line',
  'straightConnector1',
  'bentConnector2',
  'bentConnector3',
  'bentConnector4',
  'curvedConnector2',
  'curvedConnector3',
  'curvedConnector4',
])

export const NO_INSETS = { insetLeftPx: 0, insetTopPx: 0, insetRightPx: 0, insetBottomPx: 0 } as const

/** Nothing for shapes that are no lines. */
export function lineBoxOf(shape: XNode, themeColors: ThemeColors | undefined): DocTextbox | undefined {
  const properties = findChild(shape, 'wps:spPr') ?? {}
  const preset = attrsOf(findChild(properties, 'a:prstGeom') ?? {})['prst'] ?? ''
  if (!LINE_PRSTS.has(preset)) return undefined
  const transform = findChild(properties, 'a:xfrm') ?? {}
  const extent = attrsOf(findChild(transform, 'a:ext') ?? {})
  const line = findChild(properties, 'a:ln') ?? {}
  const reference = findChild(findChild(shape, 'wps:style') ?? {}, 'a:lnRef')

  const { head, tail } = arrowsOf(shape)
  const prst = preset.startsWith('bent') ? 'lineBent' : preset.startsWith('curved') ? 'lineCurved' : straightLine(head, tail)
  const isStraight = prst !== 'lineBent' && prst !== 'lineCurved'
  const height = sizePx(integerOf(extent['cy']))
  const flips = isStraight ? flipsOf(shape) : { flipH: false, flipV: false }
  const isDiagonal = isStraight && height !== undefined && (height > FLAT_LINE_PX || flips.flipH || flips.flipV)
  // The page draws arrows at the far end; one at the head is the same line turned round.
  const isTurned = prst === 'lineArrow' && head
  return present<DocTextbox>({
    paras: [],
    readOnly: true,
    prst,
    borderColor: colorNodeHex(findChild(line, 'a:solidFill'), themeColors) ?? colorNodeHex(reference, themeColors) ?? '000000',
    widthPx: sizePx(integerOf(extent['cx'])),
    heightPx: height ?? FLAT_LINE_PX,
    minHeightPx: height,
    lineDiag: isDiagonal || undefined,
    flipH: flips.flipH !== isTurned || undefined,
    flipV: flips.flipV !== isTurned || undefined,
    ...NO_INSETS,
  })
}

export function flipsOf(shape: XNode): { flipH: boolean; flipV: boolean } {
  const transform = attrsOf(findChild(findChild(shape, 'wps:spPr') ?? {}, 'a:xfrm') ?? {})
  return { flipH: ON_VALUES.includes(transform['flipH'] ?? ''), flipV: ON_VALUES.includes(transform['flipV'] ?? '') }
}

export function arrowsOf(shape: XNode): { head: boolean; tail: boolean } {
  const line = findChild(findChild(shape, 'wps:spPr') ?? {}, 'a:ln') ?? {}
  const hasArrow = (end: string): boolean => (attrsOf(findChild(line, end) ?? {})['type'] ?? 'none') !== 'none'
  return { head: hasArrow('a:headEnd'), tail: hasArrow('a:tailEnd') }
}

function straightLine(head: boolean, tail: boolean): string {
  if (head && tail) return 'lineArrowDouble'
  return head || tail ? 'lineArrow' : 'line'
}
