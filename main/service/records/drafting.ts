// Documents that the service drafts, and its library of precedents.

export interface DraftingStartInput {
  instructions: string
  libraryTemplateId: number | null
  /** A document to follow as an example. */
  templateDocumentId: string | null
  projectUuid: string | null
  enrichment: 'off' | 'rag' | 'full'
  /** A task that has asked the user something. */
  continueTaskId: number | null
}

/** As the service tells it after each look at the task. */
export interface DraftingProgress {
  taskId: number
  /** The token of the request that waits for it, where that has one. */
  token?: string
  stage: string
  sectionsDone?: number
  sectionsTotal?: number
  currentHeading?: string | null
  sectionHeadings?: string[]
  documentKind?: string | null
  updatedAt?: string
}

export type DraftingOutcome =
  | { outcome: 'awaiting_input'; taskId: number; questions: unknown[] }
  /** With whatever else the service tells of the result. */
  | { outcome: 'completed'; taskId: number; documentId: string; [field: string]: unknown }
  | { outcome: 'failed'; taskId: number | null; error: string }
  | { outcome: 'cancelled'; taskId: number }

export interface LibrarySearchInput {
  query: string
  onlyMine: boolean
  limit: number
}

export type LibraryErrorCode = 'signed-out' | 'reauthorize' | 'not-found' | 'offline' | 'failed'
export type LibraryRefusal = { ok: false; code: LibraryErrorCode }

/** The service's own records, each with the address of its document. */
export type LibrarySearchResult = { ok: true; value: { hits: unknown[]; clauses: unknown[] } } | LibraryRefusal
/** The service's own records, passed on as they are. */
export type ChatDigestResult = { ok: true; value: unknown[] } | LibraryRefusal
