// The user's documents at the service, and their copies on this computer.

/** In the user-data folder. */
export const COPIES_FOLDER = 'kestro-cloud'

export interface CloudDocumentEntry {
  id: string
  name: string
  /** In lower case, without the point. */
  ext: string
  fileSize: number
  status: string
  createdAt: string
  updatedAt: string
  /** One of our editors opens it. */
  editable: boolean
}

export interface CloudDocumentPage {
  documents: CloudDocumentEntry[]
  totalCount: number
  currentPage: number
  hasNextPage: boolean
  /** In milliseconds; 0 for a list that was kept from an earlier answer. */
  syncedAt: number
}

export interface CloudDocsQuery {
  page: number
  search: string
}

export type CloudErrorCode =
  | 'signed-out'
  /** Nothing came from the service, or not all of it. */
  | 'offline'
  /** This device may not do that until it is signed in anew. */
  | 'reauthorize'
  | 'too-large'
  /** The plan's quota is used up. */
  | 'limit'
  /** On this computer. */
  | 'disk-full'
  | 'failed'

export interface CloudError {
  status: 'error'
  code: CloudErrorCode
}

/** "own" is the version that the user has changed on this computer, and not sent. */
export type WantedVersion = 'own' | 'current'

export type CloudOpenResult =
  | { status: 'opened'; localPath: string }
  | { status: 'not-editable' }
  | { status: 'canceled' }
  /** Both versions are there, and he has to say which one he wants. */
  | { status: 'newer-version'; serverVersion: number | null; localVersion: number | null }
  | CloudError

export type CloudUploadResult =
  /** `documentId`, `name` and `reused` tell of a new document; a reused one was at the service already. */
  | { status: 'uploaded'; versionNumber: number | null; documentId?: string; name?: string; reused?: boolean }
  /** Somebody else has sent a version since this copy was made. */
  | { status: 'conflict'; serverVersion: number | null; localVersion: number | null }
  /** The user did not want to wait. */
  | { status: 'canceled' }
  | CloudError

/** Where in a project a new document goes. */
export interface CloudUploadTarget {
  projectUuid: string
  folderId: number | null
  role: 'subject' | 'template'
}

export interface CloudDownloadProgress {
  docId: string
  received: number
  /** 0 when the service does not tell. */
  total: number
}

/** The user has saved a copy that belongs to a document of the service. */
export interface CloudSaveEvent {
  /** Empty for a new document that was begun in a project: the service does not have it yet. */
  docId: string
  name: string
  localPath: string
  /** As it was told before the user renamed the file. */
  formerPath?: string
}

export interface UploadManyItem {
  path: string
  name: string
  /** "already": the project holds it, so nothing was sent. */
  status: 'uploaded' | 'already' | 'failed'
  documentId: string | null
  /** The codes of a failed upload, and "not-found" or "not-authorized" for a path that is not sent at all. */
  code: CloudErrorCode | 'not-found' | 'not-authorized' | null
}

export interface UploadManyProgress {
  projectUuid: string
  done: number
  total: number
  /** The name of the file that is being sent; nothing at the end. */
  current: string | null
}
