// What the button at a field of a pivot table opens: which of its members are shown.

import { useEffect, useState } from 'react'
import { parseA1Area } from '../../../../main/xlsx/package'
import { KeepingKeys, showMessage } from '../../../../page/ui'
import { useStrings } from '../../../../page/strings'
import type { Place } from '../../model/steps'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { changedAxisField } from '../../model/features/pivots/design'
import { orClose } from '../or-close'
import { openPivot, showPivot, type OpenPivot } from './open-pivot'
import { pivotAt } from './place-pivot'
import { FilterDialog } from './PivotDialogs'

/**
 * Goes through three states: it finds the pivot table at the pressed cell, opens it, and then
 * shows the filter of the field whose button was pressed.
 */
export function PivotFieldFilter({ desk, place, onClose }: { desk: Desk; place: Place; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  // Found once, so the dialog stays with this table even if the sheet changes meanwhile.
  const [pivot] = useState(() => pivotAt(desk.editor, place))
  const [open, setOpen] = useState<OpenPivot>()
  useEffect(() => {
    if (!pivot) return onClose()
    // A table that cannot be opened for changes gives nothing here: the user gets a message
    // instead of the dialog.
    const showMembers = openPivot(desk, pivot).then(found => {
      if (found) return setOpen(found)
      onClose()
      showMessage(t('pivotFixed'))
    })
    void orClose(showMembers, onClose)
    // It opens once, for the field that was pressed.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [])
  const { startColumn = 0 } = (pivot && parseA1Area(pivot.record.outputRef)) ?? {}
  // The row fields stand side by side from the table's first column on. In a table that begins at
  // column 2, the button at column 3 belongs to rows[1].
  const axisField = open?.design.rows[place.column - startColumn]
  // Takes the place of the dialog until the table has been opened.
  if (pivot && !open) return <KeepingKeys />
  if (!pivot || !open || !axisField) return null
  const { design, table } = open
  return (
    <FilterDialog
      desk={desk}
      design={design}
      axisField={axisField}
      table={table}
      onClose={onClose}
      onDone={next => {
        onClose()
        // The new axis field replaces the old one as a whole. showPivot gets the design from
        // before as well, as was.
        const changed = changedAxisField(design, axisField.field, () => next)
        void showPivot(desk, pivot, { ...open, was: design, design: changed, isOnlyFilled: false })
      }}
    />
  )
}
