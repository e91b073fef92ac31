// The values that a validation allows in a cell.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Loading } from '../../../../page/ui'
import { refusalOf } from '../../editing/guard'
import { areaOf } from '../../model/selection'
import { readTyped } from '../../entry/typed-value'
import { editCells } from '../../model/edits/cells'
import type { Place } from '../../model/steps'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { orClose } from '../or-close'
import { allowedValues, validationAt } from '../validation/allowed'
import { SearchedList } from './SearchedList'

/**
 * Loads the values that a cell's validation rule allows and offers them in a searchable list. The
 * picked text is read as if it had been typed and written to the cell, and the list closes. A
 * loading sign stands in until the values come.
 */
export function ChoiceList({ desk, place, onClose }: { desk: Desk; place: Place; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, rules } = desk
  const rule = validationAt(editor, place)
  const [values, setValues] = useState<readonly string[]>()
  const [search, setSearch] = useState('')
  useEffect(() => {
    if (rule) void orClose(allowedValues(editor, rule, place).then(setValues), onClose)
    // The list is read once: nothing changes beneath it while it is open.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [])
  const pick = (text: string | undefined): void => {
    // Enter gives undefined when the search finds nothing; the list then stays open.
    if (text === undefined) return
    const refusal = refusalOf(editor, [areaOf(place, place)])
    const { value } = readTyped(text, rules(), editor.book.cell(editor.sheet, place).style.numberFormat)
    // A refused pick changes nothing and is told to the user; the list closes in both cases.
    if (refusal) desk.refuse(refusal)
    else editor.edit(workbook => editCells(workbook, editor.snapshot.sheetId, [{ ...place, content: { value } }]))
    onClose()
  }
  if (!values) return <Loading />
  return <SearchedList label={t('allowedValues')} values={values} search={search} onSearch={setSearch} onPick={pick} />
}
