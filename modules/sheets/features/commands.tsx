// What features add to the editor's commands: they open panels and dialogs, or act at once.

import { Lock, SlidersHorizontal, Tags } from 'lucide-react'
import type { CommandRow } from '../../shared'
import type { FormatHere } from '../editor/format-here'
import type { SheetsKey } from '../strings'
import type { Desk } from '../view/desk'
import type { PanelName } from '../view/view-state'

type Row = CommandRow<SheetsKey, FormatHere>

export function featureCommands({ view, entry }: Desk) {
  const panel = (name: PanelName, text: SheetsKey, more: Partial<Row> = {}): Row => ({
    text,
    run: () => entry.commit() && view.change({ panel: view.snapshot.panel === name ? undefined : name }),
    ...more,
  })
  return {
    format: panel('format', 'format', { icon: <SlidersHorizontal />, shortcut: 'Control+1', isOn: () => view.snapshot.panel === 'format' }),
    names: panel('names', 'names', { icon: <Tags />, shortcut: 'Control+F3' }),
    protection: panel('protection', 'protection', { icon: <Lock /> }),
  } satisfies Record<string, Row>
}
