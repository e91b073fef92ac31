// What the PDF editor can do. Toolbar, menus, keys and the list of shortcuts draw from this table.

import {
  ArrowLeft,
  BookOpen,
  Files,
  Highlighter,
  ListTree,
  MessageSquarePlus,
  MessagesSquare,
  Minus,
  Plus,
  Printer,
  Redo2,
  RotateCw,
  Search,
  Sparkles,
  Strikethrough,
  Underline,
  Undo2,
} from 'lucide-react'
import { errorText } from '../../../common'
import { commandsOf, nextZoom, type CommandRow, type Observed } from '../../shared'
import type { MarkKind } from '../marking/marks'
import { ZOOM_BOUNDS, type Zoom } from '../reading/page-places'
import { PDF_STRINGS, type PdfKey } from '../strings'
import type { PdfDesk, ViewState } from './desk'
import { markSelected } from './mark-selected'
import { requestOf } from './open-pdf-file'
import { selectAll } from './text-selection'

/**
 * Taken from the table itself, so a new row below needs no second declaration.
 */
export type PdfCommands = ReturnType<typeof pdfCommands>

type Row = CommandRow<PdfKey, ViewState>

/**
 * Builds the table once for a desk. The rows keep no state of their own: `run` asks `now()` at the
 * moment of the call, while `isOn` and most `isUsable` get the state handed in. A value of the
 * state read outside these functions would stay as it was when the table was built.
 */
