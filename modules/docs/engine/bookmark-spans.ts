// The bookmarks of a paragraph after its text was changed: each encloses the same words as before.

import type { DocRun, ParagraphBlock } from '../../../main/docx'
import { movedPiece, unitText } from '../records/bookmarks'
import type { SavedParagraph } from '../records/messages'

type Spans = Record<string, [from: number, to: number]>

export function withMovedBookmarks(
  old: ParagraphBlock,
  runs: readonly DocRun[],
  { added, removed }: NonNullable<SavedParagraph['bookmarks']> = { added: [], removed: [] },
): ParagraphBlock {
  const [before, after] = [unitText(old.runs), unitText(runs)]
  const placeNow = (at: number): number => movedPiece({ from: at, to: at, text: before }, after)[0]
  const moved = (spans: Spans = {}): Spans =>
    Object.fromEntries(Object.entries(spans).map(([name, [from, to]]) => [name, movedPiece({ from, to, text: before }, after)]))
  const stays = (name: string): boolean => !removed.includes(name)
  const block: ParagraphBlock = {
    ...old,
    bookmarks: old.bookmarks?.filter(stays),
    hiddenBookmarks: old.hiddenBookmarks?.filter(stays),
    hiddenBookmarkSpans: old.hiddenBookmarkSpans && moved(old.hiddenBookmarkSpans),
    bookmarkSpans: old.bookmarkSpans && moved(old.bookmarkSpans),
    bookmarkTags: old.bookmarkTags?.filter(({ name }) => name === undefined || stays(name)).map(tag => ({ ...tag, at: placeNow(tag.at) })),
  }
  for (const { name, piece, tags } of added) {
    if (tags) {
      const here = tags.all.map(tag => ({ ...tag, at: movedPiece({ from: tag.at, to: tag.at, text: tags.text }, after)[0] }))
      block.bookmarkTags = [...(block.bookmarkTags ?? []), ...here]
      continue
    }
    const isHidden = name.startsWith('_')
    const [names, spans] = isHidden ? (['hiddenBookmarks', 'hiddenBookmarkSpans'] as const) : (['bookmarks', 'bookmarkSpans'] as const)
    block[names] = [...(block[names] ?? []), name]
    // Hidden ones without a span enclose the whole paragraph.
    if (piece || !isHidden) block[spans] = { ...block[spans], [name]: piece ? movedPiece(piece, after) : [0, after.length] }
  }
  return block
}
