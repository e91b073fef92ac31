// What the home screen asks of the legal service, and what pages are told unasked. Whatever a page gives is shaped by
// `common/service-input` before anything leaves this computer.

import type { DocumentDefaults, PlaybookInput } from '../../common/service-input'
import { channelTable, form } from '../../runtime/channel-table'
import type {
  CloudDocsQuery,
  CloudDocumentPage,
  CloudDownloadProgress,
  CloudOpenResult,
  CloudSaveEvent,
  CloudUploadResult,
  UploadManyItem,
  UploadManyProgress,
  WantedVersion,
} from './records/cloud-documents'
import type {
  CounterpartyCandidate,
  CounterpartyCheckAnswer,
  CounterpartyHistoryEntry,
  CounterpartyLevel,
  CounterpartyResult,
  StoredCounterpartyCheck,
} from './records/counterparty-report'
import type { ScanMode } from './records/document-text'
import type { LibrarySearchInput, LibrarySearchResult } from './records/drafting'
import type { RegistryLimits } from './records/limits'
import type {
  Playbook,
  PlaybookResult,
  PlaybookReviewRequest,
  PlaybookReviewTask,
  PlaybookSourceDiff,
  PlaybookSummary,
} from './records/playbooks'
import type { ProjectDocumentText, ProjectResult, ProjectSearch, ServiceProjectContext, ServiceProjectPage } from './records/projects'
import { KESTRO_REGISTRY } from './registry/channels'

/** The service's own record of the user, passed on whole. Any field may be missing. */
export interface KestroUser {
  id?: string | number
  email?: string
  firstName?: string
  lastName?: string
  [field: string]: unknown
}

export interface KestroAuthStatus {
  loggedIn: boolean
  user?: KestroUser
  /** The service could not be asked: the user is the one remembered from last time. */
  offline?: true
}

export interface KestroLoginResult {
  loggedIn: boolean
  user?: KestroUser
}

export type KestroLoginErrorCode =
  /** The server offers no sign-in by code. */
  | 'unsupported'
  | 'network'
  /** The user declined in the browser. */
  | 'denied'
  | 'expired'
  | 'failed'

/** Every sign-in ends with one "success" or one "error"; a cancelled one falls silent. */
export type KestroLoginEvent =
  | { phase: 'browser-opened'; userCode: string; verificationUri: string; expiresInSec: number }
  | { phase: 'polling' }
  /** The account may link no more devices. The sign-in goes on waiting, since the user may remove one. */
  | { phase: 'device-limit'; limit: number | null }
  | { phase: 'success'; user: KestroUser }
  | { phase: 'error'; code: KestroLoginErrorCode }

export const KESTRO_ACCOUNT = channelTable('kestro-account', {
  requests: {
    authStatus: form<() => KestroAuthStatus>(),
    /** Answered when the sign-in has ended. A sign-in that is under way is cancelled. */
    login: form<() => KestroLoginResult>(),
    cancelLogin: form<() => void>(),
    /** Opens the address where the user approves once more. */
    reopenLoginUrl: form<() => void>(),
    logout: form<() => void>(),
  },
  events: {
    loginEvent: form<KestroLoginEvent>(),
    /** The service no longer knows this device, or the server was changed. */
    signedOut: form<undefined>(),
  },
})

/** Addresses are answered as scheme and host. */
export const KESTRO_SERVER = channelTable('kestro-server', {
  requests: {
    get: form<() => string>(),
    /** Another server signs this device out. An empty text brings the brand's own server back. Answers the address then in force. */
    set: form<(address: string) => string>(),
    /** Whether the service answers there. */
    test: form<(address: string) => boolean>(),
  },
})

/** The user's documents at the service, and its library of precedents. */
export const KESTRO_DOCS = channelTable('kestro-docs', {
  requests: {
    /** Null when there is neither an answer nor a kept one. */
    list: form<(query?: Partial<CloudDocsQuery>) => CloudDocumentPage | null>(),
    /** The first page as it was last seen. */
    listCached: form<() => CloudDocumentPage | null>(),
    /** Stops the download of a document, to be opened or as a copy. */
    cancelDownload: form<(docId: string) => void>(),
    cancelUpload: form<(localPath: string) => void>(),
    /** With `force`, also over a version that somebody else has sent meanwhile. */
    uploadVersion: form<(localPath: string, options?: { force?: boolean }) => CloudUploadResult>(),
    /** As the next version of its document. Null for a file that stands for none; a conflict is asked about as after a save. */
    uploadCopy: form<(localPath: string) => CloudUploadResult | null>(),
    /** This save of a copy is not to be sent. */
    keepHere: form<(localPath: string) => void>(),
    uploadNew: form<(localPath: string) => CloudUploadResult>(),
    delete: form<(docId: string) => { deleted: boolean }>(),
    librarySearch: form<(input: Partial<LibrarySearchInput>) => LibrarySearchResult>(),
    /** In the browser. */
    openLibraryDocument: form<(id: string) => void>(),
  },
  asking: {
    /** Asks where to. */
    downloadCopy: form<(docId: string) => { saved: boolean; canceled: boolean; path?: string }>(),
  },
  leading: {
    /** Shows it in the editor of its kind. */
    open: form<(docId: string, wanted?: WantedVersion) => CloudOpenResult>(),
    /** Shows what differs between this copy of a Word document and the version that somebody else has sent meanwhile. */
    compareWithCurrent: form<(localPath: string) => { opened: boolean }>(),
  },
  events: {
    progress: form<CloudDownloadProgress>(),
    saveDetected: form<CloudSaveEvent>(),
    /** A new document has got there while the user was about to be asked. */
    sent: form<{ localPath: string }>(),
  },
})

