// Comments as newer programs write them: each with its replies, by authors who have names in place of numbers.

import {
  appendChildren,
  childTexts,
  editChild,
  element,
  elementsOf,
  findElements,
  firstElement,
  firstTag,
  rawAttr,
  readAttr,
  setAttrs,
  tagEnd,
} from '../../office-graphics/markup'
import { A_NS, relationshipKind, resolveRelTarget } from '../../office-graphics/package'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { PRESENTATION_PATH, type PackageArchive } from '../model'
import { removeRelationshipsAndCollectOwnedTargets } from './cleanup'
import type { CommentAuthor, CommentRef, SlideComment } from './comment-records'
import { newGuid } from './guid'
import { PART_START, addNumberedPart, declareTypes, dropRelationships, relatePart } from './parts'
import { readSlideEntries } from './presentation'
import { packageRelationshipGraph } from './relationship-graph'

/**
 * Reads, adds and deletes threaded comments directly in the XML of the package. A slide leads to
 * its threads through a relationship, and the presentation leads to one list of authors, whose ids
 * the comments quote. Nothing is kept between calls: each operation finds the part, cuts out the
 * thread concerned and writes the changed text back. Callers refer to a comment by two numbers,
 * which are derived from the author list and the comment's id, so both have to stay stable while a
 * reference is in use.
 */
const RELATIONSHIPS = 'http://schemas.microsoft.com/office/2018/10/relationships'
const NS = 'http://schemas.microsoft.com/office/powerpoint/2018/8/main'
const COMMAND_NS = 'http://schemas.microsoft.com/office/powerpoint/2013/main/command'
const COMMENT_TYPE = 'application/vnd.ms-powerpoint.comments+xml'
/**
 * The order in which children stand in a comment, given to `editChild` so that a list of replies
 * or a text added later lands in its proper place.
 */
const ORDER = ['pc:sldMkLst', 'ac:deMkLst', 'ac:txMkLst', 'p188:unknownAnchor', 'p188:pos', 'p188:replyLst', 'p188:txBody', 'p188:extLst']
/**
 * The root declares both prefixes, which the fragments added later use without declaring them
 * again.
 */
const NO_COMMENTS = PART_START + element('p188:cmLst', { 'xmlns:a': A_NS, 'xmlns:p188': NS })

interface Author extends CommentAuthor {
  id: string
}

type Words = Pick<SlideComment, 'author' | 'initials' | 'dt' | 'text'>

/** Whether new comments belong to such threads: programs show one kind in a presentation. */
export function hasThreads(archive: PackageArchive): boolean {
  // The pattern matches parts of the older kind only; `modernComment1.xml` does not fit it. A
  // single older part is enough to say no, even if there are authors for threads.
  return (
    authorsPath(archive) !== undefined && !Array.from(archive.entries.keys()).some(path => /^ppt\/comments\/comment\d*\.xml$/.test(path))
  )
}

/** Replies follow what they answer. */
export function readThreads(archive: PackageArchive, slidePath: string): SlideComment[] {
  const authors = readAuthors(archive)
  const read = (comment: string): SlideComment => {
    // An author who is not in the list gives the number -1, and the comment is then read with an
    // empty name and initials.
    const ref = refOf(comment, authors)
    const { name, initials } = authors[ref.authorId] ?? { name: '', initials: '' }
    // A time ending in 09:30:00 gets a Z, one ending in 09:30:00-05:00 has its zone already.
    // Without the Z, `Date` would take it for local time.
    const written = rawAttr(tagOf(comment), 'created') ?? ''
    // It is told in universal time, and does not say so.
    const dt = /[Z+]|\d-\d\d:\d\d$/.test(written) || written === '' ? written : `${written}Z`
    return { ...ref, author: name, initials, dt, text: textIn(comment) }
  }
  return threadsIn(archive, slidePath).flatMap(thread => [
    read(thread),
    ...elementsOf(firstElement(thread, 'p188:replyLst') ?? '', 'p188:reply').map(reply => ({ ...read(reply), isReply: true as const })),
  ])
}

