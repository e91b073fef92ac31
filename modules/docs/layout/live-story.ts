// The header, footer or note with the cursor. It is part of the editor's text, and lies over its copy on the paper (see live-place.ts).

import { isHistoryTransaction } from 'prosemirror-history'
import type { Node, ResolvedPos } from 'prosemirror-model'
import {
  NodeSelection,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type EditorState,
  type SelectionBookmark,
  type Transaction,
} from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { noteReferences, partAt, storyAt, storyOf, type PartKey } from '../model/stories'
import type { BlockDom } from './block-dom'
import { placeOfBox } from './live-boxes'
import { numberBefore, numberCss } from './numbers/note-numbers'

export interface LiveStory {
  /** Where a header or footer was entered; it stands on many pages. */
  page: number
  /** What was selected in the text before. */
  back: SelectionBookmark | undefined
}

const liveStoryKey = new PluginKey<LiveStory>('live-story')

export function liveStory(state: EditorState): LiveStory {
  return liveStoryKey.getState(state)!
}

/** Lets the selection go from one part of the document to another; else no key leads out of one. */
export function allowPart(tr: Transaction, page?: number): Transaction {
  // Without a page the meta is still an object, so the move is allowed and the page entered before
  // is kept.
  return tr.setMeta(liveStoryKey, { page })
}

export function liveStoryPlugin(blocksOf: (key: PartKey) => BlockDom): Plugin<LiveStory> {
  return new Plugin<LiveStory>({
    key: liveStoryKey,
    state: {
      init: () => ({ page: 0, back: undefined }),
      apply(tr, live, before, state) {
        const page = (tr.getMeta(liveStoryKey) as Partial<LiveStory> | undefined)?.page ?? live.page
        const wasInText = !storyAt(before.selection.$head)
        // Taken just on the way from the text into a story. Going on from one story to another
        // keeps the older place, so that leaving still ends in the text.
        const back = wasInText && storyAt(state.selection.$head) ? before.selection.getBookmark() : live.back
        // A new bookmark is from before this transaction, as the old one is, so both have to be
        // mapped through it.
        return { page, back: back?.map(tr.mapping) }
      },
    },
    appendTransaction(transactions, before, state) {
      // Clicks, undo and redo, and whatever went through allowPart may change the part; other
      // moves are taken back below.
      const isFree = transactions.some(tr => tr.getMeta(liveStoryKey) || tr.getMeta('pointer') || isHistoryTransaction(tr))
      const [from, to] = [storyAt(before.selection.$head)?.key, storyAt(state.selection.$head)?.key]
      if (isFree || from === to) return null
      const story = from && storyOf(state.doc, from)
      // The story that the cursor was in is gone, so there is nothing to go back to.
      if (from && !story) return null
      const part = partAt(state.doc.resolve(story ? story.at + 1 : 0))
      // Who strays out of a story lands at its start, who strays out of the text at its end; the
      // search for a valid selection runs inwards from there.
      return state.tr.setSelection(Selection.near(state.doc.resolve(from ? part.from : part.to), from ? 1 : -1))
    },
    props: {
      decorations: ({ doc, selection }) => {
        const story = storyAt(selection.$head)
        return story ? decorationsOf(doc, story.key, blocksOf(story.key)) : null
      },
      createSelectionBetween(_, $anchor, $head) {
        // Null leaves the selection to ProseMirror. Across parts it is cut off at the end of the
        // anchor's part that lies towards the head.
        if (storyAt($anchor)?.key === storyAt($head)?.key) return null
        const { from, to } = partAt($anchor)
        return TextSelection.between($anchor, $anchor.doc.resolve($head.pos > $anchor.pos ? to : from))
      },
      handleKeyDown: (view, event) => (event.key === 'Escape' ? leaveStory(view) : isAtEdge(view, event)),
    },
  })
}

/** Back into the text: behind the number of a note, to the box as a whole, else to where the cursor was. */
export function leaveStory(view: EditorView): boolean {
  const { state } = view
  const story = storyAt(state.selection.$head)
  if (!story) return false
  const box = placeOfBox(state, story.key)
  const reference = noteReferences(state.doc).find(({ key }) => key === story.key)
  // A box comes first: if it stands in a header, this selects it there, and the next Escape leads
  // out of the header.
  const selection = box
    ? NodeSelection.create(state.doc, box.at)
    : reference
      ? Selection.near(state.doc.resolve(reference.at + 1))
      : (liveStory(state).back?.resolve(state.doc) ?? Selection.atStart(state.doc))
  // Without allowPart, appendTransaction would put the cursor back at the start of the story.
  view.dispatch(allowPart(state.tr.setSelection(selection)).scrollIntoView())
  view.focus()
  return true
}

/**
 * The last result, for one story at a time. Nodes are immutable, so the same node means the same
 * content; `at` is compared too, because typing in the text before the story shifts it.
 */
let drawn: { node: Node; number: string | undefined; at: number; blocks: BlockDom; decorations: DecorationSet } | undefined

function decorationsOf(doc: Node, key: PartKey, blocks: BlockDom): DecorationSet {
  const { node, at } = storyOf(doc, key)!
  const number = numberBefore(doc, key)
  if (drawn?.node === node && drawn.number === number && drawn.at === at && drawn.blocks === blocks) return drawn.decorations
  const decorations = [doc.content.size - doc.lastChild!.nodeSize, at].map(place =>
    Decoration.node(place, place + doc.nodeAt(place)!.nodeSize, {}, { isNear: true }),
  )
  // The number goes to the first paragraph, even behind a table; with no paragraph this is -1 and
  // no block gets it.
  const numbered = node.children.findIndex(({ type }) => type.name === 'paragraph')
  node.forEach((block, offset, index) => {
    // One more than the story's own place steps inside it: with the story at 100 and a first block
    // of size 12, the blocks are at 101 and 113.
    const place = at + 1 + offset
    const [marker] = blocks.markers(node, index)
    const isNumbered = index === numbered && number !== undefined
    const attrs = {
      style: blocks.placeCss(node, index) + (isNumbered ? numberCss(number) : ''),
      ...(marker !== undefined && block.isTextblock && { 'data-marker': marker }),
      ...(isNumbered && { 'data-note': number }),
    }
    decorations.push(Decoration.node(place, place + block.nodeSize, attrs), ...blocks.textLines(block, place))
  })
  drawn = { node, number, at, blocks, decorations: DecorationSet.create(doc, decorations) }
  return drawn.decorations
}

/** Beyond the first and the last line the browser would find the text of another part. */
function isAtEdge(view: EditorView, { key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const direction = /^Arrow(Up|Down|Left|Right)$/.exec(key)?.[1]?.toLowerCase() as 'up' | 'down' | 'left' | 'right' | undefined
  const { $head } = view.state.selection
  if (!direction || !storyAt($head) || ctrlKey || metaKey || !$head.parent.isTextblock) return false
  // True swallows the key, so the cursor stays. The check of the document comes first, as
  // endOfTextblock may have to ask the browser's layout.
  return isOuterLine($head, direction === 'up' || direction === 'left') && view.endOfTextblock(direction)
}

function isOuterLine($head: ResolvedPos, isFirst: boolean): boolean {
  // Every level from the story down to the textblock's parent must be at its first or last child:
  // of three paragraphs, the third has index 2 = 3 - 1 and is the outer one for down and right.
  for (let depth = 2; depth < $head.depth; depth++) {
    if ($head.index(depth) !== (isFirst ? 0 : $head.node(depth).childCount - 1)) return false
  }
  return true
}
