// The user's earlier projects in the cloud, as a list that is there at once and brought up to date afterwards. The file belongs to the
// account that wrote it.

import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { BUILD_BRAND, errorText, recordOf } from '../../../common'
import { readStateFile, writeStateFile } from '../../files'
import type { CloudProject, CloudProjectsSnapshot } from '../channels'
import { vrxListPastProjects, type PastProject } from './tool-commands'
import type { CloudTool } from './tool-process'

const KINDS = ['docs', 'sheets', 'slides'] as const
/** Each page is a run of the tool. */
const PAGE_PROJECTS = 100
/** No further page is asked for once so many were told. */
const MANY_PROJECTS = 1000

const NOT_AVAILABLE: CloudProjectsSnapshot = { available: false, projects: [], syncedAt: 0 }

const HAS_ZONE = /(?:z|[+-]\d\d:?\d\d)$/i

export class CloudProjects {
  readonly #path: string
  #sync: { owner: string; answer: Promise<CloudProjectsSnapshot> } | undefined

  constructor(
    private readonly tool: CloudTool,
    userDataFolder: string,
  ) {
    this.#path = join(userDataFolder, 'cloud-projects.json')
  }

  /** As they were last seen. Null when nobody is signed in, or another account than then. */
  async readCloudProjectsStore(): Promise<CloudProjectsSnapshot | null> {
    return (await this.tool.hasVrxAuth()) ? this.#read(await this.#owner()) : null
  }

  /** Whoever asks while the same account is being read waits for the same answer. */
  async syncCloudProjects(): Promise<CloudProjectsSnapshot> {
    if (!(await this.tool.hasVrxAuth())) return NOT_AVAILABLE
    const owner = await this.#owner()
    if (this.#sync?.owner === owner) return this.#sync.answer
    const sync = { owner, answer: this.#readAll(owner) }
    this.#sync = sync
    try {
      return await sync.answer
    } finally {
      if (this.#sync === sync) this.#sync = undefined
    }
  }

  clearCloudProjectsStore(): void {
    try {
      rmSync(this.#path, { force: true })
    } catch (error) {
      console.warn('[vrx] the list of cloud projects could not be removed:', errorText(error))
    }
  }

  async #readAll(owner: string): Promise<CloudProjectsSnapshot> {
    const cached = this.#read(owner)
    const projects = new Map<string, CloudProject>()
    for (let offset = 0; ;) {
      const page = await vrxListPastProjects(this.tool, { artifactTypes: KINDS, limit: PAGE_PROJECTS, offset })
      if ((await this.#owner()) !== owner) throw new Error('cloud projects sync aborted: account changed mid-sync')
      for (const project of page.projects) if (!projects.has(project.projectId)) projects.set(project.projectId, entryOf(project))
      if (offset === 0 && cached?.projects.length === page.total && areAllIn(cached, [...projects.values()])) return cached
      offset += page.projects.length
      if (!page.hasMore || page.projects.length === 0 || offset >= MANY_PROJECTS) break
    }
    const newestFirst = [...projects.values()].toSorted((a, b) => b.ctimeMs - a.ctimeMs)
    const snapshot = { available: true, projects: newestFirst, syncedAt: Date.now() }
    try {
      writeStateFile(this.#path, { ...snapshot, owner })
    } catch (error) {
      console.warn('[vrx] the list of cloud projects could not be kept:', errorText(error))
    }
    return snapshot
  }

  #read(owner: string): CloudProjectsSnapshot | null {
    const { projects, syncedAt, owner: writer } = recordOf(readStateFile(this.#path))
    if (!Array.isArray(projects) || projects.includes(null)) return null
    if (writer !== owner) {
      this.clearCloudProjectsStore()
      return null
    }
    const entries = (projects as CloudProject[]).map(project => ({ ...project, kind: project.kind ?? 'other' }))
    return { available: true, projects: entries, syncedAt: typeof syncedAt === 'number' ? syncedAt : 0 }
  }

  /** Tells accounts apart without naming their key. */
  async #owner(): Promise<string> {
    const key = await this.tool.vrxApiKey()
    return key && createHash('sha256').update(`dovetrail-cloud-projects:${key}`).digest('hex').slice(0, 16)
  }
}

/** The page of a project; nothing for what is no path on the cloud's site. */
export function cloudProjectExternalUrl(projectUrl: string): string | undefined {
  return projectUrl.startsWith('/') && !projectUrl.startsWith('//') ? BUILD_BRAND.cloudSiteUrl + projectUrl : undefined
}

/** A time without a zone is in UTC; 0 for one that cannot be read. */
function ctimeToMs(ctime: string): number {
  return Date.parse(HAS_ZONE.test(ctime) ? ctime : `${ctime}Z`) || 0
}

function entryOf({ projectId, title, type, ctime, projectUrl }: PastProject): CloudProject {
  return { projectId, title, kind: KINDS.find(kind => type.startsWith(kind)) ?? 'other', ctimeMs: ctimeToMs(ctime), projectUrl }
}

function areAllIn({ projects }: CloudProjectsSnapshot, found: readonly CloudProject[]): boolean {
  const known = new Map(projects.map(project => [project.projectId, project]))
  return found.every(({ projectId, title, kind }) => known.get(projectId)?.title === title && known.get(projectId)?.kind === kind)
}
