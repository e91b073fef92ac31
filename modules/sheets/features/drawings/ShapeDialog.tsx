// All shapes that a workbook can hold, to choose one.

import { useStrings } from '../../../../page/strings'
import { Button, Dialog } from '../../../../page/ui'
import { ShapeTable } from '../../../editor'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { insertShape } from './insert'

export function ShapeDialog({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  // A choice calls `onClose` before `insertShape`, so the dialog is already told to close when the
  // workbook changes. Only the type is handed on. Cancel and the dialog's own closing call
  // `onClose` alone and insert nothing.
  const pick = (shapeType: string): void => {
    onClose()
    insertShape(desk, { shapeType })
  }
  return (
    <Dialog title={t('shape')} size="large" onClose={onClose} actions={<Button onClick={onClose}>{t('cancel')}</Button>}>
      <ShapeTable titleOf={t} onPick={pick} />
    </Dialog>
  )
}
