// Keys on the canvas. While a text is open they belong to it.

import type { KeyboardEvent } from 'react'
import { EMU_PER_CM } from '../../../main/office-graphics/geometry'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { clearSelectedCells, selectedCells } from '../text/cell-range'
import { boxOnSlide, hasText, isUnfilled, nameOf, ownNodes, type FoundNode } from '../deck/nodes'
import { toPx } from '../deck/places'
import type { Placed } from '../deck/scripts'
import { deleteSelected, moveSelected } from '../deck/selected'
import type { TextEdit } from '../text/text-editing'
import { editOfKey, selectAll } from '../text/text-keys'
import { keyAcross } from '../text/turned-text'
import type { SlidesDesk } from '../desk/desk'
import { insertDrawn } from '../editing/drawn'
import { TEXT_BOX } from '../editing/inserting'
import { takeTurn } from '../editing/open-deck'
import { applyCrop } from './cropping'
import { isInTitle, leavingCell, toNextCell, toNextPlace, writtenLayout } from './next-text'

/**
 * Decides what a key pressed on the canvas does, and answers whether it had a use. `pressKey`
 * offers it to the open text first, then to a range of table cells, to cropping, to selecting
 * everything, and at last to the slide. Typed text takes another way in: `writeInSelected` opens
 * or draws a text where needed before it hands over the edit. What is selected, open or being
 * cropped is read from the desk at each press, while the time of the last nudge is kept here in
 * the module.
 */
const ARROWS: Record<string, { x: number; y: number }> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}
const MM_EMU = EMU_PER_CM / 10
/**
 * Presses up to this far apart count as following each other.
 */
const REST_MS = 1_000

/** True when the key had a use here. */
export function pressKey(desk: SlidesDesk, event: KeyboardEvent): boolean {
  const { editor, text, canvas } = desk
  const { key } = event
  const isCommand = event.ctrlKey || event.metaKey
  const isPlain = !isCommand && !event.altKey
  // Comes first, so that Escape, Delete and the arrows act on the letters and not on the selected
  // element.
  if (text.focus) return pressInText(desk, event)
  const range = selectedCells(desk) && canvas.snapshot.cells
  if (range && (key === 'Tab' || ARROWS[key]) && isPlain) {
    // Opening comes before `toNextCell`, which reads the cell from `text.focus`. An arrow just
    // puts the cursor into the cell at the head of the range, while Tab goes on to the next or
    // previous one.
    void text.open(nameOf(editor.selection[0]!.node), range.head)
    if (key === 'Tab') toNextCell(desk, event.shiftKey ? -1 : 1)
    return true
  }
  // Has to precede `pressOnSlide`, where Escape would change the selection and Enter would open a
  // text.
  if (canvas.snapshot.crop && (key === 'Enter' || key === 'Escape')) {
    if (key === 'Enter') void applyCrop(desk)
    else canvas.change({ crop: undefined })
    return true
  }
  const { shown } = editor
  if (!shown) return false
  const names = ownNodes(shown.slide).map(nameOf)
  if (isCommand && key.toLowerCase() === 'a') {
    editor.select(names)
    return true
  }
  // Shift still counts as plain, since Tab and the arrows give it a meaning below. Other keys with
  // Control, Meta or Alt are answered with false.
  return isPlain && pressOnSlide(desk, event, names)
}

