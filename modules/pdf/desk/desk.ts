// What the parts of the page share while a document is open.

import type { PdfApi } from '../../../bridge'
import type { PageChange, PageInsertion, PdfResult } from '../../../main/hosts/pdf/channels'
import type { PdfColor, PdfSaveRequest, PdfStaticFormFill } from '../../../main/pdf/edit/channels'
import { Store, type DocumentWork } from '../../editor'
import type { Editing } from '../content/content-changes'
import type { PageBlocks } from '../content/page-blocks'
import type { Box, FormField, ShownPdf, TextRange } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import type { Changes } from '../marking/changes'
import type { DrawingLook } from '../marking/drawings'
import type { Marking } from '../marking/marking'
import { USUAL_COLOR } from '../marking/marks'
import type { Zoom } from '../reading/page-places'
import type { PageNotes } from '../reading/page-notes'
import type { PageTexts } from '../reading/page-texts'
import type { ScannedPages } from '../reading/scanned-pages'
import type { WholeForm } from '../reading/whole-form'
import type { TextPlace, TextSelection } from '../reading/selected-text'
import type { PdfKey } from '../strings'
import type { PenTool, ToolName } from './tools'

export interface PdfDesk {
  readonly api: PdfApi
  readonly reader: PdfReader
  readonly texts: PageTexts
  readonly notes: PageNotes
  readonly blocks: PageBlocks
  readonly scans: ScannedPages
  readonly form: WholeForm
  readonly pdf: ShownPdf
  /** The first so many pages of `pdf` are the document's. Others come after them, and are there where `Changes.pages` names them. */
  readonly ownPages: number
  /** Counts the documents that the page has shown: each is shown from the beginning. */
  readonly edition: number
  readonly name: string
  readonly author: string
  /** Entries on forms that the document has. */
  readonly savedFills: readonly PdfStaticFormFill[]
  readonly marking: Marking
  readonly work: DocumentWork<Changes>
  readonly view: Store<ViewState>
  /** A change like others. */
  insertPages(kind: PageInsertion['do'], place: number): Promise<PdfResult>
  /** In the file at once, with everything that is not saved yet. The page is shown anew afterwards. */
  changePages(change: PageChange): Promise<PdfResult>
  /** All changes so far. */
  request(): PdfSaveRequest
}

export interface PlaceOnPage {
  page: number
  /** In points from the top of the page. */
  y: number
}

/** A place to bring into view; another object each time. */
export interface Goal {
  page: number
  /** What is to be seen; the pages only move when it is not. */
  box?: Box
  /** In points from the top of the page: this comes to the top of the window. */
  y?: number
}

/** Hangs at the pointer until a click places it. */
export interface Placing {
  look: DrawingLook
  widthPt: number
  heightPt: number
}

/** A field that waits for a signature. */
export interface SignatureField {
  page: number
  field: FormField
}

export type DialogName = 'shortcuts' | 'sign' | 'properties' | 'replace' | 'page-size' | 'split' | 'sheets' | 'tiles' | 'crop'

/** Why is told by the system, or in the page's own words. */
export type Failure = { text: PdfKey } & ({ error: string } | { reason: PdfKey })

export interface ViewState {
  zoom: Zoom
  /** What the pages are shown at now; 1 is their true size. */
  shownZoom: number
  isSpread: boolean
  /** Quarter turns of the view. */
  turns: number
  /** The one that is read now, from 0 on. */
  page: number
  /** What stands at the top of the window: headings are there when somebody goes to them. */
  top: PlaceOnPage
  goal: Goal | undefined
  /** Where links were followed. */
  wayBack: readonly Goal[]
  isChoosingPage: boolean
  left: 'pages' | 'outline' | undefined
  right: 'comments' | 'assistant' | undefined
  /** The pages are spread over the window. */
  isGrid: boolean
  /** Those picked in their panel. */
  pickedPages: readonly number[]
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
  hits: readonly TextRange[]
  /** The place in `hits`; -1 while none is shown. */
  hit: number

  tool: ToolName
  /** What the tool "place" has in hand. */
  placing: Placing | undefined
  highlightColor: PdfColor
  /** Taken with the pen's button. */
  penTool: PenTool
  penColor: PdfColor
  penWidthPt: number
  textSizePt: number
  /** Words, a drawing or a mark, never two of them. */
  selection: TextSelection | undefined
  /** For keys; missing while they move the pages. */
  cursor: TextPlace | undefined
  /** A drawing or a mark. */
  selected: string | undefined
  /** The mark that a click would take. */
  pointed: string | undefined
  /** What of the page itself is edited. */
  editing: Editing | undefined
  /** The one that the comments panel brings into view. */
  shownNote: string | undefined
  /** The mark, drawing or comment whose text is being written. */
  writing: string | undefined

  /** Other changes would be lost meanwhile. */
  isChangingPages: boolean
  /** What waits until the user agrees to break a signature. */
  signedChange: (() => void) | undefined
  dialog: DialogName | undefined
  /** The next signature belongs there. */
  signatureField: SignatureField | undefined
  /** What went wrong last. */
  failure: Failure | undefined
}

export function createViewState(first: Partial<ViewState> = {}): Store<ViewState> {
  return new Store<ViewState>({
    zoom: 'fit',
    shownZoom: 1,
    isSpread: false,
    turns: 0,
    page: 0,
    top: { page: 0, y: 0 },
    goal: undefined,
    wayBack: [],
    isChoosingPage: false,
    left: undefined,
    right: undefined,
    isGrid: false,
    pickedPages: [],
    finding: 0,
    hits: [],
    hit: -1,
    tool: 'select',
    placing: undefined,
    highlightColor: USUAL_COLOR,
    penTool: 'ink',
    penColor: [0.12, 0.36, 0.66],
    penWidthPt: 2,
    textSizePt: 12,
    selection: undefined,
    cursor: undefined,
    selected: undefined,
    pointed: undefined,
    editing: undefined,
    shownNote: undefined,
    writing: undefined,
    isChangingPages: false,
    signedChange: undefined,
    dialog: undefined,
    signatureField: undefined,
    failure: undefined,
    ...first,
  })
}
