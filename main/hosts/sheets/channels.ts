// What the page of the workbook editor asks of its host, and what the host tells and asks the page. The records with cells, edits and
// exports are those of the contract.

import { channelTable, form } from '../../../runtime/channel-table'
import type {
  WorkbookExportCsvRequest,
  WorkbookExportPdfRequest,
  WorkbookFile,
  WorkbookFormulaCellsRequest,
  WorkbookMediaRequest,
  WorkbookMediaResult,
  WorkbookPivotDefinition,
  WorkbookPivotRequest,
  WorkbookRangeRequest,
  WorkbookRangeResult,
  WorkbookRecalcRequest,
  WorkbookRecalcResult,
  WorkbookRefusal,
  WorkbookSaveEditsAbort,
  WorkbookSaveEditsBegin,
  WorkbookSaveEditsChunk,
  WorkbookSaveRequest,
  WorkbookSaveResult,
  WorkbookSheetRequest,
  WorkbookSheetResult,
} from '../../xlsx/contract'

/** A picture to insert. */
export interface LocalPicture {
  mediaType: 'image/png' | 'image/jpeg' | 'image/gif'
  base64: string
}

/** `saveAsXlsxInstead`: the user wants to keep the formulas, so the page goes on as with "Save As". */
export type CsvExportResult = { canceled: true; saveAsXlsxInstead?: true } | { canceled: false; path: string }

/** What becomes of a workbook that came from a text file. "xlsx": the page goes on as with "Save As". */
export type CsvSaveChoice = 'csv' | 'xlsx' | 'cancel'

/** Unsaved work of an earlier session, with the words of the question. */
export interface RecoveryOffer {
  title: string
  body: string
  restoreLabel: string
  discardLabel: string
  fileName: string
  savedAtMs: number
}

/** "later": closed without a button, so nothing is decided and the copy stays. */
export type RecoveryAnswer = 'restore' | 'discard' | 'later'

/** What the user chose in the menu bar; the page does it. */
export const SHEETS_COMMANDS = ['save', 'save-as', 'export-pdf', 'export-csv', 'print', 'undo', 'redo'] as const
export type SheetsCommand = (typeof SHEETS_COMMANDS)[number]

export const SHEETS = channelTable('sheets', {
  requests: {
    /**
     * The workbook of the tab, asked whenever the page loads; its earlier sessions end. `path` is the user's file, also for text files and
     * old workbooks, which are converted behind it; it is missing for a new workbook that no file could be made for. Fails with a sentence
     * for the user.
     */
    openWorkbook: form<() => WorkbookFile>(),
    /** Whether a save could write the workbook as it is now: null, or why it could not. */
    findRefusal: form<(request: WorkbookSaveRequest) => WorkbookRefusal | null>(),
    /**
     * The workbook as a save would write it now, opened for reading and calculating only: for changes that `recalculate` cannot follow.
     * Saves go on naming the session of `openWorkbook`, with all edits since then. Close it when it is outdated.
     */
    openDraft: form<(request: WorkbookSaveRequest) => WorkbookFile | { refused: WorkbookRefusal }>(),
    closeWorkbook: form<(sessionId: string) => void>(),

    readRange: form<(request: WorkbookRangeRequest) => WorkbookRangeResult>(),
    /** The text of `PackedCells`, as bytes: these cross by themselves, while texts are written anew on each part of the way. */
    readCells: form<(request: WorkbookRangeRequest) => Uint8Array>(),
    /** What belongs to a sheet beside its cells. */
    readSheet: form<(request: WorkbookSheetRequest) => WorkbookSheetResult>(),
    /** The text of `WorkbookFormulaCellsResult`, as bytes too. */
    readFormulaCells: form<(request: WorkbookFormulaCellsRequest) => Uint8Array>(),
    /** Calculates over the session's cells and the given edits, which no save has to have written. */
    recalculate: form<(request: WorkbookRecalcRequest) => WorkbookRecalcResult>(),
    readMedia: form<(request: WorkbookMediaRequest) => WorkbookMediaResult>(),
    readPivotDefinition: form<(request: WorkbookPivotRequest) => WorkbookPivotDefinition>(),

    /**
     * The path is absolute, or begins with "~/". The user is asked, unless he has given the file to the page; nothing when he refuses.
     * Fails with a sentence for him.
     */
    readPicture: form<(path: string) => LocalPicture | null>(),

    /**
     * Afterwards only the session of the answer is valid, or, with `keepsSession`, only the one that was saved: then the next save sends
     * everything again, and what was undone is as in the file that was opened. For a text file, `csvContent` is the sheet that it was
     * opened as: fields separated by commas and quoted where they must be, rows ended by line feeds. The file keeps its own way of
     * writing them.
     */
    save: form<(request: WorkbookSaveRequest, keepsSession?: boolean) => WorkbookSaveResult>(),
    /**
     * More than a few thousand cell edits come ahead of the save, the recovery copy or the draft that names their transfer, and are used
     * up by it: in small chunks, since checking a chunk holds the program up for as long as it takes. Their text crosses as bytes, like
     * that of `readCells`.
     */
    beginSaveEdits: form<(transfer: WorkbookSaveEditsBegin) => void>(),
    addSaveEdits: form<(place: Omit<WorkbookSaveEditsChunk, 'editsJson'>, editsJson: Uint8Array) => void>(),
    abortSaveEdits: form<(transfer: WorkbookSaveEditsAbort) => void>(),
    /** False when none could be made, or the workbook gets none: a text file, an old workbook, a very large sheet. */
    writeRecoveryCopy: form<(request: WorkbookSaveRequest) => boolean>(),
    /** Gives a new workbook its first words as its name, once. The page hears of it by `onRenamed`. False when it keeps its name. */
    nameUntitled: form<(words: string) => boolean>(),

    /** Before the pages are drawn, which may take a while. Nothing when the user cancelled. */
    choosePdfPlace: form<(name: string) => string | null>(),
    /**
     * The first pages of a long sheet, part by part, before those that come with `exportPdf` or `print`. Each part becomes a PDF at once:
     * the browser that prints takes 4 MB for each page that it is given.
     */
    printPart: form<(printingId: string, request: WorkbookExportPdfRequest) => void>(),
    /** Answers the path; nothing when the user cancelled. The PDF is shown in a tab. */
    exportPdf: form<(request: WorkbookExportPdfRequest, place: string) => string | null>(),
    /** On paper. False when the user cancelled. */
    print: form<(request: WorkbookExportPdfRequest) => boolean>(),
    exportCsv: form<(request: WorkbookExportCsvRequest) => CsvExportResult>(),
    /** Before a save would lose what a text file cannot hold. */
    askCsvFormat: form<() => CsvSaveChoice>(),
    /** As if the user had pressed its keys: for the page's own menu, since no page reads the clipboard by itself. Only after a press. */
    paste: form<() => void>(),
  },
  asking: {
    /** Nothing when the user cancelled. */
    pickPicture: form<() => LocalPicture | null>(),
  },
  messages: {
    /** Sent whenever it changes; a page that has just loaded has none. */
    reportPendingEdits: form<(count: number) => void>(),
    /** What the menu bar may offer. */
    reportCommands: form<(commands: SheetsCommand[]) => void>(),
    /** The user does not want to wait: `recalculate` fails. */
    stopCalculating: form<() => void>(),
  },
  events: {
    command: form<SheetsCommand>(),
  },
  questions: {
    /** While the workbook opens. */
    restoreWork: form<(offer: RecoveryOffer) => RecoveryAnswer>(),
  },
})
