// Keys on the pages themselves.

import type { KeyboardEvent } from 'react'
import { ARROWS, onEditingKey } from '../in-place/editing'
import { movedBox } from '../marking/drawings'
import { focusWhenActive, keepKeysUntilActive, keepPressesUntilActive, refuseKeys } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { addSketch, clickedSketch, type Sketch } from '../drawings/new-drawing'
import { heldMark, writeAbout } from '../marks/held-mark'
import { focusFieldAfter, leavesFields } from './next-field'
import { pointOnSheet, sheetNear } from '../desk/page-point'
import { signNextField } from '../signing/sign'
import { isCursorKey, moveCursor } from './text-cursor'
import { isPlaced } from '../desk/tools'

/** With Shift. */
const LONG_STEP_PT = 10

/** What writes a letter, or is the first half of one. */
const WRITES = /^(?:\S|Dead)$/u

/** Around a text that begins on an empty page, as around a letter. */
const MARGIN_PT = 72

export function onPageKey(desk: PdfDesk, event: KeyboardEvent<HTMLElement>): void {
  const { marking, view } = desk
  const { tool, selected, editing } = view.snapshot
  const { key, shiftKey } = event
  if (key === 'Tab' && leavesFields(event)) {
    event.preventDefault()
    return void focusFieldAfter(desk, event.target as Element, shiftKey ? -1 : 1)
  }
  if ((event.target as Element).closest('input, select, textarea')) return
  const drawing = marking.changes.drawings.find(({ id }) => id === selected)
  const mark = heldMark(desk, selected)
  const arrow = ARROWS[key]
  if (key === 'Escape') {
    // One thing at a time: what is selected, then the tool.
    if (selected !== undefined || view.snapshot.selection || editing) {
      view.change({ selected: undefined, selection: undefined, editing: undefined })
    } else if (view.snapshot.cursor) view.change({ cursor: undefined })
    else view.change({ tool: 'select', placing: undefined })
  } else if (key === 'Enter' && isPlaced(tool) && !(event.target as Element).closest('a, button'))
    void placeInView(desk, event.currentTarget)
  else if (tool === 'text' && WRITES.test(key) && !event.ctrlKey && !event.altKey && !event.metaKey)
    void writeInView(desk, event.currentTarget)
  else if (editing && onEditingKey(desk, editing, key)) {
    // The key was for the page's own text or picture.
  } else if ((drawing ?? mark) && (key === 'Delete' || key === 'Backspace')) {
    if (drawing) marking.remove(drawing.id)
    mark?.remove()
    view.change({ selected: undefined })
  } else if (mark && key === 'Enter' && !(event.target as Element).closest('a, button')) {
    writeAbout(desk, mark)
  } else if (drawing && key === 'Enter' && (drawing.kind === 'text' || drawing.kind === 'note')) view.change({ writing: drawing.id })
  else if (drawing && arrow) {
    const step = shiftKey ? LONG_STEP_PT : 1
    marking.changeDrawing(drawing.id, { box: movedBox(drawing.box, arrow[0] * step, arrow[1] * step) }, 'arrows')
  } else if (isCursorKey(desk, event)) void moveCursor(desk, event)
  else return
  event.preventDefault()
}

/** Whoever writes need not click first. The letter, and all that follow, wait for the text. */
async function writeInView(desk: PdfDesk, column: HTMLElement): Promise<void> {
  keepKeysUntilActive()
  keepPressesUntilActive()
  const { marking, pdf, texts, view } = desk
  const { page } = view.snapshot
  const isEmpty = !marking.changes.drawings.some(drawing => drawing.page === page) && (await texts.read(page, 0)).text.trim() === ''
  const sketch = clickedSketch(desk, { x: MARGIN_PT, y: MARGIN_PT })
  if (isEmpty && sketch) await addSketch(desk, page, { ...sketch, columnPt: pdf.pages[page]!.width - 2 * MARGIN_PT } as Sketch)
  else await placeInView(desk, column)
  // A signed document asks first.
  if (view.snapshot.writing === undefined) refuseKeys()
  else focusWhenActive(() => column.querySelector<HTMLElement>('.pdf-text-editor')?.focus())
}

/** Without a pointer: in the next field that waits for the signature in hand, else in the middle of what is seen. Arrow keys move it on. */
async function placeInView(desk: PdfDesk, column: HTMLElement): Promise<void> {
  const kind = desk.view.snapshot.placing?.look.kind
  if ((kind === 'ink' || kind === 'signature') && (await signNextField(desk))) return
  const { left, top, width, height } = column.getBoundingClientRect()
  const middle = { clientX: left + width / 2, clientY: top + height / 2 }
  const sheet = sheetNear(column, middle)!
  const turns = Number(sheet.dataset.turns)
  const point = pointOnSheet(sheet, desk.pdf.pages, middle, turns)
  const sketch = clickedSketch(desk, point)
  if (sketch) await addSketch(desk, point.page, sketch, turns)
}
