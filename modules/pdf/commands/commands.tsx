// What the PDF editor can do. Toolbar, menus, keys and the list of shortcuts draw from this table.

import {
  ArrowLeft,
  BookOpen,
  Check,
  FileText,
  Files,
  Highlighter,
  Info,
  Keyboard,
  ListTree,
  MessageSquarePlus,
  MessagesSquare,
  Minus,
  MousePointer2,
  Pencil,
  Plus,
  Presentation,
  Printer,
  Redo2,
  RotateCw,
  Search,
  Sheet,
  Signature,
  Sparkles,
  SquarePen,
  Strikethrough,
  Type,
  Underline,
  Undo2,
  X,
} from 'lucide-react'
import { commandsOf, nextZoom, output, type CommandRow, type Observed } from '../../editor'
import { editSelected } from '../in-place/editing'
import { changedPage } from '../marking/changes'
import type { MarkKind } from '../marking/marks'
import { firstChanged, ZOOM_BOUNDS, type Zoom } from '../reading/page-places'
import { PDF_STRINGS, type PdfKey } from '../strings'
import { beforeChange } from '../desk/before-change'
import { afterMarks, finishMarks } from '../desk/early-marks'
import { finishNote } from '../desk/finish-note'
import { keepWritten, stepWhileWriting } from '../in-place/edit-text'
import { finishText } from '../in-place/shown-texts'
import type { PdfDesk, ViewState } from '../desk/desk'
import { choosePicture, takePicture } from '../drawings/insert-picture'
import { markSelected } from '../selection/mark-selected'
import { arrangedPages } from '../desk/page-operations'
import { pageCommands } from './page-commands'
import { switchCursor } from '../selection/text-cursor'
import { selectAll } from '../selection/text-selection'
import { PEN_TOOLS, type PenTool, type ToolName } from '../desk/tools'

/** Narrower windows have room for one panel. */
export const HAS_TWO_PANELS = matchMedia('(width >= 1200px)')

/**
 * Derived from the table, so a new command is known here without being listed twice.
 */
export type PdfCommands = ReturnType<typeof pdfCommands>

type Row = CommandRow<PdfKey, ViewState>

/** Notes and texts that are being written count as they stand when the document is saved or printed. */
export async function finishWriting(desk: PdfDesk): Promise<void> {
  // Runs before the first `await`, thus still within the caller's own turn; the texts and then the
  // marks are waited for one after the other.
  finishNote()
  await finishText(desk)
  await finishMarks()
}

