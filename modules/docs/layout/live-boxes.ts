// Text boxes that are written in where they stand. Each has a story then, and this keeps the two the same: what is typed shows in the box
// at once, and what an undo brings back to the box comes into its story.

import { Fragment, type Attrs, type Node } from 'prosemirror-model'
import { Plugin, PluginKey, type EditorState, type Transaction } from 'prosemirror-state'
import { boxesOf, isWritable, storyOfBox, withStory, type ReadParagraphs } from '../model/boxes'
import type { StyleLists } from '../model/paragraph-edit'
import { blockDepth, storyAt, storyInsertion, storyOf, type BoxKey, type PartKey, type Story } from '../model/stories'
import type { PieceFields } from '../records/runs'

export interface BoxPlace {
  /** Of the block or the piece that shows the box. */
  at: number
  /** Among those that it shows. */
  index: number
}

interface LiveBox extends BoxPlace {
  /** What no edit of the drawing changes: by it a box is found that went and came back. */
  drawing: unknown
  read: ReadParagraphs
}

type LiveBoxes = ReadonlyMap<PartKey, LiveBox>

const boxesKey = new PluginKey<LiveBoxes>('live-boxes')

export function liveBoxes(lists: StyleLists): Plugin<LiveBoxes> {
  return new Plugin<LiveBoxes>({
    key: boxesKey,
    state: {
      init: () => new Map(),
      apply(tr, boxes) {
        const added = tr.getMeta(boxesKey) as [BoxKey, LiveBox] | undefined
        if (!added && (!tr.docChanged || boxes.size === 0)) return boxes
        const moved = Array.from(boxes, ([key, box]): [PartKey, LiveBox] => [key, { ...box, at: tr.mapping.map(box.at) }])
        return new Map(added ? [...moved, added] : moved)
      },
    },
    appendTransaction(transactions, before, state) {
      const boxes = boxesKey.getState(state)!
      if (boxes.size === 0 || !transactions.some(tr => tr.docChanged)) return null
      const { tr } = state
      for (const [key, box] of boxes) follow(tr, key, box, before, state, lists)
      // An edit forgets how the next letter is to look.
      return tr.docChanged ? tr.setStoredMarks(state.storedMarks) : null
    },
  })
}

/** Where the text box with this story stands now. */
export function placeOfBox(state: EditorState, key: PartKey): BoxPlace | undefined {
  const box = boxesKey.getState(state)?.get(key)
  if (!box) return undefined
  const isOf = (node: Node | null): boolean => node !== null && drawingOf(node.attrs) === box.drawing
  if (isOf(state.doc.nodeAt(box.at))) return box
  let found: number | undefined
  state.doc.descendants((node, at) => {
    if (isOf(node)) found ??= at
    return found === undefined
  })
  return found === undefined ? undefined : { at: found, index: box.index }
}

/** The box with the cursor, and the header, footer or note that it stands in; in the text it is in none. */
export function boxHere(state: EditorState): (BoxPlace & { around: Story | undefined }) | undefined {
  const story = storyAt(state.selection.$head)
  const place = story && placeOfBox(state, story.key)
  return place && { ...place, around: storyAt(state.doc.resolve(place.at)) }
}

/** The story of a box, which begins with its first use. Nothing for boxes that nobody can write in. */
export function withStoryOfBox(state: EditorState, { at, index }: BoxPlace): { tr: Transaction; story: Story } | undefined {
  const { tr, doc, schema } = state
  const node = doc.nodeAt(at)
  if (!node || !isWritable(boxesOf(node.attrs)[index])) return undefined
  const boxes = boxesKey.getState(state)!
  const known = Array.from(boxes).find(([key, box]) => box.at === at && box.index === index && placeOfBox(state, key)?.at === at)
  const old = known && storyOf(doc, known[0])
  if (old) return { tr, story: old }
  const key: BoxKey = `box:${boxes.size}`
  const { story, read } = storyOfBox(key, node.attrs, index, schema)
  const insertion = storyInsertion(doc, story)
  tr.insert(insertion.at, insertion.node)
  // It says nothing that the document did not say before.
  tr.setMeta('addToHistory', false).setMeta(boxesKey, [key, { at, index, drawing: drawingOf(node.attrs), read }] satisfies [
    BoxKey,
    LiveBox,
  ])
  return { tr, story: storyOf(tr.doc, key)! }
}

function follow(tr: Transaction, key: PartKey, { read }: LiveBox, before: EditorState, state: EditorState, lists: StyleLists): void {
  const [place, oldPlace] = [placeOfBox(state, key), placeOfBox(before, key)]
  const [story, oldStory] = [storyOf(tr.doc, key), storyOf(before.doc, key)]
  if (!place || !oldPlace || !story || !oldStory) return
  const { attrs, marks } = state.doc.nodeAt(place.at)!
  const isSameStory = story.node === oldStory.node
  const isSameBox = boxesOf(attrs)[place.index]?.paras === boxesOf(before.doc.nodeAt(oldPlace.at)!.attrs)[place.index]?.paras
  if (isSameStory === isSameBox) return
  if (isSameStory) {
    const { story: next } = storyOfBox(key as BoxKey, attrs, place.index, state.schema)
    tr.replaceWith(story.at, story.at + story.node.nodeSize, next).setMeta('addToHistory', false)
    return
  }
  const text = textAlone(tr, story, place)
  tr.setNodeMarkup(tr.mapping.map(place.at), undefined, { ...attrs, ...withStory(attrs, place.index, text, read, lists) }, marks)
}

/** Boxes hold text alone, as cells do: tables and pictures go below the block with the box. */
function textAlone(tr: Transaction, { node, at }: Story, place: BoxPlace): Node {
  const others = node.children.filter(child => !child.isTextblock)
  if (others.length === 0) return node
  const paragraphs = node.children.filter(child => child.isTextblock)
  const text = node.copy(Fragment.fromArray(paragraphs.length > 0 ? paragraphs : [node.type.schema.node('paragraph')]))
  tr.replaceWith(at, at + node.nodeSize, text)
  const $box = tr.doc.resolve(place.at)
  const depth = blockDepth($box)
  tr.insert($box.depth < depth ? place.at + 1 : $box.after(depth), others)
  return text
}

function drawingOf({ source, made, fields }: Attrs): unknown {
  return source ?? made ?? (fields as PieceFields | undefined)?.rangeMarkXml
}
