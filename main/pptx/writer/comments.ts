// Review comments: a part for each slide that has any, and one with the authors of all.

import {
  appendChildren,
  element,
  findElements,
  firstElement,
  firstTag,
  intAttr,
  readAttr,
  setAttrs,
  tagEnd,
  withoutElements,
} from '../../office-graphics/markup'
import { P_NS, relationshipKind, relativeTarget, resolveRelTarget } from '../../office-graphics/package'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { PRESENTATION_PATH, type OpenedDeck, type PackageArchive } from '../model'
import type { CommentAuthor, CommentRef, SlideComment } from './comment-records'
import { addThread, deleteThread, hasThreads, readThreads } from './comment-threads'
import { removeRelationshipsAndCollectOwnedTargets } from './cleanup'
import { PART_START, addNumberedPart, addRelationship, declareTypes, dropRelationships, presentationType, relatePart } from './parts'
import { packageRelationshipGraph } from './relationship-graph'

/** The comments of a slide on their way to another presentation, where their authors have other numbers. */
export interface CopiedComments {
  /** The whole list, as written; missing where all are of the newer kind. */
  xml?: string
  /**
   * Keyed by the authorId that the comments in the list use where they come from. The whole author
   * list is carried, also those who wrote nothing on this slide.
   */
  authors: Record<number, CommentAuthor>
  /** Those of the newer kind. */
  threads: SlideComment[]
}

export interface AddCommentOptions {
  author: string
  text: string
  /** The initials of the author; those of his name when not given. */
  initials?: string
  at: Date
}

const AUTHORS_PATH = 'ppt/commentAuthors.xml'
const UNKNOWN_AUTHOR: CommentAuthor = { name: 'Unknown author', initials: '' }
const NO_COMMENTS = PART_START + element('p:cmLst', { 'xmlns:p': P_NS })

/**
 * Older comments come first, each with its replies behind it, then the threads of the newer kind.
 * Author numbers are looked up in the one list that the whole presentation shares.
 */
export function getSlideComments(archive: PackageArchive, slidePath: string): SlideComment[] {
  const xml = archive.readText(commentsOf(archive, slidePath)?.path ?? '') ?? ''
  const authors = readAuthors(archive)
  const comments = findElements(xml, 'p:cm').map(({ from, to }) => {
    const comment = xml.slice(from, to)
    const ref = refOf(comment)
    const { name, initials } = authors.get(ref.authorId) ?? UNKNOWN_AUTHOR
    const text = firstElement(comment, 'p:text')?.replace(/^<[^>]*>|<\/[^>]*>$/g, '') ?? ''
    const dt = readAttr(firstTag(comment, 'p:cm'), 'dt') ?? ''
    const answered = firstTag(comment, 'p15:parentCm')
    return {
      answers: answered === undefined ? undefined : refOf(answered),
      shown: { ...ref, author: name, initials, dt, text: decodeXmlEntities(text) },
    }
  })
  const repliesTo = (ref: CommentRef): SlideComment[] =>
    comments.flatMap(({ answers, shown }) => (answers && isSame(answers, ref) ? { ...shown, isReply: true } : []))
  // A reply counts as one only while the comment it answers is on the slide and is itself no
  // answer. An answer to an answer, or to a deleted comment, is listed as a comment of its own.
  const isReply = ({ answers }: (typeof comments)[number]): boolean =>
    answers !== undefined && comments.some(other => !other.answers && isSame(other.shown, answers))
  // The check of answers keeps a comment from appearing twice: if B answers a deleted comment and
  // C answers B, C is already listed by itself and must not follow B as well.
  const begun = comments.filter(one => !isReply(one)).flatMap(one => [one.shown, ...(one.answers ? [] : repliesTo(one.shown))])
  return [...begun, ...readThreads(archive, slidePath)]
}

export function copyComments(archive: PackageArchive, slidePath: string): CopiedComments | undefined {
  const xml = firstElement(archive.readText(commentsOf(archive, slidePath)?.path ?? '') ?? '', 'p:cmLst')
  const threads = readThreads(archive, slidePath)
  return xml === undefined && threads.length === 0
    ? undefined
    : { ...(xml !== undefined && { xml }), authors: Object.fromEntries(readAuthors(archive)), threads }
}

