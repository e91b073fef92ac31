// A field for cells: typed, or taken from what is selected.

import { Scan } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { AppliedText, FieldGroup, IconButton, showMessage } from '../../../page/ui'
import { areasText, fixedReference } from '../formula/cell-ranges'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from '../view/desk'
import './range-field.css'

export interface RangeFieldProps {
  desk: Desk
  label: string
  value: string
  placeholder?: string
  /** With the name of the sheet, for what may lie on another. */
  namesSheet?: boolean
  /** False for what are no cells, or none that can be taken. */
  onApply: (text: string) => boolean
}

export function RangeField({ desk, label, value, placeholder, namesSheet, onApply }: RangeFieldProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const apply = (text: string): void => {
    if (!onApply(text)) showMessage(t('notCells'))
  }
  const take = (): void => {
    const { sheetId, selection } = editor.snapshot
    const { ranges } = selection
    apply(namesSheet ? ranges.map(area => fixedReference(editor.book, { sheetId, area })).join(',') : areasText(ranges))
  }
  return (
    <FieldGroup label={label}>
      <span className="range-field">
        <AppliedText aria-label={label} dir="ltr" value={value} placeholder={placeholder} onApply={apply} />
        <IconButton size="small" icon={<Scan />} label={t('takeSelection')} onMouseDown={event => event.preventDefault()} onClick={take} />
      </span>
    </FieldGroup>
  )
}
