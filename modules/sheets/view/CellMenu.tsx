// The menu of a right click on cells, rows and columns.

import { useStrings } from '../../../page/strings'
import { MenuItem, MenuLine, Submenu } from '../../../page/ui'
import { CommandItem } from '../../editor'
import { CellItems } from './menus'
import type { Hit } from '../grid/hits'
import { SHEETS_STRINGS } from '../strings'
import { copy, pasteFromMenu } from './clipboard-events'
import type { SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'

/**
 * The kind of the hit chooses only the commands in the middle: cut, copy and the pastes stand
 * above them for every hit, and `CellItems` follows only when neither a row nor a column was hit.
 * The clipboard items call their functions directly with the desk, while the others are looked up
 * by name in `commands`.
 */
export function CellMenu({ desk, commands, hit }: { desk: Desk; commands: SheetsCommands; hit: Hit }) {
  const t = useStrings(SHEETS_STRINGS)
  const areColumns = hit.kind === 'column'
  const areRows = hit.kind === 'row'
  // Each inner list becomes a group with a line above it. Its first name is also the group's React
  // key, so no group may be empty and no two may begin with the same command. A hit on a column
  // gives four groups, beginning with `insert-columns`, `fit-columns`, `group` and `clear`.
  const items: (keyof SheetsCommands)[][] = areColumns
    ? [['insert-columns', 'delete-columns'], ['fit-columns', 'hide-columns', 'show-columns'], ['group', 'ungroup'], ['clear']]
    : areRows
      ? [['insert-rows', 'delete-rows'], ['fit-rows', 'hide-rows', 'show-rows'], ['group', 'ungroup'], ['clear']]
      : [
          ['insert-rows', 'insert-columns', 'delete-rows', 'delete-columns'],
          ['clear', 'clear-format', 'clear-all'],
        ]
  // `true` tells `copy` that the cells are cut. The second argument of `pasteFromMenu` says which
  // part of the copied cells is wanted.
  return (
    <>
      <MenuItem shortcut="Control+X" onPick={() => copy(desk, true)}>
        {t('cut')}
      </MenuItem>
      <MenuItem shortcut="Control+C" onPick={() => copy(desk, false)}>
        {t('copy')}
      </MenuItem>
      <MenuItem shortcut="Control+V" onPick={() => pasteFromMenu(desk, 'all')}>
        {t('paste')}
      </MenuItem>
      <Submenu label={t('pasteSpecial')}>
        <MenuItem shortcut="Control+Shift+V" onPick={() => pasteFromMenu(desk, 'values')}>
          {t('pasteValues')}
        </MenuItem>
        <MenuItem onPick={() => pasteFromMenu(desk, 'formulas')}>{t('pasteFormulas')}</MenuItem>
        <MenuItem onPick={() => pasteFromMenu(desk, 'formats')}>{t('pasteFormats')}</MenuItem>
        <MenuItem onPick={() => pasteFromMenu(desk, 'transposed')}>{t('pasteTransposed')}</MenuItem>
      </Submenu>
      {items.map(group => (
        <div key={group[0]}>
          <MenuLine />
          {group.map(name => (
            <CommandItem key={name} command={commands[name]} />
          ))}
        </div>
      ))}
      {!areColumns && !areRows && <CellItems commands={commands} />}
    </>
  )
}
