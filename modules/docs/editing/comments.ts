// Comments on text: written, answered and deleted.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { Selection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import type { CommentRecord, RevisionInfo } from '../../../main/docx'
import { commentIdsOf } from '../model/comment-ranges'
import { isDeleted, PIECE } from '../model/live-text'
import { isInBox, isInHeader, storyAt } from '../model/stories'

const MOST_INITIALS = 3

export interface Comments {
  /** The comments of the file. */
  stored: readonly CommentRecord[]
  /** Signs new ones. */
  author: () => RevisionInfo
}

export function commentsOf(doc: Node, stored: readonly CommentRecord[]): readonly CommentRecord[] {
  return (doc.attrs.comments as CommentRecord[] | null) ?? stored
}

interface Place {
  from: number
  to: number
}

/**
 * The selected text, else the word at the cursor, else its paragraph; nothing where there is no text. What stands alone between paragraphs,
 * such as a photograph, has its words beside it.
 */
export function commentPlace({ doc, selection }: EditorState): Place | undefined {
  const { empty, $from, ranges } = selection
  if (isInHeader($from) || isInBox($from)) return undefined
  const place = { from: Math.min(...ranges.map(range => range.$from.pos)), to: Math.max(...ranges.map(range => range.$to.pos)) }
  if (!empty) return takesComment(doc, place) ? place : wordsBeside(doc, place)
  const { parent, parentOffset } = $from
  if (!parent.isTextblock || parent.content.size === 0 || parent.attrs.isLocked) return undefined
  const text = parent.textBetween(0, parent.content.size, undefined, PIECE)
  const start = $from.start()
  for (const { index, 0: word } of text.matchAll(/[\p{L}\p{M}\p{N}]+/gu)) {
    if (index <= parentOffset && index + word.length >= parentOffset) return { from: start + index, to: start + index + word.length }
  }
  return { from: start, to: start + parent.content.size }
}

function takesComment(doc: Node, { from, to }: Place): boolean {
  let takes = false
  doc.nodesBetween(from, to, node => {
    takes ||= node.isInline
    return !takes && !node.attrs.isLocked
  })
  return takes
}

/** Of the next paragraph, or of the one before. */
function wordsBeside(doc: Node, { from, to }: Place): Place | undefined {
  for (const [at, direction] of [
    [to, 1],
    [from, -1],
  ] as const) {
    const $near = Selection.findFrom(doc.resolve(at), direction, true)?.$from
    if (!$near || storyAt($near)?.key !== storyAt(doc.resolve(from))?.key) continue
    const place = { from: $near.start(), to: $near.end() }
    if (takesComment(doc, place)) return place
  }
  return undefined
}

export function addComment(text: string, comments: Comments): Command {
  return (state, dispatch) => {
    const place = commentPlace(state)
    const { tr } = state
    if (!place || !commentOn(tr, place, text, comments)) return false
    // Whoever writes on would write over the words that the comment is on.
    if (!state.selection.empty) tr.setSelection(endOfWords(tr.doc, place.to))
    dispatch?.(tr)
    return true
  }
}

/** False where there is no text that takes one. */
export function commentOn(tr: Transaction, place: { from: number; to: number }, text: string, { stored, author }: Comments): boolean {
  const $from = tr.doc.resolve(place.from)
  // The format has none in headers and footers, and what a box says is kept in its drawing.
  if (isInHeader($from) || isInBox($from)) return false
  const comments = commentsOf(tr.doc, stored)
  const comment = newComment(text, comments, author())
  const { length } = tr.steps
  setIds(tr, place, ids => [...ids, comment.id])
  if (tr.steps.length === length) return false
  tr.setDocAttribute('comments', [...comments, comment])
  return true
}

/** Who selects a whole paragraph ends at the start of the next one. */
function endOfWords(doc: Node, to: number): Selection {
  const $to = doc.resolve(to)
  return Selection.near($to.parentOffset === 0 && $to.depth > 0 ? doc.resolve($to.before()) : $to, -1)
}

/** An answer lies on the same text. */
export function answerComment(id: string, text: string, { stored, author }: Comments): Command {
  return (state, dispatch) => {
    const comments = commentsOf(state.doc, stored)
    const answer = { ...newComment(text, comments, author()), parentId: id }
    const { tr } = state
    setIds(tr, wholeOf(state.doc), ids => (ids.includes(id) ? [...ids, answer.id] : ids))
    dispatch?.(tr.setDocAttribute('comments', [...comments, answer]))
    return true
  }
}

/** The thread stays, and is done with or not. */
export function resolveComment(id: string, isDone: boolean, { stored }: Pick<Comments, 'stored'>): Command {
  return (state, dispatch) => {
    const comments = commentsOf(state.doc, stored).map(comment => {
      const { done: _, ...open } = comment
      return comment.id !== id ? comment : isDone ? { ...open, done: true as const } : open
    })
    dispatch?.(state.tr.setDocAttribute('comments', comments))
    return true
  }
}