/** On a slide that has none. */
export function pasteComments(archive: PackageArchive, slidePath: string, { xml = '', authors, threads }: CopiedComments): void {
  // They take whichever kind the other presentation uses. In the older kind the reply flag has no
  // effect, so replies arrive as comments of their own.
  for (const comment of threads) addComment(archive, slidePath, comment, comment.isReply)
  const places = findElements(xml, 'p:cm')
  if (places.length === 0) return
  const nameOf = ({ authorId, idx }: CommentRef): string => `${authorId} ${idx}`
  // New names by old ones. The key is a string such as "3 7", since a Map compares objects by
  // identity.
  const renamed = new Map<string, CommentRef>()
  for (const { from, to } of places) {
    const ref = refOf(xml.slice(from, to))
    const { name, initials } = authors[ref.authorId] ?? UNKNOWN_AUTHOR
    // Each comment draws a fresh number. If the old 3 7 is by Ana, and Ana is author 0 with
    // lastIdx 4 here, it becomes 0 5. Authors that share a name end up as one.
    renamed.set(nameOf(ref), ensureAuthor(archive, name, initials))
  }
  // Replies name what they answer.
  const splices = [...places, ...findElements(xml, 'p15:parentCm')].map(({ from, contentFrom: to }) => {
    const tag = xml.slice(from, to)
    return { from, to, insert: setAttrs(tag, { ...renamed.get(nameOf(refOf(tag))) }) }
  })
  createComments(archive, slidePath, PART_START + applySplices(xml, splices))
}

/** Nothing without a slide. */
export function addSlideComment({ deck, archive }: OpenedDeck, slideIndex: number, options: AddCommentOptions): SlideComment | null {
  const slide = deck.slides[slideIndex]
  if (!slide) return null
  // The default reads author, so author must stand before initials in this pattern. An empty
  // string given as initials is kept.
  const { author, text, at, initials = initialsOf(author) } = options
  return addComment(archive, slide.path, { author, initials, dt: at.toISOString(), text })
}

function addComment(
  archive: PackageArchive,
  slidePath: string,
  comment: Omit<SlideComment, keyof CommentRef>,
  isReply = false,
): SlideComment {
  // The kind is chosen for the presentation as a whole, not for the slide, so a slide without
  // comments gets the newer kind too if the presentation uses it.
  if (hasThreads(archive)) return addThread(archive, slidePath, comment, isReply)
  const { author, initials, dt, text } = comment
  const path = ownComments(archive, slidePath) ?? createComments(archive, slidePath)
  const xml = archive.readText(path)!
  const ref = ensureAuthor(archive, author, initials)
  // Each lies a little beside the one before.
  const place = 10 + (findElements(xml, 'p:cm').length % 8) * 6
  // Comments one to eight stand at 10, 16 and so on up to 52; the ninth is back at 10.
  const content = `${element('p:pos', { x: place, y: place })}<p:text>${escapeXmlText(text)}</p:text>`
  archive.writeText(path, appendChildren(xml, element('p:cm', { authorId: ref.authorId, dt, idx: ref.idx }, content)))
  return { ...ref, author, initials, dt, text }
}

export function deleteSlideComment({ deck, archive }: OpenedDeck, slideIndex: number, ref: CommentRef): boolean {
  const slide = deck.slides[slideIndex]
  // The assertions further down rest on this check: past it the comment exists, in a thread or in
  // the older list.
  if (!slide || !getSlideComments(archive, slide.path).some(comment => isSame(comment, ref))) return false
  if (deleteThread(archive, slide.path, ref)) return true
  // Writes go to a part of the slide's own, so that another slide sharing the list keeps its
  // comment.
  const path = ownComments(archive, slide.path)!
  const xml = archive.readText(path)!
  const comments = findElements(xml, 'p:cm')
  const { from, to } = comments.find(place => isSame(refOf(xml.slice(place.from, place.to)), ref))!
  // The comment's replies stay, and stand by themselves from now on.
  const isReply = (parent: string): boolean => intAttr(parent, 'authorId') === ref.authorId && intAttr(parent, 'idx') === ref.idx
  archive.writeText(path, withoutElements(applySplices(xml, [{ from, to, insert: '' }]), 'p15:parentCm', isReply))
  // The comments were counted before the cut, so 1 means that the list is now empty. ownComments
  // keeps the relationship id, whichever part it leads to.
  if (comments.length === 1) removeRelationshipsAndCollectOwnedTargets(archive, slide.path, [commentsOf(archive, slide.path)!.id])
  return true
}

/** Not the newer kind, whose replies have another form. */
function commentsOf(archive: PackageArchive, slidePath: string): { id: string; path: string } | undefined {
  for (const [id, { type, target }] of archive.readRels(slidePath)) {
    if (relationshipKind(type) !== 'comments' || !type.includes('/officeDocument/')) continue
    const path = resolveRelTarget(slidePath, target)
    if (archive.has(path)) return { id, path }
  }
  return undefined
}

