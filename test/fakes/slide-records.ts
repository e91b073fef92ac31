import type { OpenedDeck } from '../../main/pptx/model'

/** What the records of a presentation say, without what is new with every reading: ids, and the marks of edits that are not saved yet. */
export function slideRecords({ deck }: OpenedDeck): unknown[] {
  const drop = /^(?:id|anchor|source|originalXml|bodyPrefix|bodySuffix|structureDirty|dirty\w*)$/
  const plain = (name: string, value: unknown): unknown => (drop.test(name) && typeof value !== 'number' ? undefined : value)
  return deck.slides.map(slide => JSON.parse(JSON.stringify({ ...slide }, plain)))
}
