// Presses on the paper: beside the text they put the cursor into the nearest line, as if the text reached to there; in headers, footers
// and notes they go to the letter that they hit.

import { NodeSelection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { ShownDocument } from '../../records/messages'
import { allowPart } from '../../layout/live-story'
import type { PagedView } from '../../layout/paged-view'
import { isInHeader, storyOf } from '../../model/stories'
import { enterHeader, pressInStory } from '../headers'
import { boxAtPress, enterBox } from '../objects/text-box'

/** On the screen. */
interface Point {
  left: number
  top: number
}

/** `layer` holds the papers and the text. */
export function hearPresses(view: EditorView, paged: PagedView, layer: HTMLElement, shown: ShownDocument): void {
  /** The first press of a double one has put the cursor into the text. */
  let before = view.state.selection.getBookmark()
  const enterPressedBox = (event: MouseEvent): boolean => {
    const box = boxAtPress(view, pointOf(event))
    if (!box || !enterBox(box)(view.state, view.dispatch)) return false
    pressInStory(view, pointOf(event))
    view.focus()
    return true
  }
  const enter = (event: MouseEvent): boolean => {
    const place = paged.placeAt(event)
    if (!view.editable || isInStory(event) || !place || place.kind === 'text' || place.kind === 'note') return false
    event.preventDefault()
    if (event.type === 'dblclick') view.dispatch(view.state.tr.setSelection(before.resolve(view.state.doc)))
    enterHeader(view, { ...place, kind: place.kind, point: pointOf(event) }, paged.sections, shown)
    // Page numbers often stand in a shape of their own, which can be pressed now that the text lies there.
    enterPressedBox(event)
    return true
  }
  const press = (event: MouseEvent): void => {
    if (event.button !== 0) return
    if (!event.shiftKey && view.editable && enterPressedBox(event)) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    if (isInStory(event)) return
    if (event.detail === 1) before = view.state.selection.getBookmark()
    const place = paged.placeAt(event)
    const story = place?.kind === 'note' ? storyOf(view.state.doc, place.key) : undefined
    if (story && view.editable) {
      event.preventDefault()
      event.stopPropagation()
      view.dispatch(allowPart(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(story.at + 1)))))
      pressInStory(view, pointOf(event))
      view.focus()
      return
    }
    if (isInHeader(view.state.selection.$head) && enter(event)) event.stopPropagation()
    else if (!view.dom.contains(event.target as Element) || (event.target as Element).closest('.page-gap')) {
      event.stopPropagation()
      pressBesideText(view, event)
    }
  }
  // Before the text's own, which would take a press on a header for one on its nearest line.
  layer.addEventListener('mousedown', press, { capture: true })
  layer.addEventListener('dblclick', enter)
}

/**
 * The cursor, or the selection, is where a menu is asked for; what is selected there stays so. The browser moves the cursor too, but tells
 * of that only when the menu has the focus.
 */
export function pressForMenu(view: EditorView, event: MouseEvent): void {
  const { doc, selection, tr } = view.state
  const place = view.posAtCoords(pointOf(event))
  if (!place || (!selection.empty && selection.from <= place.pos && place.pos <= selection.to)) return
  const node = place.inside < 0 ? null : doc.nodeAt(place.inside)
  const isThing = node !== null && node.isAtom && NodeSelection.isSelectable(node)
  const target = isThing ? NodeSelection.create(doc, place.inside) : TextSelection.near(doc.resolve(place.pos))
  view.dispatch(allowPart(tr.setSelection(target)))
}

/** In the nearest line, wherever on the paper the point is. */
export function placeNear(view: EditorView, point: Point): ReturnType<EditorView['posAtCoords']> {
  const { left, right, top, bottom } = view.dom.getBoundingClientRect()
  return view.posAtCoords({
    left: Math.min(right - 1, Math.max(left + 1, point.left)),
    top: Math.min(bottom - 1, Math.max(top + 1, point.top)),
  })
}

function pressBesideText(view: EditorView, event: MouseEvent): void {
  const place = placeNear(view, pointOf(event))
  if (!place) return
  event.preventDefault()
  view.dispatch(allowPart(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(place.pos)))))
  view.focus()
}

function isInStory({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest('.story, .picture-handle') !== null
}

function pointOf({ clientX, clientY }: MouseEvent): Point {
  return { left: clientX, top: clientY }
}
