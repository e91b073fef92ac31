// What the service knows: one firm, with the records that its areas share. An area keeps what only it needs in a record of its own.

import { randomUUID } from 'node:crypto'
import type { Review, StoredPlaybook } from './playbook-records'
import type { KnownCompany, Quota, StoredCheck, StoredSubject } from './registry-records'

export interface ServiceUser {
  id: number
  email?: string
  firstName?: string
  lastName?: string
}

export interface ServiceProject {
  uuid: string
  name: string
  cmNumber: string | null
  ownerId: number
  /** Colleagues who work in it too. */
  memberIds: number[]
  folders: { id: number; name: string; parentId: number | null }[]
  chats: { id: number; title: string; summary: string; updatedAt: string }[]
  updatedAt: string
}

export interface ServiceDocument {
  uuid: string
  /** The number under which documents of earlier years are known too. */
  id: number
  ownerId: number
  name: string
  projectUuid: string | null
  folderId: number | null
  role: 'subject' | 'template'
  /** Oldest first; the last one is current. */
  versions: DocumentVersion[]
  createdAt: string
  updatedAt: string
  text: ExtractedText
}

export interface DocumentVersion {
  id: number
  versionNumber: number
  bytes: Uint8Array
}

/** The service reads a document's text in its own time. */
export interface ExtractedText {
  status: 'PROCESSING' | 'COMPLETED' | 'FAILED'
  /** How often the status is asked before the text is there. */
  turnsLeft: number
  text: string
  pageCount: number | null
  processingMethod: string
  errorMessage: string | null
}

export interface DraftingTask {
  id: number
  ownerId: number
  stage: string
  /** Those to come. */
  stagesLeft: string[]
  instructions: string
  projectUuid: string | null
  sectionsDone: number
  sectionHeadings: string[]
  questions?: object[]
  result?: object
  error?: string
}

export class Firm {
  readonly users: ServiceUser[] = [{ id: 7, email: 'ana.sousa@firm.example', firstName: 'Ana', lastName: 'Sousa' }]
  readonly projects: ServiceProject[] = []
  readonly documents: ServiceDocument[] = []
  readonly playbooks: StoredPlaybook[] = []
  readonly reviews: Review[] = []
  /** What the public registers hold. */
  readonly companies: KnownCompany[] = []
  readonly subjects: StoredSubject[] = []
  readonly checks: StoredCheck[] = []
  readonly quota: Quota = { limit: 30, used: 0 }
  readonly drafts: DraftingTask[] = []
  /** What the plan still allows. */
  documentsLeft = Infinity
  /** How often the status of slow work is asked before it is done. */
  slowness = 0
  /** What the service's own clock says. */
  now = (): string => new Date().toISOString()
  #lastId = 1000

  newId(): number {
    return ++this.#lastId
  }

  newUuid(): string {
    return randomUUID()
  }

  /** Those of the user and those of colleagues who share them with him. */
  projectsOf({ id }: ServiceUser): ServiceProject[] {
    return this.projects.filter(({ ownerId, memberIds }) => ownerId === id || memberIds.includes(id))
  }
}
