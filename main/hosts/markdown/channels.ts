// What the page of the Markdown editor asks of its host, and what the host tells it.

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
  /** Sources of pictures that the page knows, as written in the text. */
  imageSources?: string[]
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

export type ExportResult = { ok: true; path: string } | { ok: true; canceled: true } | { ok: false; error: string }

export interface MarkdownDocxExportRequest {
  bytes: Uint8Array
  suggestedName: string
  /** Opened in the docs editor at once, else saved where the user wants it. */
  mode: 'save' | 'openInDocs'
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

export type MarkdownCommand = 'save' | 'save-as' | 'export-docx' | 'export-pdf' | 'open-in-docs' | 'print'

export const MARKDOWN_CHANNELS = {
  getDocument: 'markdown:get-document',
  save: 'markdown:save',
  pickImage: 'markdown:pick-image',
  saveImage: 'markdown:save-image',
  readImage: 'markdown:read-image',
  exportDocx: 'markdown:export-docx',
  exportPdf: 'markdown:export-pdf',
  print: 'markdown:print',
} as const

export interface MarkdownRequests {
  /** The document that the tab shows, asked whenever the page loads. Nothing for one without a file; fails when it cannot be read. */
  [MARKDOWN_CHANNELS.getDocument]: () => MarkdownDocument | null
  [MARKDOWN_CHANNELS.save]: (request: MarkdownSaveRequest) => MarkdownSaveResult
  /** Pictures become files beside the document, so it must have one. The answer is the source to write; nothing when the user cancelled. */
  [MARKDOWN_CHANNELS.pickImage]: () => string | null
  /** The extension is one of png, jpg, jpeg and gif; nothing for others. */
  [MARKDOWN_CHANNELS.saveImage]: (bytes: Uint8Array, extension: string) => string | null
  /** For the export to Word: only pictures that such a document can hold. */
  [MARKDOWN_CHANNELS.readImage]: (source: string) => ReadImage | null
  [MARKDOWN_CHANNELS.exportDocx]: (request: MarkdownDocxExportRequest) => ExportResult
  [MARKDOWN_CHANNELS.exportPdf]: (document: PrintableDocument) => ExportResult
  [MARKDOWN_CHANNELS.print]: (document: PrintableDocument) => ExportResult
}

/** Messages of the page that want no answer. */
export const MARKDOWN_MESSAGES = {
  /** Sent whenever it changes; a page that has just loaded has none. */
  dirtyState: 'markdown:dirty-state',
  closeSaved: 'markdown:close-saved',
  /** Sent now and then while there are unsaved changes. */
  unsavedText: 'markdown:unsaved-text',
} as const

export interface MarkdownMessages {
  [MARKDOWN_MESSAGES.dirtyState]: (isDirty: boolean) => void
  [MARKDOWN_MESSAGES.closeSaved]: (isSaved: boolean) => void
  [MARKDOWN_MESSAGES.unsavedText]: (text: string) => void
}

export const MARKDOWN_EVENTS = {
  command: 'markdown:command',
  renamed: 'markdown:renamed',
  /** Save, with dialogs if need be, and answer with `closeSaved` within two minutes. */
  askCloseSave: 'markdown:ask-close-save',
  /** The user wants no copy of the unsaved text as it is now. */
  givenUp: 'markdown:given-up',
} as const

export interface MarkdownEvents {
  [MARKDOWN_EVENTS.command]: MarkdownCommand
  /** The document's new path. */
  [MARKDOWN_EVENTS.renamed]: string
  [MARKDOWN_EVENTS.askCloseSave]: undefined
  [MARKDOWN_EVENTS.givenUp]: undefined
}

/** Addresses of this scheme show the pictures beside a document; their path is the file's. */
export const IMAGE_SCHEME = 'md-asset'
