// Comments over several paragraphs. In the editor they lie on every piece of their text, like all others; in the file they begin in
// one paragraph and end in another.

import type { Node } from 'prosemirror-model'
import type { CellParagraph, CommentRecord, DocRun, TableModel } from '../../../main/docx'
import type { ShownBlock } from '../records/messages'
import { oncePerNode } from './once-per-node'

/** The comments that a paragraph begins and ends, beside those that lie in it whole. */
export interface CommentEnds {
  starts: string[]
  ends: string[]
}

/** As the file has them. `over` are all that lie on its text without lying in the paragraph whole. */
export interface ReadCommentEnds extends CommentEnds {
  over: readonly string[]
}

export function commentIdsOf(node: Node): readonly string[] {
  return (node.marks.find(mark => mark.type.name === 'comment')?.attrs.ids as string[] | undefined) ?? []
}

export interface FileComments {
  comments: readonly CommentRecord[]
  /** All parts of the text as they were read. */
  originals: ReadonlyMap<unknown, Node>
}

/**
 * The comments that are saved. Who deletes words deletes what was said of them, with the answers: nobody would see it in the file. One that
 * had no words there stays.
 */
export function commentsLeft(doc: Node, { comments: stored, originals }: FileComments): readonly CommentRecord[] {
  const comments = (doc.attrs.comments as readonly CommentRecord[] | null) ?? stored
  const placed = new Set(comments.length > 0 ? doc.children.flatMap(idsIn) : [])
  const lost = comments.filter(({ id }) => !placed.has(id))
  if (lost.length === 0) return comments
  const hadWords = new Set(Array.from(originals.values()).flatMap(idsOn))
  const wasThere = new Set(stored.map(({ id }) => id))
  const gone = new Set(lost.flatMap(({ id }) => (hadWords.has(id) || !wasThere.has(id) ? id : [])))
  const isLeft = ({ id, parentId }: CommentRecord): boolean => placed.has(id) || !(gone.has(id) || (parentId && gone.has(parentId)))
  return gone.size > 0 ? comments.filter(isLeft) : comments
}

const idsIn = oncePerNode((block): readonly string[] => [...idsOn(block), ...block.children.flatMap(idsIn)])

/** On the words of a paragraph, or from it to others. */
function idsOn(node: Node): string[] {
  if (!node.isTextblock) return []
  const { starts = [], ends = [] } = (node.attrs.commentEnds as ReadCommentEnds | null) ?? {}
  return [...node.children.flatMap(commentIdsOf), ...starts, ...ends]
}

/** The element beside the pages that shows the comment: screen readers find the way there from its words. */
export function commentElementId(id: string): string {
  return `comment-${id}`
}

type ReadParagraph = Extract<ShownBlock, { runs: unknown }> | CellParagraph

/** By their paragraphs, also those of tables. */
export function wideComments(blocks: readonly ShownBlock[]): Map<unknown, ReadCommentEnds> {
  const paragraphs = blocks.flatMap(paragraphsIn)
  const ended = new Set(paragraphs.flatMap(({ commentEnds = [] }) => commentEnds))
  const open = new Set<string>()
  const found = new Map<unknown, ReadCommentEnds>()
  for (const paragraph of paragraphs) {
    const { commentStarts = [], commentEnds: ends = [] } = paragraph
    // A paragraph that only names a comment seems to begin it, too.
    const starts = commentStarts.filter(id => !open.has(id))
    for (const id of starts) if (ended.has(id)) open.add(id)
    if (open.size + starts.length + ends.length > 0) found.set(paragraph, { starts, ends, over: [...open] })
    for (const id of ends) open.delete(id)
  }
  return found
}

function paragraphsIn(block: ShownBlock): readonly ReadParagraph[] {
  return 'runs' in block ? [block] : block.type === 'table' && block.table ? cellParagraphs(block.table) : []
}

