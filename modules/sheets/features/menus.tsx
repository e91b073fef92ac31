// What the features put into the menus of the toolbar.

import { ChartColumn } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { MenuItem, MenuLine, Submenu } from '../../../page/ui'
import { CommandItem } from '../../shared'
import { SHEETS_STRINGS } from '../strings'
import type { SheetsCommands } from '../view/commands'
import type { Desk } from '../view/desk'
import { insertChart } from './drawings/insert'

/**
 * Shared by the menu parts here; a part that needs the desk as well adds it to these.
 */
interface ItemsProps {
  commands: SheetsCommands
}

/**
 * The menu keeps this order. As literals, the kinds also form the string keys, such as
 * "chart-pie".
 */
const CHARTS = ['column', 'bar', 'line', 'area', 'pie', 'doughnut', 'scatter', 'radar', 'combo'] as const

/**
 * A pick starts insertChart and does not wait for it. Only the column chart shows a shortcut.
 */
export function InsertItems({ desk }: ItemsProps & { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  return (
    <Submenu icon={<ChartColumn />} label={t('chart')}>
      {CHARTS.map(kind => (
        <MenuItem key={kind} shortcut={kind === 'column' ? 'Alt+F1' : undefined} onPick={() => void insertChart(desk, kind)}>
          {t(`chart-${kind}`)}
        </MenuItem>
      ))}
    </Submenu>
  )
}

/**
 * A line parts the names from the two commands for groups.
 */
export function DataItems({ commands }: ItemsProps) {
  return (
    <>
      <CommandItem command={commands.names} />
      <MenuLine />
      <CommandItem command={commands.group} />
      <CommandItem command={commands.ungroup} />
    </>
  )
}

/**
 * Begins with a line, so it belongs below other items.
 */
export function SheetItems({ commands }: ItemsProps) {
  return (
    <>
      <MenuLine />
      <CommandItem command={commands.protection} />
    </>
  )
}
