// What features add to the editor's commands: they open panels and dialogs, or act at once.

import { ChartColumn, Lock, SlidersHorizontal, Tags } from 'lucide-react'
import type { CommandRow } from '../../shared'
import type { FormatHere } from '../editor/format-here'
import type { SheetsKey } from '../strings'
import type { Desk } from '../view/desk'
import type { PanelName } from '../view/view-state'
import { insertChart } from './drawings/insert'

type Row = CommandRow<SheetsKey, FormatHere>

export function featureCommands(desk: Desk) {
  const { view, entry } = desk
  const panel = (name: PanelName, text: SheetsKey, more: Partial<Row> = {}): Row => ({
    text,
    run: () => entry.commit() && view.change({ panel: view.snapshot.panel === name ? undefined : name }),
    ...more,
  })
  return {
    format: panel('format', 'format', { icon: <SlidersHorizontal />, shortcut: 'Control+1', isOn: () => view.snapshot.panel === 'format' }),
    names: panel('names', 'names', { icon: <Tags />, shortcut: 'Control+F3' }),
    protection: panel('protection', 'protection', { icon: <Lock /> }),
    'insert-chart': { text: 'chart', icon: <ChartColumn />, shortcut: 'Alt+F1', run: () => void insertChart(desk, 'column') },
  } satisfies Record<string, Row>
}
