// What the service's requests need of the program around them, and which project a page works in.

import { basename } from 'node:path'
import { projectUuid } from '../../../common/service-input'
import type { AppWindow, Channel, Page, Runtime, View } from '../../../runtime/types'
import { KESTRO_DOCS } from '../channels'
import { authorizedPath } from '../path-grants'
import { pathKey } from '../paths'
import type { CloudOpenResult, CloudUploadResult } from '../records/cloud-documents'
import type { LegalService } from '../service'

/** Whether the user wants what his assistant is about to do. */
export interface ServiceQuestions {
  /** All who work on the matter read the file there. */
  mayAddToMatter(page: Page, path: string, matter: string): Promise<boolean>
  /** Whether the user wants a company checked, which uses up one of his checks. */
  mayCheckCompany(page: Page, taxId: string): Promise<boolean>
  /** Other contracts are reviewed by it. */
  mayMakePlaybook(page: Page, name: string): Promise<boolean>
}

/** What the shell does for the service. */
export interface ServiceShell {
  /** In the editor of its kind. False when none took it. */
  openPath(path: string, place?: { isBehind: boolean }): Promise<boolean>
  /** For what the page has waited for: behind when the user has left it, or writes there. */
  placeAfter(page: Page): { isBehind: boolean }
  /** False when the page has asked for too many. */
  mayOpenTabFor(page: Page): Promise<boolean>
  /** A new Word document; the source holds what it begins with. `asking` is the page that wants it, which may want too many. */
  openNewDocument(start?: { title: string; source: string }, asking?: Page): Promise<View | undefined>
  /** In a tab for PDF files; one that shows the file already loads it again. */
  openReportPdf(path: string): Promise<boolean>
  /** Opens HTML as a document. False when it could not be made. */
  openAsDocument(title: string, html: string): Promise<boolean>
  /** In a new tab: the document at the path, with what was changed since the other as tracked changes. */
  openComparison(old: { name: string; bytes: Uint8Array }, path: string): Promise<void>
  tabFilePath(page: Page): string | null
  /** What the user has written in the file's tab goes into the file. False when he does not save it. */
  saveOpen(path: string): Promise<boolean>
  /** The user has named this file before, in a way that counts for this page. */
  isKnownPath(path: string, page: Page): boolean
  /** With its tab and its place in all lists. It keeps its name when another file has the new one. */
  renameFile(path: string, name: string): Promise<unknown>
  openUrl(url: string): void
  /** The address, when it may be read for the assistant: others could carry words to their owner. */
  readableWebAddress(page: Page, address: string): Promise<string | undefined>
  readonly questions: ServiceQuestions
  /** Asked when the user closes the window and everything is saved. False when he keeps it. */
  addLastQuestion(question: (window: AppWindow | undefined) => Promise<boolean>): void
  /** Another user is signed in, or nobody. */
  accountChanged(): void
}

/** All that the answers to pages work with. */
export class ServiceDesk {
  /** The document that the home screen has asked for last, while it is on its way. */
  #awaited: symbol | undefined

  constructor(
    readonly runtime: Runtime,
    readonly service: LegalService,
    readonly shell: ServiceShell,
  ) {}

  get client() {
    return this.service.account.client
  }

  tellPages<Payload>(channel: Channel<Payload>, payload: Payload): void {
    for (const page of this.runtime.windows.pages()) page.push(channel, payload)
  }

  /** The project of the page's tab: what an editor's page claims does not count. */
  projectOf(page: Page): string | null {
    return this.service.tabProjects.projectForTab(page, this.shell.tabFilePath(page))
  }

  /** That of the tab which shows the file, whoever asks; without one, the project that it was begun in or opened from. */
  projectOfFile(path: string): string | null {
    const key = pathKey(path)
    const tab = this.runtime.windows.pages().find(page => pathKey(this.shell.tabFilePath(page) ?? '') === key)
    const { documents, tabProjects } = this.service
    return (tab ? this.projectOf(tab) : null) ?? tabProjects.projectOfUnsent(path) ?? documents.projectOfCachedFile(path)
  }

  /** The home screen has no project of its own and names one. */
  projectOfSender(page: Page, claimed: unknown): string | null {
    return this.projectOf(page) ?? projectUuid(claimed)
  }

  authorizedPath(page: Page, path: unknown): string | null {
    return authorizedPath(this.shell, page, path)
  }

  /** As the next version of its document, if it has one. About a conflict the user is asked as after a save. */
  async uploadCopy(file: string): Promise<CloudUploadResult | null> {
    const { documents } = this.service
    const answer = await documents.uploadCopy(file)
    if (answer?.status === 'uploaded') this.#wasSent(file)
    const meta = documents.cloudMetaFor(file)
    if (answer?.status === 'conflict' && meta) {
      this.tellPages(KESTRO_DOCS.events.saveDetected, { docId: meta.docId, name: meta.name, localPath: meta.localPath })
    }
    return answer
  }

  /** As a document of its own, in the project that the file belongs to. */
  async uploadNew(file: string): Promise<CloudUploadResult> {
    const { documents, tabProjects } = this.service
    const project = this.projectOfFile(file)
    const sent = await documents.uploadNew(file, project === null ? undefined : { projectUuid: project, folderId: null, role: 'subject' })
    if (sent.status === 'uploaded') {
      tabProjects.forgetUnsent(file)
      this.#wasSent(file)
    }
    const name = documents.cloudMetaFor(file)?.name
    // What was a copy of another document has a name of its own now.
    if (sent.status === 'uploaded' && name && name !== basename(file)) await this.shell.renameFile(file, name)
    return sent
  }

  /** Nobody needs to be asked about it any more. */
  #wasSent(file: string): void {
    this.tellPages(KESTRO_DOCS.events.sent, { localPath: file })
  }

  /** Shows the document that `bring` gets from the service: behind, when the user has gone on by then, if only to ask for another. */
  async openWhenHere(page: Page, bring: () => Promise<CloudOpenResult>): Promise<CloudOpenResult> {
    const own = Symbol('document')
    this.#awaited = own
    try {
      const opened = await bring()
      if (opened.status !== 'opened') return opened
      const isOvertaken = this.#awaited !== own && this.#awaited !== undefined
      const isShown = await this.shell.openPath(opened.localPath, { isBehind: isOvertaken || this.shell.placeAfter(page).isBehind })
      return isShown ? opened : { status: 'error', code: 'failed' }
    } finally {
      if (this.#awaited === own) this.#awaited = undefined
    }
  }

  async openNewDocInProject(uuid: string): Promise<void> {
    const view = await this.shell.openNewDocument()
    if (view) this.service.tabProjects.bindTabToProject(view, uuid)
  }
}