/** Answers the new comment; `isReply` makes it one to the thread before. */
export function addThread(
  archive: PackageArchive,
  slidePath: string,
  { author, initials, dt, text }: Words,
  isReply = false,
): SlideComment {
  const path = threadsOf(archive, slidePath)?.path ?? createThreads(archive, slidePath)
  const xml = archive.readText(path)!
  // This has to come before the id is looked up, since it adds the author if the name is new. A
  // known name keeps the initials it has in the list.
  const authors = ensureAuthor(archive, { name: author, initials })
  // The Z goes, as the format leaves it out; `readThreads` puts it back.
  const names = { id: newGuid(), authorId: authors.find(({ name }) => name === author)!.id, created: dt.replace(/Z$/, '') }
  const paragraphs = text.split('\n').map(line => `<a:p><a:r><a:t>${escapeXmlText(line)}</a:t></a:r></a:p>`)
  const body = `<p188:txBody><a:bodyPr/><a:lstStyle/>${paragraphs.join('')}</p188:txBody>`
  // Replies go to the last thread in the part. If there is none, the comment begins a thread even
  // when `isReply` is set.
  const last = findElements(xml, 'p188:cm').at(-1)
  if (isReply && last) {
    const reply = element('p188:reply', names, body)
    // Only the thread's own piece of the text is edited and then put back at its old offsets. A
    // thread without replies starts from the empty list given as the default.
    const insert = editChild(xml.slice(last.from, last.to), ORDER, 'p188:replyLst', (list = '<p188:replyLst/>') =>
      appendChildren(list, reply),
    )
    archive.writeText(path, applySplices(xml, [{ from: last.from, to: last.to, insert }]))
  } else {
    const place = `<pc:sldMkLst xmlns:pc="${COMMAND_NS}"><pc:docMk/>${element('pc:sldMk', slideNames(archive, slidePath))}</pc:sldMkLst>`
    archive.writeText(path, appendChildren(xml, element('p188:cm', names, place + body)))
  }
  // The reference is computed from the same attributes that were just written, so it equals what a
  // later reading yields.
  return { ...refOf(element('p188:cm', names), authors), author, initials, dt, text }
}

/** Replies stay: the first of them begins the thread from then on. */
export function deleteThread(archive: PackageArchive, slidePath: string, ref: CommentRef): boolean {
  const part = threadsOf(archive, slidePath)
  const authors = readAuthors(archive)
  const isMeant = (comment: string): boolean => {
    const { authorId, idx } = refOf(comment, authors)
    return authorId === ref.authorId && idx === ref.idx
  }
  const xml = archive.readText(part?.path ?? '') ?? ''
  // The loop ends with the first match, because the offsets belong to the text before the change.
  for (const { from, to } of findElements(xml, 'p188:cm')) {
    const thread = xml.slice(from, to)
    const replies = elementsOf(firstElement(thread, 'p188:replyLst') ?? '', 'p188:reply')
    const left = replies.filter(reply => !isMeant(reply))
    const isRoot = isMeant(thread)
    if (!isRoot && left.length === replies.length) continue
    // A root without replies vanishes whole, and one with replies hands over to the first of them.
    // If a reply is meant, only the list of replies is rewritten.
    const insert = isRoot ? (replies[0] === undefined ? '' : begunBy(thread, replies[0], replies.slice(1))) : withReplies(thread, left)
    const rest = applySplices(xml, [{ from, to, insert }])
    archive.writeText(part!.path, rest)
    // With the last thread gone, the slide lets go of the part, which is then removed unless
    // something else still refers to it.
    if (findElements(rest, 'p188:cm').length === 0) removeRelationshipsAndCollectOwnedTargets(archive, slidePath, [part!.id])
    return true
  }
  return false
}

/**
 * For a slide that is a copy, or has come back. Comments name their slide by its number in the presentation, so that no other slide can
 * have the same ones.
 */
export function followSlide(archive: PackageArchive, slidePath: string): void {
  const part = threadsOf(archive, slidePath)
  if (!part) return
  const xml = archive.readText(part.path)!
  // More than one source means that a copied slide still shares the part with its original. It
  // gets a part of its own with the same text, and `part.path` moves along so that the new slide
  // names are not written into the original's comments.
  if (packageRelationshipGraph(archive).incoming.get(part.path)!.size > 1) {
    dropRelationships(archive, slidePath, new Set([part.id]))
    part.path = createThreads(archive, slidePath, xml)
  }
  // Each piece runs from the start of the tag to its content, so only the attributes are replaced.
  const places = findElements(xml, 'pc:sldMk').map(({ from, contentFrom: to }) => ({
    from,
    to,
    insert: setAttrs(xml.slice(from, to), slideNames(archive, slidePath)),
  }))
  archive.writeText(part.path, applySplices(xml, places))
}

/**
 * Turns the first reply into the root. It brings its id, author, time and text, while the thread's
 * other children, such as the mark of the slide, stay. Keeping the reply's id means that
 * references to it still hold.
 */
function begunBy(thread: string, first: string, others: readonly string[]): string {
  const names = Object.fromEntries(['id', 'authorId', 'created'].map(name => [name, readAttr(tagOf(first), name)]))
  const begun = editChild(withReplies(thread, others), ORDER, 'p188:txBody', () => firstElement(first, 'p188:txBody'))
  const own = tagOf(begun)
  return setAttrs(own, names) + begun.slice(own.length)
}

function withReplies(thread: string, replies: readonly string[]): string {
  // Without replies, `editChild` is given undefined instead of an empty list element.
  return editChild(thread, ORDER, 'p188:replyLst', () => (replies.length > 0 ? element('p188:replyLst', {}, replies.join('')) : undefined))
}

