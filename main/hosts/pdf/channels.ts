// What the page of the PDF editor asks of its host, and what the host tells it.

import type { OfficeFormat } from '../../pdf/convert'
import { channelTable, form } from '../../../runtime/channel-table'
import type {
  ChangedPage,
  ChangedPageRequest,
  PageImageEntry,
  PageImageRequest,
  PdfSaveRequest,
  PdfSkips,
  PdfStaticFormFill,
  PdfTextEdit,
  PdfTextEditCheck,
  PdfTextInsert,
  PdfEditSkip,
} from '../../pdf/edit/channels'

export interface PdfFile {
  path: string
  /** To these all changes of the page are applied, also after saves. */
  bytes: Uint8Array
  /** Texts, ticks and crosses that were put on the pages and saved. */
  formFills: PdfStaticFormFill[]
  /** Blank, and not named yet. */
  isNew: boolean
  /** What `keepUnsaved` was given before the program was killed, when the user wants it back. */
  unsaved?: string
}

/** Without an error the user has decided not to save. */
export type PdfSaveResult = PdfResult<{ path: string } & PdfSkips>

/**
 * New pages come behind all others of the document that the page has read, so that its changes stay right; the page says with them where
 * they belong. The file gets them with the next save. `before` is the page of the document that follows them: their bookmarks come there.
 */
export type PageInsertion =
  /** The user picks the file. */
  | { do: 'insert-file'; before: number }
  /** As large as the page `like`. */
  | { do: 'insert-blank'; before: number; like: number }

/** At once in the file, with all changes that are not saved yet. `pages` count the pages as the user has arranged them. */
export type PageChange =
  /** All pages of a file that the user picks come in place of these. */
  | { do: 'replace'; pages: number[] }
  /** The size of all pages, in points, as they are shown. */
  | { do: 'resize'; width: number; height: number }
  /** `part`: left, top, right and bottom from 0 to 1, as the page is shown. */
  | { do: 'crop'; pages: number[]; part: [number, number, number, number] }

export type PagesChanged = Pick<PdfFile, 'formFills'> & PdfSkips

/** Another document, made of this one with all changes that are not saved yet. */
export type NewPdf =
  | { do: 'extract'; pages: number[] }
  /** With files that the user picks. */
  | { do: 'merge' }
  /** 2 to 16 pages on each sheet. */
  | { do: 'sheets'; perSheet: number; direction: 'horizontal' | 'vertical'; separator: boolean }
  /** Each page cut into 2, 4 or 9. */
  | { do: 'tiles'; perPage: number }

/** Without an error the user has cancelled. */
export type PdfResult<Done = object> = ({ ok: true } & Done) | { ok: false; error?: string }

/** Kept for documents to come. A picture is a data URL, a stroke x, y, x, y and so on. */
export type SignatureData = { width: number; height: number } & ({ kind: 'image'; image: string } | { kind: 'strokes'; paths: number[][] })

export interface SavedSignature {
  id: string
  createdAt: number
  data: SignatureData
}

/** A file made of some of the document's pages. */
export interface PdfPart {
  /** For its name; may be empty. */
  title: string
  pages: number[]
}

export interface ScanText {
  text: string
  /** Four numbers for each code unit: left, top, right and bottom, as parts of the page as it is shown. Line ends have none. */
  boxes: number[]
  /** The page lies askew: so far does each line go down, for its length. Its boxes are turned by the page's middle to lie straight. */
  tilt?: number
  /** As handwriting and foreign letters are. */
  isDoubtful?: boolean
}

export interface PickedPicture {
  bytes: Uint8Array
  /** Empty for a kind that is not known. */
  type: string
}

/** What the user chose in the menu bar; the page does it. */
export type PdfCommand = 'save' | 'save-as' | 'undo' | 'redo' | 'print' | 'zoom-in' | 'zoom-out' | 'zoom-reset'

