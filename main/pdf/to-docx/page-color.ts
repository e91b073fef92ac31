// The colour of the paper, which a document has once for all of its pages.

import { hexRgb } from '../../office-graphics/colors'
import type { IrPage } from '../layout'

/** How far a channel, from 0 to 255, may differ: colours as near as this are one to the eye. */
const BG_CLUSTER_TOL = 18

/** The colour that, with those like it, at least half of the pages with text have. */
export function dominantBgColor(pages: readonly IrPage[]): string | undefined {
  const textPages = pages.filter(page => !page.scanned && !page.degraded)
  const votes = new Map<string, number>()
  for (const { bgColor } of textPages) if (bgColor) votes.set(bgColor, (votes.get(bgColor) ?? 0) + 1)
  const clusters = Array.from(votes, ([color, count]) => {
    const alike = Array.from(votes).filter(([other]) => maxChannelDist(color, other) <= BG_CLUSTER_TOL)
    return { color, count, size: alike.reduce((sum, [, each]) => sum + each, 0) }
  })
  const [best] = clusters.toSorted((a, b) => b.size - a.size || b.count - a.count)
  return best && best.size * 2 >= textPages.length ? best.color : undefined
}

function maxChannelDist(a: string, b: string): number {
  const [one, other] = [hexRgb(a), hexRgb(b)]
  return one && other ? Math.max(...one.map((channel, index) => Math.abs(channel - other[index]!))) : Infinity
}
