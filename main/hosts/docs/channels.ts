// What the page of the docs editor asks of its host, and what the host tells it.

import type { DocumentDefaults } from '../../../common/service-input'
import { channelTable, form } from '../../../runtime/channel-table'
import type { DocumentPasswordHash } from '../../files/office-encryption/channels'
import type { VerticalMetrics } from '../../fonts/channels'

/** A document's bytes, ready for the engine: decrypted, and the autosaved ones when the user restored them. */
export interface DocsOpenResult {
  path: string
  /** For the user's eyes. */
  name: string
  data: Uint8Array
  /** SHA-256 of the file as it lies on disk, in hexadecimal digits. */
  hash: string
  /** The file on disk has a password. */
  encrypted: boolean
  /** `data` holds changes that were never saved: the document is dirty from the start. */
  recovered?: true
}

/** The page asks the user for the password and comes back with `openWithPassword`. */
export interface PasswordRequest {
  needsPassword: true
  path: string
  name: string
}

/** Nothing when the user cancelled, there is no such file, or it is no DOCX. */
export type OpenReply = DocsOpenResult | PasswordRequest | null

export type PasswordOpenReply =
  | { ok: true; result: DocsOpenResult }
  /** The error is a sentence for the user. */
  | { ok: false; reason: 'wrong-password' | 'damaged' | 'error'; error: string }

export type SaveReply =
  /** `passwordIntentPending`: the user changed the password while the document was written, so it must be saved once more. */
  | { ok: true; passwordIntentPending: boolean }
  /** "external-modified": another program has changed the file; the user, if asked, chose to keep that. */
  | { ok: false; reason?: 'external-modified'; error?: string }

/** Refused without an error: the user cancelled. */
export type SaveAsReply = { ok: true; path: string; passwordIntentPending: boolean } | { ok: false; error?: string }

export interface Ok {
  ok: boolean
}

/** What a new document begins with: the page puts it into a blank one. */
export interface AiDocContent {
  title: string
  html: string
  project?: { uuid: string; name: string }
  revisions?: true
  layout?: 'report'
}

/**
 * What a new document begins with: words for a blank one, or all of it. One without a title begins as every new document of this user
 * does: nothing is lost with it before he writes.
 */
export type NewDocContent = AiDocContent | WholeDocument

export interface WholeDocument {
  title?: string
  document: Uint8Array
  /** A sentence for the user, who sees it once the document is open. */
  remark?: string
}

/** Refused without an error: the user cancelled. */
export type FileReply = { ok: true; path: string } | { ok: false; error?: string }

export interface PickedImage {
  base64: string
  mime: string
  name: string
}

/**
 * Pages of the document, laid out: a whole HTML document that needs nothing from outside (pictures and fonts as "data:" addresses)
 * and no scripts. It is printed without margins and with backgrounds.
 */
export interface PrintablePages {
  html: string
  /** One size for every page; without it the sizes are those of the "@page" rules in the document's own style. */
  widthTwips?: number
  heightTwips?: number
}

/** A document with a password is only named. */
export interface PdfPart {
  name: string
  kind: 'docx' | 'pdf' | 'protected'
  data: Uint8Array
}

export interface DocsWindow {
  id: string
  title: string
  focused: boolean
}

/** What the page tells of itself, for the menu bar. */
export interface MenuState {
  /** What the page can do: the menus offer no other commands. */
  commands: readonly DocsCommand[]
  /** Both are shown as check marks in the View menu. */
  aiSidebar: boolean
  darkCanvas: boolean
}

/** What the user chose in the menu bar; the page does it. */
export type DocsCommand =
  | 'save'
  | 'save-as'
  | 'new-from-template'
  | 'save-as-template'
  | 'page-setup'
  | 'export-pdf'
  | 'inspect-document'
  | 'print'
  | 'undo'
  | 'redo'
  | 'find'
  | 'zoom-in'
  | 'zoom-out'
  | 'zoom-100'
  | 'zoom-page-width'
  | 'zoom-whole-page'
  | 'toggle-ai'
  | 'toggle-dark'
  | 'insert-table'
  | 'insert-image'
  | 'insert-page-break'
  | 'insert-link'
  | 'insert-equation'
  | 'insert-comment'
  | 'bold'
  | 'italic'
  | 'underline'
  | 'align-left'
  | 'align-center'
  | 'align-right'
  | 'align-justify'
  | 'font-dialog'
  | 'paragraph-dialog'
  | 'word-count'
  | 'compare'
  | 'ai-proofread'
  | 'shortcuts'

