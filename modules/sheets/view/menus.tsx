// What the features put into the menus of the toolbar and of cells.

import { ChartColumn } from 'lucide-react'
import { CHART_TYPES } from '../../../main/charts/kinds'
import { useStrings } from '../../../page/strings'
import { MenuItem, MenuLine, Submenu } from '../../../page/ui'
import { CommandItem } from '../../editor'
import { SHEETS_STRINGS } from '../strings'
import type { SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import { insertChart } from '../features/drawings/insert'

/**
 * The groups below only place commands that are handed in. Link and note stand both in InsertItems
 * and in CellItems, so a change to one of them shows in two menus.
 */
interface ItemsProps {
  commands: SheetsCommands
}

/**
 * Needs the desk besides the commands, because charts are inserted directly and not through a
 * command. There is one item for each kind in CHART_TYPES, and its label is looked up as "chart-"
 * and the kind, so a new kind needs a text of that name too. Alt+F1 is shown at the column chart
 * alone.
 */
export function InsertItems({ desk, commands }: ItemsProps & { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  return (
    <>
      <Submenu icon={<ChartColumn />} label={t('chart')}>
        {CHART_TYPES.map(kind => (
          <MenuItem key={kind} shortcut={kind === 'column' ? 'Alt+F1' : undefined} onPick={() => insertChart(desk, kind)}>
            {t(`chart-${kind}`)}
          </MenuItem>
        ))}
      </Submenu>
      <CommandItem command={commands['insert-pivot']} />
      <CommandItem command={commands['insert-table']} />
      <CommandItem command={commands['insert-sparklines']} />
      <MenuLine />
      <CommandItem command={commands['insert-picture']} />
      <CommandItem command={commands['insert-shape']} />
      <CommandItem command={commands['insert-text-box']} />
      <MenuLine />
      <CommandItem command={commands.link} />
      <CommandItem command={commands.note} />
    </>
  )
}

/**
 * Takes no texts of its own: what is shown for an item is left to CommandItem. Grouping is set off
 * by a line.
 */
export function DataItems({ commands }: ItemsProps) {
  return (
    <>
      <CommandItem command={commands.sort} />
      <CommandItem command={commands['remove-duplicates']} />
      <CommandItem command={commands.rules} />
      <CommandItem command={commands.validation} />
      <CommandItem command={commands.names} />
      <CommandItem command={commands['go-to-sources']} />
      <CommandItem command={commands['refresh-pivots']} />
      <MenuLine />
      <CommandItem command={commands.group} />
      <CommandItem command={commands.ungroup} />
    </>
  )
}

/**
 * Begins with a line, so it belongs after other items of a menu.
 */
export function SheetItems({ commands }: ItemsProps) {
  return (
    <>
      <MenuLine />
      <CommandItem command={commands.page} />
      <CommandItem command={commands.theme} />
      <CommandItem command={commands.protection} />
    </>
  )
}

/** The menu of the cell under a right click. */
export function CellItems({ commands }: ItemsProps) {
  // Begins with a line as SheetItems does. Removing a note is offered only here, where a certain
  // cell is meant.
  return (
    <>
      <MenuLine />
      <CommandItem command={commands.link} />
      <CommandItem command={commands.note} />
      <CommandItem command={commands['remove-note']} />
    </>
  )
}
