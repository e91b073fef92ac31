// Text boxes that are written in where they stand. Each has a story then, and this keeps the two the same: what is typed shows in the box
// at once, and what an undo brings back to the box comes into its story.

import { Fragment, type Attrs, type Node } from 'prosemirror-model'
import { Plugin, PluginKey, type EditorState, type Transaction } from 'prosemirror-state'
import type { Mappable } from 'prosemirror-transform'
import type { DocRun, DocTextbox } from '../../../main/docx'
import { boxesOf, isWritable, storyOfBox, withStory, type ReadParagraphs } from '../model/boxes'
import type { StyleLists } from '../model/paragraph-edit'
import { blockDepth, storyAt, storyInsertion, storyKind, storyOf, type BoxKey, type PartKey, type Story } from '../model/stories'
import { runsOf, type PieceFields } from '../records/runs'
import { changedRange } from './touched-range'

export interface BoxPlace {
  /** The place of the block or the piece that shows the box. */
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

/** The place of a box that was deleted: another like it may stand there now. */
const GONE = -1

const boxesKey = new PluginKey<LiveBoxes>('live-boxes')

export function liveBoxes(lists: StyleLists): Plugin<LiveBoxes> {
  return new Plugin<LiveBoxes>({
    key: boxesKey,
    state: {
      init: () => new Map(),
      apply(tr, boxes) {
        const added = tr.getMeta(boxesKey) as [BoxKey, LiveBox][] | undefined
        if (!added && (!tr.docChanged || boxes.size === 0)) return boxes
        const moved = Array.from(boxes, ([key, box]): [PartKey, LiveBox] => [key, { ...box, at: movedPlace(box.at, tr.mapping) }])
        return new Map([...moved, ...(added ?? [])])
      },
    },
    appendTransaction(transactions, before, state) {
      const boxes = boxesKey.getState(state)!
      if (boxes.size === 0 || !transactions.some(tr => tr.docChanged)) return null
      const changed = changedRange(before.doc, state.doc)
      if (!changed) return null
      // A document may have thousands, and most keys touch none.
      const isTouched = (key: PartKey, { at }: LiveBox): boolean =>
        (at >= changed.from && at < changed.to) || storyOf(before.doc, key)?.node !== storyOf(state.doc, key)?.node
      const { tr } = state
      for (const [key, box] of boxes) if (isTouched(key, box)) follow(tr, key, box, before, state, lists)
      // An edit forgets how the next letter is to look.
      return tr.docChanged ? tr.setStoredMarks(state.storedMarks) : null
    },
  })
}

function movedPlace(at: number, mapping: Mappable): number {
  const [from, to] = at === GONE ? [0, 0] : [mapping.map(at), mapping.map(at + 1, -1)]
  return to > from ? from : GONE
}

/** Where the text box with this story stands now. */
export function placeOfBox(state: EditorState, key: PartKey): BoxPlace | undefined {
  const boxes = boxesKey.getState(state)
  const box = boxes?.get(key)
  if (!boxes || !box) return undefined
  const isOf = (node: Node | null): boolean => node !== null && drawingOf(node.attrs) === box.drawing
  if (box.at !== GONE && isOf(state.doc.nodeAt(box.at))) return box
  // A copy of the drawing has a story of its own, or will have one. One that comes back says what it said when it went.
  const others = new Set(Array.from(boxes.values(), other => (other === box ? -1 : other.at)))
  let found: number | undefined
  state.doc.descendants((node, at) => {
    if (isOf(node) && !others.has(at) && saysSame(node.attrs, box.index, storyOf(state.doc, key))) found ??= at
    return found === undefined
  })
  return found === undefined ? undefined : { at: found, index: box.index }
}

function saysSame(attrs: Attrs, index: number, story: Story | undefined): boolean {
  const textOf = (runs: readonly DocRun[]): string => runs.map(({ text }) => text).join('')
  const lines = boxesOf(attrs)[index]?.paras.map(({ runs }) => textOf(runs)) ?? []
  return lines.join('\n') === story?.node.children.map(({ content }) => textOf(runsOf(content))).join('\n')
}

/** The box with the cursor, and the header, footer or note that it stands in; in the text it is in none. */
export function boxHere(state: EditorState): (BoxPlace & { around: Story | undefined }) | undefined {
  const story = storyAt(state.selection.$head)
  const place = story && placeOfBox(state, story.key)
  return place && { ...place, around: storyAt(state.doc.resolve(place.at)) }
}

/** The story of a box, which begins with its first use. Nothing for boxes that nobody can write in. */
export function withStoryOfBox(state: EditorState, place: BoxPlace): { tr: Transaction; story: Story } | undefined {
  const { tr } = state
  const key = knownStory(state, place) ?? addStories(tr, state, [place])[0]
  return key && { tr, story: storyOf(tr.doc, key)! }
}

/** Whoever looks through the whole document needs the text of all boxes, or of those `wanted`. Nothing when it is there. */
export function withStoriesOfBoxes(state: EditorState, wanted: (box: DocTextbox) => boolean = () => true): Transaction | undefined {
  const places: BoxPlace[] = []
  state.doc.descendants(({ attrs }, at) => {
    for (const [index, box] of boxesOf(attrs).entries()) if (wanted(box) && !knownStory(state, { at, index })) places.push({ at, index })
  })
  const { tr } = state
  return addStories(tr, state, places).length > 0 ? tr : undefined
}

/** A box that is gone may come back, and its story waits for it. */
export function isShownStory(state: EditorState, { key }: Story): boolean {
  return storyKind(key) !== 'box' || placeOfBox(state, key) !== undefined
}

function knownStory(state: EditorState, { at, index }: BoxPlace): PartKey | undefined {
  for (const [key, box] of boxesKey.getState(state)!) {
    const isHere = box.index === index && (box.at === at || box.at === GONE)
    if (isHere && placeOfBox(state, key)?.at === at && storyOf(state.doc, key)) return key
  }
  return undefined
}

function addStories(tr: Transaction, state: EditorState, places: readonly BoxPlace[]): BoxKey[] {
  const known = boxesKey.getState(state)!.size
  const added: [BoxKey, LiveBox][] = []
  for (const { at, index } of places) {
    const node = state.doc.nodeAt(at)
    if (!node || !isWritable(boxesOf(node.attrs)[index])) continue
    const key: BoxKey = `box:${known + added.length}`
    const { story, read } = storyOfBox(key, node.attrs, index, state.schema)
    const insertion = storyInsertion(tr.doc, story)
    tr.insert(insertion.at, insertion.node)
    added.push([key, { at, index, drawing: drawingOf(node.attrs), read }])
  }
  // New stories say nothing that the document did not say before.
  if (added.length > 0) tr.setMeta('addToHistory', false).setMeta(boxesKey, added)
  return added.map(([key]) => key)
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
