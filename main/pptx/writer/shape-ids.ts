import { intAttr, startTags } from '../../office-graphics/markup'
import type { ElementAnchor, Slide } from '../model'

/** Larger ones are no ids that other programs would accept one more of. */
const HIGHEST = 2_000_000_000

/** The next free id for a shape of the slide. Those of elements that were deleted since the slide was read are not free yet. */
export function nextCNvPrId({ originalXml, elements }: Pick<Slide, 'originalXml' | 'elements'>): number {
  const highest = elements.reduce((known, { anchor }) => Math.max(known, highestOf(anchor)), highestIn(originalXml))
  return highest + 1
}

/** Whoever adds many elements asks for each of them. */
const known = new WeakMap<ElementAnchor, { xml: string; highest: number }>()

function highestOf(anchor: ElementAnchor): number {
  const xml = anchor.originalXml
  let found = known.get(anchor)
  if (found?.xml !== xml) {
    found = { xml, highest: highestIn(xml) }
    known.set(anchor, found)
  }
  return found.highest
}

function highestIn(xml: string): number {
  const ids = startTags(xml, 'p:cNvPr').map(tag => intAttr(tag, 'id') ?? 0)
  return ids.reduce((highest, id) => (id < HIGHEST ? Math.max(highest, id) : highest), 1)
}
