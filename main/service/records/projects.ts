// The user's matters at the service, with their documents and chats. `syncedAt` is 0 in a record that was kept from an earlier answer.

export interface ServiceProjectEntry {
  uuid: string
  name: string
  /** The firm's own number of the client and matter. */
  cmNumber: string | null
  filesCount: number
  chatsCount: number
  updatedAt: string
  isOwn: boolean
  ownerName: string | null
}

export interface ServiceProjectPage {
  projects: ServiceProjectEntry[]
  /** There are more than these. */
  hasMore: boolean
  syncedAt: number
}

export interface ServiceProjectDocument {
  id: string
  name?: string
  /** In lower case, without its dot. */
  ext: string
  /** The program opens such files. */
  editable: boolean
  [field: string]: unknown
}

export interface ServiceProjectContext {
  project: { uuid: string; name?: string; [field: string]: unknown }
  folders: unknown
  documents: ServiceProjectDocument[]
  /** The project holds more than was told. */
  truncated: boolean
  syncedAt: number
}

export interface ProjectSearch {
  hits: { documentId: string; [field: string]: unknown }[]
  searched: unknown
}

/** A piece of a document's text. */
export interface ProjectDocumentText {
  id: string
  [field: string]: unknown
}

/** "not-ready": the service still reads the document. */
export type ProjectFailureCode = 'signed-out' | 'reauthorize' | 'not-found' | 'not-ready' | 'offline' | 'failed'

export type ProjectResult<Value> = { ok: true; value: Value } | { ok: false; code: ProjectFailureCode }
