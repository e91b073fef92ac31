// Keys that lead from line to line and from paragraph to paragraph, also across the gap between two pages that share one. The browser sees something there that is not text: it would stop at it,
// or look for a line behind it and go to the end of the document.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { pageAt } from '../../layout/page-places'
import { pagesOf } from '../../layout/pages'
import { PIECE } from '../../model/live-text'
import { storyAt } from '../../model/stories'
import { isOffLine, isUnseen, type PieceFields } from '../../records/runs'
import { extendOverRows } from '../table-repairs'

/** Two places stand on one line when they are this close. */
const LINE_TOLERANCE_PX = 4

export function lineKeys(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, event) {
        if (event.altKey || event.metaKey) return false
        if (event.key === 'ArrowDown' || event.key === 'ArrowUp') return event.ctrlKey ? moveParagraph(view, event) : moveLine(view, event)
        return ['ArrowLeft', 'ArrowRight', 'Backspace', 'Delete'].includes(event.key) && moveCharacter(view, event)
      },
    },
  })
}

function select(view: EditorView, head: number, isExtended: boolean): void {
  const { doc, selection, tr } = view.state
  view.dispatch(tr.setSelection(TextSelection.create(doc, isExtended ? selection.anchor : head, head)).scrollIntoView())
}

/** To the start of the next paragraph, or of this one and then of the one before. */
function moveParagraph(view: EditorView, event: KeyboardEvent): boolean {
  if (extendOverRows(view, event)) return true
  const { key, shiftKey } = event
  const { doc, selection } = view.state
  const { $head } = selection
  if (!$head.parent.isTextblock) return false
  const isDown = key === 'ArrowDown'
  if (!isDown && $head.parentOffset > 0) {
    select(view, $head.start(), shiftKey)
    return true
  }
  const next = Selection.findFrom(doc.resolve(isDown ? $head.after() : $head.before()), isDown ? 1 : -1, true)
  // A selection takes the text before a table first, and then its rows.
  const isAtTable = shiftKey && isDown && doc.resolve($head.after()).nodeAfter?.type.spec.tableRole === 'table'
  const isInPart = next && !isAtTable && storyAt(next.$head)?.key === storyAt($head)?.key
  select(view, isInPart ? next.$head.start() : isDown ? $head.end() : $head.start(), shiftKey)
  return true
}

function moveLine(view: EditorView, { key, shiftKey }: KeyboardEvent): boolean {
  const { head, from, to } = view.state.selection
  // A selection that is given up is left at its edge.
  const start = shiftKey ? head : key === 'ArrowDown' ? to : from
  const place = acrossGap(view, start, key === 'ArrowDown' ? 1 : -1)
  if (place === undefined) return moveInColumn(view, start, key === 'ArrowDown' ? 1 : -1, shiftKey)
  const aside = columnLeft(view, place) - columnLeft(view, start)
  const left = view.coordsAtPos(start).left + aside
  // Only what is seen can be asked for its text, so the view goes there first.
  select(view, place, shiftKey)
  const line = view.coordsAtPos(place)
  const top = (line.top + line.bottom) / 2
  const found = aside === 0 ? view.posAtCoords({ left, top })?.pos : placeAt(view, left, top)
  if (found !== undefined) select(view, found, shiftKey)
  return true
}

/** In the rest of a paragraph that began in another column the browser would lose how far in the line the cursor is. */
function moveInColumn(view: EditorView, from: number, direction: 1 | -1, isExtended: boolean): boolean {
  const place = view.state.doc.resolve(from)
  if (!place.parent.isTextblock || columnLeft(view, from) === columnLeft(view, place.start())) return false
  const { left, top, bottom } = view.coordsAtPos(from)
  const found = placeAt(view, left, direction > 0 ? bottom + (bottom - top) / 2 : top - (bottom - top) / 2)
  if (found === undefined || found === from || found < place.start() || found > place.end()) return false
  select(view, found, isExtended)
  return true
}

