// Sorts the rows around the selection by several columns.

import { Plus, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { CellArea } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import { columnToLetters } from '../../../../main/xlsx/package'
import { useStrings } from '../../../../page/strings'
import { Button, Checkbox, Dropdown, IconButton, Option, PanelGroup, PanelRow } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { refusalOf } from '../../editing/guard'
import { selectedRecords } from '../../editing/selected-cells'
import { looksLikeHeader } from '../../editing/list-rows'
import { sortArea, type SortKey } from '../../editing/sort'
import { areasText } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { mayChange } from '../change'

/**
 * With fewer columns than this, their number is the limit, as a further key would find no column
 * left.
 */
const MOST_KEYS = 8

/**
 * The list to sort follows the selection and is looked up asynchronously, while the keys and the
 * choice about the header live here. Nothing changes in the workbook before the button is pressed.
 */
export function SortPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const selection = useStore(editor, snapshot => snapshot.selection)
  const [list, setList] = useState<{ area: CellArea; hasHeader: boolean }>()
  const [keys, setKeys] = useState<readonly SortKey[]>([])
  useEffect(() => {
    // Each run of the effect has its own flag. Without it, a slow answer for an earlier selection
    // could replace that for the present one.
    let isOutdated = false
    void selectedRecords(editor).then(async found => {
      const isHeader = await looksLikeHeader(editor, found)
      if (isOutdated) return
      // The user may know the same list better, and have said so.
      setList(now => (now && areasText([now.area]) === areasText([found]) ? now : { area: found, hasHeader: isHeader }))
      // Keys outside the new list are dropped: of columns 1 and 5, a list over columns 0 to 3
      // keeps 1. If none is left, the active column is sorted ascending.
      setKeys(now => {
        const kept = now.filter(({ column }) => column >= found.startColumn && column <= found.endColumn)
        return kept.length > 0 ? kept : [{ column: selection.active.column, isDescending: false }]
      })
    })
    return () => {
      isOutdated = true
    }
  }, [editor, selection])
  // Nothing is shown until the first lookup has answered. Later ones leave the old list in view
  // meanwhile.
  if (!list) return null
  const { area, hasHeader } = list
  const nameOf = (column: number): string => {
    const { value, style } = editor.book.cell(editor.sheet, { row: area.startRow, column })
    // Headers are formatted as cells are, so a date reads as a date. An empty one, or a list
    // without a header, falls back to the letters of the column.
    const header = hasHeader ? formatValue(value, style.numberFormat, editor.format).trim() : ''
    return header || `${t('column')} ${columnToLetters(column)}`
  }
  // Both ends belong to the area, hence the 1: columns 2 to 4 give three entries.
  const columns = Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, at) => area.startColumn + at)
  const sort = (): void => {
    if (!mayChange(desk)) return
    // The whole area is checked, header included, although the header row itself is not sorted:
    // with one, an area of rows 0 to 9 is sorted from row 1.
    const refusal = refusalOf(editor, [area])
    if (refusal) desk.refuse(refusal)
    else desk.turns.take(() => sortArea(editor, hasHeader ? { ...area, startRow: area.startRow + 1 } : area, keys, area))
  }
  return (
    <PanelGroup
      title={areasText([area])}
      aside={
        keys.length < Math.min(MOST_KEYS, columns.length) && (
          <IconButton
            size="small"
            icon={<Plus />}
            label={t('addSortColumn')}
            onClick={() => {
              // There is always a free one, because the button is shown only while there are fewer
              // keys than columns.
              const free = columns.find(column => !keys.some(key => key.column === column))!
              setKeys([...keys, { column: free, isDescending: false }])
            }}
          />
        )
      }
    >
      {keys.map((key, at) => (
        <div key={at} className="sort-key">
          <PanelRow>
            <Dropdown
              ariaLabel={t('column')}
              value={String(key.column)}
              options={columns.map(column => ({ value: String(column), label: nameOf(column) }))}
              onPick={column => setKeys(keys.with(at, { ...key, column: Number(column) }))}
            />
            <Dropdown
              ariaLabel={t('sortOrder')}
              value={String(key.isDescending)}
              options={[
                { value: 'false', label: t('ascending') },
                { value: 'true', label: t('descending') },
              ]}
              onPick={picked => setKeys(keys.with(at, { ...key, isDescending: picked === 'true' }))}
            />
          </PanelRow>
          {keys.length > 1 && (
            <IconButton size="small" icon={<Trash2 />} label={t('remove')} onClick={() => setKeys(keys.toSpliced(at, 1))} />
          )}
        </div>
      ))}
      <Option>
        <Checkbox checked={hasHeader} onChange={event => setList({ area, hasHeader: event.target.checked })} />
        {t('firstRowNames')}
      </Option>
      <Button look="primary" onClick={sort}>
        {t('sort')}
      </Button>
    </PanelGroup>
  )
}
