import { Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { PagedView } from '../../layout/paged-view'
import { storyAt } from '../../model/stories'
import { placeNear } from './press-beside-text'

/**
 * Page Up and Page Down: the text moves by what is seen of it, and the cursor stays where it is on the screen. The browser would take seconds
 * to look for its place among thousands of blocks that are not displayed.
 */
export function screenKeys(): (view: EditorView, paged: PagedView, event: KeyboardEvent) => boolean {
  /** Short lines on the way do not lead the cursor to the left. */
  let last: { selection: Selection; left: number } | undefined
  return (view, paged, { key, shiftKey, ctrlKey, metaKey, altKey }) => {
    if (!/^Page(?:Up|Down)$/.test(key) || ctrlKey || metaKey || altKey) return false
    const { doc, selection, tr } = view.state
    const direction = key === 'PageDown' ? 1 : -1
    const left = last?.selection.eq(selection) ? last.left : view.coordsAtPos(selection.head).left
    // The end of what is selected as one, such as contents of several pages, may be far away, and there the browser knows no letters.
    const top = paged.sight.cursorHeight()
    const missing = paged.sight.turnScreen(direction)
    if (storyAt(selection.$head)) return true
    // At the start or the end of the document the cursor goes on alone.
    const place = placeNear(view, { left, top: top + missing })
    const next = place ? Selection.near(doc.resolve(place.pos)) : selection
    view.dispatch(tr.setSelection(shiftKey ? TextSelection.between(selection.$anchor, next.$head) : next))
    last = { selection: view.state.selection, left }
    return true
  }
}
