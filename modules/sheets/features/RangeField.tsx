// A field for cells: typed, dragged on the sheet while it has the focus, or taken from what is selected.

import { Scan } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CellArea } from '../../../main/xlsx/contract'
import { useStrings } from '../../../page/strings'
import { AppliedText, FieldGroup, IconButton, showMessage } from '../../../page/ui'
import { areasText, fixedReference, withFixedCells } from '../formula/cell-ranges'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from '../desk/desk'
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
  const { editor, pointing } = desk
  const root = useRef<HTMLSpanElement>(null)
  /** Counts what came from the sheet: it takes the place of what was typed before. */
  const [taken, setTaken] = useState(0)
  const apply = (text: string): void => {
    if (!onApply(namesSheet ? withFixedCells(editor.book, editor.snapshot.sheetId, text) : text)) showMessage(t('notCells'))
  }
  const take = useEffectEvent((areas: readonly CellArea[]): void => {
    const { sheetId } = editor.snapshot
    apply(namesSheet ? areas.map(area => fixedReference(editor.book, { sheetId, area })).join(',') : areasText(areas))
    setTaken(count => count + 1)
  })
  useEffect(() => {
    if (taken > 0) root.current?.querySelector('input')?.focus()
  }, [taken])
  useEffect(() => {
    const field = root.current!
    const takeOne = (area: CellArea): void => take([area])
    const begin = (event: FocusEvent): void => pointing.change({ take: event.target instanceof HTMLInputElement ? takeOne : undefined })
    const end = (): void => {
      if (pointing.snapshot.take === takeOne) pointing.change({ take: undefined })
    }
    field.addEventListener('focusin', begin)
    field.addEventListener('focusout', end)
    return () => {
      end()
      field.removeEventListener('focusin', begin)
      field.removeEventListener('focusout', end)
    }
  }, [pointing])
  return (
    <FieldGroup label={label}>
      <span ref={root} className="range-field">
        <AppliedText key={taken} aria-label={label} dir="ltr" value={value} placeholder={placeholder} onApply={apply} />
        <IconButton
          size="small"
          icon={<Scan />}
          label={t('takeSelection')}
          onMouseDown={event => event.preventDefault()}
          onClick={() => take(editor.snapshot.selection.ranges)}
        />
      </span>
    </FieldGroup>
  )
}
