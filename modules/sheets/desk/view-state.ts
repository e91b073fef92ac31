// What is open around the cells.

import { Store } from '../../editor'
import type { CellArea, ChartInfo } from '../../../main/xlsx/contract'
import type { Place } from '../model/steps'
import type { CopiedCells, PasteWhat } from '../editing/clipboard'

export type DialogName = 'shortcuts' | 'merge' | 'replace' | 'table' | 'sparklines' | 'link' | 'shape'

export type PanelName = 'format' | 'sort' | 'rules' | 'validation' | 'names' | 'page' | 'theme' | 'protection'

export interface ViewState {
  /** One panel at a time; without one, the assistant may be there. */
  panel: PanelName | undefined
  dialog: DialogName | undefined
  /** What the user is asked about, where it writes over cells. */
  replacing: (() => void) | undefined
  /** What is open at a cell. */
  atCell: { kind: 'note'; place: Place } | undefined
  isAssistantOpen: boolean
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
}

export function createViewState(): Store<ViewState> {
  return new Store<ViewState>({
    panel: undefined,
    dialog: undefined,
    replacing: undefined,
    atCell: undefined,
    isAssistantOpen: false,
    finding: 0,
  })
}

/** A chart on its way to another place. */
export interface ChartCopy {
  html: string
  text: string
  /** What the sheet knows of it beside its text. */
  chart: ChartInfo
}

/** What was copied here last, for pasting more than a text. */
export interface ClipboardState {
  copied: CopiedCells | undefined
  copiedChart?: ChartCopy | undefined
  /** While large areas are calculated and read for it: the system's clipboard still has what was copied before. */
  copying?: Promise<PastedContent | undefined> | undefined
  /** What the next paste brings. */
  next: PasteWhat
  /** The last paste, until something else changes: it can be had in another way. */
  pasted?: { content: PastedContent; what: PasteWhat; sheetId: string; area: CellArea } | undefined
}

/** As the system's clipboard gives it. */
export interface PastedContent {
  html: string
  text: string
}

export function createClipboard(): Store<ClipboardState> {
  return new Store<ClipboardState>({ copied: undefined, next: 'all' })
}

/** While a field for cells has the focus, a drag over cells writes them into it. */
export interface PointingState {
  take: ((area: CellArea) => void) | undefined
  /** What is being dragged. */
  area: CellArea | undefined
}

export function createPointing(): Store<PointingState> {
  return new Store<PointingState>({ take: undefined, area: undefined })
}
