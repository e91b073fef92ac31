// What the workbook editor can do. Toolbar, menus, keys and the list of shortcuts draw from this table.

import {
  AlignCenter,
  AlignLeft,
  AlignRight,
  Bold,
  DecimalsArrowLeft,
  DecimalsArrowRight,
  Italic,
  ListFilter,
  Minus,
  Plus,
  Redo2,
  RemoveFormatting,
  Search,
  Sigma,
  Sparkles,
  Strikethrough,
  TableCellsMerge,
  Underline,
  Undo2,
  WrapText,
} from 'lucide-react'
import { formatValue } from '../../../main/xlsx/number-format'
import { showMessage } from '../../../page/ui'
import { commandsOf, nextZoom, type CommandRow, type Observed } from '../../editor'
import { canMerge, clearAll, clearContents, losesByMerging, toggleMerge } from '../editing/contents'
import { removeDuplicates } from '../editing/duplicates'
import { fillFromEdge } from '../editing/fill'
import { applyStyle, changeDecimals, clearFormats, toggleStyle } from '../editing/formats'
import { refusalOf, sheetRefusal } from '../editing/guard'
import { changeLevel, deleteSelected, fitLines, insertIntoLists, selectedLines, setHidden } from '../editing/rows-columns'
import { selectedAreas } from '../editing/selected-cells'
import { insertSheet, isStructureLocked, showNeighbour } from '../editing/sheets'
import { insertSum } from '../editing/sum'
import type { FormatHere } from '../editing/format-here'
import { hasFilterHere, toggleFilter } from '../features/filters/filtering'
import { dateAndTime } from '../entry/date-and-time'
import type { PartFormat } from '../entry/partial-formats'
import { featureCommands } from '../features/commands'
import { withFeature } from '../model/edits/features'
import type { Lines } from '../model/edits/lines'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { Desk } from '../desk/desk'
import { goToSources } from './go-to'
import { numberFormats } from '../features/cell-format/number-formats'

export type SheetsCommands = ReturnType<typeof sheetsCommands>

type Row = CommandRow<SheetsKey, FormatHere>
type Toggled = 'bold' | 'italic' | 'underline' | 'strikethrough'

/**
 * Factors, not percentages: from a quarter of the actual size to four times it, where 1 is what
 * 'zoom-100' sets.
 */
export const ZOOM_BOUNDS = [0.25, 4] as const

/**
 * Builds the table for one desk. Small helpers make the rows and lean on one another: align and
 * formatted use lines, while lines, clearing and toggle start from cells and replace its run. Most
 * runs pass through change, which gives them their turn, closes the entry and asks about refusals.
 * A new command that edits cells should do so too, or it could run between the steps of another or
 * lose what is being typed.
 */