function pressInText(desk: SlidesDesk, { key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  const { text } = desk
  // The order of the branches matters: Tab in a cell moves between cells before the title is
  // considered, and Tab in any other text falls through to `editOfKey`.
  const isCommand = ctrlKey || metaKey
  if (key === 'Escape') text.close()
  else if (isCommand && key.toLowerCase() === 'a') text.edit(selectAll)
  else if (key === 'Tab' && text.focus!.cell) toNextCell(desk, shiftKey ? -1 : 1)
  else if (key === 'Enter' && isCommand) toNextPlace(desk, 1, { mayAddSlide: true })
  else if (key === 'Tab' && isInTitle(desk)) toNextPlace(desk, shiftKey ? -1 : 1)
  else {
    const across = keyAcross(key, writtenLayout(desk)?.vert)
    const edit = editOfKey({ key: across, shiftKey, ctrlKey, metaKey, altKey })
    if (!edit) return false
    // Shift extends the selection, so such an arrow stays in its cell. This asks about the key as
    // pressed, while `leavingCell` gets the one translated for turned text.
    const mayLeave = text.focus!.cell !== undefined && ARROWS[key] !== undefined && !shiftKey && !isCommand && !altKey
    text.edit(mayLeave ? leavingCell(desk, across, edit) : edit)
  }
  return true
}

/** `names` are those of the slide's elements, in their order. */
function pressOnSlide(desk: SlidesDesk, { key, shiftKey }: KeyboardEvent, names: readonly string[]): boolean {
  const { editor, canvas } = desk
  const { selection } = editor
  switch (key) {
    case 'Escape': {
      // Each press gives up one thing: the tool, then the range of cells, then one level of the
      // selection. An element in a group hands over to its group, and one without a group adds
      // nothing, so the selection ends up empty.
      if (canvas.snapshot.tool) canvas.change({ tool: undefined })
      else if (selectedCells(desk)) canvas.change({ cells: undefined })
      else editor.select(selection.flatMap(({ group }) => (group ? nameOf(group) : [])))
      return true
    }
    case 'Delete':
    case 'Backspace':
      if (!clearSelectedCells(desk)) void takeTurn(desk, () => deleteSelected(editor))
      return true
    case 'Enter':
    case 'F2':
      if (selection.length > 0) void openSelected(desk)
      return true
    case 'Tab': {
      const at = names.indexOf(editor.snapshot.selected.at(-1) ?? '')
      // With names A, B, C and none of them selected, `at` is -1: Tab gives A, and Shift+Tab needs
      // `at(-1)` to give C. From C, Tab asks for index 3 and finds nothing.
      const next = at < 0 && shiftKey ? names.at(-1) : names[at + (shiftKey ? -1 : 1)]
      // At the ends the focus goes on through the page.
      if (next === undefined) return false
      editor.select([next])
      return true
    }
    case 'PageUp':
    case 'PageDown':
      showNeighbour(desk, key === 'PageDown' ? 1 : -1)
      return true
    default: {
      const direction = ARROWS[key]
      if (!direction) return false
      if (selection.length > 0) nudge(desk, direction, shiftKey ? 10 * MM_EMU : MM_EMU)
      else showNeighbour(desk, key === 'ArrowDown' || key === 'ArrowRight' ? 1 : -1)
      return true
    }
  }
}

function showNeighbour({ editor }: SlidesDesk, direction: 1 | -1): void {
  const { order } = editor
  // Does not wrap around: before the first slide the index is -1, behind the last it is the
  // length, and both give undefined.
  const next = order[order.indexOf(editor.snapshot.slideId ?? '') + direction]
  if (next !== undefined) editor.showSlide(next)
}

/** With the cursor behind the last letter. */
function openSelected(desk: SlidesDesk): Promise<boolean> {
  const { editor, text } = desk
  const [found] = editor.selection
  if (!found) return Promise.resolve(false)
  const { node } = found
  // A table opens at the first cell of the selected range, or at its top left cell when there is
  // no range.
  const { row, col } = selectedCells(desk)?.cells[0] ?? { row: 0, col: 0 }
  const cell = node.type === 'table' ? { row, col } : undefined
  if (node.type !== 'table' && !hasText(node)) return Promise.resolve(false)
  return text.open(nameOf(node), cell)
}

/**
 * Typing on an element that is selected goes to the end of its text. With nothing selected it fills the slide's first free place; an empty
 * slide gets a text box.
 */
export function writeInSelected(desk: SlidesDesk, edit: TextEdit): void {
  const { text, editor } = desk
  const { shown, selection } = editor
  // An empty slide has no text to open, so the edit is handed to the new box and must not also run
  // below.
  if (shown && ownNodes(shown.slide).length === 0) return void writeInNewBox(desk, shown, edit)
  const free = shown && selection.length === 0 ? ownNodes(shown.slide).find(isUnfilled) : undefined
  // Opening is not awaited; the edit follows in the same turn. A text that is already open keeps
  // the edit for itself.
  if (!text.focus && free) void text.open(nameOf(free), undefined)
  else if (!text.focus && selection.length === 1) void openSelected(desk)
  text.edit(edit)
}

async function writeInNewBox(desk: SlidesDesk, { slide }: ShownSlide, edit: TextEdit): Promise<void> {
  const { widthPx, heightPx } = slide
  // The box is half as wide as the slide and centred: at 960 by 540 it goes from x 240 to 720 and
  // begins at y 180.
  const corner = { x: widthPx / 4, y: heightPx / 3 }
  // The next keys wait until this one is written.
  await desk.editor.bring(async () => {
    await insertDrawn(desk, { kind: 'shape', shape: 'textbox' }, corner, { x: corner.x + widthPx / 2, y: corner.y + TEXT_BOX.h })
    desk.text.edit(edit)
  })
}

let nudging = { step: '', at: 0 }

/** Presses that follow each other are one step. */
function nudge({ editor }: SlidesDesk, { x, y }: { x: number; y: number }, emu: number): void {
  const now = performance.now()
  // `at` is renewed by each press, so the pause is measured from the last one and not from the
  // first. Presses at 5000, 5900 and 6800 ms share a step; the next at 7900 begins a new one.
  nudging = { step: now - nudging.at > REST_MS ? editor.newStep() : nudging.step, at: now }
  const move = (found: FoundNode, { slide }: ShownSlide): Omit<Placed, 'found'> => {
    const box = boxOnSlide(found)
    const by = toPx(emu, slide)
    return { box: { ...box, x: box.x + x * by, y: box.y + y * by } }
  }
  void moveSelected(editor, move, nudging.step)
}
