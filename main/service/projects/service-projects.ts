// The user's projects at the service: their list, what each holds, and searches in them.

import { listOf, recordOf, textOf } from '../../../common'
import { documentId, documentIdOf, projectUuid } from '../../../common/service-input'
import { extensionOf } from '../../files'
import type { KestroAuthStatus } from '../channels'
import { jsonRequest, type CallOptions, type KestroClient } from '../client'
import { firstName, isEditable } from '../documents'
import { KestroHttpError, KestroNotSignedInError } from '../errors'
import { failureOf } from '../failures'
import type {
  ProjectDocumentText,
  ProjectFailureCode,
  ProjectResult,
  ProjectSearch,
  ServiceProjectContext,
  ServiceProjectDocument,
  ServiceProjectEntry,
  ServiceProjectPage,
} from '../records/projects'
import { KeptProjects } from './kept-projects'

export interface ProjectsParts {
  client: KestroClient
  userDataFolder: string
  authStatus(): Promise<KestroAuthStatus>
}

/** In one list; the page is told when there are more. */
const MOST_PROJECTS = 100
const MOST_HITS = 8
const TEXT_LENGTH = 12_000
const SHORTEST_TEXT = 200
const LONGEST_TEXT = 40_000

const NOT_FOUND = { ok: false, code: 'not-found' } as const
const FAILURES: Record<string, ProjectFailureCode> = { '403 insufficient_scope': 'reauthorize', 404: 'not-found', 409: 'not-ready' }

export class ServiceProjects {
  readonly #client: KestroClient
  readonly #kept: KeptProjects
  /** Documents that searches have found, each with its project. */
  readonly #found = new Set<string>()
  /** The account that the program works for, and the token that stands for it. */
  #bound: { owner: string; token: string | undefined } | undefined

  constructor(private readonly parts: ProjectsParts) {
    this.#client = parts.client
    this.#kept = new KeptProjects(parts.userDataFolder)
  }

  get boundOwner(): string | null {
    return this.#bound?.owner ?? null
  }

