import { intAttr, startTags } from '../../office-graphics/markup'
import type { Slide } from '../model'

/** Larger ones are no ids that other programs would accept one more of. */
const HIGHEST = 2_000_000_000

/** The next free id for a shape of the slide. Those of elements that were deleted since the slide was read are not free yet. */
export function nextCNvPrId({ originalXml, elements }: Pick<Slide, 'originalXml' | 'elements'>): number {
  const texts = [originalXml, ...elements.map(({ anchor }) => anchor.originalXml)]
  const ids = texts.flatMap(text => startTags(text, 'p:cNvPr').map(tag => intAttr(tag, 'id') ?? 0))
  return ids.reduce((highest, id) => (id < HIGHEST ? Math.max(highest, id) : highest), 1) + 1
}