function cellParagraphs({ rows }: TableModel): CellParagraph[] {
  return rows.flat().flatMap(({ richParas = [], nestedTables = [], nestedTableAnchors = [] }) => {
    const tablesAt = (isHere: (anchor: number) => boolean): CellParagraph[] =>
      nestedTables.flatMap((table, index) => (isHere(nestedTableAnchors[index] ?? richParas.length) ? cellParagraphs(table) : []))
    const before = richParas.flatMap((paragraph, index) => [...tablesAt(anchor => anchor === index), paragraph])
    return [...before, ...tablesAt(anchor => anchor >= richParas.length)]
  })
}

/** Those that go through the whole paragraph. Where they begin and end, the runs say it themselves. */
export function withComments(runs: readonly DocRun[], { starts, ends, over }: ReadCommentEnds): readonly DocRun[] {
  const through = over.filter(id => !starts.includes(id) && !ends.includes(id))
  return through.length > 0 ? runs.map(run => ({ ...run, commentIds: [...new Set([...(run.commentIds ?? []), ...through])] })) : runs
}

/** Where the comments of the edited document begin and end that reach over several paragraphs. */
export class CommentPlaces {
  readonly #wide = new Set<string>()
  readonly #ends = new Map<number, CommentEnds>()

  /** A paragraph that begins or ends a comment in the file goes on doing so, when `isHeir` says that it is still the same one. */
  constructor(doc: Node, isHeir: (node: Node, at: number) => boolean) {
    const texts = new Map<string, { first: number; last: number }>()
    const held = new Map<string, { start?: number; end?: number }>()
    /** In the file, their other end does not stand in a paragraph, or nowhere. */
    const loose = new Set<string>()
    doc.descendants((node, at) => {
      if (!node.isTextblock) return true
      const { starts = [], ends = [], over = [] } = (isHeir(node, at) && (node.attrs.commentEnds as ReadCommentEnds | null)) || {}
      for (const id of [...starts, ...ends]) if (!over.includes(id)) loose.add(id)
      for (const id of starts) held.set(id, { ...held.get(id), start: at })
      for (const id of ends) held.set(id, { ...held.get(id), end: at })
      node.forEach(child => {
        for (const id of commentIdsOf(child)) texts.set(id, { first: texts.get(id)?.first ?? at, last: at })
      })
      return false
    })
    for (const id of new Set([...held.keys(), ...texts.keys()])) {
      const { start, end } = held.get(id) ?? {}
      const text = texts.get(id)
      const first = text ? Math.min(text.first, start ?? text.first) : start
      const last = text ? Math.max(text.last, end ?? text.last) : end
      if (text && first === last && !loose.has(id)) continue
      this.#wide.add(id)
      if (first !== undefined && !(loose.has(id) && start === undefined)) this.#endsAt(first).starts.push(id)
      if (last !== undefined && !(loose.has(id) && end === undefined)) this.#endsAt(last).ends.push(id)
    }
  }

  at(place: number): CommentEnds | undefined {
    return this.#ends.get(place)
  }

  /** Whether the paragraph begins and ends the same comments as in the file. */
  isAsRead(node: Node, at: number): boolean {
    const now = this.#ends.get(at)
    const old = node.attrs.commentEnds as ReadCommentEnds | null
    const isSame = (name: keyof CommentEnds): boolean => (now?.[name] ?? []).toSorted().join() === (old?.[name] ?? []).toSorted().join()
    return isSame('starts') && isSame('ends') && (old?.over ?? []).every(id => this.#wide.has(id))
  }

  /** Without the comments that go through the whole paragraph. */
  narrow(runs: DocRun[], at: number): DocRun[] {
    if (this.#wide.size === 0) return runs
    const { starts = [], ends = [] } = this.#ends.get(at) ?? {}
    const isThrough = (id: string): boolean => this.#wide.has(id) && !starts.includes(id) && !ends.includes(id)
    return runs.map(run => {
      if (!run.commentIds?.some(isThrough)) return run
      const { commentIds, ...rest } = run
      const left = commentIds.filter(id => !isThrough(id))
      return left.length > 0 ? { ...rest, commentIds: left } : rest
    })
  }

  #endsAt(place: number): CommentEnds {
    const ends = this.#ends.get(place) ?? { starts: [], ends: [] }
    this.#ends.set(place, ends)
    return ends
  }
}