/** The user's matters at the service. */
export const KESTRO_PROJECTS = channelTable('kestro-projects', {
  requests: {
    list: form<() => ServiceProjectPage | null>(),
    listCached: form<() => ServiceProjectPage | null>(),
    context: form<(uuid: string) => ProjectResult<ServiceProjectContext>>(),
    search: form<(uuid: string, query: string) => ProjectResult<ProjectSearch>>(),
    documentText: form<(docId: string, offset?: number, limit?: number) => ProjectResult<ProjectDocumentText>>(),
    /** One item for each path, in their order. */
    uploadFolder: form<(uuid: string, paths: string[]) => UploadManyItem[]>(),
    /** What is not there yet stays here. */
    cancelUpload: form<() => void>(),
  },
  leading: {
    /** The tab belongs to the project from then on. */
    openDocument: form<(uuid: string, docId: string, wanted?: WantedVersion) => ProjectDocumentOpening>(),
    newDocument: form<(uuid: string) => void>(),
  },
  events: { uploadProgress: form<UploadManyProgress>() },
})

export type ProjectDocumentOpening =
  | { status: 'opened' }
  | Exclude<CloudOpenResult, { status: 'opened' | 'error' }>
  | { status: 'error'; code: 'signed-out' | 'reauthorize' | 'offline' | 'failed' }

/** Whether local files may be sent to have their text read. */
export const KESTRO_SCAN = channelTable('kestro-scan', {
  requests: {
    get: form<() => ScanMode>(),
    /** Answers the mode that is stored then. */
    set: form<(mode: ScanMode) => ScanMode>(),
  },
})

export interface CounterpartyCheckRequest {
  inn?: string | null
  ogrn?: string | null
  /** "brief" unless it is "full". */
  level?: CounterpartyLevel
  /** A tab that belongs to a project checks within that one, whatever is said here. */
  projectUuid?: string | null
  /** Also when the service has checked the company today. */
  refresh?: boolean
}

/** Quick checks of Russian companies. */
export const KESTRO_COUNTERPARTY = channelTable('kestro-counterparty', {
  requests: {
    search: form<(query: string) => CounterpartyResult<CounterpartyCandidate[]>>(),
    check: form<(input: CounterpartyCheckRequest) => CounterpartyResult<CounterpartyCheckAnswer>>(),
    history: form<(limit?: number) => CounterpartyResult<CounterpartyHistoryEntry[]>>(),
    get: form<(id: number) => CounterpartyResult<StoredCounterpartyCheck>>(),
    limits: form<() => CounterpartyResult<RegistryLimits>>(),
  },
  leading: {
    /** As a new document. False when it is too long or no tab could show it. */
    openReport: form<(title: string, html: string) => boolean>(),
  },
})

export const KESTRO_PLAYBOOK = channelTable('kestro-playbook', {
  requests: {
    list: form<() => PlaybookResult<PlaybookSummary[]>>(),
    get: form<(id: number) => PlaybookResult<Playbook>>(),
    save: form<(input: PlaybookInput) => PlaybookResult<Playbook>>(),
    update: form<(id: number, input: PlaybookInput) => PlaybookResult<Playbook>>(),
    remove: form<(id: number) => PlaybookResult<true>>(),
    /** How a copy differs from what it was made from. */
    sourceDiff: form<(id: number) => PlaybookResult<PlaybookSourceDiff>>(),
    acceptSource: form<(id: number, ruleIds: string[]) => PlaybookResult<Playbook>>(),
    review: form<(input: PlaybookReviewRequest) => PlaybookResult<PlaybookReviewTask>>(),
    task: form<(id: number) => PlaybookResult<PlaybookReviewTask>>(),
    tasks: form<(limit?: number) => PlaybookResult<PlaybookReviewTask[]>>(),
  },
})

/** How new documents look. */
export const KESTRO_DOCUMENT_DEFAULTS = channelTable('kestro-document-defaults', {
  requests: {
    get: form<() => DocumentDefaults | null>(),
    /** Null forgets them. False when nothing was stored. */
    set: form<(defaults: DocumentDefaults | null) => boolean>(),
  },
  events: { changed: form<DocumentDefaults | null>() },
})

/** The objects of these tables on the page's global scope. */
export const SERVICE_OBJECTS = {
  kestroAccount: KESTRO_ACCOUNT,
  kestroDocs: KESTRO_DOCS,
  kestroProjects: KESTRO_PROJECTS,
  kestroServer: KESTRO_SERVER,
  kestroScan: KESTRO_SCAN,
  kestroCounterparty: KESTRO_COUNTERPARTY,
  kestroRegistry: KESTRO_REGISTRY,
  kestroPlaybook: KESTRO_PLAYBOOK,
  kestroDocumentDefaults: KESTRO_DOCUMENT_DEFAULTS,
}
