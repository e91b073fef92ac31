// The text of a document as the service reads it, scans included.

export interface DocumentTextValue {
  documentId: string
  versionId: number | null
  /** How the service came by the text, in its own words. */
  method: string | null
  pageCount: number | null
  /** The length of `text`. */
  chars: number
  text: string
  /** Nothing when the service marks no pages in this text. */
  pages: string[] | null
  /** The service had the document already. */
  reused: boolean
}

export type DocumentTextErrorCode =
  /** The user wants to be asked before a file is sent. */
  | 'needs-consent'
  | 'not-authorized'
  | 'signed-out'
  | 'reauthorize'
  | 'offline'
  | 'not-found'
  | 'too-large'
  /** Too many requests in a row. */
  | 'busy'
  /** The plan's quota is used up. */
  | 'quota'
  | 'unsupported'
  | 'cancelled'
  | 'timeout'
  | 'failed'

export type DocumentTextResult =
  | { ok: true; value: DocumentTextValue }
  | { ok: false; code: DocumentTextErrorCode; message: string | null; documentId: string | null }

export interface DocumentTextProgress {
  path: string
  phase: 'checking' | 'uploading' | 'processing' | 'ready' | 'failed'
  documentId: string | null
  reused: boolean
  pageCount: number | null
  /** 0 before the text is there. */
  chars: number
  method: string | null
  error: { code: DocumentTextErrorCode; message: string | null } | null
}

/** "ask": a file that the service does not know yet is sent only with the user's consent. */
export type ScanMode = 'auto' | 'ask'