/** With its answers. */
export function deleteComment(id: string, { stored }: Pick<Comments, 'stored'>): Command {
  return (state, dispatch) => {
    const comments = commentsOf(state.doc, stored)
    const left = comments.filter(comment => comment.id !== id && comment.parentId !== id)
    const isLeft = new Set(left.map(comment => comment.id))
    const gone = new Set(comments.flatMap(comment => (isLeft.has(comment.id) ? [] : comment.id)))
    const { tr } = state
    setIds(tr, wholeOf(state.doc), ids => (ids.some(one => gone.has(one)) ? ids.filter(one => !gone.has(one)) : ids))
    dispatch?.(tr.setDocAttribute('comments', left))
    return true
  }
}

/** A copy has no part in the comments on the text that it was made of. When that was cut out, it takes them along. */
export function withoutComments(slice: Slice, doc: Node): Slice {
  const { all } = commentedIn(doc)
  return withIds(slice, ids => (ids.some(id => all.has(id)) ? [] : ids))
}

/**
 * The same, for text that may stand in its old place, too, until somebody decides whether it was moved: each of both has comments of its own
 * then, and none goes with the other. `comments` are all of the document when there are new ones. `leaving` is what is about to go.
 */
export function withMovedComments(
  slice: Slice,
  doc: Node,
  stored: readonly CommentRecord[],
  leaving?: { from: number; to: number },
): { slice: Slice; comments?: readonly CommentRecord[] } {
  const { all, staying } = commentedIn(doc, leaving)
  const comments = commentsOf(doc, stored)
  const isSame = (a: CommentRecord, b: CommentRecord): boolean => a.author === b.author && a.date === b.date && a.text === b.text
  const copies = new Map<string, CommentRecord>()
  const copyOf = (id: string): string[] => {
    const comment = comments.find(one => one.id === id)
    // Pasted once more.
    if (!comment || comments.some(one => staying.has(one.id) && isSame(one, comment))) return []
    const { paraId: _, ...record } = comment
    const copy = copies.get(id) ?? { ...record, id: freeId([...comments, ...copies.values()]) }
    copies.set(id, copy)
    return [copy.id]
  }
  const moved = withIds(slice, ids => ids.flatMap(id => (all.has(id) ? copyOf(id) : id)))
  if (copies.size === 0) return { slice: moved }
  const added = Array.from(copies.values(), copy => {
    const parent = copy.parentId === undefined ? undefined : copies.get(copy.parentId)
    return parent ? { ...copy, parentId: parent.id } : copy
  })
  return { slice: moved, comments: [...comments, ...added] }
}

/** Those that lie on any text, and on text that stays. */
function commentedIn(doc: Node, leaving = { from: 0, to: 0 }): { all: ReadonlySet<string>; staying: ReadonlySet<string> } {
  const [all, staying] = [new Set<string>(), new Set<string>()]
  doc.descendants((node, at) => {
    const isGoing = isDeleted(node) || (at >= leaving.from && at + node.nodeSize <= leaving.to)
    for (const id of commentIdsOf(node)) {
      all.add(id)
      if (!isGoing) staying.add(id)
    }
  })
  return { all, staying }
}

function withIds(slice: Slice, change: (ids: readonly string[]) => readonly string[]): Slice {
  const changed = (content: Fragment): Fragment =>
    Fragment.fromArray(
      content.content.map(node => {
        if (!node.isInline) return node.copy(changed(node.content))
        const old = commentIdsOf(node)
        if (old.length === 0) return node
        const ids = change(old)
        const others = node.marks.filter(({ type }) => type.name !== 'comment')
        return node.mark(ids.length > 0 ? node.type.schema.marks.comment!.create({ ids }).addToSet(others) : others)
      }),
    )
  return new Slice(changed(slice.content), slice.openStart, slice.openEnd)
}

/** The initials of a person: many write their firm behind it, as in "Ines Calder (Hale LLP)". */
export function initialsOf(name: string): string {
  const [person = name] = name.split(/ [([]/)
  const letters = person.match(/(?<!\S)[\p{L}\p{N}]/gu) ?? []
  return letters.slice(0, MOST_INITIALS).join('')
}

function newComment(text: string, comments: readonly CommentRecord[], { author, date }: RevisionInfo): CommentRecord {
  return { id: freeId(comments), author, initials: initialsOf(author), date, text }
}

function freeId(comments: readonly CommentRecord[]): string {
  return String(comments.reduce((most, { id }) => Math.max(most, Number(id) || 0), -1) + 1)
}

function wholeOf(doc: Node): { from: number; to: number } {
  return { from: 0, to: doc.content.size }
}

function setIds(tr: Transaction, { from, to }: { from: number; to: number }, change: (ids: readonly string[]) => readonly string[]): void {
  const { doc } = tr
  const { comment } = doc.type.schema.marks
  doc.nodesBetween(from, to, (node, at) => {
    if (node.attrs.isLocked) return false
    if (!node.isInline) return true
    const old = commentIdsOf(node)
    const ids = change(old)
    const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
    if (ids === old) return false
    if (ids.length > 0) tr.addMark(start, end, comment!.create({ ids }))
    else tr.removeMark(start, end, comment)
    return false
  })
}
