// Cells for a field of a panel, dragged on the sheet while the field keeps the focus.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import type { Frame } from '../grid/paint-overlays'
import type { Place } from '../model/steps'
import { areaOf } from '../model/selection'
import type { Desk } from '../desk/desk'

/** False when no field asks for cells. */
export function pointForField({ place, pointing }: Desk, pressed: PointerEvent): boolean {
  // Both are needed: a field that takes the cells, and a grid to find them on.
  const { take } = pointing.snapshot
  if (!take || !place) return false
  const { grid } = place
  const { surface, root } = grid
  // Uses first and the two flags that are set further down, so it must not be called before them.
  const areaTo = (event: PointerEvent): CellArea => {
    const { left, top } = root.getBoundingClientRect()
    const [x, y] = [event.clientX - left, event.clientY - top]
    const area = areaOf(first, grid.layout.placeAt(x, y))
    if (isInColumns) return { ...area, startRow: 0, endRow: LAST_ROW }
    return isInRows ? { ...area, startColumn: 0, endColumn: LAST_COLUMN } : area
  }
  const { left, top } = root.getBoundingClientRect()
  const [x, y] = [pressed.clientX - left, pressed.clientY - top]
  const first: Place = grid.layout.placeAt(x, y)
  // The press decides for the whole drag: begun on a column heading it takes whole columns,
  // wherever the pointer goes afterwards. In the corner, columns win.
  const isInColumns = y < grid.layout.headingHeight
  const isInRows = grid.layout.fromStart(x) < grid.layout.headingWidth
  const move = (event: PointerEvent): void => pointing.change({ area: areaTo(event) })
  // Serves release and cancel alike. The shown area is cleared either way, but only a release
  // hands the cells to the field.
  const end = (event: PointerEvent): void => {
    surface.removeEventListener('pointermove', move)
    surface.removeEventListener('pointerup', end)
    surface.removeEventListener('pointercancel', end)
    pointing.change({ area: undefined })
    if (event.type === 'pointerup') take(areaTo(event))
  }
  surface.setPointerCapture(pressed.pointerId)
  surface.addEventListener('pointermove', move)
  surface.addEventListener('pointerup', end)
  surface.addEventListener('pointercancel', end)
  // Shows the pressed cell at once, before the pointer has moved.
  move(pressed)
  return true
}

/**
 * Empty unless a drag from pointForField is going on, since its end clears the area.
 */
export function pointedFrame({ pointing }: Desk): Frame[] {
  const { area } = pointing.snapshot
  return area ? [{ area, isDashed: true }] : []
}