export const DOCS = channelTable('docs', {
  requests: {
    /** Nothing when the family is not installed. */
    fontMetrics: form<(family: string) => VerticalMetrics | null>(),

    /** Signs changes and comments. Nothing when nobody is known. */
    author: form<() => string | null>(),

    /** The document that the tab shows, asked whenever the page loads; fails with a sentence for the user. Nothing for one without a file. */
    pendingOpen: form<() => OpenReply>(),
    /** True when the page begins with a blank document, which has no file yet. */
    newBlank: form<() => boolean>(),
    /** How the blank document looks; what is missing is the house style. */
    documentDefaults: form<() => DocumentDefaults>(),
    /** What the blank document is to hold. */
    aiContent: form<() => NewDocContent | null>(),
    /**
     * What `writeRecovery` has kept of a document without a file whose page or program ended before its first save. It takes the place
     * of the blank document, dirty from the start.
     */
    keptWork: form<() => WholeDocument | null>(),
    /** Lets the user choose a document for this page. Fails with a sentence for the user, like the next. */
    openDocument: form<() => OpenReply>(),
    openPath: form<(path: string) => OpenReply>(),
    openWithPassword: form<(path: string, password: string) => PasswordOpenReply>(),
    /** For the next save; null takes the password away. Without a path: of the document that has no file yet. */
    setPassword: form<(path: string | null, password: string | null) => Ok>(),
    /**
     * The hash by which a document knows the password that it asks for before it may be changed. `like` is what the document says of its
     * own: the hashes are equal when the passwords are. Fails for hashes that no program makes today.
     */
    passwordHash: form<(password: string, like?: Omit<DocumentPasswordHash, 'hash'>) => DocumentPasswordHash>(),

    /**
     * An autosave asks the user nothing. `missing` are words on the page that the bytes lack: the file then stays as it is, and the bytes are
     * kept as a recovery copy.
     */
    save: form<(path: string, bytes: Uint8Array, isAutosave?: boolean, missing?: string) => SaveReply>(),
    /**
     * Keeps unsaved work in case that the program or the page ends: it is offered when the document is opened next, that of a document
     * without a file (null) when the program starts next. Refused while a first password waits for its save: save then.
     */
    writeRecovery: form<(path: string | null, bytes: Uint8Array) => Ok>(),
    saveAs: form<(suggestedName: string, bytes: Uint8Array, sourcePath: string | null, missing?: string) => SaveAsReply>(),
    /** The first save of a document without a file: into the user's folder for documents, without a question. */
    saveAsNew: form<(suggestedName: string, bytes: Uint8Array, missing?: string) => SaveAsReply>(),
    /** Newest first. */
    recentFiles: form<() => string[]>(),

    /**
     * `png` is the same picture for programs that take no other kind. `meta` is a JSON text that comes back as the attribute
     * "data-image-meta" when the picture is pasted into a document; its `imageWidthPx` and `imageHeightPx` set the size.
     */
    copyImage: form<(dataUrl: string, png: Uint8Array, meta?: string) => boolean>(),

    /** After a press: what the clipboard holds comes as if by its keys. */
    paste: form<() => void>(),

    /** The user names the other version; a new tab then shows what has changed between the two. */
    compare: form<(name: string, bytes: Uint8Array) => void>(),

    /** Lets the user choose a printer. Refused without an error: the user cancelled. */
    print: form<(pages: PrintablePages, title: string) => { ok: boolean; error?: string }>(),
    /** Asks for a place unless one is given that the user chose before; then opens the file. */
    exportPdf: form<(suggestedName: string, pages: PrintablePages, path?: string) => FileReply>(),
    printToPdf: form<(pages: PrintablePages) => { ok: true; pdf: Uint8Array } | { ok: false; error?: string }>(),
    /** Before work that takes long. Null when the user cancels. */
    choosePdfPlace: form<(suggestedName: string) => string | null>(),
    /** One file with the pages of all, else as `exportPdf`. */
    saveMergedPdf: form<(suggestedName: string, pdfs: Uint8Array[], path?: string) => FileReply>(),

    /** A new tab: blank, or with the document even when another tab shows it. */
    newWindow: form<(path?: string) => void>(),
    listWindows: form<() => DocsWindow[]>(),
    focusWindow: form<(id: string) => void>(),
  },
  asking: {
    /** Offers pictures of the kinds that a document can hold: PNG, JPEG and GIF. */
    pickImage: form<() => PickedImage | null>(),
    /** Lets the user choose documents that are to go into the same PDF. */
    pickForPdf: form<() => PdfPart[]>(),
  },
  messages: {
    /** Sent when the page has loaded, and whenever it changes. */
    reportMenuState: form<(state: MenuState) => void>(),
  },
  events: {
    command: form<DocsCommand>(),
    /** The tab is gone and the page ends: stop autosaving. */
    teardown: form<undefined>(),
  },
  questions: {
    /** The document with all that is not saved; nothing before it is open. */
    shownDocument: form<() => Uint8Array | null>(),
  },
})
