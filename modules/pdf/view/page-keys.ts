// Keys on the pages themselves.

import type { KeyboardEvent } from 'react'
import { onEditingKey } from '../in-place/editing'
import { movedBox } from '../marking/drawings'
import type { PdfDesk } from './desk'
import { focusFieldAfter, leavesFields } from './next-field'
import { signNextField } from './signing/sign'

/**
 * Down is positive, as the boxes are measured from the top of the page.
 */
const ARROWS: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}
/** With Shift. */
const LONG_STEP_PT = 10

/**
 * The order of the cases decides who gets a key: fields first, then Escape, signing, the page's
 * own text or picture, and last the selected drawing. A key that nobody wants returns early and
 * keeps its usual effect in the browser.
 */
export function onPageKey(desk: PdfDesk, event: KeyboardEvent<HTMLElement>): void {
  const { marking, view } = desk
  const { tool, selected, editing } = view.snapshot
  const { key, shiftKey } = event
  // Stands before the check for fields, because Tab has to work from inside a field too.
  if (key === 'Tab' && leavesFields(event)) {
    event.preventDefault()
    return void focusFieldAfter(desk, event.target as Element, shiftKey ? -1 : 1)
  }
  // Without this, Backspace while typing in a field would delete the selected drawing.
  if ((event.target as Element).closest('input, select, textarea')) return
  const drawing = marking.changes.drawings.find(({ id }) => id === selected)
  const arrow = ARROWS[key]
  if (key === 'Escape') {
    // One thing at a time: what is selected, then the tool.
    if (selected !== undefined || view.snapshot.selection || editing) {
      // A second Escape finds nothing selected and then puts the tool back to 'select'.
      view.change({ selected: undefined, selection: undefined, editing: undefined })
    } else view.change({ tool: 'select', placing: undefined })
  } else if (key === 'Enter' && tool === 'place') void signNextField(desk)
  else if (editing && onEditingKey(desk, editing, key)) {
    // It was for the page's own text or picture.
  } else if (drawing && (key === 'Delete' || key === 'Backspace')) {
    marking.remove(drawing.id)
    // Otherwise `selected` would go on naming a drawing that is gone.
    view.change({ selected: undefined })
  } else if (drawing && key === 'Enter' && (drawing.kind === 'text' || drawing.kind === 'note')) view.change({ writing: drawing.id })
  else if (drawing && arrow) {
    const step = shiftKey ? LONG_STEP_PT : 1
    // ArrowLeft with Shift moves the box by -10 across and 0 down, without Shift by -1.
    marking.changeDrawing(drawing.id, { box: movedBox(drawing.box, arrow[0] * step, arrow[1] * step) }, 'arrows')
  } else return
  // Reached only by keys that were used here, so an arrow that moves a drawing does not scroll the
  // pages as well.
  event.preventDefault()
}
