// What was last seen of an account's projects, for when the service cannot be reached. It belongs to one account at a time.

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { errorText, recordOf } from '../../../common'
import { readStateFile, writeStateFile } from '../../files'
import type { ServiceProjectContext, ServiceProjectPage } from '../records/projects'

/** A file of another version is not read, and replaced by the next answer. */
const LIST = { name: 'projects.json', version: 2 }
const CONTEXTS = { name: 'project-contexts.json', version: 3 }

export class KeptProjects {
  readonly #folder: string

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'kestro')
  }

  page(owner: string): ServiceProjectPage | null {
    const { page } = this.#read(LIST, owner)
    return page ? { ...(page as ServiceProjectPage), syncedAt: 0 } : null
  }

  context(owner: string, uuid: string): ServiceProjectContext | null {
    const context = recordOf(this.#read(CONTEXTS, owner).contexts)[uuid]
    return context ? { ...(context as ServiceProjectContext), syncedAt: 0 } : null
  }

  contexts(owner: string): ServiceProjectContext[] {
    return Object.values(recordOf(this.#read(CONTEXTS, owner).contexts)) as ServiceProjectContext[]
  }

  keepPage(owner: string, page: ServiceProjectPage): void {
    this.#write(LIST, { owner, page })
  }

  keepContext(owner: string, uuid: string, context: ServiceProjectContext): void {
    this.#write(CONTEXTS, { owner, contexts: { ...recordOf(this.#read(CONTEXTS, owner).contexts), [uuid]: context } })
  }

  /** Nothing of other accounts stays. */
  keepOnly(owner: string): void {
    for (const { name } of [LIST, CONTEXTS]) {
      const path = join(this.#folder, name)
      const kept = recordOf(readStateFile(path))
      if (kept.owner !== undefined && kept.owner !== owner) this.#try(() => rmSync(path, { force: true }))
    }
  }

  #read({ name, version }: typeof LIST, owner: string): Record<string, unknown> {
    const kept = recordOf(readStateFile(join(this.#folder, name)))
    return kept.version === version && kept.owner === owner ? kept : {}
  }

  #write({ name, version }: typeof LIST, content: object): void {
    this.#try(() => writeStateFile(join(this.#folder, name), { version, ...content }))
  }

  /** The answer itself does not depend on it. */
  #try(work: () => void): void {
    try {
      work()
    } catch (error) {
      console.warn('[kestro-projects] the kept copy could not be changed:', errorText(error))
    }
  }
}
