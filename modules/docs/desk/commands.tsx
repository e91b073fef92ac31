// What the docs editor can do. The program's menus offer the commands whose names they know (`DocsCommand`).

import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  ArrowDown,
  ArrowDownToLine,
  ArrowLeftToLine,
  ArrowRightToLine,
  ArrowUp,
  ArrowUpToLine,
  Bold,
  Check,
  Columns3,
  FilePenLine,
  Image,
  IndentDecrease,
  IndentIncrease,
  Italic,
  Link,
  List,
  ListOrdered,
  ListRestart,
  ListTree,
  MessageSquare,
  Minus,
  PilcrowLeft,
  Plus,
  Redo2,
  RemoveFormatting,
  Rows3,
  Search,
  SeparatorHorizontal,
  SlidersHorizontal,
  Sparkles,
  Strikethrough,
  Subscript,
  Superscript,
  TableCellsMerge,
  TableCellsSplit,
  Trash2,
  Underline,
  Undo2,
  X,
} from 'lucide-react'
import { redo, undo } from 'prosemirror-history'
import type { Command as EditingStep } from 'prosemirror-state'
import { deleteTable, mergeCells } from 'prosemirror-tables'
import type { ReactNode } from 'react'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../common'
import type { DocsCommand } from '../../../main/hosts/docs/channels'
import { commandsOf, type CommandRow, type Observed, type Store } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import type { ListSort } from '../editing/lists'
import { insertPageNumber } from '../editing/headers'
import { insertInline, insertPageBreak } from '../editing/input/keys'
import { insertNote } from '../editing/notes'
import { setAlignment, setStyle, toggleDirection } from '../editing/paragraph-format'
import { insertSectionBreak } from '../editing/sections'
import { settleChanges } from '../editing/tracking/settle-changes'
import { addRow, addTableColumn, deleteTableColumn, deleteTableRow, splitTableCell, toggleHeaderRow } from '../editing/tables'
import { clearTextFormat, setTextFormat, toggleText, type Toggle } from '../editing/text-format'
import { reshaping } from '../editing/tracking/tracked-changes'
import { insertBibliography } from '../editing/contents/sources'
import { insertChart } from '../editing/objects/chart'
import { enterSelectedBox, insertTextBox } from '../editing/objects/text-box'
import type { Review } from './review'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import type { DocsActions } from './actions'
import type { FormatHere } from './format-here'
import type { DocsSession } from './session'
import type { ViewState } from './view-state'

/**
 * Inferred from what `docsCommands` returns, so a command added there is known here, to the desk
 * and to `menuCommands` without a second list. The names `heading-1` and so on are missing from
 * the type: they are made while the program runs, and the cast to `Record<never, Row>` adds no
 * keys.
 */
export type DocsCommands = ReturnType<typeof docsCommands>

/**
 * `format` is read here, through its snapshot and as `now` in the conditions, while `view` is also
 * changed by the commands. The same parts go to `menuCommands`, which gets the finished commands
 * besides.
 */
export interface CommandParts {
  editor: DocsEditor
  session: DocsSession
  actions: DocsActions
  format: Observed<FormatHere>
  view: Store<ViewState>
  review: Review
}

/** Something to write over. */
type Row = CommandRow<DocsKey, FormatHere>

/**
 * Builds two groups of rows, because a group watches one source: in the first, `now` is the state
 * of the view, in the second it is the format at the cursor. A command belongs in the group whose
 * state its `isOn` and `isUsable` ask for.
 */
