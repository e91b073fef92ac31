// Which comments lie over each run of a paragraph. Ranges that begin or end in another paragraph are told by the block.

import { attrsOf, collectNodes, type XNode } from '../../../office-graphics/xml'
import type { DocRun } from '../../model'

export interface CommentsOverRuns {
  paragraph: XNode
  /** Comments whose range begins and ends in the paragraph; found when the first begins. */
  complete?: ReadonlySet<string>
  open: Set<string>
  /** Comments without a range, met before the first run. */
  pending: string[]
}

/** Every run lists the comments over it, so a damaged file must not open thousands at one place. */
const MAX_OPEN_COMMENTS = 100

export function commentsOver(paragraph: XNode): CommentsOverRuns {
  return { paragraph, open: new Set(), pending: [] }
}

export function openComment(comments: CommentsOverRuns, start: XNode): void {
  comments.complete ??= completeIn(comments.paragraph)
  const id = attrsOf(start)['w:id']
  if (id !== undefined && comments.complete.has(id) && comments.open.size < MAX_OPEN_COMMENTS) comments.open.add(id)
}

export function closeComment({ open }: CommentsOverRuns, end: XNode): void {
  open.delete(attrsOf(end)['w:id'] ?? '')
}

/** One without a range lies over the run before it, or over the first. */
export function addLoneComment(comments: CommentsOverRuns, id: string, last: DocRun | undefined): void {
  if (last) last.commentIds = withIds(last.commentIds, [id])
  else comments.pending.push(id)
}

export function coverRun(comments: CommentsOverRuns, run: DocRun): void {
  const { open, pending } = comments
  if (open.size === 0 && pending.length === 0) return
  run.commentIds = withIds(run.commentIds, [...open, ...pending])
  comments.pending = []
}

function completeIn(paragraph: XNode): Set<string> {
  const idsOf = (name: string): string[] => collectNodes([paragraph], name).flatMap(mark => attrsOf(mark)['w:id'] ?? [])
  const ends = new Set(idsOf('w:commentRangeEnd'))
  return new Set(idsOf('w:commentRangeStart').filter(id => ends.has(id)))
}

function withIds(ids: readonly string[] | undefined, added: readonly string[]): string[] {
  return [...new Set([...(ids ?? []), ...added])].toSorted()
}
