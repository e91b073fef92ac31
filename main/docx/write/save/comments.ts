// The comments of a document: their part, the part that says whose reply each is, and their markers in the text.

import { MC_NS, W14_NS, W15_NS, W_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { CommentRecord } from '../../model'
import { element, elementsOf, findElements, rawAttr, readAttr, rootStartTag, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { patchParagraphTexts } from '../../parts/item-text'

type IdentifiedComment = CommentRecord & { paraId: string }

const MARKER = /<w:(commentRangeStart|commentRangeEnd|commentReference)(?=[\s/>])[^<>]*?(?:\/>|>\s*<\/w:\1>)/g

/** Replies and "done" marks find a comment by the id of its last paragraph, so every comment gets one. */
export function withParagraphIds(comments: readonly CommentRecord[]): IdentifiedComment[] {
  const used = new Set(comments.map(comment => comment.paraId))
  let count = 0
  return comments.map((comment, index) => {
    if (comment.paraId) return { ...comment, paraId: comment.paraId }
    count++
    let number = 0x1000_0000 + count * 0x1111 + (/^\d+$/.test(comment.id) ? Number(comment.id) % 0x1000_0000 : index)
    while (used.has(hexId(number))) number++
    used.add(hexId(number))
    return { ...comment, paraId: hexId(number) }
  })
}

/** `comments` is the complete list: comments of the part that it lacks go. One with an unchanged text keeps its XML. */
export function buildCommentsXml(comments: readonly IdentifiedComment[], current: string | undefined): string {
  const stored = new Map(elementsOf(current ?? '', 'w:comment').map(xml => [readAttr(startTagOf(xml), 'w:id'), xml]))
  const written = comments.map(comment => {
    const old = stored.get(comment.id)
    const patched = old !== undefined && patchParagraphTexts(old, comment.text)
    return patched ? withParagraphId(patched, comment.paraId) : commentXml(comment)
  })
  const namespaces = { 'xmlns:w': W_NS, 'xmlns:w14': W14_NS }
  const startTag = rootStartTag(current, 'w:comments', namespaces, { 'xmlns:w14': W14_NS })
  return `${XML_DECLARATION}\n${startTag}${written.join('')}</w:comments>`
}

export function buildCommentsExtendedXml(comments: readonly IdentifiedComment[]): string {
  const paraIds = new Map(comments.map(comment => [comment.id, comment.paraId]))
  const entries = comments.map(({ paraId, parentId, done }) =>
    element('w15:commentEx', {
      'w15:paraId': paraId,
      'w15:paraIdParent': parentId === undefined ? undefined : paraIds.get(parentId),
      'w15:done': Number(done ?? false),
    }),
  )
  const root = { 'xmlns:mc': MC_NS, 'xmlns:w15': W15_NS, 'mc:Ignorable': 'w15' }
  return `${XML_DECLARATION}\n${element('w15:commentsEx', root, entries.join(''))}`
}

/** Takes the markers of all other comments out of a text. Markers without an id stay, and so do the runs around references. */
export function dropCommentMarkers(xml: string, keptIds: ReadonlySet<string>): string {
  return xml.replace(MARKER, marker => {
    const id = readAttr(marker, 'w:id')
    return id === undefined || keptIds.has(id) ? marker : ''
  })
}

function hexId(number: number): string {
  return number.toString(16).toUpperCase().padStart(8, '0')
}

/** A comment that never had an id would lose its replies without it. */
function withParagraphId(xml: string, paraId: string): string {
  const last = findElements(xml, 'w:p').at(-1)
  if (!last) return xml
  const tag = xml.slice(last.from, last.contentFrom)
  if (rawAttr(tag, 'w14:paraId') !== undefined) return xml
  return xml.slice(0, last.from) + setAttrs(tag, { 'w14:paraId': paraId }) + xml.slice(last.contentFrom)
}

function commentXml({ id, author, initials, date, text, paraId }: IdentifiedComment): string {
  const lines = text.split('\n')
  const paragraphs = lines.map((line, index) => {
    const attributes = { 'w14:paraId': index === lines.length - 1 ? paraId : undefined }
    return element('w:p', attributes, `<w:r><w:t xml:space="preserve">${escapeXmlText(line)}</w:t></w:r>`)
  })
  const attributes = { 'w:id': id, 'w:author': author, 'w:initials': initials || undefined, 'w:date': date || undefined }
  return element('w:comment', attributes, paragraphs.join(''))
}