export const PDF = channelTable('pdf', {
  requests: {
    /** The file of the tab, asked whenever the page loads. Fails when it cannot be read. */
    readFile: form<() => PdfFile>(),
    /** The document to which changes are applied from now on, after `insertPages` and `changePages`. */
    readChanged: form<() => Uint8Array>(),
    /** Applied to the document as the page read it, whose path the request names. */
    save: form<(request: PdfSaveRequest) => PdfSaveResult>(),
    /** Where the user wants it; the page shows that file from then on. */
    saveAs: form<(request: PdfSaveRequest) => PdfSaveResult>(),
    /** The changes in the page's own words, for the case of a crash. */
    keepUnsaved: form<(changes: string) => boolean>(),
    /** A blank document that was just saved takes its name from its first words. False when it keeps the one that it has. */
    nameUntitled: form<(words: string) => boolean>(),
    /** As the service knows the user, else as the system does; empty when nobody has a name for him. */
    readUserName: form<() => string>(),
    /** On paper, with changes that are not saved. False when the user cancelled. */
    print: form<(request: PdfSaveRequest) => boolean>(),

    insertPages: form<(insertion: PageInsertion) => PdfResult<{ inserted: number }>>(),

    // Pages change for good.
    changePages: form<(request: PdfSaveRequest, change: PageChange) => PdfResult<PagesChanged>>(),
    /** Opens it. */
    makePdf: form<(request: PdfSaveRequest, wanted: NewPdf) => PdfResult>(),

    // The newest first. Each answers the whole list.
    listSignatures: form<() => SavedSignature[]>(),
    addSignature: form<(data: SignatureData) => SavedSignature[]>(),
    removeSignature: form<(id: string) => SavedSignature[]>(),

    // What edits inside the pages need to know. They are saved like everything else.
    /** One answer for each edit, in their order. */
    checkTextEdits: form<(edits: PdfTextEdit[]) => PdfTextEditCheck[]>(),
    /** Those that a save could not write, and why. */
    checkTextInserts: form<(inserts: PdfTextInsert[]) => PdfEditSkip[]>(),
    /** How many letters the texts of the form may have, by the names of their fields. */
    listFieldLimits: form<() => Record<string, number>>(),
    /** The families that text can be set in. */
    listEditFonts: form<() => string[]>(),
    listPageImages: form<() => PageImageEntry[]>(),
    /** A PNG; nothing when no picture is there. */
    drawPageImage: form<(request: PageImageRequest) => Uint8Array | undefined>(),
    /** With changes that are not saved, and why some of them cannot be. */
    drawChangedPage: form<(request: ChangedPageRequest) => ChangedPage>(),

    /**
     * What is written on the picture of a page, a PNG; nothing where this computer has no program that reads. The page numbers its readings,
     * hears how far they are, and can stop them.
     */
    readScan: form<(reading: number, picture: Uint8Array) => ScanText | undefined>(),
  },
  asking: {
    /** Nothing when the user cancelled. */
    pickPicture: form<() => PickedPicture | null>(),
    /** As a document of another program, which then opens in a tab of its own. Unsaved changes are saved first. */
    exportAs: form<(format: OfficeFormat) => void>(),
    /** Into a folder that the user picks. `parts`: so many pages each, or these. */
    splitPdf: form<(request: PdfSaveRequest, parts: number | PdfPart[]) => PdfResult>(),
    exportPictures: form<(request: PdfSaveRequest, pages: number[]) => PdfResult>(),
  },
  messages: {
    /** The user has opened the document with it. */
    reportPassword: form<(password: string) => void>(),
    /** The service has read the scans of the file: by page. Exports have their words then. */
    reportScanTexts: form<(texts: string[]) => void>(),
    stopReading: form<(reading: number) => void>(),
  },
  events: {
    command: form<PdfCommand>(),
    /** How much of the picture is read, from 0 to 1. */
    scanProgress: form<{ reading: number; share: number }>(),
  },
})
