// Comments, with what the extended part says of them: whose reply each is, and whether it is done.

import type { ZipArchive } from '../../files/zip'
import { attrsOf, collectTopNodes, findChildren, textOf, xmlParser, type XNode } from '../../office-graphics/xml'
import { readAttr, startTags } from '../../office-graphics/markup'
import { isOnAttr } from '../markup/on-off'
import { present, type CommentRecord } from '../model'

/**
 * A document without a comments part gives an empty list. Without the extended part the comments
 * are still read, just with no replies and none done.
 */
export async function parseComments(zip: ZipArchive): Promise<CommentRecord[]> {
  const xml = await zip.text('word/comments.xml')
  if (xml === undefined) return []
  const root = xmlParser.parse(xml).find(node => 'w:comments' in node) ?? {}
  // A comment without an id is dropped, as nothing could refer to it.
  const comments = findChildren(root, 'w:comment').flatMap(node => readComment(node) ?? [])
  addReplies(comments, (await zip.text('word/commentsExtended.xml')) ?? '')
  return comments
}

function readComment(comment: XNode): CommentRecord | undefined {
  const attributes = attrsOf(comment)
  const id = attributes['w:id']
  if (id === undefined) return undefined
  // The id of the last paragraph is kept, because the extended part names a comment by it.
  const paragraphs = collectTopNodes([comment], 'w:p')
  return present<CommentRecord>({
    id,
    author: attributes['w:author'] ?? '',
    initials: attributes['w:initials'],
    date: attributes['w:date'],
    text: paragraphs.map(visibleTextOf).join('\n'),
    paraId: attrsOf(paragraphs.at(-1) ?? {})['w14:paraId'],
  })
}

/** The writer compares texts to find the comments that changed, so deleted text and field instructions must not count here. */
function visibleTextOf(paragraph: XNode): string {
  // Deleted text stands in `w:delText` and instructions in `w:instrText`, so taking `w:t` alone
  // leaves both out.
  return collectTopNodes([paragraph], 'w:t').map(textOf).join('')
}

function addReplies(comments: readonly CommentRecord[], extendedXml: string): void {
  // Built from all comments before the loop, so a reply may be listed ahead of its parent.
  const byParagraph = new Map(comments.map(comment => [comment.paraId, comment]))
  for (const tag of startTags(extendedXml, 'w15:commentEx')) {
    const paraId = readAttr(tag, 'w15:paraId')
    const comment = paraId === undefined ? undefined : byParagraph.get(paraId)
    if (!comment) continue
    const parentId = readAttr(tag, 'w15:paraIdParent')
    const parent = parentId === undefined ? undefined : byParagraph.get(parentId)
    if (isOnAttr(tag, 'w15:done')) comment.done = true
    // The extended part links paragraphs; here the link becomes the parent's comment id. An
    // unknown parent leaves the comment standing on its own.
    if (parent) comment.parentId = parent.id
  }
}
