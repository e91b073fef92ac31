// Makes a table, or offers what can be done to the one around the cursor.

import { Table } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { MenuButton, MenuItem, MenuLine, PopoverButton, Submenu, ToolbarButton } from '../../../page/ui'
import { CommandItem, TableSizePanel, useStore, type Observed } from '../../editor'
import { setCellFill } from '../editing/tables'
import { DOCS_STRINGS } from '../strings'
import type { DocsActions } from '../desk/actions'
import { CELL_COLOURS } from '../desk/choices'
import type { DocsCommands } from '../desk/commands'
import type { FormatHere } from '../desk/format-here'

export interface TableButtonProps {
  actions: DocsActions
  commands: DocsCommands
  format: Observed<FormatHere>
}

export function TableButton({ actions: { run, insertTable }, commands, format }: TableButtonProps) {
  const t = useStrings(DOCS_STRINGS)
  const { isInTable, canEdit } = useStore(format, now => now)
  if (!isInTable) {
    return (
      <PopoverButton label={t('table')} button={<ToolbarButton icon={<Table />} label={t('table')} disabled={!canEdit} />}>
        {close => (
          <TableSizePanel labelOf={size => t('tableSize', size)} onPick={(rows, columns) => (close(), run(insertTable(rows, columns)))} />
        )}
      </PopoverButton>
    )
  }
  return (
    <MenuButton label={t('table')} button={<ToolbarButton icon={<Table />} label={t('table')} isPressed />}>
      <CommandItem command={commands['row-above']} />
      <CommandItem command={commands['row-below']} />
      <CommandItem command={commands['column-before']} />
      <CommandItem command={commands['column-after']} />
      <MenuLine />
      <CommandItem command={commands['merge-cells']} />
      <CommandItem command={commands['split-cell']} />
      <Submenu label={t('cellColour')}>
        <div className="cell-colours">
          {CELL_COLOURS.map(({ value, css }) => (
            <MenuItem key={value} icon={<span className="ui-swatch" style={{ background: css }} />} onPick={() => run(setCellFill(value))}>
              <span className="said">{value}</span>
            </MenuItem>
          ))}
        </div>
        <MenuItem onPick={() => run(setCellFill(null))}>{t('none')}</MenuItem>
      </Submenu>
      <CommandItem command={commands['header-row']} />
      <MenuLine />
      <CommandItem command={commands['delete-row']} />
      <CommandItem command={commands['delete-column']} />
      <CommandItem command={commands['delete-table']} />
    </MenuButton>
  )
}
