// How new documents look when the user has said so. The form shows these limits, and whoever receives the record shapes it by them again.

import { recordOf } from '../json-fields'
import { presentOrNone } from '../present'
import { oneOf } from './fields'

export interface DocumentMargins {
  top?: number
  right?: number
  bottom?: number
  left?: number
}

/** Every length is in twips. What is missing is left to the program. */
export interface DocumentDefaults {
  font?: string
  sizeHalfPoints?: number
  /** The height of a line: in 240ths of a usual one with the rule "auto", else in twips. */
  lineTwips?: number
  lineRule?: 'auto' | 'atLeast' | 'exact'
  align?: 'left' | 'both' | 'center' | 'right'
  spaceBeforeTwips?: number
  spaceAfterTwips?: number
  leftIndentTwips?: number
  /** Below zero it hangs. */
  firstLineIndentTwips?: number
  margins?: DocumentMargins
}

/** What word processors take in their own dialogs, on the A4 page of a new document. */
export const DOCUMENT_DEFAULTS_LIMITS = {
  fontName: 31,
  sizeHalfPointsMin: 2,
  sizeHalfPointsMax: 3276,
  lineTwipsMin: 14,
  lineTwipsMax: 31_680,
  spacingTwipsMax: 31_680,
  firstLineTwipsMax: 31_680,
  marginTwipsMax: 31_680,
  leftIndentTwipsMax: 31_680,
  pageWidthTwips: 11_906,
  pageHeightTwips: 16_838,
  /** The margin of a side that is not set. */
  blankMarginTwips: 1440,
  /** Two opposite margins leave at least that much. */
  minBodyTwips: 1440,
} as const

const LIMITS = DOCUMENT_DEFAULTS_LIMITS
const SIDES = ['top', 'right', 'bottom', 'left'] as const
const UNFIT_IN_FONT_NAMES = /["\u0000-\u001F\u007F]/

/** Nothing when no field is usable; a field that is not is left out. */
export function shapeDocumentDefaults(value: unknown): DocumentDefaults | null {
  const given = recordOf(value)
  const leftIndentTwips = wholeIn(given.leftIndentTwips, 0, LIMITS.leftIndentTwipsMax)
  const firstLineIndentTwips = wholeIn(given.firstLineIndentTwips, -LIMITS.firstLineTwipsMax, LIMITS.firstLineTwipsMax)
  const defaults = presentOrNone<DocumentDefaults>({
    font: fontName(given.font),
    sizeHalfPoints: wholeIn(given.sizeHalfPoints, LIMITS.sizeHalfPointsMin, LIMITS.sizeHalfPointsMax),
    lineTwips: wholeIn(given.lineTwips, LIMITS.lineTwipsMin, LIMITS.lineTwipsMax),
    lineRule: oneOf(['auto', 'atLeast', 'exact'] as const, given.lineRule),
    align: oneOf(['left', 'both', 'center', 'right'] as const, given.align),
    spaceBeforeTwips: wholeIn(given.spaceBeforeTwips, 0, LIMITS.spacingTwipsMax),
    spaceAfterTwips: wholeIn(given.spaceAfterTwips, 0, LIMITS.spacingTwipsMax),
    leftIndentTwips,
    firstLineIndentTwips: hangingFits(firstLineIndentTwips, leftIndentTwips) ? firstLineIndentTwips : undefined,
    margins: marginsOf(given.margins),
  })
  return defaults ?? null
}

/** The nearest whole number, if it lies within the bounds. */
function wholeIn(value: unknown, min: number, max: number): number | undefined {
  const whole = typeof value === 'number' ? Math.round(value) : Number.NaN
  // Without the sign that a small negative number leaves on a zero.
  return whole >= min && whole <= max ? whole + 0 : undefined
}

export function fontNameIssue(name: string): 'too-long' | 'characters' | null {
  if (name.trim().length > LIMITS.fontName) return 'too-long'
  return UNFIT_IN_FONT_NAMES.test(name.trim()) ? 'characters' : null
}

function fontName(value: unknown): string | undefined {
  const name = typeof value === 'string' ? value.trim() : ''
  return name && !fontNameIssue(name) ? name : undefined
}

/** Text that hangs needs an indent to hang into. */
export function hangingFits(firstLineTwips: number | undefined, leftTwips = 0): boolean {
  return -(firstLineTwips ?? 0) <= leftTwips
}

/** Which pairs of margins leave too little of the page. */
export function marginsOverflow(margins: DocumentMargins): { vertical: boolean; horizontal: boolean } {
  const isTooMuch = (size: number, before: number = LIMITS.blankMarginTwips, after: number = LIMITS.blankMarginTwips): boolean =>
    size - before - after < LIMITS.minBodyTwips
  return {
    vertical: isTooMuch(LIMITS.pageHeightTwips, margins.top, margins.bottom),
    horizontal: isTooMuch(LIMITS.pageWidthTwips, margins.left, margins.right),
  }
}

function marginsOf(value: unknown): DocumentMargins | undefined {
  const given = recordOf(value)
  const margins: DocumentMargins = Object.fromEntries(SIDES.map(side => [side, wholeIn(given[side], 0, LIMITS.marginTwipsMax)]))
  const { vertical, horizontal } = marginsOverflow(margins)
  if (vertical) margins.top = margins.bottom = undefined
  if (horizontal) margins.left = margins.right = undefined
  return presentOrNone(margins)
}
