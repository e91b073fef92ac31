// The grid's place on the page, and what opens over it.

import { useEffect, useRef, useState, type DragEvent, type MouseEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Menu, Spinner } from '../../../page/ui'
import { hearZoomWheel, useStore } from '../../editor'
import { AtCell } from '../features/AtCell'
import { CellListPopover } from '../features/cell-lists/CellListPopover'
import type { CellList } from '../features/cell-lists/cell-buttons'
import { pastePicture } from '../features/drawings/insert'
import type { Hit } from '../grid/hits'
import type { Place } from '../model/steps'
import { areaOf, isWholeColumns, isWholeRows, lastRange, type Selection } from '../model/selection'
import { CellMenu } from './CellMenu'
import { CellTip } from './CellTip'
import { ZOOM_BOUNDS, type SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import { EntryHelp } from './EntryHelp'
import { PasteWays } from './PasteWays'
import { openSurface } from './sheet-surface'
import { SHEETS_STRINGS } from '../strings'
import './entry.css'
import './reading.css'

/**
 * Gives the grid its element and holds what opens over it: the cell menu, the tip of the hovered
 * cell and the popover of a cell's list. openSurface gets the two elements and reports back
 * through callbacks that set this state. The tip gives way to an open menu or list. A dropped
 * picture is caught on its way down, before the elements inside hear of the drop.
 */
export function SheetCanvas({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const root = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<{ anchor: Element; at: { x: number; y: number }; hit: Hit }>()

  const [hovered, setHovered] = useState<Place>()
  const [list, setList] = useState<CellList>()

  // Both refs are filled before effects run. The callbacks use only state setters and a ref, which
  // stay the same between drawings, so desk is the one dependency. What openSurface returns is the
  // cleanup for the old desk.
  useEffect(
    () =>
      openSurface(desk, {
        root: root.current!,
        field: field.current!,
        hovered: setHovered,
        openList: setList,
        openMenu: ({ clientX, clientY }, hit) => setMenu({ anchor: root.current!, at: { x: clientX, y: clientY }, hit }),
      }),
    [desk],
  )

  useEffect(() => {
    const { editor } = desk
    const zoomTo = (zoom: number): void => editor.setZoom(zoom)
    // The zoom is passed as a function that reads the snapshot when asked, so the listener need
    // not be set up again after each change of zoom.
    return hearZoomWheel(root.current!, { zoom: () => editor.snapshot.zoom, zoomTo, range: ZOOM_BOUNDS })
  }, [desk])

  /** By the key for it; text that is being written has the menu of all text. */
  const openMenuOfSelection = (event: MouseEvent): void => {
    if (desk.entry.snapshot.isOpen) return
    event.preventDefault()
    // The event comes from the entry and not from a cell, so what the menu is for is worked out
    // from the selection.
    setMenu({ anchor: root.current!, at: { x: event.clientX, y: event.clientY }, hit: hitOf(desk.editor.snapshot.selection) })
  }

  return (
    <div ref={root} className="grid" onDropCapture={event => dropPicture(desk, event)}>
      <div className="entry" onContextMenu={openMenuOfSelection}>
        <div ref={field} className="entry-field" />
        <EntryHelp desk={desk} place="cell" />
      </div>
      {list && <CellListPopover desk={desk} list={list} onClose={() => setList(undefined)} />}
      {hovered && !menu && !list && <CellTip key={`${hovered.row},${hovered.column}`} desk={desk} place={hovered} />}
      <ReadingCells desk={desk} />
      <AtCell desk={desk} />
      <PasteWays desk={desk} />
      {menu && (
        <Menu anchor={menu.anchor} at={menu.at} onClose={() => setMenu(undefined)}>
          <CellMenu desk={desk} commands={commands} hit={menu.hit} />
        </Menu>
      )}
    </div>
  )
}

/** Nobody is to take a large sheet for an empty one. */
function ReadingCells({ desk: { editor } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const isReading = useStore(editor, snapshot => snapshot.isReading)
  // The paragraph stays in the page while it is empty: screen readers announce a status reliably
  // only if its element was there before the text.
  return (
    <p className="cells-reading" role="status">
      {isReading && (
        <>
          <Spinner /> {t('loading')}
        </>
      )}
    </p>
  )
}

/** On the cell below the pointer. Documents are left to those who open them. */
function dropPicture(desk: Desk, event: DragEvent): void {
  // The first image is taken and the rest are left: a.pdf, b.png and c.png give b.png.
  const picture = [...event.dataTransfer.files].find(({ type }) => type.startsWith('image/'))
  // Returning before preventDefault leaves a drop without pictures to whoever handles it further
  // on.
  if (!picture || !desk.place) return
  event.preventDefault()
  // currentTarget is the grid's div, so this turns window coordinates into ones from its corner: a
  // drop at 350, 220 on a grid at 50, 120 asks for the cell at 300, 100.
  const { left, top } = event.currentTarget.getBoundingClientRect()
  const active = desk.place.grid.layout.placeAt(event.clientX - left, event.clientY - top)
  // pastePicture is handed no cell, so the selection has to be set before it is called.
  desk.editor.select({ active, ranges: [areaOf(active, active)] })
  void pastePicture(desk, picture)
}

function hitOf(selection: Selection): Hit {
  // Of several ranges the last one decides, and of whole columns or rows the first: columns 2 to 4
  // give column 2. An area that passes both tests counts as columns, as these are asked first.
  const area = lastRange(selection)
  if (isWholeColumns(area)) return { kind: 'column', place: area.startColumn }
  return isWholeRows(area) ? { kind: 'row', place: area.startRow } : { kind: 'cell', place: selection.active }
}
