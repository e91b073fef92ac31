// The grid with the field for entries over it, and what keys and pointer do there.

import type { EditorView } from '@codemirror/view'
import { clearContents } from '../editing/contents'
import { fillArea, fillBesideNeighbour } from '../editing/fill'
import { refusalOf } from '../editing/guard'
import { moveCells, replacesOthers } from '../editing/move-cells'
import { growTableOver } from '../features/tables/grow-table'
import { growLines } from '../editing/grown-lines'
import { fitLines } from '../editing/rows-columns'
import { pressEntryKey } from '../entry/entry-keys'
import { createEntryView, refreshAttributes } from '../entry/entry-view'
import { opensList, pressInTurn, typesText } from '../entry/waiting-keys'
import type { CellList } from '../features/cell-lists/cell-buttons'
import { selectedDrawing } from '../features/drawings/add-drawing'
import { editDrawing } from '../features/drawings/edit-drawing'
import { addFeatureLayers, type FeatureLayers } from '../features/layers'
import { Grid } from '../grid/grid'
import type { Hit } from '../grid/hits'
import type { Frame } from '../grid/paint-overlays'
import { GridPointer } from './pointer'
import type { Drawing } from '../model/features/drawings'
import type { Place } from '../model/steps'
import { SelectionKeys } from '../selection/keys'
import { cellLabel } from './cell-label'
import { copiedFrame, listenToClipboard } from './clipboard-events'
import type { Desk } from '../desk/desk'
import { comboboxOf } from './EntryHelp'
import { entryFrames } from './entry-frames'
import { followLink } from './go-to'
import { HeardCell } from './heard-cell'
import { placeEntry } from './place-entry'
import { pointForField, pointedFrame } from './point-for-field'

/**
 * `field` must already stand in a parent element when the surface opens: that parent loses its
 * `data-open` mark whenever an entry closes, and the code takes it for granted there.
 */
export interface SurfaceOptions {
  root: HTMLElement
  field: HTMLElement
  openMenu: (event: MouseEvent, hit: Hit) => void
  hovered: (place: Place | undefined) => void
  openList: (list: CellList) => void
}

/** Answers what takes it from the page. */
export function openSurface(desk: Desk, { root, field, openMenu, hovered, openList }: SurfaceOptions): () => void {
  const { editor, entry, completion, turns, t } = desk
  const grid = new Grid(root, editor)
  const keys = new SelectionKeys(editor, grid, turns)
  const features = addFeatureLayers(grid, editor, openList)
  desk.setPlace({ grid, keys })
  const heard = new HeardCell(root, t('sheet'))
  // `tellCell` writes this and the `attributes` callback reads it, so a new label reaches the page
  // only once the attributes are refreshed.
  let label = ''
  const view: EditorView = createEntryView({
    parent: field,
    attributes: () => ({
      'aria-label': label,
      // What is typed is heard from the field itself.
      ...(!entry.snapshot.isOpen && heard.attributes),
      ...comboboxOf(desk, 'cell'),
    }),
    updated: update => entry.updated(view, update),
    keyPressed: event => pressInTurn(turns, entry, event, () => pressKey(desk, keys, features, event)),
  })
  // The refresh comes last because it reads both the label and, while no entry is open, the
  // attributes of `heard`. Refreshed earlier, the field would still be named after the cell that
  // was active before.
  const tellCell = (): void => {
    label = cellLabel(editor, t)
    heard.tell(label, editor.snapshot.selection.active)
    refreshAttributes(view)
  }
  tellCell()
  entry.attach('cell', view)
  // Worked out anew at each call, for the pointer and for the grid's layer alike, so both go by
  // the same frames. The layer adds the pointer's own frames behind these.
  const frames = (): Frame[] => [...entryFrames(desk), ...copiedFrame(desk), ...features.drawings.dataFrames(), ...pointedFrame(desk)]
  const pointer = new GridPointer({
    grid,
    editor,
    entry,
    turns,
    frames,
    frameMoved(frame, area) {
      // Compared with undefined because 0 is an index like others. A frame without an index can't
      // be traced back to a reference or a drawing's data, so moving it changes nothing.
      if (frame.index === undefined) return
      // The index counts in different lists: with an open entry it names a reference in the typed
      // text, otherwise a data area of a drawing. Only the second changes the workbook at once,
      // and so takes a turn.
      if (entry.snapshot.isOpen) entry.changeReference(frame.index, area)
      else turns.take(() => features.drawings.moveData(frame.index!, area))
    },
    fill: (from, to, isTurned) => {
      // Only the cells that get filled are asked about, since `from` is merely read. The table
      // grows after the fill has succeeded, and within the same turn.
      const refusal = refusalOf(editor, [to])
      if (refusal) desk.refuse(refusal)
      else turns.take(() => fillArea(editor, from, to, isTurned).then(() => growTableOver(editor, to)))
    },
    fillDown: () => turns.take(() => fillBesideNeighbour(editor)),
    moveCells: (from, to, how) => {
      // This asks about the cells that are left. `moveCells` can still refuse later, which is why
      // its answer goes to `desk.refuse` as well.
      const refusal = refusalOf(editor, [from])
      if (refusal) return desk.refuse(refusal)
      // Read at the drop, not inside `move`: the question about replacing may stand open for a
      // while, and the cells must still come from the sheet on which they were dragged.
      const { sheetId } = editor.snapshot
      const move = (): Promise<void> => moveCells(editor, { sheetId, area: from }, to, how).then(refused => refused && desk.refuse(refused))
      turns.take(async () => {
        if (!(await replacesOthers(editor, from, to, how))) return move()
        // The turn ends as soon as the dialog is shown, and the confirmed move takes one of its
        // own. Waiting for the answer inside the turn would hold it for as long as the user
        // hesitates.
        desk.view.change({ dialog: 'replace', replacing: () => turns.take(move) })
      })
    },
    fit: (lines, from, to) => turns.take(() => fitLines(editor, grid, lines, from, to)),
    openMenu,
    takePress(event) {
      // Fields that want a reference come first, before anything is committed, so pointing for
      // them leaves an open entry as it is.
      if (pointForField(desk, event)) return true
      // The order matters: an entry that can take a reference here isn't committed, and one whose
      // commit fails stays as it is. In both cases neither the buttons nor the drawings get the
      // press.
      if (entry.canPoint || !entry.commit()) return false
      // What stands in a field of a panel is for what was selected before.
      entry.focus()
      // Buttons are asked before drawings, so a press that a button takes never reaches a drawing.
      return features.buttons.press(event) || features.drawings.press(event)
    },
    followLink: place => followLink(desk, place),
    hovered,
    openDrawing: () => editDrawing(desk),
  })
  // Run from first to last. What draws on the grid or listens to it goes before `grid.close()`,
  // the entry lets go of the view before that is destroyed, and the desk forgets the place at the
  // very end.
  const endings = [
    growLines(editor, grid),
    () => features.close(),
    grid.add({ frames: () => [...frames(), ...pointer.frames()], placed: layout => placeEntry(desk, field, layout) }),
    entry.subscribe(() => grid.invalidate()),
    desk.clipboard.subscribe(() => grid.invalidate()),
    desk.pointing.subscribe(() => grid.invalidate()),
    editor.store.watch(
      ({ workbook, selection, sheetId, arrivals, drawing }) => ({ workbook, selection, sheetId, arrivals, drawing }),
      () => {
        // The entry turns to the new cell first; `tellCell` then ends with the refresh of the
        // view's attributes.
        entry.showSelected()
        tellCell()
      },
    ),
    entry.store.watch(
      ({ isOpen }) => isOpen,
      isOpen => {
        // A click right behind Enter is for the cell below, though the grid has not been painted since.
        if (!isOpen) field.parentElement!.removeAttribute('data-open')
        // The attributes of `heard` are there only while no entry is open, so opening and closing
        // both have to work them out again.
        refreshAttributes(view)
      },
    ),
    completion.subscribe(() => refreshAttributes(view)),
    listenToClipboard(desk, root),
    () => entry.attach('cell', undefined),
    () => view.destroy(),
    () => heard.close(),
    () => grid.close(),
    () => desk.setPlace(undefined),
  ]
  return () => {
    for (const end of endings) end()
  }
}

