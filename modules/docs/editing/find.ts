// Find and replace. The browser's own search sees only the blocks near the screen; this one reads the whole document.

import { Fragment, type Node } from 'prosemirror-model'
import { Plugin, PluginKey, Selection, TextSelection, type Command, type EditorState } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { findPattern, type FindQuery } from '../../editor'
import { isShownStory, withStoriesOfBoxes } from '../layout/live-boxes'
import { allowPart } from '../layout/live-story'
import { pagesOf } from '../layout/pages'
import { textOfPages } from '../layout/page-places'
import { PIECE, liveText, wordsOfPiece } from '../model/live-text'
import { bodyOf, partAt, storyAt } from '../model/stories'
import { isUnseen, type PieceFields } from '../records/runs'
import { editMany } from './many-edits'
import { alreadyRecorded } from './tracking/tracked-changes'
import { wordsInPlace } from './words-in-place'

export interface FindState {
  query: FindQuery | undefined
  matches: readonly Match[]
  /** Index of the match that is selected; -1 for none. */
  current: number
}

export interface Match {
  from: number
  to: number
  /** What the fields that it cuts say before and behind it. */
  left: readonly [before: string, behind: string]
}

const findKey = new PluginKey<FindState>('find')
const NOTHING: FindState = { query: undefined, matches: [], current: -1 }

export function findState(state: EditorState): FindState {
  return findKey.getState(state)!
}

export function findPlugin(): Plugin<FindState> {
  return new Plugin<FindState>({
    key: findKey,
    state: {
      init: () => NOTHING,
      apply(tr, before, _, state) {
        const found = (tr.getMeta(findKey) as FindState | undefined) ?? before
        const { query } = found
        if (!query || (!tr.docChanged && !tr.selectionSet)) return found
        const matches = tr.docChanged ? shownMatches(state, query) : found.matches
        const { from, to } = state.selection
        return { query, matches, current: matches.findIndex(match => match.from === from && match.to === to) }
      },
    },
    props: {
      decorations(state) {
        const { matches, current } = findState(state)
        if (matches.length === 0) return null
        const { starts, near } = pagesOf(state)
        const story = storyAt(state.selection.$head) && partAt(state.selection.$head)
        const { from, to } = story ?? textOfPages(bodyOf(state.doc), starts, near)
        const shown = matches.flatMap((match, index) =>
          match.to > from && match.from < to
            ? [Decoration.inline(match.from, match.to, { class: index === current ? 'found current' : 'found' })]
            : [],
        )
        return DecorationSet.create(state.doc, shown)
      },
    },
  })
}

/** Selects the first match from the cursor on. Null ends the search. */
export function find(query: FindQuery | null): Command {
  return (given, dispatch, view) => {
    if (!dispatch) return true
    const boxes = query?.text && view ? withStoriesOfBoxes(given) : undefined
    // By itself: where the document may not be changed it does not happen, and the rest is searched all the same.
    if (boxes) dispatch(alreadyRecorded(boxes))
    const state = view?.state ?? given
    const { tr, doc, selection } = state
    const matches = query?.text ? shownMatches(state, query) : []
    const next = matches.find(match => match.from >= selection.from) ?? matches[0]
    if (next) allowPart(tr.setSelection(TextSelection.create(doc, next.from, next.to))).scrollIntoView()
    dispatch(tr.setMeta(findKey, query?.text ? ({ query, matches, current: -1 } satisfies FindState) : NOTHING))
    return true
  }
}

export function findNext(direction: 1 | -1): Command {
  return (state, dispatch) => {
    const { matches } = findState(state)
    const { from, to } = state.selection
    const next =
      direction > 0
        ? (matches.find(match => match.from >= to && match.from > from) ?? matches[0])
        : (matches.findLast(match => match.to <= from) ?? matches.at(-1))
    if (!next) return false
    dispatch?.(allowPart(state.tr.setSelection(TextSelection.create(state.doc, next.from, next.to))).scrollIntoView())
    return true
  }
}

export function replaceFound(replacement: string): Command {
  return (state, dispatch, view) => {
    const { matches, current } = findState(state)
    const match = matches[current]
    if (!match) return findNext(1)(state, dispatch, view)
    if (dispatch) {
      const isAsked = !followsItself(state.doc, match)
      if (isAsked) dispatch(state.tr.replaceWith(match.from, match.to, inPlaceOf(state.doc, match, replacement)).scrollIntoView())
      if (view) findNext(1)(view.state, dispatch, view)
    }
    return true
  }
}

/** One step for undo. */
export function replaceAllFound(replacement: string): Command {
  return (state, dispatch) => {
    const { matches, current } = findState(state)
    const asked = matches.filter(match => !followsItself(state.doc, match))
    if (asked.length === 0) return false
    const { tr } = state
    editMany(tr, asked, (part, match, start) => {
      const [from, to] = [match.from - start, match.to - start]
      part.replaceWith(from, to, inPlaceOf(part.doc, { ...match, from, to }, replacement))
    })
    // Behind what takes the place of the selected one.
    if (current >= 0) tr.setSelection(Selection.near(tr.selection.$to, -1))
    dispatch?.(tr)
    return true
  }
}

/** Words that a cross-reference alone says: they are those of its target, and change with them. */
function followsItself(doc: Node, { from, to }: Match): boolean {
  return to === from + 1 && fieldsOf(doc.nodeAt(from))?.refField !== undefined
}

/** What else a field says that is cut stays as text. What nobody sees, such as an entry of the index, stands behind the new words. */
function inPlaceOf(doc: Node, { from, to, left: [before, behind] }: Match, replacement: string): Fragment {
  const words = before + replacement + behind
  const unseen: Node[] = []
  doc.nodesBetween(from, to, node => {
    const fields = fieldsOf(node)
    if (fields && isUnseen(fields)) unseen.push(node)
  })
  return (words ? wordsInPlace(doc, { from, to }, words) : Fragment.empty).append(Fragment.fromArray(unseen))
}

function fieldsOf(node: Node | null): PieceFields | undefined {
  return node?.type.name === 'piece' ? (node.attrs.fields as PieceFields) : undefined
}

/** A number of a note is no part of the words around it, and neither is a picture. */
function soughtWords(node: Node): string {
  const fields = fieldsOf(node)
  if (!fields || fields.noteRef) return PIECE
  return isUnseen(fields) ? '' : wordsOfPiece(node) || PIECE
}

function shownMatches(state: EditorState, query: FindQuery): Match[] {
  return matchesIn(state.doc, query).filter(({ from }) => {
    const story = storyAt(state.doc.resolve(from))
    return !story || isShownStory(state, story)
  })
}

export function matchesIn(doc: Node, query: FindQuery): Match[] {
  const pattern = findPattern(query)
  const matches: Match[] = []
  doc.descendants((node, at) => {
    if (!node.isTextblock) return !node.attrs.isLocked
    if (node.attrs.isLocked) return false
    // Nobody looks for deleted text, and replacing it would bring it back.
    const { text: live, rangeOf, leftOf } = liveText(node, soughtWords)
    for (const { index, 0: found } of live.matchAll(pattern)) {
      if (!found) continue
      const end = index + found.length
      const { from, to } = rangeOf(index, end)
      matches.push({ from: at + from, to: at + to, left: leftOf(index, end) })
    }
    return false
  })
  return matches
}
