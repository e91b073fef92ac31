// Where tabs lead to.

import { attrsOf, findChild, findChildren, integerOf } from '../../../office-graphics/xml'
import type { TextParagraph } from '../../../pptx/model'
import { emuToPx } from '../placing'

const USUAL_DISTANCE_EMU = 914_400
/** A tab that starts at a stop leads to the next one. */
const AT_STOP = 0.01

/** The next stop behind `x`: one that the paragraph names, else its margin or one of those that lie an inch apart. */
export function nextTabStop({ source }: TextParagraph, marginPx: number, scale: number, x: number): number {
  const pPr = source?.pPr ?? {}
  const named = findChildren(findChild(pPr, 'a:tabLst') ?? {}, 'a:tab').map(tab => emuToPx(integerOf(attrsOf(tab)['pos']) ?? 0, scale))
  const behind = (stops: readonly number[]): number => Math.min(...stops.filter(stop => stop > x + AT_STOP))
  const distance = emuToPx(integerOf(attrsOf(pPr)['defTabSz']) || USUAL_DISTANCE_EMU, scale)
  const next = behind(named)
  return next === Infinity ? behind([marginPx, (Math.floor((x + AT_STOP) / distance) + 1) * distance]) : next
}
