// What the parts of the host share.

import type { View } from '../../../runtime/types'
import type { EditorShell } from '../../shell'
import type { OpenFile, OpenFiles, PageRecords } from '../shared'
import type { SheetsCommand } from './channels'
import { SaveEditsTransferStore } from './saving/save-edits-transfer-store'
import type { PrivateCopies } from './sessions/private-copies'
import type { XlsxSidecarClient } from './sessions/sidecar-client'

export interface SheetsContext {
  readonly shell: EditorShell
  /** The name of whoever works here, where he has told it. */
  readonly author: () => Promise<string | null> | string | null
  /** One for all tabs. */
  readonly helper: XlsxSidecarClient
  readonly copies: PrivateCopies
  readonly files: OpenFiles
  readonly views: PageRecords<SheetsView>
}

/** What is kept for each page of the editor. */
export interface SheetsView {
  readonly page: View
  /** The user's. */
  readonly file: OpenFile
  /** Missing until the first save of a workbook that no file could be made for. */
  readonly path: string | undefined
  /** Missing while none is open. */
  workbook?: OpenWorkbook
  /** Everything that the helper has open for the page: the workbook, and drafts of it. */
  readonly sessions: Map<string, WorkbookSession>
  readonly transfers: SaveEditsTransferStore
  /** As the page told it last, like `commands`. */
  pendingEdits: number
  commands: readonly SheetsCommand[]
  /** Calculations that the user may end. */
  readonly calculations: Set<AbortController>
  /** The PDFs of a long sheet's first pages, until the last ones come; or until another is printed, when they never do. */
  printed?: { readonly id: string; readonly pdfs: readonly Uint8Array[] }
  /** Chosen by the user before the page has made the file: each is written once, as what it was chosen for. */
  readonly chosenPlaces: { readonly pdf: Set<string>; readonly csv: Set<string> }
}

export interface OpenWorkbook {
  /** From which saves begin. */
  readonly session: WorkbookSession
  /** What the user's file is. Old workbooks stay as they are, and are saved elsewhere. */
  readonly format: 'workbook' | 'csv' | 'old'
  /** The content comes from a recovery copy: the file has less. */
  readonly isRestored: boolean
  /** Very large sheets take too long to be kept safe every half minute. */
  readonly hasRecovery: boolean
  /** What only a text file has: the sheet that it is, and the file as it was when it said the same as the session. It may have gone since. */
  readonly csv?: { sheetId: string; original: Uint8Array }
}

export interface WorkbookSession {
  readonly id: string
  /** The private copy that the helper has open: what other programs do to the user's file does not reach it. */
  readonly snapshotPath: string
  /** By the ids that pages know. */
  readonly sheetNames: ReadonlyMap<string, string>
  /** The list of texts is damaged. */
  readonly lacksTexts: boolean
  /** Some of its pictures are. */
  readonly lacksPictures: boolean
  /** Other programs refuse some of its parts as they are stored. */
  readonly isMended: boolean
}

export function createSheetsView(page: View, file: OpenFile): SheetsView {
  return {
    page,
    file,
    get path() {
      return file.path
    },
    sessions: new Map(),
    transfers: new SaveEditsTransferStore(),
    pendingEdits: 0,
    commands: [],
    calculations: new Set(),
    chosenPlaces: { pdf: new Set(), csv: new Set() },
  }
}

export function sessionOf({ sessions }: SheetsView, id: string): WorkbookSession {
  const session = sessions.get(id)
  if (!session) throw new Error('Unknown workbook session.')
  return session
}
