// The values that a validation allows in a cell.

import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { refusalOf } from '../../editing/guard'
import { areaOf } from '../../model/selection'
import { readTyped } from '../../entry/typed-value'
import { editCells } from '../../model/edits/cells'
import type { Place } from '../../model/steps'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { allowedValues, validationAt } from '../validation/allowed'
import { SearchedList } from './SearchedList'

export function ChoiceList({ desk, place, onClose }: { desk: Desk; place: Place; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, rules } = desk
  const rule = validationAt(editor, place)
  const values = (rule && allowedValues(editor, rule, place)) ?? []
  const [search, setSearch] = useState('')
  const pick = (text: string): void => {
    const refusal = refusalOf(editor, [areaOf(place, place)])
    const { value } = readTyped(text, rules(), editor.book.cell(editor.sheet, place).style.numberFormat)
    if (refusal) desk.refuse(refusal)
    else editor.edit(workbook => editCells(workbook, editor.snapshot.sheetId, [{ ...place, content: { value } }]))
    onClose()
  }
  return <SearchedList label={t('allowedValues')} values={values} search={search} onSearch={setSearch} onPick={pick} />
}
