// Headers, footers and notes in the editor's document. They stand behind its text, so that one selection, one undo and one search serve
// all of them; places in the text are the same with and without them.

import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model'
import type { StoryKey } from '../../../main/docx'
import { inAllBlocks, oncePerNode } from './once-per-node'
import type { PieceFields } from '../records/runs'

/** A text box is a story only here: the file has its text in the drawing (see boxes.ts). */
export type BoxKey = `box:${string}`
export type PartKey = StoryKey | BoxKey

export interface Story {
  key: PartKey
  node: Node
  /** Where it begins in the document. */
  at: number
}

/** Footers are headers at the foot of a page. */
export type StoryKind = 'header' | 'footnote' | 'endnote' | 'box'

export function storyKind(key: PartKey): StoryKind {
  return key.slice(0, key.indexOf(':')) as StoryKind
}

const bodies = new WeakMap<Node, Node>()
let lastBody: Node | undefined

/** The document without its stories. The same object as long as nothing in the text has changed. */
export function bodyOf(doc: Node): Node {
  if (doc.lastChild?.type.name !== 'stories') return doc
  const known = bodies.get(doc)
  if (known) return known
  const blocks = doc.children.slice(0, -1)
  const isSame =
    lastBody?.childCount === blocks.length && lastBody.sameMarkup(doc) && blocks.every((block, at) => block === lastBody!.child(at))
  lastBody = isSame ? lastBody! : doc.copy(Fragment.fromArray(blocks))
  bodies.set(doc, lastBody)
  return lastBody
}

/** By their keys; `at` counts from the start of the list. */
const storiesIn = oncePerNode(list => {
  const stories = new Map<PartKey, Pick<Story, 'node' | 'at'>>()
  list.forEach((node, at) => stories.set(node.attrs.key, { node, at }))
  return stories
})

export function storyOf(doc: Node, key: PartKey): Story | undefined {
  const list = listOf(doc)
  const story = list && storiesIn(list).get(key)
  return story && { key, node: story.node, at: listAt(doc) + 1 + story.at }
}

/** The stories of the file. */
export function allStories(doc: Node): (Story & { key: StoryKey })[] {
  const list = listOf(doc)
  return Array.from(list ? storiesIn(list) : [], ([key, { node, at }]) => ({ key, node, at: listAt(doc) + 1 + at })).filter(hasPart)
}

function hasPart(story: Story): story is Story & { key: StoryKey } {
  return storyKind(story.key) !== 'box'
}

/** The document as its file has it, where the text of boxes stands in these alone. */
export const withoutBoxes = oncePerNode(doc => {
  const list = listOf(doc)
  const own = list?.children.filter(({ attrs }) => storyKind(attrs.key) !== 'box') ?? []
  if (!list || own.length === list.childCount) return doc
  return doc.copy(Fragment.fromArray([...bodyOf(doc).children, ...(own.length > 0 ? [list.copy(Fragment.fromArray(own))] : [])]))
})

/** The story that a place lies in; nothing in the text. */
export function storyAt(place: ResolvedPos): Story | undefined {
  if (place.depth < 2 || place.node(1).type.name !== 'stories') return undefined
  const node = place.node(2)
  return { key: node.attrs.key, node, at: place.before(2) }
}

export function isInHeader(place: ResolvedPos): boolean {
  const story = storyAt(place)
  return story !== undefined && storyKind(story.key) === 'header'
}

export function isInBox(place: ResolvedPos): boolean {
  const story = storyAt(place)
  return story !== undefined && storyKind(story.key) === 'box'
}

/** The depth at which the blocks around a place stand: deeper in a story than in the text. */
export function blockDepth(place: ResolvedPos): number {
  return storyAt(place) ? 3 : 1
}

/** What all text around a place belongs to: the body, or one story. */
export function partAt(place: ResolvedPos): { from: number; to: number } {
  const story = storyAt(place)
  if (story) return { from: story.at + 1, to: story.at + story.node.nodeSize - 1 }
  return { from: 0, to: bodyOf(place.doc).content.size }
}

/** Where another story goes in, with what must stand around it when it is the first. */
export function storyInsertion(doc: Node, story: Node): { at: number; node: Node } {
  const list = listOf(doc)
  if (list) return { at: doc.content.size - 1, node: story }
  return { at: doc.content.size, node: doc.type.schema.node('stories', null, story) }
}

export interface NoteReference {
  key: StoryKey
  /** In the document. */
  at: number
  /** The note shows a mark of its own, and does not count. */
  hasOwnMark: boolean
  text: string
}

/** The notes whose numbers stand in a block. Their places count from it. */
export function referencesIn(block: Node): NoteReference[] {
  const found: NoteReference[] = []
  const add = ({ attrs }: Node, at: number): void => {
    const { noteRef, text } = (attrs.fields ?? {}) as PieceFields
    if (noteRef) found.push({ key: `${noteRef.kind}:${noteRef.id}`, at, hasOwnMark: noteRef.hasOwnMark === true, text })
  }
  add(block, 0)
  block.descendants((node, at) => add(node, at + 1))
  return found
}

const referencesInBody = inAllBlocks(referencesIn)

/** In the order of the text. */
export function noteReferences(doc: Node): readonly NoteReference[] {
  return referencesInBody(bodyOf(doc))
}

function listOf(doc: Node): Node | undefined {
  return doc.lastChild?.type.name === 'stories' ? doc.lastChild : undefined
}

function listAt(doc: Node): number {
  return doc.content.size - doc.lastChild!.nodeSize
}
