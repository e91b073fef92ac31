// What the PDF editor can do. Toolbar, menus, keys and the list of shortcuts draw from this table.

import { ArrowLeft, BookOpen, Files, ListTree, Minus, Plus, Printer, RotateCw, Search, Sparkles } from 'lucide-react'
import { errorText } from '../../../common'
import { commandsOf, nextZoom, type CommandRow } from '../../shared'
import type { Zoom } from '../reading/page-places'
import { PDF_STRINGS, type PdfKey } from '../strings'
import type { PdfDesk, ViewState } from './desk'
import { selectAll } from './text-selection'

export type PdfCommands = ReturnType<typeof pdfCommands>

type Row = CommandRow<PdfKey, ViewState>

const ZOOM_BOUNDS = [0.1, 4] as const

export function pdfCommands(desk: PdfDesk) {
  const { api, pdf, view } = desk
  const now = (): ViewState => view.snapshot
  const zoom = (step: 1 | -1): void => view.change({ zoom: nextZoom(now().shownZoom, step, ZOOM_BOUNDS) })
  const fit = (text: PdfKey, size: Zoom, more: Partial<Row> = {}): Row => ({ text, run: () => view.change({ zoom: size }), ...more })
  const left = (text: PdfKey, name: NonNullable<ViewState['left']>, icon: Row['icon']): Row => ({
    text,
    icon,
    isOn: state => state.left === name,
    run: () => view.change({ left: now().left === name ? undefined : name }),
  })
  const print = async (): Promise<void> => {
    try {
      view.change({ failure: undefined })
      await api.print()
    } catch (error) {
      view.change({ failure: errorText(error) })
    }
  }
  return commandsOf(PDF_STRINGS, view, {
    pages: left('pages', 'pages', <Files />),
    outline: { ...left('outline', 'outline', <ListTree />), isUsable: () => pdf.outline.length > 0, whyNot: () => 'noOutline' },
    find: { text: 'find', icon: <Search />, shortcut: 'Control+F', run: () => view.change({ finding: now().finding + 1 }) },
    assistant: {
      text: 'assistant',
      icon: <Sparkles />,
      isOn: ({ right }) => right === 'assistant',
      run: () => view.change({ right: now().right === 'assistant' ? undefined : 'assistant' }),
    },
    'go-to-page': { text: 'goToPage', shortcut: 'Control+G', asksMore: true, run: () => view.change({ isChoosingPage: true }) },
    back: {
      text: 'back',
      icon: <ArrowLeft />,
      shortcut: 'Alt+ArrowLeft',
      isUsable: ({ wayBack }) => wayBack.length > 0,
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
      run: () => view.change({ isSpread: !now().isSpread, zoom: now().isSpread ? 'fit' : 'width' }),
    },
    'turn-view': { text: 'turnView', icon: <RotateCw />, run: () => view.change({ turns: (now().turns + 1) % 4 }) },
    print: { text: 'print', icon: <Printer />, shortcut: 'Control+P', run: () => void print() },
    shortcuts: { text: 'shortcuts', shortcut: 'Control+/', run: () => view.change({ dialog: 'shortcuts' }) },
  })
}
