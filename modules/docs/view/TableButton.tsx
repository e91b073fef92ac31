// Makes a table, or offers what can be done to the one around the cursor.

import { Table } from 'lucide-react'
import { deleteRow, deleteTable, mergeCells, splitCell } from 'prosemirror-tables'
import { useStrings } from '../../../page/strings'
import { MenuButton, MenuItem, MenuLine, MenuSwitch, PopoverButton, Submenu, ToolbarButton } from '../../../page/ui'
import { TableSizePanel, useStore } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { addRow, addTableColumn, deleteTableColumn, setCellFill, tableAt, toggleHeaderRow } from '../editing/tables'
import { DOCS_STRINGS } from '../strings'
import type { DocsActions } from './actions'
import { CELL_COLOURS } from './choices'

export function TableButton({ editor, actions: { run, insertTable } }: { editor: DocsEditor; actions: DocsActions }) {
  const t = useStrings(DOCS_STRINGS)
  const { isInTable, isHeaderRow } = useStore(editor, ({ state }) => {
    const table = tableAt(state)
    return { isInTable: table !== undefined, isHeaderRow: table?.firstChild?.attrs.isHeader === true }
  })
  if (!isInTable) {
    return (
      <PopoverButton label={t('table')} button={<ToolbarButton icon={<Table />} label={t('table')} />}>
        {close => (
          <TableSizePanel labelOf={size => t('tableSize', size)} onPick={(rows, columns) => (close(), run(insertTable(rows, columns)))} />
        )}
      </PopoverButton>
    )
  }
  return (
    <MenuButton label={t('table')} button={<ToolbarButton icon={<Table />} label={t('table')} isPressed />}>
      <MenuItem onPick={() => run(addRow('before'))}>{t('rowAbove')}</MenuItem>
      <MenuItem onPick={() => run(addRow('after'))}>{t('rowBelow')}</MenuItem>
      <MenuItem onPick={() => run(addTableColumn('before'))}>{t('columnLeft')}</MenuItem>
      <MenuItem onPick={() => run(addTableColumn('after'))}>{t('columnRight')}</MenuItem>
      <MenuLine />
      <MenuItem onPick={() => run(mergeCells)}>{t('mergeCells')}</MenuItem>
      <MenuItem onPick={() => run(splitCell)}>{t('splitCell')}</MenuItem>
      <Submenu label={t('cellColour')}>
        <MenuItem onPick={() => run(setCellFill(null))}>{t('none')}</MenuItem>
        {CELL_COLOURS.map(({ value, css }) => (
          <MenuItem key={value} icon={<span className="ui-swatch" style={{ background: css }} />} onPick={() => run(setCellFill(value))}>
            {value}
          </MenuItem>
        ))}
      </Submenu>
      <MenuSwitch isOn={isHeaderRow} onSwitch={() => run(toggleHeaderRow)}>
        {t('headerRow')}
      </MenuSwitch>
      <MenuLine />
      <MenuItem onPick={() => run(deleteRow)}>{t('deleteRow')}</MenuItem>
      <MenuItem onPick={() => run(deleteTableColumn)}>{t('deleteColumn')}</MenuItem>
      <MenuItem tone="danger" onPick={() => run(deleteTable)}>
        {t('deleteTable')}
      </MenuItem>
    </MenuButton>
  )
}
