// One paragraph of the body, written from its block.

import { ownEntry } from '../../../../common'
import type { ParagraphBlock } from '../../model'
import { filledElement, joinXml, sortByOrder, type XmlChild } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { bookmarkEndXml, bookmarkStartXml, placeBookmarkSpans, splitSpanningBookmarks } from '../../parts/bookmarks'
import { PPR_CHILD_ORDER, clampListLevel, formatPPrChildren, listReferenceXml } from './paragraph-format'
import { revisionPPrChangeXml } from './property-change'
import { commentEndXml, commentStartXml, runsXml, type HyperlinkAllocator } from './runs'

/** What a save knows of the document that its new paragraphs go into. */
export interface GenerationContext {
  /**
   * Looked up by level, 1 to 9, and just for headings without a style id; a level with no entry
   * leaves the heading unstyled.
   */
  headingStyleIds: ReadonlyMap<number, string>
  listParagraphStyleId?: string
  allocateHyperlinkRel?: HyperlinkAllocator
}

/** Properties as the file had them are written back as they are; the fields beside them then count for nothing. */
export function generateParagraphXml(block: ParagraphBlock, context: GenerationContext): string {
  // Even an empty `rawPPr` counts as kept, since `??` passes over null and undefined only: such a
  // paragraph gets no style or list reference from its fields.
  return `<w:p>${block.rawPPr ?? paragraphPropertiesXml(block, context)}${contentXml(block, context)}</w:p>`
}

function contentXml(block: ParagraphBlock, { allocateHyperlinkRel }: GenerationContext): string {
  const { bookmarkSpans = {}, bookmarkTags = [] } = block
  const tagged = new Set(bookmarkTags.map(({ name }) => name))
  // Names that `bookmarkTags` holds leave both lists here, because the tags go to
  // `placeBookmarkSpans` by themselves.
  const untagged = (names: readonly string[] = []): string[] => names.filter(name => !tagged.has(name))
  const bookmarks = untagged(block.bookmarks)
  const { spanning, placed, points } = splitSpanningBookmarks(untagged(block.hiddenBookmarks), block.hiddenBookmarkSpans)
  // A name without a span gives nothing here; `pointXml` takes it up as a start and an end side by
  // side, ahead of the runs.
  const named = bookmarks.flatMap(name => {
    const span = ownEntry(bookmarkSpans, name)
    return span ? { name, from: span[0], to: span[1] } : []
  })
  const pointXml = [...points, ...bookmarks.filter(name => !ownEntry(bookmarkSpans, name))].map(
    name => bookmarkStartXml(name) + bookmarkEndXml(name),
  )
  // A range that reaches into another paragraph covers the runs that name it. Where none does, it begins behind all of them, or ends before.
  const { commentStarts = [], commentEnds = [] } = block
  // `runsXml` writes markers just for the ids that its runs name. Both sides must go by the same
  // `commentIds`, or a comment would be marked twice or not at all.
  const covering = new Set(block.runs.flatMap(({ commentIds = [] }) => commentIds))
  const empty = (ids: readonly string[]): string[] => ids.filter(id => !covering.has(id))
  const runs = placeBookmarkSpans(block.runs, [...placed, ...named], bookmarkTags)
  return [
    ...spanning.map(bookmarkStartXml),
    ...pointXml,
    ...empty(commentEnds).map(commentEndXml),
    runsXml(runs, { allocateHyperlinkRel, commentStarts, commentEnds }),
    ...spanning.map(bookmarkEndXml),
    ...empty(commentStarts).map(commentStartXml),
  ].join('')
}

function paragraphPropertiesXml(block: ParagraphBlock, context: GenerationContext): string {
  const { list, pPrChange } = block
  const styleId = block.styleId || defaultStyleId(block, context)
  // The order of the pushes is free: the sort by `PPR_CHILD_ORDER` at the end puts the children
  // where the schema wants them.
  const children: XmlChild[] = formatPPrChildren(block.format)
  if (styleId) children.push({ name: 'w:pStyle', xml: valued('w:pStyle', styleId) })
  // A `list` left on a block of another type is ignored.
  if (block.type === 'listItem' && list) children.push({ name: 'w:numPr', xml: listReferenceXml(list.numId, clampListLevel(list.ilvl)) })
  const change = pPrChange && revisionPPrChangeXml(pPrChange)
  if (change) children.push({ name: 'w:pPrChange', xml: change })
  return filledElement('w:pPr', joinXml(sortByOrder(children, PPR_CHILD_ORDER)))
}

function defaultStyleId(block: ParagraphBlock, context: GenerationContext): string | undefined {
  if (block.type === 'listItem') return context.listParagraphStyleId
  // The level is forced into 1 to 9, so 0 or no level looks up 1, and 12 looks up 9. Body
  // paragraphs get no default.
  return block.type === 'heading' ? context.headingStyleIds.get(Math.min(9, Math.max(1, block.level ?? 1))) : undefined
}
