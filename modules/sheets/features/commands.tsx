// What features add to the editor's commands: they open panels and dialogs, or act at once.

import {
  ArrowDownAZ,
  ChartColumn,
  ChartNoAxesColumn,
  Image,
  Link,
  ListChecks,
  Lock,
  PaintbrushVertical,
  Palette,
  Printer,
  RefreshCw,
  Shapes,
  SlidersHorizontal,
  StickyNote,
  Table,
  TableProperties,
  Tags,
  Type,
} from 'lucide-react'
import { focusWhenActive, keepPressesUntilActive, type CommandRow } from '../../editor'
import type { FormatHere } from '../editing/format-here'
import type { SheetsKey } from '../strings'
import type { Desk } from '../desk/desk'
import type { DialogName, PanelName } from '../desk/view-state'
import { mayChange } from './change'
import { insertChart, insertPicture, insertTextBox } from './drawings/insert'
import { insertPivot } from './pivot-tables/insert-pivot'
import { refreshPivots } from './pivot-tables/open-pivot'
import { setNote } from './notes/NoteEditor'

/**
 * Builds the table of feature commands, each with its text, icon, shortcut and what it runs. Most
 * of them open a panel or dialog by changing the view; the rest insert, refresh or remove
 * something directly. Panels, dialogs and the note editor open in turn, after the work that
 * earlier keys have started, so that they meet the selection those keys lead to.
 */
type Row = CommandRow<SheetsKey, FormatHere>

export function featureCommands(desk: Desk) {
  const { view, entry, editor, turns } = desk
  /** For the cell to which the keys before it lead, though these may still be at work. What is typed behind it waits for what opens. */
  const inTurn = (open: () => void) => (): void => {
    // With nothing at work it opens at once, and no key presses have to be held.
    if (!turns.areTaken) return open()
    // Called before queueing, so that keys typed during the wait are held from now on.
    keepPressesUntilActive()
    turns.take(() => {
      try {
        open()
      } finally {
        // In a finally because open may throw, or open nothing when an entry cannot end; the held
        // presses must not go on waiting then.
        focusWhenActive(() => undefined)
      }
    })
  }
  // The command of a panel that is open closes it. If the entry cannot end, the view stays as it
  // is. What is given in more comes last and can replace the defaults.
  const panel = (name: PanelName, text: SheetsKey, more: Partial<Row> = {}): Row => ({
    text,
    run: inTurn(() => entry.commit() && view.change({ panel: view.snapshot.panel === name ? undefined : name })),
    ...more,
  })
  // Stricter than a panel: mayChange also turns down a protected sheet and tells why, before the
  // dialog shows.
  const dialog = (name: DialogName, text: SheetsKey, more: Partial<Row> = {}): Row => ({
    text,
    run: inTurn(() => mayChange(desk) && view.change({ dialog: name })),
    asksMore: true,
    ...more,
  })
  const hasNote = (): boolean => {
    const { row, column } = editor.snapshot.selection.active
    return editor.book.feature(editor.sheet, 'notes').some(note => note.row === row && note.column === column)
  }
  return {
    format: panel('format', 'format', { icon: <SlidersHorizontal />, shortcut: 'Control+1', isOn: () => view.snapshot.panel === 'format' }),
    sort: panel('sort', 'sort', { icon: <ArrowDownAZ />, asksMore: true }),
    rules: panel('rules', 'conditionalFormats', { icon: <PaintbrushVertical /> }),
    validation: panel('validation', 'allowedValues', { icon: <ListChecks /> }),
    names: panel('names', 'names', { icon: <Tags />, shortcut: 'Control+F3' }),
    page: panel('page', 'pagePreview', { icon: <Printer />, shortcut: 'Control+P', isOn: () => view.snapshot.panel === 'page' }),
    theme: panel('theme', 'theme', { icon: <Palette /> }),
    protection: panel('protection', 'protection', { icon: <Lock /> }),

    'insert-chart': { text: 'chart', icon: <ChartColumn />, shortcut: 'Alt+F1', run: () => insertChart(desk, 'column') },
    'insert-pivot': { text: 'pivotTable', icon: <TableProperties />, run: () => void insertPivot(desk) },
    'refresh-pivots': {
      text: 'refreshPivots',
      icon: <RefreshCw />,
      shortcut: 'Alt+F5',
      isUsable: () => editor.book.feature(editor.sheet, 'pivotTables').length > 0,
      // Waits its turn, so changes still at work are finished before the pivot tables are
      // refreshed.
      run: () => desk.turns.take(() => refreshPivots(desk)),
    },
    'insert-table': dialog('table', 'table', { icon: <Table />, shortcut: 'Control+T' }),
    'insert-sparklines': dialog('sparklines', 'sparklines', { icon: <ChartNoAxesColumn /> }),
    'insert-picture': { text: 'picture', icon: <Image />, asksMore: true, run: () => void insertPicture(desk) },
    'insert-shape': dialog('shape', 'shape', { icon: <Shapes /> }),
    'insert-text-box': { text: 'textBox', icon: <Type />, run: () => insertTextBox(desk) },
    link: dialog('link', 'link', { icon: <Link />, shortcut: 'Control+K', isUsable: now => !now.isDrawing }),
    note: {
      text: 'note',
      icon: <StickyNote />,
      shortcut: 'Shift+F2',
      isUsable: now => !now.isDrawing,
      run: inTurn(() => mayChange(desk) && view.change({ atCell: { kind: 'note', place: editor.snapshot.selection.active } })),
    },
    'remove-note': {
      text: 'removeNote',
      isUsable: hasNote,
      // An empty text removes the note. The active cell is read inside the turn, as earlier keys
      // may still move it.
      run: () => turns.take(() => setNote(desk, editor.snapshot.selection.active, '')),
    },
  } satisfies Record<string, Row>
}
