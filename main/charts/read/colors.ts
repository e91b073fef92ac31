// The colours of a chart, as "#RRGGBB" with two more digits where they are not opaque.

import { colorText, drawingColor, type ThemeColors } from '../../office-graphics/colors'
import { readFill } from '../../office-graphics/paints'
import type { ThemeFonts } from '../../office-graphics/themes'
import { at, findChild, has, intAttr, type XNode } from '../../office-graphics/xml'
import type { ChartBorder } from '../model'

/** What a chart takes from the document around it. */
export interface ChartTheme extends ThemeFonts {
  colors: ThemeColors
  /** What "bg1", "tx1" and their like stand for. */
  clrMap?: Readonly<Partial<Record<string, string>>>
}

const DEFAULT_LINE = 9525
export const CLEAR = '#00000000'

/** The colour that an element such as `a:solidFill` holds. */
export function colorIn(holder: XNode | undefined, theme: ChartTheme | undefined): string | undefined {
  const color = drawingColor(holder, { theme: theme?.colors, colorMap: theme?.clrMap })
  return color && colorText(color)
}

/** Nothing for an outline that is left to each program. */
export function borderIn(shape: XNode, theme: ChartTheme | undefined): ChartBorder | undefined {
  const line = at(shape, 'a:ln')
  const color = has(line, 'a:noFill') ? undefined : colorIn(findChild(line, 'a:solidFill'), theme)
  const width = intAttr(line, 'w') ?? 0
  return color ? { color, widthEmu: width > 0 ? width : DEFAULT_LINE } : undefined
}

/** The fill of shape properties as one colour: that in the middle of a gradient, and the dots of a pattern. */
export function fillColorIn(shape: XNode, theme: ChartTheme | undefined): string | undefined {
  const fill = readFill(shape, { theme: theme?.colors, colorMap: theme?.clrMap })
  switch (fill?.type) {
    case 'solid':
      return fill.color
    case 'gradient':
      return fill.stops.toSorted((a, b) => a.pos - b.pos)[fill.stops.length >> 1]!.color
    case 'pattern':
      return fill.fg
    default:
      return undefined
  }
}
