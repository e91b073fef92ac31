// The legal service with everything that belongs to the signed-in account: one account at a time, for the whole program.

import { basename, join } from 'node:path'
import type { Page, Runtime } from '../../runtime/types'
import { SETTINGS_FILE_NAME } from '../files'
import type { KestroAccount } from './account'
import type { KestroUser } from './channels'
import { CloudDocuments, type FilesBeside } from './documents'
import { ServiceProjects, TabProjects } from './projects'
import { Registry, type RegistryParts } from './registry'
import { FileTemplates } from './templates'
import { DocumentTexts, type DocumentTextsParts } from './texts'

export interface ServiceEvents {
  /** Another user's things are shown from now on, or nobody's. */
  accountChanged: () => void
  documentSaved: Parameters<CloudDocuments['watchCloudCache']>[0]
  /** The user has edited one. */
  templateSaved: () => void
  textProgress: DocumentTextsParts['tell']
}

export class LegalService {
  readonly documents: CloudDocuments
  readonly projects: ServiceProjects
  readonly tabProjects: TabProjects
  readonly templates: FileTemplates
  readonly texts: DocumentTexts
  readonly registry: Registry
  readonly settingsPath: string
  #boundUser: KestroUser['id'] | null = null

  constructor(
    runtime: Runtime,
    readonly account: KestroAccount,
    private readonly events: ServiceEvents,
    stateInTab: RegistryParts['stateInTab'],
    filesBeside?: FilesBeside,
    saveOpen?: (path: string) => Promise<boolean>,
  ) {
    const { userData, downloads } = runtime.program.folders
    this.settingsPath = join(userData, SETTINGS_FILE_NAME)
    const { client } = account
    this.documents = new CloudDocuments(client, userData, filesBeside, saveOpen)
    this.projects = new ServiceProjects({ client, userDataFolder: userData, authStatus: () => account.kestroAuthStatus() })
    this.tabProjects = new TabProjects(
      () => this.projects.boundOwner,
      path => this.documents.projectOfCachedFile(path),
      () => this.documents.begunFiles,
    )
    this.templates = new FileTemplates(this.documents)
    this.texts = new DocumentTexts({ documents: this.documents, settingsPath: this.settingsPath, tell: events.textProgress })
    this.registry = new Registry({
      client,
      dialogs: runtime.dialogs,
      downloadsFolder: downloads,
      accountFolder: () => this.documents.cloudAccountRoot(),
      stateInTab,
    })
  }

  /** The page has written its document there. */
  fileSaved(page: Page, path: string): void {
    const begun = this.tabProjects.tabSavedFile(page, path)
    if (begun) this.events.documentSaved({ docId: '', name: basename(path), localPath: path, ...begun })
    const known = this.documents.cloudMetaFor(path)
    // The matter has an older version. Copies in the program's own folder are watched, whoever saves them.
    if (known?.projectUuid && !this.documents.sentMetaFor(path)) {
      this.documents.userIsAsked(known)
      this.events.documentSaved({ docId: known.docId, name: basename(path), localPath: path })
    }
    if (this.templates.storedTemplateFileName(path) === null) return
    void this.templates.takeBack(path)
    this.events.templateSaved()
  }

  /** Where an earlier one may have stood for a document of another matter. */
  fileCreated(path: string): void {
    this.documents.fileCreated(path)
    this.tabProjects.forgetUnsent(path)
  }

  fileRenamed(oldPath: string, newPath: string): void {
    this.documents.fileRenamed(oldPath, newPath)
    if (!this.tabProjects.fileRenamed(oldPath, newPath)) return
    this.events.documentSaved({ docId: '', name: basename(newPath), localPath: newPath, formerPath: oldPath })
  }

  /** Nobody when there is no user, or one without an id. */
  applyAccount(user: KestroUser | undefined): void {
    const id = user?.id ?? null
    this.projects.setProjectsAccount(id)
    // Also for the same user: he may have a new token.
    this.documents.setCloudAccount(id)
    if (id === this.#boundUser) return
    this.#boundUser = id
    this.registry.resetRegistryFollows()
    this.events.accountChanged()
    if (id === null) return
    void this.documents.pruneCloudCache()
    this.documents.watchCloudCache(this.events.documentSaved)
  }
}
