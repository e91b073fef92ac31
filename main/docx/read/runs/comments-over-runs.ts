// Which comments lie over each run of a paragraph. That a range begins or ends in another one is told by the block.

import { attrsOf, collectNodes, type XNode } from '../../../office-graphics/xml'
import type { DocRun } from '../../model'

export interface CommentsOverRuns {
  paragraph: XNode
  /** Also those that reach into other paragraphs. */
  withWide: boolean
  /** Comments whose range begins and ends in the paragraph; found when the first begins. */
  complete?: ReadonlySet<string>
  open: Set<string>
  /** Comments without a range, met before the first run. */
  pending: string[]
}

/** Every run lists the comments over it, so a damaged file must not open thousands at one place. */
const MAX_OPEN_COMMENTS = 100

export function commentsOver(paragraph: XNode, withWide = false): CommentsOverRuns {
  return { paragraph, withWide, open: new Set(), pending: [] }
}

export function openComment(comments: CommentsOverRuns, start: XNode): void {
  const id = attrsOf(start)['w:id']
  if (id === undefined || comments.open.size >= MAX_OPEN_COMMENTS) return
  if (comments.withWide || (comments.complete ??= completeIn(comments.paragraph)).has(id)) comments.open.add(id)
}

/** `before` are the runs that were read so far. */
export function closeComment({ withWide, open }: CommentsOverRuns, end: XNode, before: readonly DocRun[]): void {
  const id = attrsOf(end)['w:id']
  if (id === undefined || open.delete(id) || !withWide) return
  for (const run of before) if ((run.commentIds?.length ?? 0) < MAX_OPEN_COMMENTS) run.commentIds = withIds(run.commentIds, [id])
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
  const ends = new Set(idsOf(paragraph, 'w:commentRangeEnd'))
  return new Set(idsOf(paragraph, 'w:commentRangeStart').filter(id => ends.has(id)))
}

/** Those that begin, or end, in another paragraph. */
export function wideCommentsIn(paragraph: XNode): { commentStarts?: string[]; commentEnds?: string[] } {
  const [starts, ends] = [idsOf(paragraph, 'w:commentRangeStart'), idsOf(paragraph, 'w:commentRangeEnd')]
  const [commentStarts, commentEnds] = [starts.filter(id => !ends.includes(id)), ends.filter(id => !starts.includes(id))]
  return { ...(commentStarts.length > 0 && { commentStarts }), ...(commentEnds.length > 0 && { commentEnds }) }
}

function idsOf(paragraph: XNode, name: string): string[] {
  return collectNodes([paragraph], name).flatMap(mark => attrsOf(mark)['w:id'] ?? [])
}

function withIds(ids: readonly string[] | undefined, added: readonly string[]): string[] {
  return [...new Set([...(ids ?? []), ...added])].toSorted()
}