function threadsIn(archive: PackageArchive, slidePath: string): string[] {
  return elementsOf(archive.readText(threadsOf(archive, slidePath)?.path ?? '') ?? '', 'p188:cm')
}

function threadsOf(archive: PackageArchive, slidePath: string): { id: string; path: string } | undefined {
  for (const [id, { type, target }] of archive.readRels(slidePath)) {
    const path = resolveRelTarget(slidePath, target)
    // The whole type is compared, not just its last word, because older comments have a
    // relationship that also ends in "comments". A relationship whose part is missing is ignored.
    if (type === `${RELATIONSHIPS}/comments` && archive.has(path)) return { id, path }
  }
  return undefined
}

function createThreads(archive: PackageArchive, slidePath: string, xml = NO_COMMENTS): string {
  const path = addNumberedPart(archive, 'ppt/comments/modernComment', '.xml', xml, COMMENT_TYPE)
  relatePart(archive, slidePath, `${RELATIONSHIPS}/comments`, path)
  return path
}

function slideNames(archive: PackageArchive, slidePath: string): { cId: string; sldId: string } {
  // Both numbers fall back to 0, for a slide that the presentation does not list or that has no
  // creation id.
  const { sldId = '0' } = readSlideEntries(archive).find(({ path }) => path === slidePath) ?? {}
  return { cId: rawAttr(firstTag(archive.readText(slidePath) ?? '', 'p14:creationId'), 'val') ?? '0', sldId }
}

/** Numbers as older comments have them: the author's place among all, and what the comment's own name begins with. */
function refOf(comment: string, authors: readonly Author[]): CommentRef {
  const tag = tagOf(comment)
  const authorId = authors.findIndex(({ id }) => id === rawAttr(tag, 'authorId'))
  // Takes the first eight hex digits of the id: one that begins with {0000001F gives 31. A missing
  // or unreadable id gives 0.
  return { authorId, idx: Number.parseInt(rawAttr(tag, 'id')?.replace('{', '').slice(0, 8) ?? '', 16) || 0 }
}

function tagOf(comment: string): string {
  // Stops at the end of the opening tag, so that attributes of replies inside are not taken for
  // the comment's own.
  return comment.slice(0, tagEnd(comment, 0))
}

function textIn(comment: string): string {
  // That of the comment itself: its replies stand before it.
  const body = childTexts(comment).find(({ name }) => name === 'p188:txBody')?.text ?? ''
  // Texts and line breaks are found separately by name, so they have to be sorted by position to
  // read in their written order.
  const paragraphs = elementsOf(body, 'a:p').map(paragraph =>
    ['a:t', 'a:br']
      .flatMap(name => findElements(paragraph, name))
      .toSorted((one, other) => one.from - other.from)
      .map(({ name, contentFrom, contentTo }) => (name === 'a:br' ? '\n' : decodeXmlEntities(paragraph.slice(contentFrom, contentTo))))
      .join(''),
  )
  return paragraphs.join('\n')
}

function authorsPath(archive: PackageArchive): string | undefined {
  const found = Array.from(archive.readRels(PRESENTATION_PATH).values()).find(({ type }) => relationshipKind(type) === 'authors')
  return found && resolveRelTarget(PRESENTATION_PATH, found.target)
}

function readAuthors(archive: PackageArchive): Author[] {
  const xml = archive.readText(authorsPath(archive) ?? '') ?? ''
  return findElements(xml, 'p188:author').map(({ from, contentFrom }) => {
    const tag = xml.slice(from, contentFrom)
    // The id is read raw, as `refOf` reads the author's id in a comment, so that the two compare
    // equal.
    return { id: rawAttr(tag, 'id') ?? '', name: readAttr(tag, 'name') ?? '', initials: readAttr(tag, 'initials') ?? '' }
  })
}

function ensureAuthor(archive: PackageArchive, { name, initials }: CommentAuthor): Author[] {
  const known = readAuthors(archive)
  if (known.some(author => author.name === name)) return known
  const path = authorsPath(archive) ?? createAuthors(archive)
  const author = element('p188:author', { id: newGuid(), name, initials, userId: name, providerId: 'None' })
  // New authors go to the end. An author's number is the place in this list, so inserting one
  // earlier would change the references to those after it.
  archive.writeText(path, appendChildren(archive.readText(path)!, author))
  return readAuthors(archive)
}

function createAuthors(archive: PackageArchive): string {
  const path = 'ppt/authors.xml'
  archive.writeText(path, PART_START + element('p188:authorLst', { 'xmlns:p188': NS }))
  declareTypes(archive, { [path]: 'application/vnd.ms-powerpoint.authors+xml' })
  // `authorsPath` finds the list only through this relationship; without it the next call would
  // write a new, empty list over this one.
  relatePart(archive, PRESENTATION_PATH, `${RELATIONSHIPS}/authors`, path)
  return path
}