export function pdfCommands(desk: PdfDesk) {
  const { api, pdf, view, marking, work } = desk
  // The view is asked anew at each use, as the table is built once per call and its rows run much
  // later.
  const now = (): ViewState => view.snapshot
  // Steps from the zoom that is shown, since the chosen one may be a name such as `width` and not
  // a number.
  const zoom = (step: 1 | -1): void => view.change({ zoom: nextZoom(now().shownZoom, step, ZOOM_BOUNDS) })
  const fit = (text: PdfKey, size: Zoom, more: Partial<Row> = {}): Row => ({ text, run: () => view.change({ zoom: size }), ...more })
  // Choosing a panel that is open closes it. Each side of the window holds one name, so opening
  // another panel replaces the one there.
  const left = (text: PdfKey, name: NonNullable<ViewState['left']>, icon: Row['icon']): Row => ({
    text,
    icon,
    isOn: state => state.left === name,
    run: () => {
      // The panel with the note may go, and buttons leave the keyboard in its field.
      finishNote()
      const isOpen = now().left === name
      // The grid ends either way. The right panel goes only when this one opens in a narrow
      // window; closing leaves it alone.
      view.change({ left: isOpen ? undefined : name, isGrid: false, ...(!isOpen && !HAS_TWO_PANELS.matches && { right: undefined }) })
    },
  })
  const right = (text: PdfKey, name: NonNullable<ViewState['right']>, icon: Row['icon']): Row => ({
    text,
    icon,
    isOn: state => state.right === name,
    run: () => {
      finishNote()
      const isOpen = now().right === name
      // Unlike on the left, the grid ends only if a narrow window has to give up the left side.
      view.change({ right: isOpen ? undefined : name, ...(!isOpen && !HAS_TWO_PANELS.matches && { left: undefined, isGrid: false }) })
    },
  })
  // The row is spread last, so its own `isUsable` replaces the check for protection and does not
  // add to it. A row that brings one has to ask for `isProtected` again.
  const changes = (row: Row): Row => ({ isUsable: () => !pdf.isProtected, whyNot: () => 'protectedFile', ...row })
  /** With which a new document begins. Who takes it himself has not seen that, and does not mean to put it away. */
  let given = desk.edition === 0 ? now().tool : undefined
  const take = (tool: ToolName): void => {
    // Taking the tool already in hand puts it away, except for the first time with the one the
    // document began with. If that is `text`, the first click keeps it and the second goes back to
    // `select`.
    const isPutAway = now().tool === tool && given !== tool
    given = undefined
    // Has to come before the change below, which clears `editing`.
    keepWritten(desk)
    view.change({
      tool: isPutAway ? 'select' : tool,
      placing: undefined,
      selection: undefined,
      selected: undefined,
      editing: undefined,
    })
  }
  const tool = (text: PdfKey, name: ToolName, icon: Row['icon'], more: Partial<Row> = {}): Row =>
    changes({
      text,
      icon,
      isOn: state => state.tool === name,
      // Tools work on a page, not in the grid. `whyNot` gives a reason for protection alone, so in
      // the grid a tool is unusable without one.
      isUsable: ({ isGrid }) => !pdf.isProtected && !isGrid,
      whyNot: () => (pdf.isProtected ? 'protectedFile' : undefined),
      // `more` follows, so a row can bring its own `run` or `isOn`.
      run: () => take(name),
      ...more,
    })
  /** What is selected is marked at once; else the tool is taken, and marks whatever is selected next. */
  const mark = (text: PdfKey, kind: MarkKind, icon: Row['icon'], shortcut: string): Row =>
    tool(text, kind, icon, { shortcut, run: () => (now().selection ? markSelected(desk, kind) : take(kind)) })
  /** Undoing is a matter of the marks, zooming one of the view. */
  const observed: Observed<ViewState> = {
    // A getter, so that each reading gives the present state and not the one from when the table
    // was built.
    get snapshot() {
      return view.snapshot
    },
    subscribe(listener) {
      // Whether undo and redo are usable depends on the marks' store. Listening to the view alone,
      // their buttons would not follow a new mark.
      const ends = [view.subscribe(listener), marking.store.subscribe(listener)]
      return () => ends.forEach(end => end())
    },
  }
  // Undo and redo go the same way. Text still being written is kept first and so becomes part of
  // what can be stepped over.
  const takeBack = (way: 'undo' | 'redo'): void => {
    keepWritten(desk)
    // Both are taken before the step, because the page to show is found by comparing them with the
    // state after it.
    const [before, pages] = [marking.changes, arrangedPages(desk)]
    stepWhileWriting(desk, () => marking[way]())
    // Nobody wants to guess what has gone.
    const page = changedPage(before, marking.changes) ?? firstChanged(pages, arrangedPages(desk))
    // Compared with `undefined` because the first page is 0. A step that changes the page in view
    // moves nothing.
    if (page !== undefined && page !== now().page) view.change({ goal: { page } })
  }
  const print = (): Promise<void> => {
    // The writing is finished first, and the request is put together only after that, so it
    // contains the last note, text and mark.
    const isWritten = finishWriting(desk)
    return output('print', () => isWritten.then(() => api.print(desk.request())))
  }
  return commandsOf(PDF_STRINGS, observed, {
    ...pageCommands(desk),
    undo: {
      text: 'undo',
      icon: <Undo2 />,
      shortcut: 'Control+Z',
      isUsable: () => marking.store.snapshot.past.length > 0,
      // Marks that are still being made are waited for, so that the step does not miss them.
      run: () => afterMarks(() => takeBack('undo')),
    },
    redo: {
      text: 'redo',
      icon: <Redo2 />,
      shortcut: ['Control+Y', 'Control+Shift+Z'],
      isUsable: () => marking.store.snapshot.future.length > 0,
      run: () => afterMarks(() => takeBack('redo')),
    },
    save: {
      text: 'save',
      shortcut: 'Control+S',
      run() {
        // Saving starts only when the writing has been finished.
        void finishWriting(desk).then(() => work.save())
      },
    },
    highlight: mark('highlight', 'highlight', <Highlighter className="pdf-inked" />, 'Control+Alt+H'),
    underline: mark('underline', 'underline', <Underline />, 'Control+U'),
    strike: mark('strike', 'strikeout', <Strikethrough />, 'Control+Shift+X'),
    note: tool('note', 'note', <MessageSquarePlus />, {
      shortcut: 'Shift+F2',
      // Selected words get their note by way of a highlight; with nothing selected, the tool is
      // taken.
      run: () => (now().selection ? markSelected(desk, 'highlight', true) : take('note')),
    }),
    select: tool('select', 'select', <MousePointer2 />, { isUsable: ({ isGrid }) => !isGrid }),
    pen: tool('pen', 'ink', <Pencil />, {
      // One button stands for all pen tools and is lit for each of them.
      isOn: state => PEN_TOOLS.includes(state.tool as PenTool),
      // From whichever pen is in hand it goes back to `select`; otherwise it takes `penTool` from
      // the view, not `ink` as the row's name would suggest.
      run: () => take(PEN_TOOLS.includes(now().tool as PenTool) ? 'select' : now().penTool),
    }),
    text: tool('addText', 'text', <Type />),
    tick: tool('tick', 'tick', <Check />),
    cross: tool('cross', 'cross', <X />),
    'edit-page': tool('editPage', 'edit', <SquarePen />, {
      shortcut: 'F2',
      run: () => {
        // Read before the tool is taken, as `take` clears the selection from the view.
        const { selection } = now()
        take('edit')
        if (selection) beforeChange(desk, () => void editSelected(desk, selection))
      },
    }),
    sign: changes({ text: 'sign', icon: <Signature />, run: () => view.change({ dialog: 'sign' }) }),
    'insert-picture': changes({
      text: 'picture',
      icon: <Plus />,
      asksMore: true,
      // The picture is chosen here and its promise handed on, so the file dialog opens within the
      // user's click.
      run: () => void takePicture(desk, choosePicture(desk)),
    }),
    properties: { text: 'properties', icon: <Info />, asksMore: true, run: () => view.change({ dialog: 'properties' }) },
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
      // The way back is a stack with the latest place at its end.
      isUsable: ({ wayBack }) => wayBack.length > 0,
      // Goes to the last place and takes it off in the same change: from places A and B it leads
      // to B and leaves A for the next time.
      run: () => view.change({ goal: now().wayBack.at(-1), wayBack: now().wayBack.slice(0, -1) }),
    },
    'text-cursor': { text: 'textCursor', shortcut: 'F7', isOn: ({ cursor }) => cursor !== undefined, run: () => void switchCursor(desk) },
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
      // Both values are read before the change: entering the spread fits the width, leaving it
      // returns to `fit`.
      run: () => view.change({ isSpread: !now().isSpread, zoom: now().isSpread ? 'fit' : 'width' }),
    },
    'turn-view': { text: 'turnView', icon: <RotateCw />, run: () => view.change({ turns: (now().turns + 1) % 4 }) },
    'export-word': { text: 'exportWord', icon: <FileText />, asksMore: true, run: () => void api.exportAs('docx') },
    'export-powerpoint': { text: 'exportPowerPoint', icon: <Presentation />, asksMore: true, run: () => void api.exportAs('pptx') },
    'export-excel': { text: 'exportExcel', icon: <Sheet />, asksMore: true, run: () => void api.exportAs('xlsx') },
    print: { text: 'print', icon: <Printer />, shortcut: 'Control+P', run: () => void print() },
    shortcuts: { text: 'shortcuts', icon: <Keyboard />, shortcut: 'Control+/', run: () => view.change({ dialog: 'shortcuts' }) },
  })
}