/** With the cursor right at the gap: one character or word back or on, or its removal. */
function moveCharacter(view: EditorView, { key, shiftKey, ctrlKey }: KeyboardEvent): boolean {
  const { selection, tr } = view.state
  const { $head, head, empty } = selection
  const isAtGap = $head.parentOffset > 0 && gapsOf(view).includes(head)
  if (!isAtGap) return key.startsWith('Arrow') && !shiftKey && empty && passPiece(view, key, ctrlKey)
  const isRemoval = key === 'Backspace' || key === 'Delete'
  if (!empty && (isRemoval || !shiftKey)) return false
  const isBack = key === 'Backspace' || key === keyBack(view, head)
  const text = isBack
    ? $head.parent.textBetween(0, $head.parentOffset, undefined, PIECE)
    : $head.parent.textBetween($head.parentOffset, $head.parent.content.size, undefined, PIECE)
  const length = stepIn(text, isBack, ctrlKey)
  const target = isBack ? head - length : head + length
  if (isRemoval) view.dispatch(tr.delete(Math.min(head, target), Math.max(head, target)).scrollIntoView())
  else select(view, target, shiftKey)
  return true
}

/** Left to itself, the editor would select a picture, equation or number of a note, and the next letter would take its place. */
function passPiece(view: EditorView, key: string, isWord: boolean): boolean {
  const { $head, head } = view.state.selection
  const isBack = key === keyBack(view, head)
  const next = ($at: ResolvedPos): Node | null => (isBack ? $at.nodeBefore : $at.nodeAfter)
  let $at = $head
  const pass = (length: number): void => {
    $at = $at.doc.resolve($at.pos + (isBack ? -length : length))
  }
  // What has no room in the line is passed with what stands beyond it.
  while (next($at)?.type.name === 'piece' && hasNoRoom(next($at)!.attrs.fields)) pass(1)
  const beyond = next($at)
  if (beyond?.type.name === 'piece') pass(1)
  else if ($at === $head) return false
  else if (beyond) pass(beyond.isText ? stepIn(beyond.text!, isBack, isWord) : beyond.nodeSize)
  select(view, $at.pos, false)
  return true
}

/** How long a character or word is at the end or start of the text. */
function stepIn(text: string, isBack: boolean, isWord: boolean): number {
  const unit = isBack ? (isWord ? /\S*\s*$/u : /.$/su) : isWord ? /^\s*\S*/u : /^./su
  return unit.exec(text)?.[0].length ?? 0
}

function hasNoRoom(fields: PieceFields): boolean {
  return isUnseen(fields) || isOffLine(fields) || fields.image?.wrap !== undefined
}

export function keyBack(view: EditorView, at: number): string {
  const isRightToLeft = getComputedStyle(view.domAtPos(at).node.parentElement!).direction === 'rtl'
  return isRightToLeft ? 'ArrowRight' : 'ArrowLeft'
}

/** A place on the line beyond the gap, when `from` stands on the line before it. */
function acrossGap(view: EditorView, from: number, direction: 1 | -1): number | undefined {
  const place = view.state.doc.resolve(from)
  if (!place.parent.isTextblock) return undefined
  const isOnLineOf = (at: number, side: 1 | -1): boolean =>
    Math.abs(view.coordsAtPos(from, 1).top - view.coordsAtPos(at, side).top) < LINE_TOLERANCE_PX
  const gaps = gapsOf(view).filter(at => at > place.start() && at < place.end())
  const gap = direction > 0 ? gaps.find(at => at > from) : gaps.findLast(at => at <= from)
  if (gap === undefined) return undefined
  if (direction > 0) return isOnLineOf(gap - 1, -1) ? gap : undefined
  return isOnLineOf(gap, 1) ? gap - 1 : undefined
}

/** Also in a column where the text stands outside of its paragraph's element. */
function placeAt(view: EditorView, left: number, top: number): number | undefined {
  const caret = document.caretPositionFromPoint(left, top)
  return caret && view.dom.contains(caret.offsetNode) ? view.posAtDOM(caret.offsetNode, caret.offset) : undefined
}

/** How far the column of a place stands off the first, on the screen. */
function columnLeft({ dom, state }: EditorView, at: number): number {
  const left = Number.parseFloat(dom.style.getPropertyValue(`--left-${pageAt(pagesOf(state).starts, at)}`)) || 0
  return left * (dom.getBoundingClientRect().width / dom.offsetWidth)
}

function gapsOf(view: EditorView): number[] {
  return pagesOf(view.state).starts.flatMap(({ at, cells }) => cells ?? at)
}
