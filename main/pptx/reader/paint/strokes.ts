// Outlines and what they end in.

import { joined, present } from '../../../../common'
import { attr, has, intAttr, stated, type XNode } from '../../../office-graphics/xml'
import { readDash, type ArrowEnd, type ArrowSize, type Stroke } from '../../../office-graphics/paints'
import { parseFill, type FillContext } from './fills'

const CAPS = new Map<string | undefined, Stroke['cap']>([
  ['flat', 'flat'],
  ['rnd', 'round'],
  ['sq', 'square'],
])
const JOINS = ['round', 'bevel', 'miter'] as const
const COMPOUNDS = ['dbl', 'thickThin', 'thinThick', 'tri'] as const
const ARROW_SIZES: readonly (string | undefined)[] = ['sm', 'med', 'lg']

const DEFAULT_LINE_WIDTH = 12_700

/**
 * Null is a line that is switched off: no style may bring it back. Undefined says nothing. A line takes from the style whatever it
 * does not say itself: many only say how wide they are, or what they end in.
 */
export function parseStroke(holder: XNode, ctx: FillContext, style?: Stroke): Stroke | null | undefined {
  return parseLine(stated(holder, 'a:ln'), ctx, style)
}

/** The same for a line that goes by another name. */
export function parseLine(line: XNode | undefined, ctx: FillContext, style?: Stroke): Stroke | null | undefined {
  if (!line) return undefined
  if (has(line, 'a:noFill')) return null
  const own = parseFill(line, ctx)
  const fill = own && own.type !== 'none' ? own : style?.fill
  if (!fill) return undefined
  return joined<Stroke>({ width: DEFAULT_LINE_WIDTH }, style ?? {}, {
    fill,
    width: intAttr(line, 'w'),
    dash: readDash(line),
    cap: CAPS.get(attr(line, 'cap')),
    join: JOINS.find(join => has(line, `a:${join}`)),
    compound: COMPOUNDS.find(compound => compound === attr(line, 'cmpd')),
    headEnd: parseArrowEnd(stated(line, 'a:headEnd')),
    tailEnd: parseArrowEnd(stated(line, 'a:tailEnd')),
  })
}

export function solidStroke(color: string, width = DEFAULT_LINE_WIDTH): Stroke {
  return { fill: { type: 'solid', color }, width }
}

function parseArrowEnd(end: XNode | undefined): ArrowEnd | undefined {
  const type = end && attr(end, 'type')
  if (!type || type === 'none') return undefined
  return present<ArrowEnd>({ type, w: arrowSize(attr(end, 'w')), len: arrowSize(attr(end, 'len')) })
}

function arrowSize(size: string | undefined): ArrowSize | undefined {
  return size === undefined ? undefined : ARROW_SIZES.includes(size) ? (size as ArrowSize) : 'med'
}
