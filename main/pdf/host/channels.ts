// What the page of the PDF editor asks of its host, and what the host tells it.

import { channelTable, form } from '../../../runtime/channel-table'
import type {
  PageImageEntry,
  PageImageRequest,
  PagePreviewRequest,
  PdfEditFace,
  PdfSaveRequest,
  PdfSkips,
  PdfTextEdit,
  PdfTextEditCheck,
} from '../edit/channels'

export interface PdfFile {
  path: string
  bytes: Uint8Array
  /** What `keepUnsaved` was given before the program was killed, when the user wants it back. */
  unsaved?: string
}

/** Without an error the user has decided not to save. */
export type PdfSaveResult = ({ ok: true; path: string } & PdfSkips) | { ok: false; error?: string }

/** What the user chose in the menu bar; the page does it. */
export type PdfCommand = 'save' | 'save-as' | 'undo' | 'redo' | 'print' | 'zoom-in' | 'zoom-out' | 'zoom-reset'

export const PDF = channelTable('pdf', {
  requests: {
    /** The file of the tab, asked whenever the page loads. Fails when it cannot be read. */
    readFile: form<() => PdfFile>(),
    /** As the page's file is now, after a save. */
    readSaved: form<() => Uint8Array>(),
    /** Applied to the file as the page has it, whose path the request names. */
    save: form<(request: PdfSaveRequest) => PdfSaveResult>(),
    /** Where the user wants it; the page shows that file from then on. */
    saveAs: form<(request: PdfSaveRequest) => PdfSaveResult>(),
    /** The changes in the page's own words, for the case of a crash. */
    keepUnsaved: form<(changes: string) => boolean>(),
    /** The system's name for the user; empty when it has none. */
    readUserName: form<() => string>(),
    /** On paper, with changes that are not saved. False when the user cancelled. */
    print: form<(request: PdfSaveRequest) => boolean>(),

    // What edits inside the pages need to know. They are saved like everything else.
    /** One answer for each edit, in their order. */
    checkTextEdits: form<(edits: PdfTextEdit[]) => PdfTextEditCheck[]>(),
    /** The families that text can be set in. */
    listEditFonts: form<() => string[]>(),
    /** Whether some font has all letters, not necessarily the one that is named. */
    canDrawText: form<(text: string, face?: PdfEditFace) => boolean>(),
    listPageImages: form<() => PageImageEntry[]>(),
    /** A PNG; nothing when no picture is there. */
    drawPageImage: form<(request: PageImageRequest) => Uint8Array | undefined>(),
    /** A PNG; nothing when there is nothing to draw. */
    drawPagePreview: form<(request: PagePreviewRequest) => Uint8Array | undefined>(),
  },
  messages: {
    /** Sent whenever it changes; a page that has just loaded has none. */
    reportUnsaved: form<(isUnsaved: boolean) => void>(),
  },
  events: {
    command: form<PdfCommand>(),
  },
})
