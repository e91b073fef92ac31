// Which project a tab works in. What its assistant sends, drafts or checks goes there, whatever the page claims.

import { projectUuid } from '../../../common/service-input'
import type { Page } from '../../../runtime/types'
import { pathKey } from '../paths'

interface Binding {
  projectUuid: string
  /** Another user's tabs belong to no project of this one. */
  owner: string | null
  savedPath?: string
}

export class TabProjects {
  readonly #bindings = new WeakMap<Page, Binding>()

  constructor(
    private readonly boundOwner: () => string | null,
    /** Of a document that was opened from a project: it belongs there in any tab. */
    private readonly projectOfCachedFile: (path: string) => string | null,
  ) {}

  /** For a new document that is begun in a project. */
  bindTabToProject(page: Page, project: string): void {
    const uuid = projectUuid(project)
    if (uuid) this.#bindings.set(page, { projectUuid: uuid, owner: this.boundOwner() })
  }

  tabSavedFile(page: Page, path: string): void {
    const binding = this.#bindings.get(page)
    if (binding) binding.savedPath = path
  }

  /** A tab that opens another file than the one that it saved leaves the project. */
  tabOpenedFile(page: Page, path: string): void {
    const { savedPath } = this.#bindings.get(page) ?? {}
    if (savedPath === undefined || pathKey(savedPath) !== pathKey(path)) this.#bindings.delete(page)
  }

  projectForTab(page: Page, path: string | null): string | null {
    const binding = this.#bindings.get(page)
    const bound = binding && binding.owner === this.boundOwner() ? binding.projectUuid : null
    return (path === null ? null : this.projectOfCachedFile(path)) ?? bound
  }

  /** A page can file a document that its assistant makes into the project of its own tab, and into no other. */
  aiDocumentProject<Project extends { uuid: string }>(page: Page, path: string | null, claimed: Project | undefined): Project | undefined {
    const uuid = this.projectForTab(page, path)
    return claimed && uuid !== null && projectUuid(claimed.uuid) === uuid ? { ...claimed, uuid } : undefined
  }
}