export function docsCommands({ editor, session, actions, format, view, review }: CommandParts) {
  // Taken once, when the commands are built: steps made from `look`, `lists` and `shown` keep
  // these objects. What changes during work has to be read inside `run` or from `now` instead, as
  // with `format.snapshot` and `editor.paged.sections` below.
  const { look, lists, shown } = editor
  // A row that runs one editing step, usable while the document can be edited. `more` is spread
  // last, so an `isUsable` given there replaces the check of `canEdit` and is not added to it:
  // whoever passes one has to ask for `canEdit` again where it still matters. `undo` and `redo`
  // ask for their history alone. `text` and `run` cannot be passed in `more`.
  const edit = (text: DocsKey, step: EditingStep, more: Omit<Partial<Row>, 'text' | 'run'> = {}): Row => ({
    text,
    run: () => actions.run(step),
    isUsable: now => now.canEdit,
    whyNot: now => now.whyNot,
    ...more,
  })
  // The key does three jobs: it names the label, the format to toggle and the field of
  // `FormatHere` that says whether the button is on. With `bold`, `isOn` reads `now.bold`, which
  // is true when `isAll` holds for the selection.
  const toggle = (text: Toggle, more: Partial<Row>): Row => edit(text, toggleText(text, look), { isOn: now => now[text], ...more })
  // Superscript and subscript share one value, so the step depends on what is there at the press
  // and cannot be made in advance. The empty format only fills the place of a step, and `run`
  // after the spread replaces it. With superscript at the cursor, the superscript command sets
  // `vertAlign` to undefined, and the subscript command sets it to `subscript` directly, with no
  // need to switch the first one off.
  const raise = (place: 'superscript' | 'subscript', icon: ReactNode): Row => ({
    ...edit(place, setTextFormat({}), { icon, isOn: now => now.raised === place }),
    run: () => actions.run(setTextFormat({ vertAlign: format.snapshot.raised === place ? undefined : place })),
  })
  // `now.align` is what the reader sees and not only what is written in the paragraph: with no
  // alignment of its own, text from right to left counts as `right`, and `distribute` counts as
  // `justify`. For a selected picture it is the alignment of the picture. So one of these buttons
  // can be on where nobody has set anything.
  const align = (text: DocsKey, alignment: FormatHere['align'], letter: string, icon: ReactNode): Row =>
    edit(text, setAlignment(alignment, look), { icon, shortcut: `Control+${letter}`, isOn: now => now.align === alignment })
  // `now.list` holds one sort or none, so at most one of the three list buttons is on.
  const list = (text: DocsKey, sort: ListSort, icon: ReactNode, shortcut?: string): Row =>
    edit(text, lists.toggle(sort), { icon, shortcut, isOn: now => now.list === sort })
  // Adds to `edit` that the cursor must be in a table. An `isUsable` in `more` replaces this
  // condition too: merging and splitting ask `canMerge` and `canSplit`, which come from trying the
  // table commands on the state without carrying them out.
  const inTable = (text: DocsKey, step: EditingStep, icon: ReactNode, more: Partial<Row> = {}): Row =>
    edit(text, step, { icon, isUsable: now => now.canEdit && now.isInTable, ...more })
  // Deciding on changes has a permission of its own, separate from editing, and its own reason
  // when it is refused. Both fields have to go together: passed to `edit` for `accept-all` and
  // `reject-all`, they replace `canEdit` and `whyNot`, so that the reason shown belongs to the
  // check that failed.
  const decision = { isUsable: now => now.canDecide, whyNot: now => now.whyNotDecide } satisfies Partial<Row>
  // One command for each heading level that has a style in this file. Level 2 becomes `heading-2`,
  // with the shortcut Control+Alt+2 and the 2 filled into its label. A level without a style gets
  // no command. The styles are those known when the commands are built.
  const headings = [...shown.headingStyleIds].map(([level, styleId]): [string, Row] => [
    `heading-${level}`,
    edit('heading', lists.setStyle(styleId), { params: { level }, shortcut: `Control+Alt+${level}` }),
  ])

  const aroundText = commandsOf(DOCS_STRINGS, view, {
    save: { text: 'save', shortcut: 'Control+S', run: () => void session.work.save() },
    find: { text: 'findAndReplace', icon: <Search />, shortcut: ['Control+F', 'Control+H'], run: actions.find },
    'toggle-ai': {
      text: 'assistant',
      icon: <Sparkles />,
      isOn: now => now.side === 'assistant',
      // The side of the page holds one thing at a time, so opening the assistant closes the format
      // panel, and the other way round. A second press clears `side`. The snapshot is read at the
      // press, so the toggle starts from what is open then.
      run: () => view.change({ side: view.snapshot.side === 'assistant' ? undefined : 'assistant' }),
    },
    'toggle-format': {
      text: 'format',
      icon: <SlidersHorizontal />,
      isOn: now => now.side === 'format',
      run: () => view.change({ side: view.snapshot.side === 'format' ? undefined : 'format' }),
    },
    review: {
      text: 'review',
      icon: <FilePenLine />,
      isOn: now => now.isReviewing,
      run: () => view.change({ isReviewing: !view.snapshot.isReviewing }),
    },
    'ai-proofread': { text: 'proofread', isUsable: () => !editor.isReadOnly, run: () => void actions.proofread() },
    'word-count': { text: 'wordCount', asksMore: true, run: actions.open('word-count') },
    shortcuts: { text: 'shortcuts', shortcut: 'Control+/', run: actions.open('shortcuts') },
  })
  // These rows follow `format`, which is read anew when the document, selection, stored marks,
  // recording, zoom or permission changes. A condition that depends on anything else would not be
  // asked again when that changes.
  const inText = commandsOf(DOCS_STRINGS, format, {
    undo: edit('undo', undo, { icon: <Undo2 />, shortcut: 'Control+Z', isUsable: now => now.canUndo }),
    redo: edit('redo', redo, { icon: <Redo2 />, shortcut: ['Control+Shift+Z', 'Control+Y'], isUsable: now => now.canRedo }),

    bold: toggle('bold', { icon: <Bold />, shortcut: 'Control+B' }),
    italic: toggle('italic', { icon: <Italic />, shortcut: 'Control+I' }),
    underline: toggle('underline', { icon: <Underline />, shortcut: 'Control+U' }),
    strike: toggle('strike', { icon: <Strikethrough /> }),
    superscript: raise('superscript', <Superscript />),
    subscript: raise('subscript', <Subscript />),
    'clear-format': edit('clearFormatting', clearTextFormat, { icon: <RemoveFormatting /> }),

    'plain-text': edit('normalText', setStyle(null), { shortcut: 'Control+Alt+0' }),
    ...(Object.fromEntries(headings) as Record<never, Row>),
    'align-left': align('alignLeft', 'left', 'L', <AlignLeft />),
    'align-center': align('alignCentre', 'center', 'E', <AlignCenter />),
    'align-right': align('alignRight', 'right', 'R', <AlignRight />),
    'align-justify': align('justify', 'justify', 'J', <AlignJustify />),
    'font-dialog': { text: 'font', shortcut: 'Control+D', asksMore: true, run: actions.adjust('selection', 'font') },
    'paragraph-dialog': { text: 'paragraph', shortcut: 'Control+Alt+M', asksMore: true, run: actions.adjust('selection', 'paragraph') },
    'right-to-left': edit('rightToLeft', toggleDirection, { icon: <PilcrowLeft />, isOn: now => now.isRightToLeft }),
    bullets: list('bulletList', 'bullet', <List />, 'Control+Shift+8'),
    numbers: list('numberedList', 'ordered', <ListOrdered />, 'Control+Shift+7'),
    clauses: list('clauses', 'legal', <ListTree />),
    'restart-numbers': edit('startAgain', lists.restart, {
      icon: <ListRestart />,
      // Starting again needs a list that counts. Outside a list `now.list` is undefined, and
      // bullets have no number to restart.
      isUsable: now => now.canEdit && now.list !== undefined && now.list !== 'bullet',
    }),
    'continue-numbers': edit('countOn', lists.countOn, { icon: <ListOrdered /> }),
    'indent-more': edit('indentMore', actions.indent(1), { icon: <IndentIncrease />, shortcut: 'Tab' }),
    'indent-less': edit('indentLess', actions.indent(-1), { icon: <IndentDecrease />, shortcut: 'Shift+Tab' }),

    'row-above': inTable('rowAbove', addRow('before'), <ArrowUpToLine />),
    'row-below': inTable('rowBelow', addRow('after'), <ArrowDownToLine />),
    'column-before': inTable('columnLeft', addTableColumn('before'), <ArrowLeftToLine />),
    'column-after': inTable('columnRight', addTableColumn('after'), <ArrowRightToLine />),
    'merge-cells': inTable('mergeCells', reshaping(mergeCells), <TableCellsMerge />, { isUsable: now => now.canEdit && now.canMerge }),
    'split-cell': inTable('splitCell', reshaping(splitTableCell), <TableCellsSplit />, { isUsable: now => now.canEdit && now.canSplit }),
    'header-row': inTable('headerRow', toggleHeaderRow, undefined, { isOn: now => now.isHeaderRow }),
    'delete-row': inTable('deleteRow', deleteTableRow, <Rows3 />),
    'delete-column': inTable('deleteColumn', deleteTableColumn, <Columns3 />),
    'delete-table': inTable('deleteTable', deleteTable, <Trash2 />),

    'insert-image': {
      text: 'picture',
      icon: <Image />,
      asksMore: true,
      // Rows written out like this one, without `edit`, get no condition by default. Each that
      // changes the document has to name `canEdit` itself.
      isUsable: now => now.canEdit,
      run: () => void actions.insertPicture(),
    },
    'insert-link': {
      text: 'link',
      icon: <Link />,
      shortcut: 'Control+K',
      asksMore: true,
      isUsable: now => now.canEdit,
      run: actions.open('link'),
    },
    'insert-reference': {
      text: 'crossReference',
      shortcut: 'Control+Shift+K',
      asksMore: true,
      // A weaker condition than `isInText`: it rules out text boxes but does not ask whether the
      // cursor is in some other story.
      isUsable: now => now.canEdit && !now.isInBox,
      run: actions.open('reference'),
    },
    'insert-bookmark': {
      text: 'bookmark',
      asksMore: true,
      isUsable: now => now.canEdit && !now.isInBox,
      run: actions.open('bookmark'),
    },
    'insert-contents': { text: 'contents', isUsable: now => now.canEdit && now.isInText, run: () => void actions.putContents() },
    'insert-citation': { text: 'citation', asksMore: true, isUsable: now => now.canEdit && !now.isInBox, run: actions.open('citation') },
    'insert-bibliography': edit('bibliography', insertBibliography(shown), { isUsable: now => now.canEdit && now.isInText }),
    'insert-text-box': {
      text: 'textBox',
      isUsable: now => now.canEdit && now.isInText,
      run: () => {
        // Two steps, and the order matters: the second runs on the state that the first has left,
        // with the new box in it. Made into one `edit` row, only one step could be passed.
        editor.run(insertTextBox)
        actions.run(enterSelectedBox)
      },
    },
    'insert-chart': {
      text: 'chart',
      asksMore: true,
      isUsable: now => now.canEdit && now.isInText,
      // `insertChart()` is called at each press, not once when the commands are built.
      run: () => actions.insertObject(insertChart()),
    },
    'draw-ink': {
      text: 'ink',
      isUsable: now => now.canEdit && now.isInText,
      // Nothing in the document changes yet: this only turns on drawing in the view.
      run: () => view.change({ isDrawing: true }),
    },
    'insert-equation': { text: 'equation', asksMore: true, isUsable: now => now.canEdit && !now.isInBox, run: actions.open('equation') },
    'insert-comment': {
      text: 'comment',
      icon: <MessageSquare />,
      shortcut: 'Control+Shift+M',
      // Does not ask for `canEdit`, since commenting has its own permission. `canComment` also
      // needs a place for the comment at the cursor.
      isUsable: now => now.canComment,
      // Both are set in one change, so whoever watches the view does not see commenting without
      // reviewing in between.
      run: () => view.change({ isReviewing: true, isCommenting: true }),
    },
    'track-changes': {
      text: 'trackChanges',
      shortcut: 'Control+Shift+E',
      isOn: now => now.isRecording,
      isUsable: now => now.canEdit,
      // `isRecording` is among the values that make `format` read anew, so the snapshot holds the
      // present setting and the press turns it round.
      run: () => editor.setRecording(!format.snapshot.isRecording),
    },
    'previous-entry': { text: 'previousEntry', icon: <ArrowUp />, shortcut: 'Alt+ArrowUp', run: () => review.step(-1) },
    'next-entry': { text: 'nextEntry', icon: <ArrowDown />, shortcut: 'Alt+ArrowDown', run: () => review.step(1) },
    'accept-change': {
      text: 'accept',
      icon: <Check />,
      shortcut: 'Control+Shift+Enter',
      ...decision,
      // `true` accepts and `false` rejects, here and as the first argument of `settleChanges`
      // below.
      run: () => review.decide(true),
    },
    'reject-change': {
      text: 'reject',
      icon: <X />,
      shortcut: 'Control+Shift+Backspace',
      ...decision,
      run: () => review.decide(false),
    },
    'accept-all': edit('acceptAll', settleChanges(true, true), decision),
    'reject-all': edit('rejectAll', settleChanges(false, true), decision),

    'insert-footnote': edit('footnote', insertNote('footnote', shown), {
      shortcut: 'Control+Alt+F',
      isUsable: now => now.canEdit && now.isInText,
    }),
    'insert-endnote': edit('endnote', insertNote('endnote', shown), {
      shortcut: 'Control+Alt+D',
      isUsable: now => now.canEdit && now.isInText,
    }),
    'edit-header': { text: 'header', isUsable: now => now.canEdit, run: actions.editHeader('header') },
    'edit-footer': { text: 'footer', isUsable: now => now.canEdit, run: actions.editHeader('footer') },
    'insert-page-number': { text: 'pageNumber', isUsable: now => now.canEdit, run: () => actions.insertPageNumber(PAGE_MARK) },
    'insert-page-of-pages': {
      text: 'pageOf',
      params: { page: 1, pages: 2 },
      isUsable: now => now.canEdit,
      // The label shows the phrase with the sample numbers 1 and 2. What is inserted is the same
      // phrase with marks in place of the numbers, so the word order of the language is kept
      // around them.
      run: () => actions.insertPageNumber(actions.words('pageOf', { page: PAGE_MARK, pages: TOTAL_PAGES_MARK })),
    },
    'insert-page-count': edit('pageCount', insertPageNumber(TOTAL_PAGES_MARK), { isUsable: now => now.canEdit && now.isInHeader }),
    'insert-page-break': edit('pageBreak', insertPageBreak, {
      icon: <SeparatorHorizontal />,
      shortcut: 'Control+Enter',
      isUsable: now => now.canEdit && now.isInText,
    }),

    'insert-section-break': {
      text: 'sectionBreak',
      isUsable: now => now.canEdit && now.isInText,
      // Not an `edit` row, because the step needs the sections as they are at the press. Made in
      // advance, it would keep those from the time when the commands were built.
      run: () => actions.run(insertSectionBreak(editor.paged.sections)),
    },
    'insert-column-break': edit('columnBreak', insertInline('break', { kind: 'column' }), { isUsable: now => now.canEdit && now.isInText }),

    'zoom-in': { text: 'zoomIn', icon: <Plus />, shortcut: 'Control+=', run: () => actions.zoomTo(1) },
    'zoom-out': { text: 'zoomOut', icon: <Minus />, shortcut: 'Control+-', run: () => actions.zoomTo(-1) },
    'zoom-100': { text: 'actualSize', shortcut: 'Control+0', run: () => editor.setZoom(1) },
    'zoom-page-width': { text: 'pageWidth', run: actions.zoomWidth },
    'zoom-whole-page': { text: 'wholePage', run: actions.zoomPage },
  })
  // Spread into one record, so a name used in both groups would silently lose its first command.
  // The names are also what the program's menus ask for, so renaming one here cuts its menu entry
  // off.
  return { ...aroundText, ...inText }
}

/** What the program's menus may ask for: commands with the names that they know, and some that have no place on the page. */
export function menuCommands(parts: CommandParts & { commands: DocsCommands }): Partial<Record<DocsCommand, () => void>> {
  // The commands come first and the entries for the menus alone after them: one of these with the
  // same name as a command would win. `Object.fromEntries` forgets the exact names, so the
  // compiler does not notice when a command is missing for a menu entry.
  const { commands, session, actions, view } = parts
  return {
    ...Object.fromEntries(Object.entries(commands).map(([name, command]) => [name, () => command.run()])),
    'save-as': () => void session.work.saveAs(),
    'new-from-template': actions.open('templates'),
    'save-as-template': actions.open('save-template'),
    'export-pdf': () => void actions.exportPdf(),
    print: () => void actions.print(),
    compare: () => void actions.compare(),
    'insert-table': () => actions.run(actions.insertTable(3, 3)),
    'page-setup': actions.adjust('document', 'page'),
    'inspect-document': actions.adjust('document', 'sending'),
    'toggle-dark': () => view.change({ isDark: !view.snapshot.isDark }),
  }
}
