// How the number of a list stands before its text.

import { fontStack } from '../../../common'
import type { TabStop } from '../../../main/docx'
import { isSymbolFont } from '../../../main/office-graphics/symbols'
import type { ShownDocument } from '../records/messages'
import { colour, cssText, points } from './css'
import { DEFAULT_TAB_TWIPS } from './lengths'
import type { TextFormat } from './text-css'

export type NumberingLevel =
  NonNullable<ReturnType<ShownDocument['numbering']['get']>>['levels'] extends Map<number, infer Level> ? Level : never

export interface NumberPlace {
  /** From the margin, and up to the text. */
  at: number
  room: number
  /** Further stops, if the number needs more room; after these come the document's. */
  stops: readonly number[]
  /** The look of the number's letters; they are as large as the first of the text where the list does not say. */
  text: { font?: string; sizeHalfPoints?: number; ownHalfPoints: number; isBold: boolean; isUpperCase: boolean }
}

/** What places the number of a paragraph, in twips. */
interface Places {
  indentLeft: number
  firstLine: number
  tabStops: readonly TabStop[]
}

/** The font whose bullets are about as large as those of fonts for symbols. */
const BULLET_FONT = 'Calibri'
/** Before a number that ends at its place: more than any is wide. */
const MARKER_ROOM = '8em'

export function numberPlace(
  { suff, endsAtPlace, tabTwips = 0, szHalfPoints, font, bold, caps }: NumberingLevel,
  places: Places,
  text: TextFormat,
): NumberPlace | undefined {
  if (suff === 'space' || suff === 'nothing' || endsAtPlace) return undefined
  return {
    at: places.indentLeft + places.firstLine,
    room: roomAfterNumber(places, tabTwips),
    stops: stopsOf(places, tabTwips),
    text: {
      font: font && !isSymbolFont(font) ? font : text.fontAscii,
      sizeHalfPoints: szHalfPoints,
      ownHalfPoints: text.sizeHalfPoints!,
      isBold: bold ?? text.bold ?? false,
      isUpperCase: caps ?? text.caps === 'all',
    },
  }
}

/** From the number up to its text, which hangs, or begins at the next stop: the list's, the paragraph's or else the document's. */
function roomAfterNumber(places: Places, tabTwips: number): number {
  const { indentLeft, firstLine } = places
  if (firstLine < 0) return -firstLine
  const at = indentLeft + firstLine
  const own = stopsOf(places, tabTwips).filter(stop => stop > at)
  return (own.length > 0 ? Math.min(...own) : (Math.floor(at / DEFAULT_TAB_TWIPS) + 1) * DEFAULT_TAB_TWIPS) - at
}

function stopsOf({ tabStops }: Places, tabTwips: number): number[] {
  return [tabTwips, ...tabStops.filter(({ val, rel }) => val === 'left' && !rel).map(({ pos }) => pos)]
}

/** What follows a number begins at the text's edge, unless a blank or nothing parts them. */
export function markerCss(level: NumberingLevel, places: Places): string {
  const { suff, tabTwips = 0, szHalfPoints, font, bold, italic, caps, endsAtPlace } = level
  const width = suff === 'space' || suff === 'nothing' ? undefined : points(roomAfterNumber(places, tabTwips))
  return cssText({
    '--marker-gap': suff === 'nothing' ? '0' : undefined,
    '--marker-width': endsAtPlace ? `calc(${width ?? '0pt'} + ${MARKER_ROOM})` : (width ?? '0'),
    ...(endsAtPlace && { '--marker-room': MARKER_ROOM, '--marker-gap': width, '--marker-align': 'end' }),
    '--marker-weight': bold === undefined ? undefined : bold ? 'bold' : 'normal',
    '--marker-style': italic === undefined ? undefined : italic ? 'italic' : 'normal',
    '--marker-case': caps && 'uppercase',
    '--marker-colour': colour(level.color),
    '--marker-size': szHalfPoints && `${szHalfPoints / 2}pt`,
    '--marker-font': font && fontStack([isSymbolFont(font) ? BULLET_FONT : font]),
  })
}