/** The part to write to. A copied slide shares that of its original until one of them changes. */
function ownComments(archive: PackageArchive, slidePath: string): string | undefined {
  const comments = commentsOf(archive, slidePath)
  // With one relationship leading to it the part belongs to this slide alone and can be changed in
  // place. A slide without comments gives undefined.
  if (!comments || packageRelationshipGraph(archive).incoming.get(comments.path)!.size === 1) return comments?.path
  const copy = addNumberedPart(archive, 'ppt/comments/comment', '.xml', archive.readText(comments.path)!, presentationType('comments'))
  dropRelationships(archive, slidePath, new Set([comments.id]))
  addRelationship(archive, slidePath, { id: comments.id, kind: 'comments', target: relativeTarget(slidePath, copy) })
  return copy
}

function createComments(archive: PackageArchive, slidePath: string, xml = NO_COMMENTS): string {
  const path = addNumberedPart(archive, 'ppt/comments/comment', '.xml', xml, presentationType('comments'))
  relatePart(archive, slidePath, 'comments', path)
  return path
}

function readAuthors(archive: PackageArchive): Map<number, CommentAuthor> {
  const xml = archive.readText(AUTHORS_PATH) ?? ''
  return new Map(
    findElements(xml, 'p:cmAuthor').flatMap(({ from, contentFrom }) => {
      const tag = xml.slice(from, contentFrom)
      const id = intAttr(tag, 'id')
      const author = { name: readAttr(tag, 'name') ?? '', initials: readAttr(tag, 'initials') ?? '' }
      return id === undefined ? [] : [[id, author] as const]
    }),
  )
}

/** Answers the author with the number of their next comment. Authors go by their names. */
function ensureAuthor(archive: PackageArchive, name: string, initials: string): CommentRef {
  const xml = archive.readText(AUTHORS_PATH) ?? createAuthors(archive)
  const authors = findElements(xml, 'p:cmAuthor').map(({ from, contentFrom: to }) => ({ from, to, tag: xml.slice(from, to) }))
  // Only the exact name counts. Other initials do not make a new author, and those already stored
  // stay.
  const known = authors.find(({ tag }) => readAttr(tag, 'name') === name)
  if (known) {
    // Counting on from lastIdx, not from the comments present, keeps the number of a deleted
    // comment from being given again.
    const idx = (intAttr(known.tag, 'lastIdx') ?? 0) + 1
    const insert = setAttrs(known.tag, { lastIdx: idx })
    archive.writeText(AUTHORS_PATH, applySplices(xml, [{ from: known.from, to: known.to, insert }]))
    return { authorId: intAttr(known.tag, 'id') ?? 0, idx }
  }
  // One above the highest id, so gaps stay: 0 and 4 give 5. Starting from -1 gives 0 to the first
  // author.
  const id = authors.reduce((highest, { tag }) => Math.max(highest, intAttr(tag, 'id') ?? 0), -1) + 1
  archive.writeText(AUTHORS_PATH, appendChildren(xml, element('p:cmAuthor', { id, name, initials, lastIdx: 1, clrIdx: id })))
  return { authorId: id, idx: 1 }
}

function createAuthors(archive: PackageArchive): string {
  const xml = PART_START + element('p:cmAuthorLst', { 'xmlns:p': P_NS })
  archive.writeText(AUTHORS_PATH, xml)
  declareTypes(archive, { [AUTHORS_PATH]: presentationType('commentAuthors') })
  relatePart(archive, PRESENTATION_PATH, 'commentAuthors', AUTHORS_PATH)
  return xml
}

/** What names a comment, also where another one refers to it. */
function refOf(comment: string): CommentRef {
  // Cut after the first tag: a reply holds the numbers of what it answers further inside, and they
  // must not be read in place of its own.
  const tag = comment.slice(0, tagEnd(comment, 0))
  return { authorId: intAttr(tag, 'authorId') ?? 0, idx: intAttr(tag, 'idx') ?? 0 }
}

function isSame(one: CommentRef, other: CommentRef): boolean {
  return one.authorId === other.authorId && one.idx === other.idx
}

function initialsOf(name: string): string {
  // A letter counts where no other non-space stands right before it, so 'Ana "A" & Co' gives A"&C.
  // With the u flag a character outside the basic plane stays whole.
  return Array.from(name.matchAll(/(?<!\S)\S/gu), ([letter]) => letter)
    .join('')
    .toUpperCase()
}
