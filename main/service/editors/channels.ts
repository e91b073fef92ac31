// What the editors' pages ask of the legal service, mostly for the assistant. The document is always that of the asking tab, and so is
// the project: what a page claims to belong to does not count.

import { channelTable, form } from '../../../runtime/channel-table'
import type { CloudUploadResult } from '../records/cloud-documents'
import type { DocumentTextProgress, DocumentTextResult } from '../records/document-text'
import type {
  ChatDigestResult,
  DraftingOutcome,
  DraftingProgress,
  DraftingStartInput,
  LibrarySearchInput,
  LibrarySearchResult,
} from '../records/drafting'
import type { FileTemplateEntry, FileTemplateInput, FileTemplateMeta, FileTemplateResult } from '../records/file-templates'
import type {
  Playbook,
  PlaybookFindingState,
  PlaybookResult,
  PlaybookReviewRequest,
  PlaybookReviewTask,
  PlaybookSummary,
} from '../records/playbooks'
import type { ProjectDocumentText, ProjectResult, ProjectSearch, ServiceProjectContext } from '../records/projects'
import type { RegistryCheckOutcome, RegistryResult } from '../records/registry'
import type { ToolScrapeResult } from '../records/tools'

/**
 * Word documents that the user keeps as templates. They change only after a press of his: what new documents begin with must not be for
 * a page to decide that a document has taken over.
 */
export const FILE_TEMPLATES = channelTable('file-templates', {
  requests: {
    listFileTemplates: form<() => FileTemplateResult<FileTemplateEntry[]>>(),
    /** Asks for the file. */
    addFileTemplate: form<(input: Partial<FileTemplateInput>) => FileTemplateResult<FileTemplateMeta>>(),
    /** Comes with the press, since the document is saved first, which may take longer than a press lasts. */
    beginFileTemplate: form<() => void>(),
    addFileTemplateFromTab: form<(input: Partial<FileTemplateInput>) => FileTemplateResult<FileTemplateMeta>>(),
    updateFileTemplate: form<(id: string, input: Partial<FileTemplateInput>) => FileTemplateResult<FileTemplateMeta>>(),
    removeFileTemplate: form<(id: string) => FileTemplateResult<true>>(),
    /** Null: new documents begin blank. */
    setDefaultFileTemplate: form<(id: string | null) => FileTemplateResult<string | null>>(),
  },
  leading: {
    /** In a new tab, as a new document. */
    openFromFileTemplate: form<(id: string) => FileTemplateResult<true>>(),
    /** The template itself, in a tab of its own. */
    editFileTemplate: form<(id: string) => FileTemplateResult<true>>(),
  },
  /** "account": another user's templates count now. */
  events: { fileTemplatesChanged: form<'record' | 'account'>() },
})

/** The user was asked. */
export interface NotWanted {
  ok: false
  code: 'not-wanted'
}

/** What the assistant does with the service, which alone hears of it (`main/web/README.md`). */
export const SERVICE_TOOLS = channelTable('service-tools', {
  requests: {
    /** The service's gallery, as it comes; null when it cannot be had. */
    documentTemplates: form<() => unknown>(),
    /** The owner of the address learns what stands in it: one that neither a search nor the user has named needs his leave. */
    readWebPage: form<(address: string) => ToolScrapeResult>(),
    searchLibrary: form<(input: Partial<LibrarySearchInput>) => LibrarySearchResult>(),

    /** The project that this tab works in. Of others the page learns nothing. */
    tabProject: form<() => string | null>(),
    projectContext: form<(uuid: string) => ProjectResult<ServiceProjectContext>>(),
    searchProject: form<(uuid: string, query: string) => ProjectResult<ProjectSearch>>(),
    projectDocumentText: form<(docId: string, offset?: number, limit?: number) => ProjectResult<ProjectDocumentText>>(),
    projectChats: form<(uuid: string) => ChatDigestResult>(),
    /** Null: the document of the tab, as it was saved last. The user is asked first, since everybody who works there can read it. */
    uploadToProject: form<(localPath: string | null, folderId?: number | null, role?: 'subject' | 'template') => CloudUploadResult>(),

    /** Answered when the task has ended, or asks the user something. The token names it, so that it can be cancelled. */
    startDrafting: form<(input: Partial<DraftingStartInput>, token?: string) => DraftingOutcome>(),
    cancelDrafting: form<(token: string) => void>(),
    structureTemplates: form<() => unknown[]>(),

    /** The text of a local file as the service reads it. `consent`: the user agreed that it is sent. */
    documentText: form<(localPath: string, options?: { consent?: boolean }) => DocumentTextResult>(),
    retryDocumentText: form<(localPath: string) => DocumentTextResult>(),
    cancelDocumentText: form<(localPath: string) => void>(),

    /**
     * Adds the company and waits for its checks. The user is asked first, since his plan has only so many. The token names the waiting,
     * so that it can be ended.
     */
    checkRegistrySubject:
      form<(input: { kind?: string; taxId: string; name?: string }, token?: string) => RegistryResult<RegistryCheckOutcome> | NotWanted>(),
    cancelRegistryCheck: form<(token: string) => void>(),

    listPlaybooks: form<() => PlaybookResult<PlaybookSummary[]>>(),
    readPlaybook: form<(id: number) => PlaybookResult<Playbook>>(),
    /** Begins a review; how it goes is asked for by its number. */
    reviewText: form<(input: PlaybookReviewRequest) => PlaybookResult<PlaybookReviewTask>>(),
    reviewResult: form<(taskId: number) => PlaybookResult<PlaybookReviewTask>>(),
    /** `side`: for whom its rules are, as the contract calls him. The user is asked first: other contracts are reviewed by it. */
    draftPlaybook: form<(text: string, documentName: string, side: string) => PlaybookResult<Playbook> | NotWanted>(),
    /** What has become of a finding of a review. */
    findingState: form<(taskId: number, ruleId: string, state: PlaybookFindingState) => PlaybookResult<PlaybookReviewTask>>(),

    /** Interest rates by date, as the service tells them. */
    keyRates: form<() => unknown>(),
  },
  events: {
    draftingProgress: form<DraftingProgress>(),
    documentTextProgress: form<DocumentTextProgress>(),
  },
})
