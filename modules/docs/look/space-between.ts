import type { ParagraphLook } from './paragraph-look'

export interface Neighbour {
  look: ParagraphLook
  styleId: string | null
  /** The list that it is an item of. */
  numId?: string
}

/** The space between two neighbours, in twips: the larger one of both, unless the document adds them. */
export function spaceBetween(above: Neighbour | undefined, { look: below, styleId, numId }: Neighbour, isSum = false): number {
  const isClose = (look: ParagraphLook): boolean => above?.styleId === styleId && look.isContextual
  const before = isClose(below) ? 0 : below.before
  if (!above || isClose(above.look)) return before
  const isAuto = above.look.isAutoAfter && below.isAutoBefore
  const isList = numId !== undefined && above.numId === numId
  const after = isList && above.look.isAutoAfter ? 0 : above.look.after
  const own = isList && below.isAutoBefore ? 0 : before
  return isSum && !isAuto ? after + own : Math.max(after, own)
}
