// What the page of the Markdown editor asks of its host, and what the host tells it.

import { channelTable, form } from '../../../runtime/channel-table'

export interface MarkdownDocument {
  /** Missing while there is no file. */
  path?: string
  /** Line ends are as in the file. */
  text: string
  /** The program was killed before this was saved. */
  unsavedText?: string
}

export interface MarkdownSaveRequest {
  text: string
  mode: 'save' | 'saveAs'
  /** For a document that has no file yet: it is then saved without a question. */
  suggestedName?: string
}

export interface ImageRewrite {
  /** As the document wrote it. */
  from: string
  to: string
}

export type MarkdownSaveResult =
  /** `imageRewrites`: in another folder the pictures have other names. The file has them already, the page's text does not. */
  { ok: true; path: string; imageRewrites?: ImageRewrite[] } | { ok: true; canceled: true } | { ok: false; error: string }

/** `leftOut` are the sources of pictures that are not in it, since they were not found. */
export type ExportResult = { ok: true; path: string; leftOut?: string[] } | { ok: true; canceled: true } | { ok: false; error: string }

/** The text as a Word document. */
export interface WordCopy {
  bytes: Uint8Array
  suggestedName: string
}

/** A whole HTML document that needs nothing from outside but the document's pictures, and its name. */
export interface PrintableDocument {
  html: string
  suggestedName: string
}

export interface ReadImage {
  bytes: Uint8Array
  mime: string
}

/** From `tookChanges` on the text is the one that the page shows. */
export type FileChange = { text: string } | { isGone: true }

export type MarkdownCommand = 'save' | 'save-as' | 'export-docx' | 'export-pdf' | 'print'

export const MARKDOWN = channelTable('markdown', {
  requests: {
    /** The document that the tab shows, asked whenever the page loads. Nothing for one without a file; fails when it cannot be read. */
    getDocument: form<() => MarkdownDocument | null>(),
    /** What others have done to the file since the page read or wrote it; nothing when all is as it was. */
    readChanges: form<() => FileChange | null>(),
    /** For the case of a crash. False when it has to be tried again. */
    keepUnsaved: form<(text: string) => boolean>(),
    save: form<(request: MarkdownSaveRequest) => MarkdownSaveResult>(),
    /** The extension is one of png, jpg, jpeg and gif; nothing for others. */
    saveImage: form<(bytes: Uint8Array, extension: string) => string | null>(),
    /** For the export to Word: only pictures that such a document can hold. */
    readPicture: form<(source: string) => ReadImage | null>(),
    exportDocx: form<(document: WordCopy) => ExportResult>(),
    exportPdf: form<(document: PrintableDocument) => ExportResult>(),
    print: form<(document: PrintableDocument) => ExportResult>(),
    /** Where the link leads by which the user has come, asked when the page has loaded or gets the keyboard. */
    takeLinkedPlace: form<() => string | null>(),
  },
  asking: {
    /** Pictures become files beside the document, so it must have one. The answer is the source to write; nothing when the user cancelled. */
    pickImage: form<() => string | null>(),
  },
  leading: {
    /** Opens the file that a link of the text names, when the user has just pressed it. The host tells him of one that is missing. */
    openLinkedFile: form<(name: string, place?: string) => void>(),
  },
  messages: {
    tookChanges: form<() => void>(),
  },
  events: {
    command: form<MarkdownCommand>(),
  },
  questions: {
    /** Nothing when the user has stopped it, or has been told why it fails. */
    wordCopy: form<() => WordCopy | null>(),
  },
})

/** Addresses of this scheme show the pictures beside a document; their path is the file's. */
export const IMAGE_SCHEME = 'md-asset'
