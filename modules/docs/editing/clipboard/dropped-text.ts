// Text of the document that is dragged to another place. Whole paragraphs never split another, and words come with the space between them.

import type { Fragment, Node, ResolvedPos, Slice } from 'prosemirror-model'
import { TextSelection, type EditorState, type Transaction } from 'prosemirror-state'
import { PIECE } from '../../model/live-text'
import { endingLike, pasteParagraphs } from '../whole-paragraphs'

export interface DroppedText {
  slice: Slice
  /** What it is when it was selected with the end of its last paragraph. */
  paragraphs?: Slice | undefined
  /** What is selected goes from its old place. */
  isMoved: boolean
}

/** Behind these a word wants a space, and before these. */
const ENDS_WORD = /[\p{L}\p{N}\p{Pe}\p{Pf}.,;:!?%\uFFFC]/u
const BEGINS_WORD = /[\p{L}\p{N}\p{Ps}\p{Pi}\uFFFC]/u

/** Nothing when it is dropped onto itself, or is only what was deleted. */
export function dropText(state: EditorState, at: number, { slice, paragraphs, isMoved }: DroppedText): Transaction | undefined {
  const { selection, tr } = state
  if ((at >= selection.from && at <= selection.to) || slice.size === 0) return undefined
  const words = paragraphs ? undefined : selectedWords(state)
  if (isMoved && words) tr.delete(...withOneSpace(...words))
  else if (isMoved) tr.deleteSelection()
  const place = tr.mapping.map(at)
  const $place = tr.doc.resolve(place)
  const { parent, parentOffset } = $place
  if (paragraphs && parent.isTextblock) {
    const nearer = parentOffset * 2 > parent.content.size ? $place.end() : $place.start()
    const pasted = pasteParagraphs({ selection: TextSelection.create(tr.doc, nearer), tr }, paragraphs)
    if (pasted) return pasted
  }
  const { size } = tr.doc.content
  if (words && parent.isTextblock) tr.replaceWith(place, place, spaced(slice, $place))
  else tr.replaceRange(place, place, endingLike(slice, $place))
  return tr.setSelection(TextSelection.between(tr.doc.resolve(place), tr.doc.resolve(place + tr.doc.content.size - size)))
}

/** Where those of one paragraph begin and end, without the spaces around them. Some systems select these with a word. */
function selectedWords({ doc, selection: { $from, $to } }: EditorState): [ResolvedPos, ResolvedPos] | undefined {
  if (!$from.sameParent($to)) return undefined
  const [before, behind] = outerSpaces($from.parent.content.cut($from.parentOffset, $to.parentOffset))
  if ($from.pos + before >= $to.pos - behind) return undefined
  const ends = [doc.resolve($from.pos + before), doc.resolve($to.pos - behind)] as [ResolvedPos, ResolvedPos]
  const isInWord = ends.some(end => [-1, 1].every(side => /[\p{L}\p{N}]/u.test(letter(end, side))))
  return isInWord ? undefined : ends
}

/** The one that would stand there twice, before a point, or at the start. */
function withOneSpace($from: ResolvedPos, $to: ResolvedPos): [from: number, to: number] {
  if (letter($from, -1) === ' ' && !BEGINS_WORD.test(letter($to, 1))) return [$from.pos - 1, $to.pos]
  return [$from.pos, $to.pos + (letter($to, 1) === ' ' && !ENDS_WORD.test(letter($from, -1)) ? 1 : 0)]
}

function spaced({ content }: Slice, $place: ResolvedPos): Node[] {
  const all = content.firstChild!.isTextblock ? content.firstChild!.content : content
  const [before, behind] = outerSpaces(all)
  const words = all.cut(before, all.size - behind).content
  const space = $place.parent.type.schema.text(' ', $place.marks())
  return [...(ENDS_WORD.test(letter($place, -1)) ? [space] : []), ...words, ...(BEGINS_WORD.test(letter($place, 1)) ? [space] : [])]
}

function outerSpaces(content: Fragment): [before: number, behind: number] {
  const text = content.textBetween(0, content.size, undefined, PIECE)
  return [/^ */.exec(text)![0].length, / *$/.exec(text)![0].length]
}

/** The one before the place, or behind it; nothing where the paragraph ends. */
function letter({ parent, parentOffset }: ResolvedPos, side: number): string {
  const from = side < 0 ? parentOffset - 1 : parentOffset
  return from < 0 || from >= parent.content.size ? '' : parent.textBetween(from, from + 1, undefined, PIECE)
}
