// What opens at a cell: it finds its place beside it, also near the window's edge.

import { useState, type ReactNode } from 'react'
import { Popover } from '../../../page/ui'
import type { Place } from '../model/steps'
import { cellArea } from '../model/selection'
import type { Desk } from '../desk/desk'

export interface CellPopoverProps {
  desk: Desk
  place: Place
  label: string
  align?: 'start' | 'end'
  onClose: () => void
  children: ReactNode
}

export function CellPopover({ desk, place, label, align, onClose, children }: CellPopoverProps) {
  // State instead of a ref: setting the element renders again, and only then has the popover
  // something to stand beside.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const { editor, place: surface } = desk
  // Without a surface there is no layout to ask for a box. The return stands after the hook, as
  // hooks must run in every rendering.
  if (!surface) return null
  // The anchor takes the full size of the box, so the popover lies beside the area and not over
  // it.
  const { x, y, width, height } = surface.grid.layout.boxOf(cellArea(place, editor.book.feature(editor.sheet, 'merges')))
  return (
    <>
      <span ref={setAnchor} className="cell-anchor" style={{ left: x, top: y, width, height }} />
      {anchor && (
        <Popover anchor={anchor} label={label} align={align} onClose={onClose}>
          {children}
        </Popover>
      )}
    </>
  )
}
