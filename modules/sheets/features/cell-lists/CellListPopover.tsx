// The list that a button in a cell has opened.

import { useStrings } from '../../../../page/strings'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { CellPopover } from '../CellPopover'
import { PivotFieldFilter } from '../pivot-tables/PivotFieldFilter'
import type { CellList } from './cell-buttons'
import { ChoiceList } from './ChoiceList'
import { FilterList } from './FilterList'
import './cell-lists.css'

export function CellListPopover({ desk, list: { kind, place }, onClose }: { desk: Desk; list: CellList; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const close = (): void => {
    onClose()
    desk.entry.focus()
  }
  // Conditions and a long list of members want more room than a cell's own list has.
  if (kind === 'pivot') return <PivotFieldFilter desk={desk} place={place} onClose={close} />
  const List = kind === 'filter' ? FilterList : ChoiceList
  return (
    <CellPopover desk={desk} place={place} label={t(kind === 'filter' ? 'filter' : 'allowedValues')} onClose={close}>
      <List desk={desk} place={place} onClose={close} />
    </CellPopover>
  )
}