export function sheetsCommands(desk: Desk) {
  const { editor, entry, format, view, session, turns, t } = desk
  /** What changes cells ends the entry first, and asks whether it may. */
  const change =
    (run: () => void | Promise<void>, needs: 'contents' | 'clearing' | 'sheet' | 'nothing' = 'contents') =>
    (): void =>
      turns.take(() => {
        // The typed value is in its cell before the command looks at the workbook. If the entry
        // cannot be committed, the command is dropped and the entry keeps the user's text.
        if (!entry.commit()) return
        // Contents and clearing are checked against the selected cells, with clearing told apart
        // by the last argument. 'sheet' asks about the sheet as a whole, and 'nothing' asks no
        // one, as for frozen rows or gridlines.
        const isOfCells = needs === 'contents' || needs === 'clearing'
        const refusal = isOfCells
          ? refusalOf(editor, selectedAreas(editor), needs === 'clearing')
          : needs === 'sheet'
            ? sheetRefusal(editor)
            : undefined
        // The promise of an asynchronous run is handed back, so that the turn lasts until the work
        // is done.
        if (!refusal) return run()
        desk.refuse(refusal)
      })
  // Unusable while a drawing is selected, since the command would then work on cells the user is
  // not looking at. The extras are spread last and can replace that test; one that does, like that
  // of merge, has to repeat the check for drawings itself.
  const cells = (text: SheetsKey, run: () => void | Promise<void>, more: Partial<Row> = {}): Row => ({
    text,
    run: change(run),
    isUsable: now => !now.isDrawing,
    ...more,
  })
  // For formats, rows and columns, where the sheet decides and not the contents of the selected
  // cells. The run comes after the spread on purpose, otherwise the check for contents from cells
  // would remain.
  const lines = (text: SheetsKey, run: () => void | Promise<void>, more: Partial<Row> = {}): Row => ({
    ...cells(text, run, more),
    run: change(run, 'sheet'),
  })
  // The empty run is a filler that the next property replaces. A refusal can come twice: from the
  // check in change before anything happens, or as the answer of clear once it has looked further.
  const clearing = (text: SheetsKey, clear: typeof clearContents): Row => ({
    ...cells(text, () => undefined),
    run: change(() => clear(editor).then(refused => refused && desk.refuse(refused)), 'clearing'),
  })
  const toggle = (text: SheetsKey, name: Toggled, more: Partial<Row>): Row => ({
    ...cells(text, () => toggleStyle(editor, name)),
    isOn: now => now.style[name],
    ...more,
    // While something is typed, the entry is offered the change first, as a function that flips
    // this one property of the format it is given. If it takes that, it stays open and the cells
    // are left alone. If not, change commits it and the whole selection is toggled. Calling change
    // directly, with its second pair of brackets, is needed because it only builds the handler.
    run: () => {
      const part = (now: PartFormat): PartFormat => ({ [name]: !now[name] })
      if (!entry.formatPart(part)) change(() => toggleStyle(editor, name), 'sheet')()
    },
  })
  // Sets the alignment and does not toggle it: pressing the button that is already on applies the
  // same value again.
  const align = (text: SheetsKey, horizontalAlignment: 'left' | 'center' | 'right', icon: Row['icon']): Row =>
    lines(text, () => applyStyle(editor, { horizontalAlignment }), {
      icon,
      isOn: now => now.style.horizontalAlignment === horizontalAlignment,
    })
  // Without an argument the choice between rows and columns is left to insertIntoLists. It may
  // refuse for reasons of its own after change has let the command through, so its answer has to
  // be shown as well.
  const insert = async (which?: Lines): Promise<void> => {
    const refusal = await insertIntoLists(editor, which)
    if (refusal) desk.refuse(refusal)
  }
  // Switches one setting of the shown sheet. The settings are read again inside the turn and
  // copied whole, so that frozen rows and the other switches stay as an earlier command left them.
  const setView = (text: SheetsKey, name: 'showGridlines' | 'showFormulas' | 'showHeadings', more: Partial<Row> = {}): Row => ({
    text,
    isOn: () => editor.book.feature(editor.sheet, 'view')[name],
    run: change(() => {
      const now = editor.book.feature(editor.sheet, 'view')
      editor.edit(workbook => withFeature(workbook, editor.snapshot.sheetId, 'view', { ...now, [name]: !now[name] }))
    }, 'nothing'),
    ...more,
  })
  // Takes how many rows and columns stay put, not the place of a line. Places count from zero, so
  // the active cell's own numbers freeze what lies above and left of it: C5 is row 4, column 2,
  // and keeps four rows and two columns. With A1 active both are 0, the same as unfreeze.
  const freeze = (rows: number, columns: number): void => {
    const now = editor.book.feature(editor.sheet, 'view')
    editor.edit(workbook => withFeature(workbook, editor.snapshot.sheetId, 'view', { ...now, frozenRows: rows, frozenColumns: columns }))
  }
  // The code is looked up when the command runs, so it follows the formats numberFormats gives at
  // that moment. The four values named here must remain in that list, as a missing one would
  // throw.
  const formatted = (value: 'number' | 'date' | 'currency' | 'percent', shortcut: string): Row =>
    lines(value, () => applyStyle(editor, { numberFormat: numberFormats(editor, t).find(one => one.value === value)!.code }), { shortcut })
  // The date or time goes into the entry and not straight into the cell, so it can still be edited
  // or given up. An open entry is added to and not committed, which is why this takes a turn
  // without change.
  const typeNow = (part: 'date' | 'time'): void =>
    turns.take(() => {
      const text = dateAndTime(desk.rules(), editor.format)[part]
      if (entry.snapshot.isOpen) entry.insert(text)
      else entry.open(text)
    })
  /** While something is typed, that is what is taken back. */
  const history = (): { undo: () => void; redo: () => void } => (entry.snapshot.isOpen ? entry : editor)
  const showSheet = (step: 1 | -1): void => {
    // A formula in the making may point at other sheets.
    turns.take(() => {
      // When the entry can point, it stays open across the move and is told of the new sheet
      // afterwards. Any other entry is committed first, and if that fails the sheet does not
      // change.
      if (!entry.canPoint && !entry.commit()) return
      showNeighbour(editor, step)
      entry.turnToShown()
    })
  }
  const zoomTo = (step: 1 | -1): void => editor.setZoom(nextZoom(editor.snapshot.zoom, step, ZOOM_BOUNDS))

  /** What is open on the page counts too. */
  const now: Observed<FormatHere> = {
    // A getter, so that readers get the present format and not the one from when the table was
    // built.
    get snapshot() {
      return format.snapshot
    },
    subscribe(listener) {
      // Some rows look at view directly, as 'toggle-ai' does for whether the assistant is open.
      // Without the second subscription their state would not be refreshed when only view changes.
      // Both have to be ended together.
      const endings = [format.subscribe(listener), view.subscribe(listener)]
      return () => endings.forEach(end => end())
    },
  }

  // Order matters where names meet: the feature commands are spread in near the end, so one with
  // the name of a row above would replace it, while the zoom rows after them would win.
  return commandsOf(SHEETS_STRINGS, now, {
    undo: {
      text: 'undo',
      icon: <Undo2 />,
      shortcut: 'Control+Z',
      // Whose history it is gets decided inside the turn. An entry that earlier keys are still
      // opening is then open, and the undo takes back typing instead of the last edit.
      run: () => turns.take(() => history().undo()),
      // What is still at work can be taken back when its turn is over.
      isUsable: now => now.canUndo || entry.snapshot.isOpen || turns.areTaken,
    },
    redo: {
      text: 'redo',
      icon: <Redo2 />,
      shortcut: ['Control+Y', 'Control+Shift+Z'],
      run: () => turns.take(() => history().redo()),
      isUsable: now => now.canRedo || entry.snapshot.isOpen || turns.areTaken,
    },
    save: { text: 'save', shortcut: 'Control+S', run: () => turns.take(() => void (entry.commit() && session.work.save())) },
    find: {
      text: 'findAndReplace',
      icon: <Search />,
      shortcut: ['Control+F', 'Control+H'],
      // A counter and not a switch: pressing the keys again while the search is already open still
      // makes a change that can be noticed.
      run: () => view.change({ finding: view.snapshot.finding + 1 }),
    },
    'toggle-ai': {
      text: 'assistant',
      icon: <Sparkles />,
      isOn: () => view.snapshot.isAssistantOpen,
      // The panel is emptied whether the assistant opens or closes.
      run: () => view.change({ isAssistantOpen: !view.snapshot.isAssistantOpen, panel: undefined }),
    },
    'go-to': {
      text: 'nameBox',
      shortcut: ['Control+G', 'F5'],
      // Finds the field by its class in the page; if it is not there, nothing happens.
      run: () => document.querySelector<HTMLInputElement>('.name-box input')?.focus(),
    },
    'go-to-sources': {
      text: 'goToSources',
      shortcut: 'Control+[',
      isUsable: () => editor.book.cell(editor.sheet, editor.snapshot.selection.active).formula !== undefined,
      // A failed commit stops the jump, so the user stays with the entry.
      run: () => entry.commit() && goToSources(desk),
    },
    shortcuts: { text: 'shortcuts', shortcut: 'Control+/', run: () => view.change({ dialog: 'shortcuts' }) },

    bold: toggle('bold', 'bold', { icon: <Bold />, shortcut: 'Control+B' }),
    italic: toggle('italic', 'italic', { icon: <Italic />, shortcut: 'Control+I' }),
    underline: toggle('underline', 'underline', { icon: <Underline />, shortcut: 'Control+U' }),
    strike: toggle('strike', 'strikethrough', { icon: <Strikethrough />, shortcut: 'Control+5' }),
    'align-left': align('alignLeft', 'left', <AlignLeft />),
    'align-center': align('alignCentre', 'center', <AlignCenter />),
    'align-right': align('alignRight', 'right', <AlignRight />),
    wrap: lines('wrapText', () => toggleStyle(editor, 'wrapText'), { icon: <WrapText />, isOn: now => now.style.wrapText }),
    merge: lines(
      'mergeCells',
      async () => {
        // If merging would lose something, the dialog is opened and nothing is merged in this run.
        if (await losesByMerging(editor)) view.change({ dialog: 'merge' })
        else await toggleMerge(editor)
      },
      { icon: <TableCellsMerge />, isOn: now => now.isMerged, isUsable: now => !now.isDrawing && canMerge(editor) },
    ),
    'fewer-decimals': lines('fewerDecimals', () => changeDecimals(editor, -1), { icon: <DecimalsArrowLeft /> }),
    'more-decimals': lines('moreDecimals', () => changeDecimals(editor, 1), { icon: <DecimalsArrowRight /> }),
    'as-number': formatted('number', 'Control+Shift+1'),
    'as-date': formatted('date', 'Control+Shift+3'),
    'as-currency': formatted('currency', 'Control+Shift+4'),
    'as-percent': formatted('percent', 'Control+Shift+5'),
    'clear-format': lines('clearFormatting', () => clearFormats(editor), { icon: <RemoveFormatting /> }),
    today: { text: 'todaysDate', shortcut: 'Control+;', run: () => typeNow('date'), isUsable: now => !now.isDrawing },
    now: { text: 'timeNow', shortcut: 'Control+:', run: () => typeNow('time'), isUsable: now => !now.isDrawing },
    sum: cells('sum', () => turns.take(() => insertSum(editor, entry)), { icon: <Sigma />, shortcut: 'Alt+=' }),

    filter: lines('filter', () => toggleFilter(editor), {
      icon: <ListFilter />,
      shortcut: 'Control+Shift+L',
      isOn: () => hasFilterHere(editor),
    }),
    'remove-duplicates': cells('removeDuplicates', async () => {
      // No answer means there is nothing to report, which differs from a removed count of 0: that
      // gets its own message. The counts are formatted with the editor's format, so 1234 is
      // grouped as 1,234 where a comma is the separator.
      const done = await removeDuplicates(editor)
      if (!done) return
      const { left, removed } = done
      const shown = (count: number): string => formatValue(count, '#,##0', editor.format)
      showMessage(removed === 0 ? t('noDuplicates') : t('duplicatesRemoved', { removed: shown(removed), left: shown(left) }))
    }),
    clear: clearing('clearContents', clearContents),
    'clear-all': clearing('clearAll', clearAll),
    'fill-down': cells('fillDown', () => fillFromEdge(editor, 'row'), { shortcut: 'Control+D' }),
    'fill-right': cells('fillRight', () => fillFromEdge(editor, 'column'), { shortcut: 'Control+R' }),

    'insert-lines': lines('insertRows', () => insert(), { shortcut: ['Control+Alt+=', 'Control+Alt+Shift+='] }),
    'delete-lines': lines('deleteRows', () => deleteSelected(editor), { shortcut: 'Control+Alt+-' }),
    'insert-rows': lines('insertRows', () => insert('rows')),
    'insert-columns': lines('insertColumns', () => insert('columns')),
    'delete-rows': lines('deleteRows', () => deleteSelected(editor, 'rows')),
    'delete-columns': lines('deleteColumns', () => deleteSelected(editor, 'columns')),
    'hide-rows': lines('hideRows', () => setHidden(editor, true, 'rows'), { shortcut: 'Control+9' }),
    'show-rows': lines('showRows', () => setHidden(editor, false, 'rows'), { shortcut: 'Control+Shift+9' }),
    'hide-columns': lines('hideColumns', () => setHidden(editor, true, 'columns')),
    'show-columns': lines('showColumns', () => setHidden(editor, false, 'columns')),
    'fit-rows': lines('fitRows', () => fitSelected(desk, 'rows')),
    'fit-columns': lines('fitColumns', () => fitSelected(desk, 'columns')),
    group: lines('groupThem', () => changeLevel(editor, 1), { shortcut: 'Alt+Shift+ArrowRight' }),
    ungroup: lines('ungroup', () => changeLevel(editor, -1), { shortcut: 'Alt+Shift+ArrowLeft' }),

    'new-sheet': {
      text: 'addSheet',
      icon: <Plus />,
      shortcut: 'Shift+F11',
      run: change(() => {
        // The number is chosen by insertSheet, and the callback only puts it into the translated
        // name. The shown sheet is not asked for leave, because adding another one does not touch
        // it; what counts is the lock on the structure, tested in isUsable.
        insertSheet(editor, number => t('sheetName', { number }))
        entry.focus()
      }, 'nothing'),
      isUsable: () => !isStructureLocked(editor),
    },
    'next-sheet': { text: 'nextSheet', shortcut: 'Control+PageDown', run: () => showSheet(1) },
    'previous-sheet': { text: 'previousSheet', shortcut: 'Control+PageUp', run: () => showSheet(-1) },

    freeze: {
      text: 'freeze',
      run: change(() => freeze(editor.snapshot.selection.active.row, editor.snapshot.selection.active.column), 'nothing'),
    },
    'freeze-first-row': { text: 'freezeFirstRow', run: change(() => freeze(1, 0), 'nothing') },
    unfreeze: { text: 'unfreeze', run: change(() => freeze(0, 0), 'nothing') },
    gridlines: setView('gridlines', 'showGridlines'),
    headings: setView('headings', 'showHeadings'),
    'show-formulas': setView('showFormulas', 'showFormulas', { shortcut: 'Control+`' }),

    ...featureCommands(desk),

    'zoom-in': { text: 'zoomIn', icon: <Plus />, run: () => zoomTo(1) },
    'zoom-out': { text: 'zoomOut', icon: <Minus />, run: () => zoomTo(-1) },
    'zoom-100': { text: 'actualSize', run: () => editor.setZoom(1) },
  })
}

/**
 * Fitting needs the grid to measure with, so without a place nothing is done. The spans are fitted
 * one after the other, each awaited before the next begins, so a later one works on the workbook
 * the earlier one left.
 */
async function fitSelected({ editor, place }: Desk, lines: 'rows' | 'columns'): Promise<void> {
  const { spans } = selectedLines(editor)
  for (const [from, to] of spans) if (place) await fitLines(editor, place.grid, lines, from, to)
}