/** True when the key was not meant for the text of the field. */
function pressKey(desk: Desk, keys: SelectionKeys, features: FeatureLayers, event: KeyboardEvent): boolean {
  const { editor, entry, completion, clipboard } = desk
  const { drawings, buttons } = features
  // An open entry gets every key, and nothing below applies to it. The completion goes first, so
  // that a key it takes doesn't also act on the entry.
  if (entry.snapshot.isOpen) return completion.press(event) || pressEntryKey(entry, editor, keys, event)
  const drawing = selectedDrawing(editor)
  // A key that the drawing has no use for falls through to the cells, as if none were selected.
  if (drawing && pressKeyOn(drawing, desk, drawings, event)) return true
  // The browser brings the text, as for every paste.
  if ((event.ctrlKey || event.metaKey) && event.shiftKey && event.code === 'KeyV') clipboard.change({ next: 'values' })
  // Escape is used up only when there is a copied or pasted mark to clear. Otherwise it goes on to
  // the selection keys.
  if (event.key === 'Escape' && (clipboard.snapshot.copied || clipboard.snapshot.pasted)) {
    clipboard.change({ copied: undefined, pasted: undefined })
    return true
  }
  if (opensList(event)) return buttons.openHere()
  if (event.key === 'F2') {
    entry.open()
    return true
  }
  if (event.key === 'Delete' || event.key === 'Backspace') {
    // Both keys ask about all selected ranges, but the last argument is true for Delete alone.
    // Backspace then opens the entry, while Delete clears the cells in a turn, where a refusal can
    // still come.
    const refusal = refusalOf(editor, editor.snapshot.selection.ranges, event.key === 'Delete')
    if (refusal) desk.refuse(refusal)
    else if (event.key === 'Backspace') entry.open('')
    else desk.turns.take(() => clearContents(editor).then(refused => refused && desk.refuse(refused)))
    return true
  }
  // False here leaves the key to the field, which is how ordinary typing gets in.
  return keys.press(event)
}

/** What is typed never goes into the cell below the object, where nobody would look for it. */
function pressKeyOn(drawing: Drawing, desk: Desk, drawings: FeatureLayers['drawings'], event: KeyboardEvent): boolean {
  // The branches that don't return by themselves end in the `true` at the bottom, so Escape, Enter
  // and F2 are used up here.
  const { key } = event
  // The browser brings what these make, into the field that has the keys by then.
  const isComposed = key === 'Dead' || key === 'Process'
  if (key === 'Escape') desk.editor.selectDrawing(undefined)
  else if (key === 'Enter' || key === 'F2') editDrawing(desk)
  else if (drawings.pressKey(event, desk.refuse)) return true
  else if (!isComposed && !typesText(event)) return false
  else if (drawing.kind === 'shape') {
    // With "a" the text opens with that letter and the answer is true, so that it isn't typed
    // twice. With "Dead" the key isn't handed over and the answer is false, so that the browser
    // goes on composing.
    editDrawing(desk, isComposed ? '' : key)
    return !isComposed
  }
  // Typed text also ends here when the drawing is no shape: it is swallowed.
  return true
}
