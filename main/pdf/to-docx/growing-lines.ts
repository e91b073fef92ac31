// Lines of an exact height cut off the letters that somebody makes larger. Where the font itself needs no more room than its lines had on the
// page, "at least" gives the same height and lets them grow.

import type { IrPage, IrTextBlock } from '../layout'
import { textBlocksOf } from '../rebuild'
import { linePitchTwips } from './text-measures'
import { TWIPS_PER_PT, halfPoints } from './units'

/** Heights in units of the font; nothing for a family that is not installed. */
export interface FontHeights {
  familyVerticalMetrics(family: string): Promise<{
    unitsPerEm: number
    hheaAscender: number
    hheaDescender: number
    hheaLineGap: number
    winAscent: number | null
    winDescent: number | null
  } | null>
}

export type CanGrow = (block: IrTextBlock) => boolean

/** Pages tell the distance of their lines a little less exactly. */
const ROUNDING_PT = 0.05
/** Others may be drawn in fonts that the document does not name. */
const KNOWN_SCRIPTS = ['latin', 'common']

export async function growingLines(pages: readonly IrPage[], fonts: FontHeights): Promise<CanGrow> {
  const families = new Set(
    pages.flatMap(textBlocksOf).flatMap(({ lines }) => lines.flatMap(({ spans }) => spans.map(span => span.fontFamily))),
  )
  const heights = new Map<string, number>()
  for (const family of families) {
    const metrics = await fonts.familyVerticalMetrics(family)
    if (!metrics) continue
    const { unitsPerEm, hheaAscender, hheaDescender, hheaLineGap, winAscent, winDescent } = metrics
    // Office programs take the one or the other.
    heights.set(family, Math.max(hheaAscender - hheaDescender + hheaLineGap, (winAscent ?? 0) + (winDescent ?? 0)) / unitsPerEm)
  }
  return block => {
    const pitchPt = linePitchTwips(block) / TWIPS_PER_PT + ROUNDING_PT
    return block.lines.every(({ spans }) =>
      spans.every(
        ({ fontFamily, fontSize, script }) =>
          KNOWN_SCRIPTS.includes(script) && (heights.get(fontFamily) ?? Infinity) * writtenSize(fontSize) <= pitchPt,
      ),
    )
  }
}

/** Documents count sizes in half points. */
function writtenSize(fontSizePt: number): number {
  return halfPoints(fontSizePt) / 2
}
