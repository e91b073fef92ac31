// The list that a button in a cell has opened.

import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Popover } from '../../../../page/ui'
import { areaOf } from '../../selection/selection'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../view/desk'
import type { CellList } from './cell-buttons'
import { ChoiceList } from './ChoiceList'
import { FilterList } from './FilterList'
import './cell-lists.css'

export function CellListPopover({ desk, list: { kind, place }, onClose }: { desk: Desk; list: CellList; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [box] = useState(() => desk.place!.grid.layout.boxOf(areaOf(place, place)))
  const close = (): void => {
    onClose()
    desk.entry.focus()
  }
  const List = kind === 'filter' ? FilterList : ChoiceList
  return (
    <>
      <div ref={setAnchor} className="cell-list-anchor" style={{ left: box.x, top: box.y, width: box.width, height: box.height }} />
      {anchor && (
        <Popover anchor={anchor} label={t(kind === 'filter' ? 'filter' : 'allowedValues')} onClose={close}>
          <List desk={desk} place={place} onClose={close} />
        </Popover>
      )}
    </>
  )
}