export function pdfCommands(desk: PdfDesk) {
  const { api, pdf, view, marking, work } = desk
  const now = (): ViewState => view.snapshot
  // Steps start from `shownZoom`, which is a number, because `zoom` may be a word such as 'width'
  // that has no next step.
  const zoom = (step: 1 | -1): void => view.change({ zoom: nextZoom(now().shownZoom, step, ZOOM_BOUNDS) })
  // `more` is spread last, so it can add to the row or replace what is set here.
  const fit = (text: PdfKey, size: Zoom, more: Partial<Row> = {}): Row => ({ text, run: () => view.change({ zoom: size }), ...more })
  const left = (text: PdfKey, name: NonNullable<ViewState['left']>, icon: Row['icon']): Row => ({
    text,
    icon,
    isOn: state => state.left === name,
    // Choosing the open panel again closes it: with 'pages' open, 'pages' gives undefined and
    // 'outline' gives 'outline'. As `left` holds one name, two panels never share the side.
    run: () => view.change({ left: now().left === name ? undefined : name }),
  })
  const right = (text: PdfKey, name: NonNullable<ViewState['right']>, icon: Row['icon']): Row => ({
    text,
    icon,
    isOn: state => state.right === name,
    // The same switch for the other side; the two sides do not affect each other.
    run: () => view.change({ right: now().right === name ? undefined : name }),
  })
  const mark = (text: PdfKey, kind: MarkKind, icon: Row['icon'], shortcut: string, hasNote = false): Row => ({
    text,
    icon,
    shortcut,
    // Must agree with `whyNot` below: it gives the reason for exactly the two cases that fail
    // here. Protection is named first, since selecting words would not help in a protected file.
    isUsable: ({ selection }) => selection !== undefined && !pdf.isProtected,
    whyNot: () => (pdf.isProtected ? 'protectedFile' : 'selectFirst'),
    run: () => markSelected(desk, kind, hasNote),
  })
  /** Undoing is a matter of the marks, zooming one of the view. */
  const observed: Observed<ViewState> = {
    // A getter, so that the snapshot is the present one at each reading and not the one from the
    // time the table was built.
    get snapshot() {
      return view.snapshot
    },
    subscribe(listener) {
      // Both stores have to be heard: undo and redo ask `marking.store`, whose changes alone would
      // not be reported by `view`. The function returned ends both subscriptions.
      const ends = [view.subscribe(listener), marking.store.subscribe(listener)]
      return () => ends.forEach(end => end())
    },
  }
  const print = async (): Promise<void> => {
    try {
      // Takes away the message of an earlier failure before the new attempt.
      view.change({ failure: undefined })
      // The marks go along as they stand now, so a document can be printed without being saved
      // first.
      await api.print(requestOf(work.state.path!, pdf, marking.changes))
    } catch (error) {
      // Caught here because the caller drops the promise; the user learns of the failure through
      // the view.
      view.change({ failure: errorText(error) })
    }
  }
  return commandsOf(PDF_STRINGS, observed, {
    undo: {
      text: 'undo',
      icon: <Undo2 />,
      shortcut: 'Control+Z',
      // Asks the store directly and not the state handed in, which knows only the view.
      isUsable: () => marking.store.snapshot.past.length > 0,
      run: () => marking.undo(),
    },
    redo: {
      text: 'redo',
      icon: <Redo2 />,
      shortcut: ['Control+Y', 'Control+Shift+Z'],
      isUsable: () => marking.store.snapshot.future.length > 0,
      run: () => marking.redo(),
    },
    save: { text: 'save', shortcut: 'Control+S', run: () => void work.save() },
    highlight: mark('highlight', 'highlight', <Highlighter />, 'Control+Alt+H'),
    underline: mark('underline', 'underline', <Underline />, 'Control+U'),
    strike: mark('strike', 'strikeout', <Strikethrough />, 'Control+Shift+X'),
    note: mark('note', 'highlight', <MessageSquarePlus />, 'Shift+F2', true),
    comments: right('comments', 'comments', <MessagesSquare />),
    pages: left('pages', 'pages', <Files />),
    outline: { ...left('outline', 'outline', <ListTree />), isUsable: () => pdf.outline.length > 0, whyNot: () => 'noOutline' },
    find: { text: 'find', icon: <Search />, shortcut: 'Control+F', run: () => view.change({ finding: now().finding + 1 }) },
    assistant: right('assistant', 'assistant', <Sparkles />),
    'go-to-page': { text: 'goToPage', shortcut: 'Control+G', asksMore: true, run: () => view.change({ isChoosingPage: true }) },
    back: {
      text: 'back',
      icon: <ArrowLeft />,
      shortcut: 'Alt+ArrowLeft',
      // Guards `run`: on an empty list `at(-1)` would give undefined and there would be no place
      // to go to.
      isUsable: ({ wayBack }) => wayBack.length > 0,
      // The last place is taken off as it is gone to: from [A, B] the goal becomes B and [A]
      // remains. Both values are read before `change` is called, so they come from the same list.
      run: () => view.change({ goal: now().wayBack.at(-1), wayBack: now().wayBack.slice(0, -1) }),
    },
    'select-all': { text: 'selectAll', shortcut: 'Control+A', run: () => selectAll(desk) },
    'zoom-in': { text: 'zoomIn', icon: <Plus />, shortcut: ['Control+=', 'Control++'], run: () => zoom(1) },
    'zoom-out': { text: 'zoomOut', icon: <Minus />, shortcut: 'Control+-', run: () => zoom(-1) },
    'zoom-100': fit('actualSize', 1, { shortcut: 'Control+0' }),
    'zoom-width': fit('pageWidth', 'width', { isOn: state => state.zoom === 'width' }),
    'zoom-page': fit('wholePage', 'page', { isOn: state => state.zoom === 'page' }),
    'two-pages': {
      text: 'twoPages',
      icon: <BookOpen />,
      isOn: ({ isSpread }) => isSpread,
      // Both values come from the state before the change: turning the spread on shows it at
      // 'width', turning it off goes back to 'fit', whatever zoom was chosen before.
      run: () => view.change({ isSpread: !now().isSpread, zoom: now().isSpread ? 'fit' : 'width' }),
    },
    'turn-view': { text: 'turnView', icon: <RotateCw />, run: () => view.change({ turns: (now().turns + 1) % 4 }) },
    print: { text: 'print', icon: <Printer />, shortcut: 'Control+P', run: () => void print() },
    shortcuts: { text: 'shortcuts', shortcut: 'Control+/', run: () => view.change({ dialog: 'shortcuts' }) },
  })
}
