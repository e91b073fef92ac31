// What the parts of the page share while a document is open.

import type { PdfApi } from '../../../bridge'
import { Store, type DocumentWork } from '../../shared'
import type { ShownPdf, TextRange } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import type { Marking } from '../marking/marking'
import type { Changes } from '../marking/marks'
import type { Zoom } from '../reading/page-places'
import type { PageTexts } from '../reading/page-texts'
import type { TextSelection } from '../reading/selected-text'

export interface PdfDesk {
  readonly api: PdfApi
  readonly reader: PdfReader
  readonly texts: PageTexts
  readonly pdf: ShownPdf
  readonly name: string
  readonly author: string
  readonly marking: Marking
  readonly work: DocumentWork<Changes>
  readonly view: Store<ViewState>
}

/** A place to bring into view; another object each time. */
export interface Goal {
  page: number
  /** In points from the top of the page. */
  y?: number
}

export interface ViewState {
  zoom: Zoom
  /** What the pages are shown at now; 1 is their true size. */
  shownZoom: number
  isSpread: boolean
  /** Quarter turns of the view. */
  turns: number
  /** The one that is read now, from 0 on. */
  page: number
  goal: Goal | undefined
  /** Where links were followed. */
  wayBack: readonly Goal[]
  isChoosingPage: boolean
  left: 'pages' | 'outline' | undefined
  right: 'comments' | 'assistant' | undefined
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
  hits: readonly TextRange[]
  /** Of `hits`; -1 while none is shown. */
  hit: number
  selection: TextSelection | undefined
  /** The mark whose note is written. */
  writing: string | undefined
  /** Counts how often the file was read again; its pages may look different each time. */
  version: number
  /** What waits until the user agrees to break a signature. */
  signedChange: (() => void) | undefined
  dialog: 'shortcuts' | undefined
  failure: string | undefined
}

export function createViewState(): Store<ViewState> {
  return new Store<ViewState>({
    zoom: 'fit',
    shownZoom: 1,
    isSpread: false,
    turns: 0,
    page: 0,
    goal: undefined,
    wayBack: [],
    isChoosingPage: false,
    left: undefined,
    right: undefined,
    finding: 0,
    hits: [],
    hit: -1,
    selection: undefined,
    writing: undefined,
    version: 0,
    signedChange: undefined,
    dialog: undefined,
    failure: undefined,
  })
}
