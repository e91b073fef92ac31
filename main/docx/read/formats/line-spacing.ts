// Line spacing of a `w:spacing` element, read alike for paragraphs, styles and defaults.

import type { XAttributes } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'
import type { LineSpacing } from '../../model'

const SINGLE_LINE = 240

/** Nothing unless the line is a whole number above 0. `lineSpacing` is the exact multiple of a single line. */
export function lineSpacingOf(spacing: XAttributes): LineSpacing {
  const written = spacing['w:line'] ?? ''
  const lineRawTwips = /^-?\d+$/.test(written) ? Number(written) : 0
  if (lineRawTwips <= 0) return {}
  const lineRule = spacing['w:lineRule'] ?? 'auto'
  return lineRule === 'auto' ? { lineRule, lineRawTwips, lineSpacing: lineRawTwips / SINGLE_LINE } : { lineRule, lineRawTwips }
}

/** The same with the multiple to two decimals. */
export function roundedLineSpacingOf(spacing: XAttributes): LineSpacing {
  const line = lineSpacingOf(spacing)
  return line.lineSpacing === undefined ? line : { ...line, lineSpacing: Math.round(line.lineSpacing * 100) / 100 }
}

/** Automatic spacing before or after, when the attribute is there. */
export function autoSpacingOf(value: string | undefined): boolean | undefined {
  return value === undefined ? undefined : isOnValue(value)
}
