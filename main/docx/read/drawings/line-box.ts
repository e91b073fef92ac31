// Lines and connectors as boxes that hold nothing but a line.

import { attrsOf, findChild, findChildren, flagOf, integerOf, type XNode } from '../../../office-graphics/xml'
import { present, type DocTextbox, type ThemeColors } from '../../model'
import { rotationDeg, sizePx } from '../pictures/units'
import { colorNodeHex } from './drawing-colors'

/** Flatter lines are drawn as rules, and a box for them is as high as this. */
const FLAT_LINE_PX = 12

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
    rotDeg: rotationDeg(integerOf(attrsOf(transform)['rot'])),
    adjust: isStraight ? undefined : adjustOf(properties),
    bend: isStraight ? undefined : { preset, ...flipsOf(shape), hasHead: head, hasTail: tail },
    ...NO_INSETS,
  })
}

/** Nothing where all handles stand as usual. */
export function adjustOf(properties: XNode): DocTextbox['adjust'] {
  const handles = findChildren(findChild(findChild(properties, 'a:prstGeom') ?? {}, 'a:avLst') ?? {}, 'a:gd').flatMap(handle => {
    const { name, fmla = '' } = attrsOf(handle)
    const value = /^val (-?\d+)$/.exec(fmla.trim())?.[1]
    return name && value ? [[name, Number(value)] as const] : []
  })
  return handles.length > 0 ? Object.fromEntries(handles) : undefined
}

export function flipsOf(shape: XNode): { flipH: boolean; flipV: boolean } {
  const transform = attrsOf(findChild(findChild(shape, 'wps:spPr') ?? {}, 'a:xfrm') ?? {})
  return { flipH: flagOf(transform['flipH']) ?? false, flipV: flagOf(transform['flipV']) ?? false }
}

export function arrowsOf(shape: XNode): { head: boolean; tail: boolean } {
  const line = findChild(findChild(shape, 'wps:spPr') ?? {}, 'a:ln') ?? {}
  const hasArrow = (end: string): boolean => (attrsOf(findChild(line, end) ?? {})['type'] ?? 'none') !== 'none'
  return { head: hasArrow('a:headEnd'), tail: hasArrow('a:tailEnd') }
}

/** By the ends that have an arrow. */
export function straightLine(head: boolean, tail: boolean): string {
  if (head && tail) return 'lineArrowDouble'
  return head || tail ? 'lineArrow' : 'line'
}