  /** To be called at every sign-in, also of the same user. When nobody is signed in, the kept copies wait for his return. */
  setProjectsAccount(userId: string | number | null): void {
    this.#bound = userId === null ? undefined : { owner: `${userId}`, token: this.#client.tokens.current }
    if (this.#bound) this.#kept.keepOnly(this.#bound.owner)
  }

  /** Null when there is neither an answer nor a kept one. */
  async listProjects(): Promise<ServiceProjectPage | null> {
    const asker = await this.#asker()
    if (!asker) return null
    try {
      const answer = recordOf(await this.#client.kestroJson(`/api/projects?page=1&limit=${MOST_PROJECTS}`, {}, asker.call))
      if (!Array.isArray(answer.projects)) throw new TypeError('no list of projects')
      const projects = listOf(answer.projects)
        .flatMap(project => entryOf(project) ?? [])
        .slice(0, MOST_PROJECTS)
      const page = { projects, hasMore: answer.hasMore === true, syncedAt: Date.now() }
      this.#kept.keepPage(asker.owner, page)
      return page
    } catch (error) {
      return error instanceof KestroNotSignedInError ? null : this.#kept.page(asker.owner)
    }
  }

  listProjectsCached(): ServiceProjectPage | null {
    return this.#bound ? this.#kept.page(this.#bound.owner) : null
  }

  /** As the list told it last. */
  nameOf(uuid: string): string | null {
    return this.listProjectsCached()?.projects.find(project => project.uuid === uuid)?.name ?? null
  }

  async projectContext(project: string): Promise<ProjectResult<ServiceProjectContext>> {
    const uuid = projectUuid(project)
    if (!uuid) return NOT_FOUND
    const asker = await this.#asker()
    if (!asker) return { ok: false, code: 'signed-out' }
    const read = await answering(async () =>
      contextOf(uuid, recordOf(await this.#client.kestroJson(`/api/office/projects/${uuid}/context`, {}, asker.call))),
    )
    if (read.ok) this.#kept.keepContext(asker.owner, uuid, read.value)
    // What the service no longer shows to this user is not shown from memory either.
    if (read.ok || read.code === 'not-found' || read.code === 'signed-out') return read
    const kept = this.#kept.context(asker.owner, uuid)
    return kept ? { ok: true, value: kept } : read
  }

  /** As the project's list calls it; the service names a colleague's document nowhere else. */
  projectDocumentName(project: string, document: unknown): string | null {
    return this.#listed(project, document)?.name ?? null
  }

  /**
   * The one that holds the document, of those that the user has looked into: the service does not say it of a document. Nothing when there
   * are several.
   */
  projectHolding(document: string): string | null {
    const contexts = this.#bound ? this.#kept.contexts(this.#bound.owner) : []
    const [holder, ...others] = contexts.filter(({ documents }) => documents.some(({ id }) => id === document))
    return holder && others.length === 0 ? projectUuid(holder.project.uuid) : null
  }

  /** The service lists the first documents of a large project only; a search finds the others. */
  async holdsDocument(project: string, document: string): Promise<boolean> {
    const isKnown = (): boolean => this.#listed(project, document) !== undefined || this.#found.has(`${project} ${document}`)
    return isKnown() || ((await this.projectContext(project)).ok && isKnown())
  }

  async searchProject(project: string, query: string): Promise<ProjectResult<ProjectSearch>> {
    const uuid = projectUuid(project)
    if (!uuid) return NOT_FOUND
    return answering(async () => {
      const request = jsonRequest('POST', { query, limit: MOST_HITS })
      const { hits, searched } = recordOf(await this.#client.kestroJson(`/api/office/projects/${uuid}/search`, request))
      const found = listOf(hits).flatMap(hit => {
        const id = documentIdOf(hit)
        if (id) this.#found.add(`${uuid} ${id}`)
        return id ? { ...withoutIds(hit), documentId: id } : []
      })
      return { hits: found, searched }
    })
  }

  async documentText(document: unknown, offset = 0, limit = TEXT_LENGTH): Promise<ProjectResult<ProjectDocumentText>> {
    const id = documentId(document)
    if (!id) return NOT_FOUND
    const length = Math.min(Math.max(limit, SHORTEST_TEXT), LONGEST_TEXT)
    return answering(async () => {
      const path = `/api/office/documents/${id}/text?offset=${Math.max(offset, 0)}&limit=${length}`
      const slice = recordOf(await this.#client.kestroJson(path))
      return { ...withoutIds(slice), id: documentIdOf(slice) ?? id }
    })
  }

  #listed(project: string, document: unknown): ServiceProjectDocument | undefined {
    const [uuid, id] = [projectUuid(project), documentId(document)]
    if (!uuid || !id || !this.#bound) return undefined
    return this.#kept.context(this.#bound.owner, uuid)?.documents.find(known => known.id === id)
  }

  /** Whose the next answer will be; the request goes out in his name or not at all. */
  async #asker(): Promise<{ owner: string; call: CallOptions } | undefined> {
    const token = await this.#client.tokens.loadToken()
    if (!token) return undefined
    const owner = token === this.#bound?.token ? this.#bound.owner : (await this.parts.authStatus()).user?.id
    return owner === undefined ? undefined : { owner: `${owner}`, call: { token } }
  }
}

/** Whatever is no answer of the service means that it was not reached. */
async function answering<Value>(work: () => Promise<Value>): Promise<ProjectResult<Value>> {
  try {
    return { ok: true, value: await work() }
  } catch (error) {
    const isAnswer = error instanceof KestroHttpError || error instanceof KestroNotSignedInError
    return { ok: false, code: isAnswer ? failureOf(error, FAILURES).code : 'offline' }
  }
}

function entryOf(project: Record<string, unknown>): ServiceProjectEntry | undefined {
  const uuid = projectUuid(project.projectUuid)
  if (!uuid) return undefined
  return {
    uuid,
    name: textOf(project.name),
    cmNumber: textOf(project.cmNumber) || null,
    filesCount: Number(project.filesCount) || 0,
    chatsCount: Number(project.chatsCount) || 0,
    updatedAt: textOf(project.updatedAt),
    isOwn: project.isOwn !== false,
    ownerName: textOf(project.ownerName) || null,
  }
}

function contextOf(uuid: string, { project, folders, documents, truncated }: Record<string, unknown>): ServiceProjectContext {
  const { id: _, ...fields } = recordOf(project)
  return {
    project: { ...fields, uuid },
    folders,
    documents: listOf(documents).flatMap(document => {
      const id = documentIdOf(document)
      const name = firstName(document.name)
      return id ? { ...withoutIds(document), id, name, ext: extensionOf(name), editable: isEditable(name) } : []
    }),
    truncated: truncated === true,
    syncedAt: Date.now(),
  }
}

/** Parts of the service name a document differently; here it has one id. */
function withoutIds({ id: _id, uuid: _uuid, documentId: _documentId, documentUuid: _documentUuid, ...fields }: Record<string, unknown>) {
  return fields
}
